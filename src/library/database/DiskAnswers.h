#pragma once

#include <QHash>
#include <QString>
#include <QStringList>

namespace library {

// What a change to the library needs to know of files. It holds up everybody else who has one, and a disk may
// be asleep or far away. So the change is made with what is known, and each other file passes for unchanged;
// if it has asked for any, it is undone, and made anew when their disk has answered.
class DiskAnswers {
public:
    [[nodiscard]] bool exists(const QString &path) { return of(path).exists; }
    [[nodiscard]] bool isGone(const QString &path) { return of(path).isGone; }
    // Of this size, and last changed so many seconds after the beginning of 2001.
    [[nodiscard]] bool isStill(const QString &path, qint64 size, qint64 modified);

    [[nodiscard]] bool areEnough() const { return unknown_.isEmpty(); }
    // Outside the change. False when it had all that it needed.
    bool ask();

private:
    struct File {
        bool exists = true;
        bool isGone = false;
        qint64 size = -1; // unknown
        qint64 modified = 0;
    };
    const File &of(const QString &path);

    QHash<QString, File> known_;
    QStringList unknown_;
};

} // namespace library
