#pragma once

#include "library/records/MediaItem.h"
#include "platform/ui/Types.h"

#include <QStringList>

class ListData;

// The songs of a list as its table shows them: in the sections that have any, numbered through.
class SongSections {
public:
    SongSections() = default;
    SongSections(const ListData &data, bool reversed);

    const QList<MediaItemPtr> &songs() const { return songs_; }
    int count() const { return static_cast<int>(songs_.size()); }
    const QStringList &letters() const { return letters_; } // one for each section
    int sectionCount() const { return static_cast<int>(letters_.size()); }
    int rowsOf(int section) const { return indexOf({section + 1, 0}) - indexOf({section, 0}); }

    int indexOf(IndexPath path) const { return begins_.value(path.section, count()) + path.row; } // from 0
    IndexPath pathOf(int index) const;
    MediaItemPtr songAt(IndexPath path) const { return songs_.value(indexOf(path)); }

    // The last one of a song that stands in the list twice.
    std::optional<IndexPath> findBySongId(int songId) const;
    std::optional<IndexPath> findByOnlineSongId(int onlineSongId) const;

private:
    std::optional<IndexPath> find(int (MediaItem::*idOf)() const noexcept, int id) const;

    QList<MediaItemPtr> songs_;
    QList<int> begins_;
    QStringList letters_;
};

// The songs that are checked in edit mode, in the order in which they were.
class CheckedSongs {
public:
    bool contains(const MediaItem &song) const { return order_.contains(song.songId()); }
    void toggle(const MediaItem &song);
    void check(const QList<MediaItemPtr> &songs);
    void clear() { order_.clear(); }
    // Their records among these, which may be newer than the ones that were checked.
    QList<MediaItemPtr> among(QList<MediaItemPtr> songs) const;

private:
    QHash<int, int> order_; // by song id
    int checks_ = 0;
};
