/*
 * Runs the service as a program, for a player that is started by hand. The service is made first,
 * since the configuration that goes into the home folder holds its address. Afterwards the
 * server's threads answer, and a timer in the main thread prints what they were asked.
 */
#include "stand-in/StandInService.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QTimer>
#include <cstdio>

namespace {

const QMap<QString, Trouble> Troubles = {{"slow", Trouble::Slow},         {"stalling", Trouble::Stalling},
                                         {"failing", Trouble::Failing},   {"hanging-up", Trouble::HangingUp},
                                         {"cut", Trouble::Cut},           {"error-page", Trouble::ErrorPage},
                                         {"refusing", Trouble::Refusing}, {"hostile", Trouble::Hostile}};

bool writeConfiguration(const StandInService &service, const QString &home) {
    QFile file(home + "/services.conf");
    const QByteArray mark = "# Written by the stand-in service.\n";
    // A missing file fails to open and may be written. An existing one needs the mark as its first
    // line, so even an empty one is left alone.
    if (file.open(QIODevice::ReadOnly) && file.readLine() != mark)
        return false; // somebody's own
    // It can't be opened for writing while it is still open for reading.
    file.close();
    // With a folder for them, the downloads of this music stay out of the user's own.
    if (!QDir().mkpath(home + "/Documents/Download") || !file.open(QIODevice::WriteOnly))
        return false;
    file.write(mark);
    const auto lines = service.configuration();
    for (auto line = lines.begin(); line != lines.end(); ++line)
        file.write(QString(line.key() + " = " + line.value() + '\n').toUtf8());
    return true;
}

} // namespace

int main(int argc, char **argv) {
    const QCoreApplication application(argc, argv);
    const QStringList words = application.arguments().mid(1);
    if (words.isEmpty() || words[0].startsWith('-') || (words.size() > 1 && !Troubles.contains(words[1]))) {
        std::printf(
            "Usage: stand-in HOME [TROUBLE [PATH]]\n"
            "Serves until it is stopped, and points the player's home HOME at itself.\nTroubles: %s\n",
            qUtf8Printable(Troubles.keys().join(", ")));
        return 2;
    }
    // Always the same port: the player keeps the addresses of songs.
    StandInService service(qEnvironmentVariable("ORVAN_STAND_IN_PORT", "8642").toInt());
    // Without a second word this is None, and without a third the path is empty, which fits all.
    service.setTrouble(Troubles.value(words.value(1), Trouble::None), words.value(2));
    if (!writeConfiguration(service, words[0])) {
        std::fprintf(stderr, "%s has a services.conf of its own, or can't be written.\n",
                     qUtf8Printable(words[0]));
        return 2;
    }
    std::printf("At %s. Start the player with ORVAN_HOME=%s\n", qUtf8Printable(service.url()),
                qUtf8Printable(words[0]));

    QTimer report;
    // Calls are only ever added, so their number is enough to go on from: with 3 told and 5 in the
    // list, the last two are printed.
    QObject::connect(&report, &QTimer::timeout, [&, told = qsizetype(0)]() mutable {
        for (const auto calls = service.calls(); told < calls.size(); ++told)
            std::printf("%s %s\n", qUtf8Printable(calls[told].method), qUtf8Printable(calls[told].path));
        for (const QString &complaint : service.takeComplaints())
            std::printf("  wrong: %s\n", qUtf8Printable(complaint));
        // Into a pipe or a file the lines would else wait until the buffer is full.
        std::fflush(stdout);
    });
    report.start(200);
    return application.exec();
}
