#include "foundation/storage/SettingsDictionary.h"
#include "support/ManySongFiles.h"
#include "support/SongWithLyric.h"
#include "support/TemporaryHome.h"
#include "support/VirtualScreen.h"

#include <QElapsedTimer>
#include <QThread>
#include <benchmark/benchmark.h>

namespace {

constexpr QRect Column(0, 260, 170, 290); // the rows of the master column
constexpr QRect Rows(200, 350, 300, 300); // of the list of songs

// The songs of Documents have been read, and one of them was played last.
void endFormerSession(int songId) {
    readSongFiles();
    changeSetting("ListCategoryForLastPlayback", "ListTypeAllSong");
    changeSetting("ListTitleForLastPlayback",
                  ListManager::sharedListManager().mediaLists().first()->listName);
    changeSetting("SongIdForLastPlayback", songId);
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
    endFormerSession(static_cast<int>(writeManySongs().size() / 2));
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

// The share of a core that the real program takes on the lyric page,
// with the sound and the way to the X server.
void movingLyric(benchmark::State &state, int scale) {
    constexpr int Seconds = 20;
    const TemporaryHome home;
    songWithLyric();
    endFormerSession(1);
    const VirtualScreen screen(QSize(1280, 900) * scale);
    QProcess orvan;
    screen.adopt(orvan, {{"ORVAN_HOME", Home::path()},
                         {"ORVAN_AUDIO", "silent"},
                         {"QT_SCALE_FACTOR", QString::number(scale)}});
    orvan.start(ORVAN, QStringList());
    const auto at = [&](int x, int y, const char *action) {
        screen.xdotool(QStringLiteral("mousemove %1 %2 %3").arg(x * scale).arg(y * scale).arg(action));
        QThread::sleep(1);
    };
    QThread::sleep(3);
    at(867, 730, "click 1");                       // play
    at(38, 730, "click 1");                        // the cover in the bar
    at(512, 300, "click --repeat 8 --delay 20 7"); // the wheel, to the next page
    const QRect lyric(QPoint(312, 200) * scale, QSize(400, 300) * scale);
    const QImage first = screen.picture(lyric);

    const double before = processorMilliseconds(orvan);
    for (auto _ : state)
        QThread::sleep(Seconds);
    state.counters["percent_of_core"] = (processorMilliseconds(orvan) - before) / 10 / Seconds;
    if (screen.picture(lyric) == first)
        state.SkipWithError("no lyric has moved");
    orvan.terminate();
    orvan.waitForFinished();
}

BENCHMARK_CAPTURE(movingLyric, scale_1, 1)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(movingLyric, scale_2, 2)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(start)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);

} // namespace
