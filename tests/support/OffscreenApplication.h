#pragma once

#include <QApplication>
#include <ctime>

// For benchmarks of views: an application without a desktop, at two pixels a point.
inline void startOffscreenApplication() {
    static int count = 1;
    static char name[] = "benchmark";
    static char *arguments[] = {name, nullptr};
    if (qApp)
        return;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_SCALE_FACTOR", "2");
    new QApplication(count, arguments);
}

// The processor time that this thread has used.
inline double threadMilliseconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1e3 * static_cast<double>(time.tv_sec) + 1e-6 * static_cast<double>(time.tv_nsec);
}
