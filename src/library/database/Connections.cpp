#include "library/database/Connections.h"

#include "foundation/files/Directories.h"
#include "foundation/files/RaFileManager.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Dates.h"
#include "library/database/DamagedFile.h"
#include "library/database/Rescue.h"
#include "library/lists/ListNotification.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Warning.h"

#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <cstdio>
#include <sqlite3.h>
#include <unistd.h>

namespace library {

namespace {

const QString WalSuffix = QStringLiteral("-wal");
// An empty file beside the database: something in it could not be read, so somebody is to look closer.
const QString SuspicionSuffix = QStringLiteral(".suspect");
// What was rescued of a damaged one, whole and ready to take its place.
const QString RescuedSuffix = QStringLiteral(".rescued");
const QString UnfinishedSuffix = QStringLiteral(".unfinished");

bool move(const QString &from, const QString &to) {
    return std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) == 0;
}

// The damaged file stays under another name, with its journals, which may hold what is missing in it. Where
// this was interrupted, it goes on.
bool takePlaceOfDamaged(const QString &path) {
    const auto base = path + QStringLiteral(".damaged-") + secondString(RunLoop::date());
    QString name = base;
    for (int number = 2; QFile::exists(name); ++number)
        name = base + u'-' + QString::number(number);
    if (QFile::exists(path) && !move(path, name))
        return false;
    for (const auto &journal : {WalSuffix, QStringLiteral("-journal")})
        if (QFile::exists(path + journal) && !move(path + journal, name + journal))
            return false;
    QFile::remove(path + QStringLiteral("-shm"));
    warn("The song database was damaged; it has been set aside as %", {name});
    return move(path + RescuedSuffix, path);
}

} // namespace

bool Connections::ensureDatabase() {
    const std::lock_guard guard(mending_);
    const auto opens = [&] {
        return use([&](ListDbOperator &database) {
            noteSchema(database, path());
            return true;
        });
    };
    return (!isSuspect() && opens()) || (isSuspect() && mend() && opens());
}

bool Connections::isSuspect() {
    const auto file = path();
    if (QFile::exists(file + SuspicionSuffix) || QFile::exists(file + RescuedSuffix))
        awaitsRescue_ = true;
    return awaitsRescue_;
}

// Until it has succeeded, the damaged file stays where it is, and nobody works with it: what is written there
// could take more of it away.
bool Connections::mend() {
    keepOthersOut();
    try {
        if (!replace())
            return false;
    } catch (const DatabaseError &error) {
        QFile::remove(path() + UnfinishedSuffix); // the disk may be full of it
        ++failures_;
        warn("The damaged song database can't be rescued now, error %: %",
             {error.code, QString::fromUtf8(error.what())});
        return false;
    }
    QFile::remove(path() + SuspicionSuffix);
    awaitsRescue_ = false;
    ++rescues_;
    return true;
}

// An error may also have come from memory, or from a disk that has recovered: then the file stays.
bool Connections::replace() {
    const auto file = path();
    if (!QFile::exists(file + RescuedSuffix)) {
        const auto unfinished = file + UnfinishedSuffix;
        const auto rows = rescueDatabase(file, unfinished);
        if (!rows)
            return true;
        warn("Song database: % rows were rescued", {*rows});
        if (!move(unfinished, file + RescuedSuffix))
            return false;
    }
    if (!takePlaceOfDamaged(file))
        return false;
    isRescueNews_ = true;
    return true;
}

std::optional<int> Connections::takeRescuedSongs() {
    if (!isRescueNews_.exchange(false))
        return std::nullopt;
    return use([](ListDbOperator &database) {
        return static_cast<int>(database.integer("SELECT count(*) FROM songinfo").value_or(0));
    });
}

void Connections::keepOthersOut() {
    awaitsRescue_ = true;
    {
        std::unique_lock guard(lock_);
        lastVisitHasEnded_.wait(guard, [this] { return visits_ == 0; });
    }
    forgetIdle();
}

std::shared_ptr<void> Connections::visit() {
    const std::lock_guard guard(lock_);
    if (awaitsRescue_)
        throw DatabaseError(SQLITE_LOCKED, "it is damaged, and will be rescued first");
    ++visits_;
    return {nullptr, [this](void *) {
                const std::lock_guard end(lock_);
                if (--visits_ == 0)
                    lastVisitHasEnded_.notify_all();
            }};
}

std::unique_ptr<ListDbOperator> Connections::open() const {
    const auto file = path();
    try {
        auto database = std::make_unique<ListDbOperator>(file);
        database->execute("PRAGMA wal_autocheckpoint = 0"); // a long log is left to save()
        return database;
    } catch (const DatabaseError &error) {
        // On a full disk, the library can still be shown if nothing of it is left in the log beside the file.
        if (!error.meansNoWriting() || !QFile::exists(file) || QFileInfo(file + WalSuffix).size() > 0)
            throw;
        return std::make_unique<ListDbOperator>(file, Database::Access::ReadOnly);
    }
}

void Connections::saveSoon() {
    if (!willSave_.exchange(true))
        saving_.async([this] { save(); });
}

// Commits stand in the log. Nobody waits either while a long one goes into the database. Then writers pause
// for the few commits that came meanwhile: only a log that is done with, and that nobody reads, begins anew.
void Connections::save() {
    constexpr qint64 LongLog = 4 * 1024 * 1024;
    willSave_ = false;
    QFile log(path() + WalSuffix);
    if (!log.open(QIODevice::ReadOnly))
        return;
    fdatasync(log.handle());
    if (log.size() <= LongLog)
        return;
    const auto copyLog = [](ListDbOperator &database) {
        database.execute("PRAGMA wal_checkpoint");
        return true;
    };
    use(copyLog);
    const std::lock_guard turn(turn_);
    use(copyLog);
}

std::shared_ptr<void> Connections::manyChanges() {
    hasMoreToWrite_ = true;
    return {nullptr, [this](void *) {
                hasMoreToWrite_ = false;
                const std::lock_guard guard(lock_);
                writers_.clear();
            }};
}

void Connections::closeIdle() {
    waitForDisk();
    forgetIdle();
}

void Connections::forgetIdle() {
    const std::lock_guard guard(lock_);
    readers_.clear();
    writers_.clear();
    watch_.reset();
}

quint64 Connections::version() {
    const std::lock_guard guard(lock_);
    if (!watch_ || watch_->dbFilePath != path() || watch_->isReadOnly) {
        watch_ = open();
        ++watches_; // each counts from the beginning
    }
    return watches_ << 32 | static_cast<quint64>(watch_->versionOfOthers());
}

quint64 Connections::songsVersion() {
    const quint64 now = version();
    const std::lock_guard guard(lock_);
    if (std::exchange(versionWithSongs_, now) != now)
        ++songsVersion_;
    return songsVersion_;
}

// After a change that has left the songs alone, unless somebody else has written since it began.
void Connections::keepSongsVersion(const Versions &before, const ListDbOperator &writer) {
    const quint64 now = version();
    const bool isAlone = writer.versionOfOthers() == before.ofOthers;
    const std::lock_guard guard(lock_);
    if (isAlone && versionWithSongs_ == before.all)
        versionWithSongs_ = now;
}

QString Connections::path() const {
    return dataFolderPath() + u'/' + databaseName_;
}

// Later, since the change still holds up all others, but before anybody hears of the change itself.
void Connections::tell(const SongNews &news) {
    if (!news.haveNewIds.isEmpty())
        RunLoop::onMain({Unowned, [ids = news.haveNewIds] { Notices::SongsHaveNewIds.post(ids); }});
    if (!news.areBack.isEmpty())
        RunLoop::onMain({Unowned, [ids = news.areBack] { Notices::SongsAreBack.post(ids); }});
}

std::unique_ptr<ListDbOperator> Connections::take(Pool &idle) {
    const auto file = path();
    {
        const std::lock_guard guard(lock_);
        const auto fits = [&](const auto &database) { return database->dbFilePath == file; };
        if (const auto found = std::find_if(idle.begin(), idle.end(), fits); found != idle.end()) {
            auto database = std::move(*found);
            idle.erase(found);
            return database;
        }
    }
    createDirectory(dataFolderPath());
    return open();
}

void Connections::giveBack(std::unique_ptr<ListDbOperator> database, Pool &idle, Clock::duration used) {
    // The disk may have room again; the connection's end undoes what could not be rolled back.
    if (database->isReadOnly || database->isInTransaction())
        return;
    // Long work has gone through much of the file, and each idle connection would hold it all in memory.
    constexpr auto LongWork = std::chrono::milliseconds(20);
    try {
        if (used > LongWork && !(&idle == &writers_ && hasMoreToWrite_))
            database->releasePages();
    } catch (const DatabaseError &) {
        return;
    }
    const std::lock_guard guard(lock_);
    idle.push_back(std::move(database));
}

void Connections::report(const DatabaseError &error) {
    ++failures_;
    warn("Song database, error %: %", {error.code, QString::fromUtf8(error.what())});
    if (error.meansDamage()) {
        RaFileManager::createFileAtFilepath(path() + SuspicionSuffix);
        if (metDamage_)
            metDamage_();
    }
}

} // namespace library
