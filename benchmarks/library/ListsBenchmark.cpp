/*
 * Times the library's lists on a database with many songs: reading their contents, searching, and
 * adding or changing songs. All benchmarks share one Library, made at the first use in a temporary
 * directory, so what one of them changes is still there for those after it. Some time only the
 * reading, others the writing, and others the reading that a change makes necessary.
 */
#include "library/lists/ListManager.h"
#include "platform/core/Home.h"
#include "support/ManySongs.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

class Library {
public:
    // Filling the database takes long, so it is done once for the whole program and not for each
    // benchmark.
    static Library &shared() {
        static Library library;
        return library;
    }

    ListManager manager;
    QList<MediaItemPtr> songs = manySongs(); // as files give them

private:
    Library() {
        // The path has to be set before the database is made, so that it lands in the temporary
        // directory.
        Home::setPath(home_.path());
        manager.ensureDBExecutable();
        manager.addNewMediaItems(songs);
    }

    QTemporaryDir home_;
};

void contents(benchmark::State &state, PermanentList type, const char *search = "") {
    const ListManager &manager = Library::shared().manager;
    const auto list = manager.permanentListByPermanentListType(type);
    list->searchText = QString::fromUtf8(search);
    int count = 0;
    for (auto _ : state)
        count = manager.listDataOfMediaList(*list)->detailItemCount();
    // Times can only be compared between runs that found equally many rows, so the number is shown
    // beside them.
    state.SetLabel(std::to_string(count) + " rows");
}

void listScreen(benchmark::State &state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(Library::shared().manager.mediaLists());
}

void oneFixedList(benchmark::State &state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(
            Library::shared().manager.permanentListByPermanentListType(PermanentList::Favorite));
}

// What the first look after a change costs.
void allSongsAnew(benchmark::State &state, GroupBy group) {
    ListManager &manager = Library::shared().manager;
    const auto list = manager.permanentListByPermanentListType(PermanentList::AllSong);
    // Static, because the function is called several times. A variable that began anew with false
    // could write the value that the song already has, and nothing would have changed.
    static bool isChanged = false;
    for (auto _ : state) {
        state.PauseTiming();
        // The change itself isn't timed, only the reading that it makes necessary.
        manager.updateSongInfo(1, isChanged = !isChanged);
        state.ResumeTiming();
        benchmark::DoNotOptimize(manager.listDataOfMediaList(*list, group));
    }
}

// With what its row in the list of all songs and the list itself then cost.
void heart(benchmark::State &state) {
    Library &library = Library::shared();
    const auto favorites = library.manager.permanentListByPermanentListType(PermanentList::Favorite);
    const auto all = library.manager.permanentListByPermanentListType(PermanentList::AllSong);
    int song = 0;
    for (auto _ : state) {
        // Each round takes the next id, so it adds a song that isn't among the favorites yet.
        library.manager.addMediaItemWithId(++song, favorites);
        benchmark::DoNotOptimize(library.manager.listDataOfMediaList(*all));
    }
}

void songsWithoutChanges(benchmark::State &state) {
    Library &library = Library::shared();
    // These are the very songs that the constructor added, so this is the cost of finding that
    // there is nothing to do.
    for (auto _ : state)
        library.manager.addNewMediaItems(library.songs);
}

void songsWithChanges(benchmark::State &state) {
    Library &library = Library::shared();
    for (auto _ : state) {
        // Moves every time on by a second, so each round differs from what the last one stored.
        // The cast needs all songs to be ConcreteMediaItem. This loop is part of the time.
        for (const auto &song : library.songs)
            static_cast<ConcreteMediaItem &>(*song).setTimeModified(
                static_cast<ConcreteMediaItem &>(*song).timeModified().addSecs(1));
        library.manager.addNewMediaItems(library.songs);
    }
}

// Benchmarks run in the order of these lines. Those that only read come first, and the one that
// changes all songs is the last.
BENCHMARK_CAPTURE(contents, all_songs, PermanentList::AllSong)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, all_artists, PermanentList::AllArtist)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, all_albums, PermanentList::AllAlbum)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, search_one_letter, PermanentList::AllSong, "e")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, search_two_letters, PermanentList::AllSong, "lo")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, search_word, PermanentList::AllSong, "love")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(contents, search_chinese, PermanentList::AllSong, "月亮")->Unit(benchmark::kMillisecond);
BENCHMARK(listScreen)->Unit(benchmark::kMillisecond);
BENCHMARK(oneFixedList)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(allSongsAnew, by_title, GroupBy::Title)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(allSongsAnew, by_artist, GroupBy::Artist)->Unit(benchmark::kMillisecond);
// A fixed count has the function called just once; a second call would start again at the first
// song, which is then a favorite already.
BENCHMARK(heart)->Unit(benchmark::kMillisecond)->Iterations(100);
BENCHMARK(songsWithoutChanges)->Unit(benchmark::kMillisecond);
BENCHMARK(songsWithChanges)->Unit(benchmark::kMillisecond);

} // namespace
