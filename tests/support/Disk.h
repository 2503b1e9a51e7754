#pragma once

#include <QFile>
#include <QTemporaryDir>
#include <sys/mount.h>

// A disk in memory. It is put in at a folder and taken away with all that it holds, as often as one likes.
class Disk {
public:
    Disk() : isMade_(mount("tmpfs", place_.constData(), "tmpfs", 0, nullptr) == 0) {}
    ~Disk() {
        takeAway();
        if (isMade_)
            umount2(place_.constData(), MNT_DETACH);
    }
    Disk(const Disk &) = delete;
    Disk &operator=(const Disk &) = delete;

    // False where nothing may be mounted.
    [[nodiscard]] bool putIn(const QString &folder) {
        takeAway();
        const QByteArray path = QFile::encodeName(folder);
        if (isMade_ && mount(place_.constData(), path.constData(), nullptr, MS_BIND, nullptr) == 0)
            folder_ = path;
        return !folder_.isNull();
    }
    [[nodiscard]] bool isIn(const QString &folder) const { return folder_ == QFile::encodeName(folder); }
    void takeAway() {
        if (!folder_.isNull())
            umount2(folder_.constData(), MNT_DETACH);
        folder_ = {};
    }

private:
    const QTemporaryDir directory_;
    const QByteArray place_ = QFile::encodeName(directory_.path()); // there it always stands
    const bool isMade_;
    QByteArray folder_;
};
