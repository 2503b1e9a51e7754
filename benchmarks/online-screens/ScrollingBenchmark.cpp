#include "downloads/screens/SongsDownloadController.h"
#include "online-screens/OnlineStage.h"
#include "online-screens/home/OMSongGridController.h"
#include "online-screens/home/SongFirstPublicViewController.h"
#include "online-screens/lists/OMSongListController.h"
#include "online-screens/lists/OMSongsController.h"
#include "online-screens/lists/UserDownloads.h"
#include "platform/core/Bundle.h"
#include "stand-in/Pictures.h"
#include "support/OffscreenApplication.h"

#include <benchmark/benchmark.h>

// A frame of a list that glides, on the pad at two pixels a point. The CPU column is the main thread's.

namespace {

// To and fro over the whole length.
template <class List = UITableView>
void glide(benchmark::State &state, OnlineStage &stage) {
    const auto table = stage.hand.find<List>();
    // The way from the top to the end. It is read only once, so the rows have to be there by now,
    // and more of them than fit into the view.
    const double length = table->contentSize().height() - table->bounds().height();
    double way = 0;
    std::vector<double> costs;
    for (auto _ : state) {
        const double before = threadMilliseconds();
        // 600 rounds go 10,800 points, 1500 rounds 27,000.
        way += 18;
        // Goes down and back up without a jump. With a length of 1000, a way of 900 gives 900,
        // 1100 gives 900 again, and 2000 gives 0.
        table->setContentOffset({0, length - std::abs(length - std::fmod(way, 2 * length))});
        stage.hand.wait(17);
        QCoreApplication::processEvents();
        costs.push_back(threadMilliseconds() - before);
    }
    state.counters["p99_ms"] = percentile(costs, 99);
}

void songList(benchmark::State &state) {
    // The stage's views need the application, so it is started first.
    startOffscreenApplication();
    OnlineStage stage;
    stage.open<OMSongsController>(stage.list(stand_in::AllSongsId));
    if (stage.comesToSee(stand_in::songs().first().title))
        glide(state, stage);
}
BENCHMARK(songList)->Unit(benchmark::kMillisecond)->Iterations(600);

void serveListsWithPictures(OnlineStage &stage, int count, QSize size) {
    // The handler is called when a request comes in, after this function has returned, so it holds
    // copies of count and size.
    stage.service.serve(
        "/orvan",
        [=](stand_in::Call &call) {
            QVariantList entries;
            for (int index = 0; index < count; ++index) {
                auto entry = stand_in::listEntry(*stand_in::listWithId(301), call);
                // All entries are the same list, but each has a picture of its own; otherwise one
                // loaded picture could serve for all rows.
                entry["pic_url"] = call.url(stand_in::coverPath(index, size));
                entries.append(entry);
            }
            return stand_in::success(entries);
        });
}

// Their pictures arrive meanwhile.
void banners(benchmark::State &state) {
    startOffscreenApplication();
    OnlineStage stage;
    serveListsWithPictures(stage, 80, {640, 300});
    stage.open<OMSongListController>(stage.list(stand_in::SongListsId));
    if (stage.comesToSee(stand_in::listWithId(301)->title))
        glide(state, stage);
}
BENCHMARK(banners)->Unit(benchmark::kMillisecond)->Iterations(600);

void tiles(benchmark::State &state) {
    startOffscreenApplication();
    OnlineStage stage;
    serveListsWithPictures(stage, 300, {400, 400});
    stage.open<OMSongGridController>(stage.list(stand_in::SongListsId));
    if (stage.comesToSee(stand_in::listWithId(301)->title))
        glide<UICollectionView>(state, stage);
}
BENCHMARK(tiles)->Unit(benchmark::kMillisecond)->Iterations(600);

void onlineHome(benchmark::State &state) {
    startOffscreenApplication();
    OnlineStage stage;
    const auto home = stage.open<SongFirstPublicViewController>();
    // The view gets its full length only with the loaded categories, and glide() measures it at
    // the start.
    if (RunLoop::runUntil([&] { return home->stateOf(home->Categories) == LoadState::Loaded; }))
        glide<UICollectionView>(state, stage);
}
BENCHMARK(onlineHome)->Unit(benchmark::kMillisecond)->Iterations(600);

void fiveHundredDownloads(benchmark::State &state) {
    startOffscreenApplication();
    OnlineStage stage;
    // Set before the downloads start: their files stall, so the rows stay in the list while it
    // glides.
    stage.service.setTrouble(Trouble::Stalling, "/files/");
    QList<OnlineMusicInfoModel> songs;
    for (int index = 0; index < 500; ++index) {
        // Only 70 different songs are used, in turn, and the next line gives each copy its own id:
        // index 70 is song 1001 again, but with the id 1071.
        songs.append(stage.song(1001 + index % 70));
        songs.last().song_id = 1001 + index;
    }
    UserDownloads::start(UserDownloads::batchOf(songs, 5, {}).tasks);
    stage.show(make<SongsDownloadController>());
    // glide() takes the table that it finds, so the page with the running downloads has to be
    // chosen before.
    stage.choose(Bundle::text("Downloading"));
    glide(state, stage);
}
BENCHMARK(fiveHundredDownloads)->Unit(benchmark::kMillisecond)->Iterations(1500);

} // namespace
