#pragma once

#include <QApplication>
#include <algorithm>
#include <ctime>
#include <vector>

// For benchmarks of views: an application without a desktop or speakers.
// The first call settles the pixels a point.
inline void startOffscreenApplication(int scale = 2) {
    static int count = 1;
    static char name[] = "benchmark";
    static char *arguments[] = {name, nullptr};
    if (qApp)
        return;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_SCALE_FACTOR", QByteArray::number(scale));
    qputenv("ORVAN_AUDIO", "silent");
    new QApplication(count, arguments);
}

// As the first base of a fixture that makes views.
template <int Scale = 2>
struct OnOffscreenApplication {
    OnOffscreenApplication() { startOffscreenApplication(Scale); }
};

inline double percentile(std::vector<double> values, std::size_t percent) {
    std::ranges::sort(values);
    return values.at(values.size() * percent / 100);
}

// The processor time that this thread has used.
inline double threadMilliseconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1e3 * static_cast<double>(time.tv_sec) + 1e-6 * static_cast<double>(time.tv_nsec);
}
