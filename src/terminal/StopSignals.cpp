/*
 * Brings a signal from its handler to the event loop: the handler writes one byte to a pipe, and
 * the notifier at the other end calls back.
 */
#include "terminal/StopSignals.h"

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace {

int writeEnd = -1;

int openPipe() {
    int ends[2] = {-1, -1};
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return -1;
    writeEnd = ends[1];
    return ends[0];
}

void tell(int signal) {
    // From here on the same signal has its default action, even if the event loop hangs.
    std::signal(signal, SIG_DFL);
    [[maybe_unused]] const auto written = write(writeEnd, "", 1);
}

} // namespace

StopSignals::StopSignals(std::function<void()> stopped) : notifier_(openPipe(), QSocketNotifier::Read) {
    QObject::connect(&notifier_, &QSocketNotifier::activated, &notifier_, [this, stop = std::move(stopped)] {
        // The byte is never read, so the pipe would go on waking the notifier.
        notifier_.setEnabled(false);
        stop();
    });
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        std::signal(signal, tell);
}
