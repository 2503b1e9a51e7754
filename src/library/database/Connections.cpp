#include "library/database/Connections.h"

#include "foundation/files/Directories.h"
#include "foundation/storage/StorageRoots.h"
#include "library/database/Rescue.h"
#include "library/lists/ListNotification.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Warning.h"

#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <sqlite3.h>
#include <unistd.h>

namespace library {

namespace {

const QString WalSuffix = QStringLiteral("-wal");
constexpr qint64 LongLog = 32 * 1024 * 1024;
constexpr Milliseconds UntilMerged = std::chrono::seconds(10);

} // namespace

Connections::~Connections() {
    saving_.sync([this] { lifetime_ = {}; });
    close();
}

bool Connections::ensureDatabase() {
    tidyUp(path());
    const bool isOpen = use([](ListDbOperator &) { return true; });
    if (isOpen)
        saving_.async([this] { merge(); }); // the last player may have been killed
    return isOpen;
}

bool Connections::mend(bool hasLasted) {
    keepOthersOut();
    try {
        if (!isWhole()) {
            if (!hasLasted)
                return false;
            const QString rescued = rescueLibrary(path());
            isRescueNews_ = !isWhole(); // that has taken a while
            if (isRescueNews_)
                replaceLibrary(path(), rescued);
            else
                QFile::remove(rescued);
        }
    } catch (const DatabaseError &error) {
        ++failures_;
        if (hasLasted)
            warn("The damaged song database can't be rescued now, error %: %",
                 {error.code, QString::fromUtf8(error.what())});
        return false;
    }
    isBeingMended_ = false;
    mergeIn(UntilMerged);
    return true;
}

bool Connections::isWhole() const {
    try {
        const auto database = open();
        database->copyTo(QStringLiteral(":memory:")); // reads also pages that no table uses
        return isSound(*database);
    } catch (const DatabaseError &error) {
        if (!error.meansDamage())
            throw;
        return false;
    }
}

std::optional<int> Connections::takeRescuedSongs() {
    if (!isRescueNews_.exchange(false))
        return std::nullopt;
    return use([](ListDbOperator &database) {
        return static_cast<int>(database.integer("SELECT count(*) FROM songinfo").value_or(0));
    });
}

void Connections::keepOthersOut() {
    isBeingMended_ = true;
    close();
}

std::shared_ptr<void> Connections::visit() {
    const std::lock_guard guard(lock_);
    if (isBeingMended_)
        throw DatabaseError(SQLITE_LOCKED, "it may be damaged, and is looked at first");
    ++visits_;
    return {nullptr, [this](void *) {
                const std::lock_guard end(lock_);
                if (--visits_ == 0)
                    lastVisitHasEnded_.notify_all();
            }};
}

std::unique_ptr<ListDbOperator> Connections::open() const {
    const auto file = path();
    if (QFileInfo(file).isSymLink()) // it leads nowhere
        throw DatabaseError(SQLITE_CANTOPEN, "its disk is away");
    if (isLost(file))
        throw DatabaseError(SQLITE_CORRUPT, "it has been lost");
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

// SQLite waits until the disk has the head of a new log, lest older changes behind it be taken for new ones.
// In an empty log there are none.
void Connections::beginLog(ListDbOperator &writer) {
    const bool isEmpty = QFileInfo(writer.dbFilePath + WalSuffix).size() == 0;
    writer.execute(isEmpty ? "PRAGMA synchronous = OFF" : "PRAGMA synchronous = NORMAL");
}

void Connections::saveSoon() {
    if (!willSave_.exchange(true))
        saving_.async([this] { save(); });
    mergeIn(UntilMerged);
}

void Connections::save() {
    willSave_ = false;
    QFile log(path() + WalSuffix);
    if (!log.open(QIODevice::ReadOnly))
        return;
    fdatasync(log.handle());
    if (log.size() > LongLog)
        merge();
}

void Connections::mergeIn(Milliseconds delay) {
    if (!willMerge_.exchange(true))
        saving_.after(
            delay,
            [this, owner = Owner(lifetime_)] {
                if (!owner.expired())
                    merge();
            });
}

void Connections::merge() {
    constexpr Milliseconds UntilReadersAreDone = std::chrono::seconds(1);
    willMerge_ = false;
    const auto isMerged = use([this](ListDbOperator &database) {
        const bool isDone = mergeLog(database);
        keepCopy(database, path()); // which finds a damage that nobody would meet
        return std::optional(isDone);
    });
    if (isMerged == false)
        mergeIn(UntilReadersAreDone);
}

// Nobody waits while the log goes into the database. Then it begins anew, or an old part of it could come
// over newer pages later. For that writers pause, but not for the disk: what has been written meanwhile goes
// with the next merge, unless the log is long.
bool Connections::mergeLog(ListDbOperator &database) {
    const quint64 merged = version();
    database.execute("PRAGMA wal_checkpoint");
    const std::lock_guard turn(turn_);
    const qint64 ofOthers = database.versionOfOthers();
    if (version() != merged && QFileInfo(path() + WalSuffix).size() < LongLog)
        return false;
    const bool isDone = database.emptyLog();
    if (database.versionOfOthers() == ofOthers) { // all is as it was
        const std::lock_guard guard(lock_);
        versionOfFile_ = versionOfFile();
    }
    return isDone;
}

std::shared_ptr<void> Connections::manyChanges() {
    hasMoreToWrite_ = true;
    return {nullptr, [this](void *) {
                hasMoreToWrite_ = false;
                const std::lock_guard guard(lock_);
                writers_.clear();
            }};
}

void Connections::close() {
    saving_.sync([] {});
    std::unique_lock guard(lock_);
    lastVisitHasEnded_.wait(guard, [this] { return visits_ == 0; });
    readers_.clear();
    writers_.clear();
    watch_.reset(); // the last one merges the log, which the writer would do without waiting for the disk
}

quint64 Connections::version() {
    const std::lock_guard guard(lock_);
    const quint64 now = versionOfFile();
    if (std::exchange(versionOfFile_, now) != now)
        ++version_;
    return version_;
}

quint64 Connections::versionOfFile() {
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

// Its log and its copies lie beside the file itself, wherever a link leads.
QString Connections::path() const {
    const QFileInfo file(dataFolderPath() + u'/' + databaseName_);
    return file.isSymLink() && file.exists() ? file.canonicalFilePath() : file.filePath();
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
    if (isBeingMended_) // whoever met the damage has told
        return;
    if (lastToldError_.exchange(error.code) != error.code) // all who ask meet it
        warn("Song database, error %: %", {error.code, QString::fromUtf8(error.what())});
    if (error.meansDamage() && metDamage_)
        metDamage_();
}

} // namespace library
