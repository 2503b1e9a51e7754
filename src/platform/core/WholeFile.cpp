#include "platform/core/WholeFile.h"

#include "platform/core/RunLoop.h"
#include "platform/core/Singleton.h"
#include "platform/core/Warning.h"

#include <QFile>
#include <QFileInfo>
#include <QSet>
#include <QThread>
#include <cerrno>
#include <filesystem>
#include <unistd.h>

namespace {

struct Refused {
    std::mutex lock; // guards the rest
    QSet<QString> files;
    bool isDiskAway = false; // somebody has waited for it in vain
};

WarningValue shownName(const QString &path) {
    WarningValue name(path);
    name.harmless = QFileInfo(path).fileName();
    return name;
}

// A disk that doesn't answer may well have it.
bool mayBeThere(const QString &path) {
    using std::filesystem::file_type;
    std::error_code error;
    const auto type = std::filesystem::status(QFile::encodeName(path).toStdString(), error).type();
    return type != file_type::not_found && type != file_type::directory;
}

// One long wait is enough: the next file most likely lies on the same disk. What the user may not read stays
// forbidden.
bool isWorthWaiting(const QString &path, Milliseconds since) {
    if (access(QFile::encodeName(path).constData(), R_OK) != 0 && errno == EACCES)
        return false;
    auto &refused = Singleton<Refused>::get();
    const std::lock_guard guard(refused.lock);
    refused.isDiskAway = refused.isDiskAway || RunLoop::now() - since >= std::chrono::seconds(5);
    return !refused.isDiskAway;
}

void leaveAlone(const QString &path) {
    auto &refused = Singleton<Refused>::get();
    {
        const std::lock_guard guard(refused.lock);
        if (refused.files.contains(path))
            return;
        refused.files.insert(path);
    }
    warn("% can't be read, and is left as it is.", {shownName(path)});
}

} // namespace

QByteArray readWhole(const QString &path) {
    const auto begin = RunLoop::now();
    for (;;) {
        QFile file(path);
        if (file.open(QIODevice::ReadOnly)) {
            QByteArray contents("");
            for (auto part = file.readAll(); !part.isEmpty(); part = file.readAll())
                contents += part; // a disk that goes away in the middle is noticed by asking for the rest
            if (file.error() == QFile::NoError)
                return contents;
        }
        if (!mayBeThere(path))
            return {};
        if (!isWorthWaiting(path, begin)) {
            leaveAlone(path);
            return {};
        }
        QThread::msleep(20);
    }
}

bool isLeftAlone(const QString &path) {
    auto &refused = Singleton<Refused>::get();
    const std::lock_guard guard(refused.lock);
    return refused.files.contains(path);
}

void setDamagedFileAside(const QString &path, const QByteArray &contents) {
    const auto again = contents.isEmpty() ? QByteArray() : readWhole(path);
    if (again.isNull())
        return;
    if (again != contents) // the disk isn't sure of them itself
        return leaveAlone(path);
    const auto aside = path + QStringLiteral(".damaged");
    QFile::remove(aside);
    if (QFile::rename(path, aside))
        warn("% is damaged; it was kept as %.", {shownName(path), aside});
    else
        warn("% is damaged.", {shownName(path)});
}
