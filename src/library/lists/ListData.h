#pragma once

#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"

#include <QList>
#include <array>
#include <vector>

// A row of a list: a song or, in a list of lists, a list.
struct ListEntry {
    MediaItemPtr song;
    ListPtr list;
};

// What is in a list, in sections: A to Z, then everything else.
class ListData {
public:
    using Section = std::vector<ListEntry>;
    static constexpr int SectionCount = 27;

    [[nodiscard]] static int getAToZGroupIndexByString(QStringView text) noexcept;

    // The entry goes to the end of the text's section.
    void addObject(ListEntry entry, QStringView indexDescription);
    void removeObjectByGroup(int section, int row);

    [[nodiscard]] const std::array<Section, SectionCount> &data() const noexcept { return sections_; }
    [[nodiscard]] const Section *mediasByGroupIndex(int section) const noexcept; // null beyond the last one
    [[nodiscard]] const ListEntry *objectByGroup(int section, int row) const noexcept;
    [[nodiscard]] int detailItemCount() const noexcept { return count_; }

    // All songs, or all lists, in the order of the sections.
    [[nodiscard]] QList<MediaItemPtr> mediaCollection() const;
    [[nodiscard]] QList<MediaItemPtr> descMediaCollection() const; // the other way round
    [[nodiscard]] QList<ListPtr> listCollection() const;

    [[nodiscard]] QList<MediaItemPtr> iPodSongs() const; // those of the device's media library
    [[nodiscard]] QList<qint64> iPodSongsWithPersistentID() const;
    // The stored paths of the user's own files.
    [[nodiscard]] QStringList songFilePathInDocumentsFromComputer() const;

private:
    std::array<Section, SectionCount> sections_;
    int count_ = 0;
};

using ListDataPtr = std::shared_ptr<ListData>;
