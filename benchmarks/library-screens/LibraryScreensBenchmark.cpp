/*
 * Times the library's screens as a user meets them: opening a list, scrolling it, typing into its
 * search and tapping a song. Each benchmark builds a LargeLibrary, shows its screens on that stage
 * and does by hand what the event loop would do, making frames and processing events. What has to
 * happen between two rounds, such as closing a screen or emptying the queue, is done while the
 * timer is paused and is left to settle before it goes on.
 */
#include "library-screens/SongsAhead.h"
#include "library-screens/songs/NSongsController.h"
#include "library-screens/tabs/NArtistsController.h"
#include "library/lists/ListManager.h"
#include "look/JoinLook.h"
#include "pictures/PictureManager.h"
#include "playback/player/AuMusicPlayer.h"
#include "support/ManySongs.h"
#include "support/OffscreenApplication.h"
#include "support/Stage.h"
#include "support/TaggedSong.h"

#include <benchmark/benchmark.h>

// With 50,000 songs, on a pad at two pixels a point. The CPU column is the main thread's.

namespace {

ListManager &theLibrary() {
    return ListManager::sharedListManager();
}

// Bases are built in the order they are named, so the application is there before the stage, and
// both before the songs are added.
struct LargeLibrary : OnOffscreenApplication<>, Stage {
    LargeLibrary() {
        addManySongs();
        theLibrary().setNeedNotify(true);
        joinLook();
    }
};

ScreenPtr allSongs() {
    return make<NSongsController>(theLibrary().permanentListByPermanentListType(PermanentList::AllSong));
}

ScreenPtr allArtists() {
    return make<NArtistsController>();
}

ScreenPtr allAlbums() {
    return make<NAlbumsController>();
}

// After a change that the library announces the songs are read ahead; after another, the tap has to wait.
enum class Change { None, Announced, Silent };

// From the tap to the first frame with its rows.
void openList(benchmark::State &state, ScreenPtr (*screen)(), Change change) {
    LargeLibrary stage;
    stage.show(make<NBaseFrameController>());
    SongsAhead::shared().read();
    // Flips with every update, so that each one writes a value that differs from the last.
    bool flag = false;
    const auto open = [&] {
        // The screen is built within the time, since a tap has to do that too.
        Stage::stack()->topViewController()->push(screen());
        stage.window->composer().makeFrame();
    };
    const auto close = [&] {
        // Work that the opened screen still has to do ends here, outside the time.
        stage.settle();
        Stage::stack()->popToRootViewController();
        if (change != Change::None)
            theLibrary().updateSongInfo(1, flag = !flag);
        if (change == Change::Announced)
            Notices::KNotificationListNotify.post({KListMayBeChangeSongs, ListChangeSubtype::None, {}});
        // Lets the closing, and any reading that the notice set off, finish before the timer goes
        // on.
        stage.settle();
    };
    // An opening that isn't timed: it fills what is only filled once, and gives the first close()
    // a screen to close.
    open();
    for (auto _ : state) {
        state.PauseTiming();
        close();
        state.ResumeTiming();
        open();
    }
}

void scrollFrames(benchmark::State &state, ScreenPtr (*screen)()) {
    LargeLibrary stage;
    auto &covers = PictureManager::sharedPictureManager().imageCaches().covers;
    // The covers are put into the cache beforehand, so that scrolling paints pictures instead of
    // loading them. The hue follows from the id: 725 gives 725 % 360 = 5.
    for (const auto &album : ListUtily::allAlbumCollections().first(400)) {
        QImage pixels(114, 114, QImage::Format_RGB32);
        pixels.fill(QColor::fromHsv(album->listid % 360, 120, 200));
        covers.insert("album " + QString::number(album->listid), UIImage(pixels, 2));
    }
    const auto shown = std::static_pointer_cast<NBaseListController>(screen());
    stage.show(shown);
    std::vector<double> costs;
    for (auto _ : state) {
        const double before = threadMilliseconds();
        // 30 points a frame make 18,000 points in 600 rounds; the list doesn't turn back.
        shown->tableView()->setContentOffset(shown->tableView()->contentOffset() + QPointF(0, 30));
        stage.hand.wait(17);
        QCoreApplication::processEvents();
        costs.push_back(threadMilliseconds() - before);
    }
    // An average hides single slow frames. Of 600 frames about six cost more than this value.
    state.counters["p99_ms"] = percentile(costs, 99);
}

// While the queue is from this list.
void typeLetter(benchmark::State &state, const char *text) {
    LargeLibrary stage;
    const auto songs = std::static_pointer_cast<NSongsController>(allSongs());
    stage.show(songs);
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    player.setPlayerList(std::make_shared<ListTypeNormal>(songs->list()), songs->sections().songs());
    for (auto _ : state) {
        state.PauseTiming();
        // Takes back the search of the last round, so that each letter is typed into the whole
        // list.
        songs->reloadTableWhenSearch({});
        stage.settle();
        state.ResumeTiming();
        songs->reloadTableWhenSearch(QString::fromUtf8(text));
        stage.window->composer().makeFrame();
        QCoreApplication::processEvents();
    }
}

// Real time, from the tap until the player says that it plays; each time with a new queue.
void tapUntilHeard(benchmark::State &state) {
    LargeLibrary stage;
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    const auto songs = std::static_pointer_cast<NSongsController>(allSongs());
    stage.show(songs);
    const auto song = songs->sections().songs().at(3);
    // Puts real sound where the library expects the file of this song, the one that is tapped
    // below.
    writeFile(song->absoluteUrl().toLocalFile(), testSound());
    for (auto _ : state) {
        state.PauseTiming();
        player.stop();
        player.setPlayerList(nullptr, {});
        // The player must have left the state Playing, or the wait after the tap would end at once
        // with the state of the round before.
        RunLoop::runUntil([&] { return player.playbackStatus() != PlaybackStatus::Playing; });
        stage.settle();
        state.ResumeTiming();
        songs->didSelect(*songs->tableView(), songs->sections().pathOf(3));
        if (!RunLoop::runUntil([&] { return player.playbackStatus() == PlaybackStatus::Playing; }))
            state.SkipWithError("it doesn't play");
    }
    // The player is shared and would otherwise play on during the next benchmark.
    player.pause();
}

// With a fixed count the function is called once. Without it the benchmark library would call it
// repeatedly to find a count, and each call would build the large library again.
#define IN_MILLISECONDS(iterations) Unit(benchmark::kMillisecond)->Iterations(iterations)
BENCHMARK_CAPTURE(openList, songs, allSongs, Change::None)->IN_MILLISECONDS(10);
BENCHMARK_CAPTURE(openList, songs_after_change, allSongs, Change::Announced)->IN_MILLISECONDS(10);
BENCHMARK_CAPTURE(openList, songs_read_anew, allSongs, Change::Silent)->IN_MILLISECONDS(10);
BENCHMARK_CAPTURE(openList, artists, allArtists, Change::Silent)->IN_MILLISECONDS(10);
BENCHMARK_CAPTURE(openList, albums, allAlbums, Change::Silent)->IN_MILLISECONDS(10);
BENCHMARK_CAPTURE(scrollFrames, songs, allSongs)->IN_MILLISECONDS(600);
BENCHMARK_CAPTURE(scrollFrames, albums_with_covers, allAlbums)->IN_MILLISECONDS(600);
BENCHMARK(tapUntilHeard)->IN_MILLISECONDS(10);
BENCHMARK_CAPTURE(typeLetter, common, "a")->IN_MILLISECONDS(10);
BENCHMARK_CAPTURE(typeLetter, chinese, "月")->IN_MILLISECONDS(10);

} // namespace
