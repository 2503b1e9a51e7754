/*
 * Times how the library is brought up to date with the song files on disk: at the first start,
 * with nothing new, after folders were renamed and after all stored times have become invalid.
 * Each benchmark writes its files into a temporary home and, except for the first pass, lets
 * readSongFiles() enter them before the timing. The reading of tags alone serves as a measure for
 * the rest.
 */
#include "library/database/ListDbOperator.h"
#include "support/ManySongFiles.h"
#include "support/TemporaryHome.h"

#include <benchmark/benchmark.h>

namespace {

struct Files {
    explicit Files(int count) : paths(writeManySongs(count)) {}

    // Has to stay before paths: members are built in this order, and the songs are written into
    // this home.
    const TemporaryHome home;
    const QStringList paths;
};

void readingTagsAlone(benchmark::State &state) {
    const Files files(static_cast<int>(state.range()));
    for (auto _ : state)
        for (const auto &path : files.paths)
            benchmark::DoNotOptimize(ConcreteMediaItem::concreteMediaItemWithFilePath(path, {}));
}

void firstPass(benchmark::State &state) {
    for (auto _ : state) {
        state.PauseTiming();
        {
            // The inner braces end the life of the files while the timer is paused, so neither
            // writing nor deleting them is timed.
            const Files files(static_cast<int>(state.range()));
            ListManager::sharedListManager().ensureDBExecutable();
            state.ResumeTiming();
            readSongFiles();
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}

void startWithNothingNew(benchmark::State &state) {
    const Files files(static_cast<int>(state.range()));
    readSongFiles();
    for (auto _ : state)
        readSongFiles();
}

// Their files are read again, and each song keeps its row.
void passAfterAllFoldersWereRenamed(benchmark::State &state) {
    const Files files(static_cast<int>(state.range()));
    readSongFiles();
    const QDir documents(Home::documents());
    for (auto _ : state) {
        state.PauseTiming();
        // The folders are listed once before the loop, so a renamed one doesn't turn up again.
        // Each round adds another letter: "A", "Ax", "Axx".
        for (const auto &folder : documents.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
            QDir().rename(documents.filePath(folder), documents.filePath(folder + u'x'));
        state.ResumeTiming();
        readSongFiles();
    }
}

// It has all files read once more: albums of songs without tags, of which every tenth is missing.
void passAfterAnUpdate(benchmark::State &state) {
    constexpr int Tracks = 20;
    const TemporaryHome home;
    // 50,000 songs make 2500 albums, of which 250 with 5000 songs are removed below.
    const auto albums = static_cast<int>(state.range()) / Tracks;
    const auto folder = [](int album) { return Home::documents() + QString("/Album %1").arg(album); };
    for (int album = 0; album < albums; ++album)
        for (int track = 0; track < Tracks; ++track)
            writeSong(folder(album) + QString("/Track %1.mp3").arg(track),
                      {"", "", "", QString("%1, %2").arg(album).arg(track)});
    readSongFiles();
    for (int album = 0; album < albums; album += 10)
        QDir(folder(album)).removeRecursively();
    // The second pass lets the library notice the removed albums before the timing.
    readSongFiles();
    for (auto _ : state) {
        state.PauseTiming();
        // No file has a negative time, so every song looks changed. The abs() keeps it negative in
        // a further round, where a plain minus would restore the old time.
        ListDbOperator(home.path("Library/ORVAN/ratb"))
            .execute("UPDATE songinfo SET time_modified = -abs(time_modified)");
        state.ResumeTiming();
        readSongFiles();
    }
}

BENCHMARK(readingTagsAlone)->Arg(10000)->Unit(benchmark::kMillisecond)->UseRealTime();
// Each round writes all files anew outside the time, so a single one has to do.
BENCHMARK(firstPass)->Arg(10000)->Arg(50000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(startWithNothingNew)->Arg(50000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(passAfterAllFoldersWereRenamed)
    ->Arg(10000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(1);
BENCHMARK(passAfterAnUpdate)->Arg(50000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

} // namespace
