#include "library/records/ConcreteMediaItem.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/RunLoop.h"
#include "support/TaggedSong.h"
#include "support/TemporaryHome.h"

#include <benchmark/benchmark.h>

namespace {

// A home with so many tagged files, 20 in a folder.
class Files {
public:
    explicit Files(int count) {
        for (int number = 0; number < count; ++number) {
            const auto album = QStringLiteral("Album %1").arg(number / 20);
            paths.append(QStringLiteral("%1/%2/%3.mp3").arg(Home::documents(), album).arg(number));
            writeSong(paths.last(), {QStringLiteral("Song %1").arg(number),
                                     QStringLiteral("Artist %1").arg(number / 100), album});
        }
    }

    QStringList paths;

private:
    TemporaryHome home_;
};

void pass() {
    auto &synchronization = SongsSynchronizationManager::sharedSynchronizedManager();
    RunLoop::runUntil([&] { return synchronization.isSynchronizationFinished(); }, std::chrono::minutes(5));
    SongsSynchronizationManager::releasesharedInstance();
}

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
            const Files files(static_cast<int>(state.range()));
            ListManager::sharedListManager().ensureDBExecutable();
            state.ResumeTiming();
            pass();
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}

void startWithNothingNew(benchmark::State &state) {
    const Files files(static_cast<int>(state.range()));
    pass();
    for (auto _ : state)
        pass();
}

BENCHMARK(readingTagsAlone)->Arg(10000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(firstPass)->Arg(10000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(startWithNothingNew)->Arg(50000)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
