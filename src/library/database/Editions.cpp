/*
 * Judges whether a file may take a missing song's place by comparing the lengths of whole groups
 * of songs, not of these two alone. likeness() looks for a result under the folders and albums of
 * the pair; without one, compare() sorts what songsOf() has read from the library and the shelf
 * into groups by number, and weighs these against each other. Songs and results are kept until
 * forget().
 */
#include "library/database/Editions.h"

#include "foundation/text/Text.h"

#include <algorithm>
#include <ranges>

namespace library {

namespace {

// The song may be in either table, so the shelf is asked when songinfo has no album for this id.
const QByteArray OnAlbumOf = "album_id = ifnull((SELECT album_id FROM songinfo WHERE id = ?1),"
                             " (SELECT album_id FROM shelved_songinfo WHERE id = ?1))";

using Comparison = bool (SongTrace::*)(const SongTrace &) const;

// Some of an album's songs, by their numbers. Where the missing song has none, the names of their files tell.
class Numbered {
public:
    explicit Numbered(bool haveNumbers) : haveNumbers_(haveNumbers) {}

    void add(const SongTrace &song) {
        songs_[haveNumbers_ ? QString::number(song.track) : fileNameWithNoExtension(song.name).toCaseFolded()]
            .push_back(&song);
    }
    // Whether most of them are there at their numbers, and far fewer at others: the parts of a book may all
    // be equally long.
    [[nodiscard]] bool areIn(const Numbered &there, Comparison isAsLong) const {
        // This limits the numbers, not the songs: two songs at one number are both looked at.
        constexpr int Some = 100;
        double songs = 0, found = 0, others = 0, foundAtOthers = 0;
        for (const auto &[number, its] : songs_ | std::views::take(Some))
            for (const SongTrace *song : its) {
                ++songs;
                for (const auto &[other, theirs] : there.songs_) {
                    const bool isFound = std::ranges::any_of(theirs, [&](const SongTrace *one) {
                        // A song can be in both groups, and must not be found as its own
                        // counterpart.
                        return one->id != song->id && (song->*isAsLong)(*one);
                    });
                    (other == number ? found : foundAtOthers) += isFound;
                    others += other != number;
                }
            }
        // With the same 10 numbers on both sides and a song at each, others is 90: 9 found in
        // place and 18 elsewhere give .9 > .8 + .05. Where all lengths are alike, the bar is 1.05,
        // which no share can reach. Without songs others is 0 too, so nothing is divided by 0.
        return others > 0 && found / songs > .8 + foundAtOthers / others / 4;
    }

private:
    bool haveNumbers_;
    std::map<QString, std::vector<const SongTrace *>> songs_;
};

} // namespace

Editions::Editions(const Database &database)
    : inLibrary_(database, SongTrace::inLibrary(OnAlbumOf)),
      onShelf_(database, SongTrace::onShelf(OnAlbumOf)) {}

int Editions::likeness(const SongTrace &missing, const SongTrace &file) {
    if (!missing.hasNumberOf(file))
        return 0;
    const bool isNew = file.id > missing.newestSong, isAsLong = missing.isExactlyAsLongAs(file);
    const QStringList albums = {missing.folder,
                                missing.album,
                                missing.artist,
                                file.folder,
                                file.album,
                                QString::number(missing.newestSong),
                                QString::number(isNew),
                                QString::number(isAsLong)};
    const auto known = known_.find(albums);
    return known != known_.end() ? known->second
                                 : known_.emplace(albums, compare(missing, file)).first->second;
}

// Pointers to these songs stay good until forget(): a std::map doesn't move its entries when it
// grows, and both vectors are full before they are handed out.
const Editions::Songs &Editions::songsOf(const SongTrace &song) {
    const auto [album, isNew] = albums_.try_emplace(song.album);
    if (isNew) {
        for (inLibrary_.bind(song.id); inLibrary_.step();)
            album->second.present.emplace_back(inLibrary_);
        for (onShelf_.bind(song.id); onShelf_.step();)
            album->second.missing.emplace_back(onShelf_);
    }
    return album->second;
}

int Editions::compare(const SongTrace &missing, const SongTrace &file) {
    const bool haveNumbers = missing.track != 0, isInPlace = missing.folder == file.folder,
               isNew = file.id > missing.newestSong, mayBeConverted = missing.isExactlyAsLongAs(file);
    Numbered present(haveNumbers), gone(haveNumbers), former(haveNumbers), others(haveNumbers);
    // If newestSong is 500 and the file is number 510 in the same folder, song 480 there is no
    // newcomer and would only blur the picture of what has come.
    const auto hasStayed = [&](const SongTrace &song) {
        return isInPlace && isNew && song.id <= missing.newestSong;
    };
    const auto addToFormer = [&](const SongTrace &song) {
        if (song.folder == missing.folder)
            former.add(song);
        if (mayBeConverted && song.artist == missing.artist)
            others.add(song);
    };
    for (const SongTrace &song : songsOf(file).present)
        if (song.folder == file.folder && !hasStayed(song))
            present.add(song);
    for (const SongTrace &song : songsOf(missing).missing) {
        if (song.folder == missing.folder)
            gone.add(song);
        addToFormer(song);
    }
    for (const SongTrace &song : songsOf(missing).present)
        if (isInPlace || song.folder != file.folder)
            addToFormer(song);
    // Each rip and each shop cuts it a little otherwise. One of the folders may have other discs, too.
    const auto isAsLong = &SongTrace::isAboutAsLongAs;
    // In the missing song's own folder, a file that isn't new has just the songs gone from there
    // to speak for it.
    const bool isCutAnew =
        present.areIn(gone, isAsLong) ||
        ((!isInPlace || isNew) && (present.areIn(former, isAsLong) || former.areIn(present, isAsLong)));
    const bool isConverted = mayBeConverted && present.areIn(others, &SongTrace::isExactlyAsLongAs);
    // Exact lengths count for more than similar ones: 2 against 1, and 3 when both agree.
    return 2 * isConverted + isCutAnew;
}

void Editions::forget() {
    albums_.clear();
    known_.clear();
}

} // namespace library
