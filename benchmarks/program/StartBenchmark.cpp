#include "foundation/storage/SettingsDictionary.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "support/TaggedSong.h"
#include "support/TemporaryHome.h"
#include "support/VirtualScreen.h"

#include <QElapsedTimer>
#include <QThread>
#include <benchmark/benchmark.h>

namespace {

constexpr int Songs = 50000;
constexpr QRect Column(0, 260, 170, 290); // the rows of the master column
constexpr QRect Rows(200, 350, 300, 300); // of the list of songs

// A home whose songs have been read, and were played last.
void fillHome() {
    for (int number = 0; number < Songs; ++number) {
        const auto album = QStringLiteral("Album %1").arg(number / 20);
        writeSong(
            QStringLiteral("%1/%2/%3.mp3").arg(Home::documents(), album).arg(number),
            {QStringLiteral("Song %1").arg(number), QStringLiteral("Artist %1").arg(number / 100), album});
    }
    auto &library = ListManager::sharedListManager();
    library.ensureDBExecutable();
    const auto &pass = SongsSynchronizationManager::sharedSynchronizedManager();
    RunLoop::runUntil([&] { return pass.isSynchronizationFinished(); }, std::chrono::minutes(10));
    changeSetting("ListCategoryForLastPlayback", "ListTypeAllSong");
    changeSetting("ListTitleForLastPlayback", library.mediaLists().first()->listName);
    changeSetting("SongIdForLastPlayback", Songs / 2);
    TemporaryHome::restart();
}

double processorMilliseconds(const QProcess &process) {
    clockid_t clock{};
    timespec time{};
    clock_getcpuclockid(static_cast<pid_t>(process.processId()), &clock);
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// What a wait would be on a machine that has nothing else to do.
double mainThreadMilliseconds(const QProcess &process) {
    QFile statistics(QStringLiteral("/proc/%1/schedstat").arg(process.processId()));
    statistics.open(QIODevice::ReadOnly);
    return statistics.readAll().split(' ').first().toDouble() / 1e6;
}

// The real program, watched on its screen. The time is that to the first picture. A part of it is there
// when it has changed for the last time.
void start(benchmark::State &state) {
    const TemporaryHome home;
    fillHome();
    const VirtualScreen screen;
    const auto count = [&](const char *name, double value) {
        state.counters.try_emplace(name, 0, benchmark::Counter::kAvgIterations).first->second.value += value;
    };
    for (auto _ : state) {
        QProcess orvan;
        screen.adopt(orvan, {{"ORVAN_HOME", Home::path()}, {"ORVAN_AUDIO", "silent"}});
        QElapsedTimer watch;
        watch.start();
        orvan.start(ORVAN, QStringList());
        struct {
            QRect area;
            QImage shown = {};
            double lastChange = 0; // ms
            double work = 0;
        } column{Column}, rows{Rows};
        for (; watch.elapsed() < 6000; QThread::msleep(4))
            for (auto *part : {&column, &rows})
                if (const QImage now = screen.picture(part->area); std::exchange(part->shown, now) != now) {
                    part->lastChange = static_cast<double>(watch.elapsed());
                    part->work = mainThreadMilliseconds(orvan);
                }
        state.SetIterationTime(column.lastChange / 1e3);
        count("list_ms", rows.lastChange);
        count("picture_cpu_ms", column.work);
        count("list_cpu_ms", rows.work);

        const double before = processorMilliseconds(orvan);
        QThread::sleep(2);
        count("rest_cpu_ms_per_s", (processorMilliseconds(orvan) - before) / 2);

        watch.restart();
        orvan.terminate();
        orvan.waitForFinished();
        count("end_ms", static_cast<double>(watch.elapsed()));
        screen.xdotool("getmouselocation"); // the server has taken the window away when it answers
    }
}

BENCHMARK(start)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);

} // namespace
