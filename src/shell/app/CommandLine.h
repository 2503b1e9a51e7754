#pragma once

#include "shell/app/Floors.h"

#include <QStringList>
#include <QUrl>
#include <span>

// What the program was started for.
struct CommandLine {
    // What may follow the program's name.
    static constexpr char Usage[] = "[--idiom pad|phone] [FOLDER | orvan://... | SONG...]\n"
                                    "  --idiom pad|phone    the layout of the window\n"
                                    "  FOLDER               makes that folder your music\n"
                                    "  orvan://...          opens that address in the player\n"
                                    "  SONG...              plays just these songs, in the terminal\n";

    [[nodiscard]] static CommandLine read(std::span<const char *const> arguments); // those after its name
    // What opens the same window again. The folder is remembered, and what was heard isn't played once more.
    [[nodiscard]] QStringList forSession(const QString &name) const;

    Idiom idiom = Idiom::Pad;
    QString folder; // at most one of these three
    QUrl address;
    QStringList songs;
    [[nodiscard]] QList<QUrl> addresses() const; // of the last two
    QByteArray session; // the desktop's name for the log-in that opens again what a log-out has closed
    bool asksForHelp = false;
    QString mistake;
};
