#pragma once

#include <QSocketNotifier>
#include <functional>

// Ctrl-C, the end of the terminal and a polite kill, told on the main thread. A second one ends the program
// at once.
class StopSignals {
public:
    explicit StopSignals(std::function<void()> stopped);

private:
    QSocketNotifier notifier_;
};
