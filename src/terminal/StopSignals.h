#pragma once

#include <QSocketNotifier>
#include <functional>

// SIGINT, SIGHUP and SIGTERM, delivered on the main thread. A second one ends the program at once.
class StopSignals {
public:
    explicit StopSignals(std::function<void()> stopped);

private:
    QSocketNotifier notifier_;
};
