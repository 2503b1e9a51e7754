#pragma once

#include <QProcess>
#include <csignal>
#include <sys/prctl.h>

// A session bus of the test program's own. It must be there before anything asks for the session bus, and
// stays until the program ends, since a program connects to its bus only once.
class PrivateBus {
public:
    PrivateBus() {
        static const auto *daemon = start();
        static_cast<void>(daemon);
    }

private:
    static QProcess *start() {
        auto *daemon = new QProcess;
        daemon->setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
        daemon->start(QStringLiteral("dbus-daemon"), {QStringLiteral("--session"), QStringLiteral("--nofork"),
                                                      QStringLiteral("--print-address")});
        if (daemon->waitForStarted() && daemon->waitForReadyRead())
            qputenv("DBUS_SESSION_BUS_ADDRESS", daemon->readLine().trimmed());
        return daemon;
    }
};
