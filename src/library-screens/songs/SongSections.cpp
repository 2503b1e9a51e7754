/*
 * Maps between a flat song index and the section and row of a table, and keeps the order in which
 * songs are checked. Empty sections are skipped, so table sections differ from the group numbers
 * of the list data.
 */
#include "library-screens/songs/SongSections.h"

#include "library-screens/LetteredListController.h"

SongSections::SongSections(const ListData &data, bool reversed)
    : songs_(reversed ? data.descMediaCollection() : data.mediaCollection()) {
    int begin = 0;
    for (int step = 0; step < ListData::SectionCount; ++step) {
        // Reversed lists walk the groups from last to first, to match the descending songs taken
        // above.
        const int section = reversed ? ListData::SectionCount - 1 - step : step;
        const auto rows = static_cast<int>(data.mediasByGroupIndex(section)->size());
        if (rows == 0)
            continue;
        letters_.append(letterOfSection(section));
        // Groups of 3, 0 and 2 songs give the begins 0 and 3.
        begins_.append(std::exchange(begin, begin + rows));
    }
}

IndexPath SongSections::pathOf(int index) const {
    // The last begin not above the index wins: with begins 0 and 3, index 2 is section 0, row 2,
    // and index 3 is section 1, row 0.
    const auto section = static_cast<int>(std::ranges::upper_bound(begins_, index) - begins_.begin()) - 1;
    return {section, index - begins_.value(section)};
}

std::optional<IndexPath> SongSections::find(int (MediaItem::*idOf)() const noexcept, int id) const {
    for (int index = count() - 1; index >= 0; --index)
        if ((*songs_[index].*idOf)() == id)
            return pathOf(index);
    return std::nullopt;
}

std::optional<IndexPath> SongSections::findBySongId(int songId) const {
    return find(&MediaItem::songId, songId);
}

std::optional<IndexPath> SongSections::findByOnlineSongId(int onlineSongId) const {
    return find(&MediaItem::onlineSongId, onlineSongId);
}

void CheckedSongs::toggle(const MediaItem &song) {
    // A song that is unchecked and checked again gets a new, higher number and so moves to the
    // end.
    if (!order_.remove(song.songId()))
        order_.insert(song.songId(), ++checks_);
}

void CheckedSongs::check(const QList<MediaItemPtr> &songs) {
    for (const auto &song : songs)
        if (!contains(*song))
            order_.insert(song->songId(), ++checks_);
}

QList<MediaItemPtr> CheckedSongs::among(QList<MediaItemPtr> songs) const {
    songs.removeIf([this](const MediaItemPtr &song) { return !contains(*song); });
    std::ranges::sort(songs, {}, [this](const MediaItemPtr &song) { return order_.value(song->songId()); });
    return songs;
}
