/*
 * Keeps a list's entries in sections chosen by the first character of a text that the caller
 * supplies, and gives them out singly or as flat collections. Adding and removing also adjust
 * count_, which thus equals the number of entries in all sections. The collections of songs all
 * start from mediaCollection(), which walks the sections in order, and then turn or filter its
 * result.
 */
#include "library/lists/ListData.h"

#include <algorithm>

int ListData::getAToZGroupIndexByString(QStringView text) noexcept {
    // Only the 26 plain Latin letters have sections of their own: "beat" goes to 1, while "Über",
    // "7" and an empty text go to 26.
    const char16_t first = text.isEmpty() ? u'\0' : text.front().unicode();
    if (first >= u'A' && first <= u'Z')
        return first - u'A';
    if (first >= u'a' && first <= u'z')
        return first - u'a';
    return SectionCount - 1;
}

void ListData::addObject(ListEntry entry, QStringView indexDescription) {
    sections_[static_cast<size_t>(getAToZGroupIndexByString(indexDescription))].push_back(std::move(entry));
    ++count_;
}

void ListData::removeObjectByGroup(int section, int row) {
    if (!objectByGroup(section, row))
        return;
    Section &entries = sections_[static_cast<size_t>(section)];
    // The rows behind it move up by one, so a caller that removes several from a section should
    // begin with the last.
    entries.erase(entries.begin() + row);
    --count_;
}

const ListData::Section *ListData::mediasByGroupIndex(int section) const noexcept {
    return section >= 0 && section < SectionCount ? &sections_[static_cast<size_t>(section)] : nullptr;
}

// The pointer leads into the section's vector and holds only until entries are added to that
// section or removed from it.
const ListEntry *ListData::objectByGroup(int section, int row) const noexcept {
    const Section *entries = mediasByGroupIndex(section);
    return entries && row >= 0 && static_cast<size_t>(row) < entries->size()
               ? &(*entries)[static_cast<size_t>(row)]
               : nullptr;
}

QList<MediaItemPtr> ListData::mediaCollection() const {
    QList<MediaItemPtr> songs;
    songs.reserve(count_);
    for (const Section &section : sections_)
        for (const ListEntry &entry : section)
            if (entry.song)
                songs.append(entry.song);
    return songs;
}

QList<MediaItemPtr> ListData::descMediaCollection() const {
    QList<MediaItemPtr> songs = mediaCollection();
    std::reverse(songs.begin(), songs.end());
    return songs;
}

QList<ListPtr> ListData::listCollection() const {
    QList<ListPtr> lists;
    for (const Section &section : sections_)
        for (const ListEntry &entry : section)
            if (entry.list)
                lists.append(entry.list);
    return lists;
}

QList<MediaItemPtr> ListData::iPodSongs() const {
    QList<MediaItemPtr> songs = mediaCollection();
    songs.removeIf(
        [](const MediaItemPtr &song) { return song->locationType() != LocationType::MediaLibrary; });
    return songs;
}

QList<qint64> ListData::iPodSongsWithPersistentID() const {
    QList<qint64> ids;
    // A song without a persistent id gives 0 rather than being left out, so the ids match
    // iPodSongs() place by place.
    for (const auto &song : iPodSongs())
        ids.append(song->persistentID().value_or(0));
    return ids;
}

QStringList ListData::songFilePathInDocumentsFromComputer() const {
    QStringList paths;
    for (const auto &song : mediaCollection())
        if (song->locationType() == LocationType::HomeRelative ||
            song->locationType() == LocationType::AbsolutePath)
            paths.append(song->contentOfURL());
    return paths;
}
