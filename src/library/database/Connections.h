#pragma once

#include "library/database/ListDbOperator.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Home.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <type_traits>
#include <vector>

namespace library {

// A pool of connections to one song database. Each caller borrows one for itself; they are reused, since
// opening one costs more than most queries. Who makes a change doesn't wait for the disk, which gets it at
// once on a thread of its own; only a power cut in that moment would undo it. It stands in the log beside the
// database then, and soon goes from there into the database itself: the log may be lost.
class Connections {
public:
    // Whoever meets a damaged page calls the second, on any thread.
    explicit Connections(const QString &databaseName, std::function<void()> metDamage = {})
        : databaseName_(databaseName), metDamage_(std::move(metDamage)) {}
    ~Connections();

    // Opens the database once.
    bool ensureDatabase();
    // For whoever has heard of damage: true when all of the file can be read, after all or because it has
    // been rescued, which is only done if the damage has lasted. Until then nobody gets a connection.
    bool mend(bool hasLasted);
    // The number of songs that a damaged file still had. It is told once; nothing when there was no damage.
    std::optional<int> takeRescuedSongs();

    // What the work answers; an empty answer when the database fails.
    template <class Work>
    auto use(Work work) -> std::invoke_result_t<Work, ListDbOperator &> {
        return lend(readers_, std::move(work));
    }

    // The same in a transaction: committed when the work's answer is true, else rolled back. The work makes
    // no change of its own through this pool. Where it asks for files, it is done again (see DiskAnswers).
    template <class Work>
    auto change(Work work) -> std::invoke_result_t<Work, ListDbOperator &> {
        for (DiskAnswers disk;;) {
            auto answer = changeOnce(work, disk);
            if (!disk.ask())
                return answer;
        }
    }

    // How often the database has refused something since the start.
    [[nodiscard]] int failures() const noexcept { return failures_; }

    // For many changes in a row: until the answer is given up, the connection that makes them keeps in memory
    // what it has read of the file.
    [[nodiscard]] std::shared_ptr<void> manyChanges();

    // Changes with each write, by other processes too: what was read at the same version is still valid.
    quint64 version();
    // The same for the songs alone, whatever lists they are in and however often they were played.
    quint64 songsVersion();

    // All, as soon as none is in use.
    void close();

private:
    using Clock = std::chrono::steady_clock;
    using Pool = std::vector<std::unique_ptr<ListDbOperator>>;

    class Loan {
    public:
        Loan(Connections &owner, Pool &idle)
            : owner_(owner), idle_(idle), visit_(owner.visit()), database_(owner.take(idle)) {}
        ~Loan() { owner_.giveBack(std::move(database_), idle_, Clock::now() - since_); }
        Loan(const Loan &) = delete;
        Loan &operator=(const Loan &) = delete;
        ListDbOperator &operator*() const noexcept { return *database_; }

    private:
        Connections &owner_;
        Pool &idle_;
        const std::shared_ptr<void> visit_; // ends after the connection
        std::unique_ptr<ListDbOperator> database_;
        const Clock::time_point since_ = Clock::now();
    };

    template <class Work>
    auto lend(Pool &idle, Work work) -> std::invoke_result_t<Work, ListDbOperator &> {
        if (Home::isLeftToOthers()) {
            ++failures_;
            return {};
        }
        try {
            const Loan database(*this, idle);
            return work(*database);
        } catch (const DatabaseError &error) {
            report(error);
            return {};
        }
    }

    template <class Work>
    auto changeOnce(Work &work, DiskAnswers &disk) -> std::invoke_result_t<Work, ListDbOperator &> {
        const std::lock_guard turn(turn_);
        return lend(writers_, [&](ListDbOperator &database) {
            beginLog(database);
            Transaction transaction(database);
            const Versions before{version(), database.versionOfOthers()};
            (void)database.takeSongsWritten();
            database.news = {};
            database.disk = std::exchange(disk, {});
            auto answer = work(database);
            disk = std::exchange(database.disk, {});
            if (answer && disk.areEnough()) {
                transaction.commit();
                if (!database.takeSongsWritten())
                    keepSongsVersion(before, database);
                saveSoon();
                tell(database.news);
            }
            return answer;
        });
    }

    struct Versions {
        quint64 all;
        qint64 ofOthers; // than the connection that writes
    };
    static void tell(const SongNews &news);
    void keepSongsVersion(const Versions &before, const ListDbOperator &writer);

    void beginLog(ListDbOperator &writer);
    void saveSoon();
    void save();
    void mergeIn(Milliseconds delay);
    void merge();
    bool mergeLog(ListDbOperator &database);

    [[nodiscard]] QString path() const;
    [[nodiscard]] bool isWhole() const;
    void keepOthersOut();
    [[nodiscard]] std::shared_ptr<void> visit();
    [[nodiscard]] std::unique_ptr<ListDbOperator> open() const;
    quint64 versionOfFile();
    std::unique_ptr<ListDbOperator> take(Pool &idle);
    void giveBack(std::unique_ptr<ListDbOperator> database, Pool &idle, Clock::duration used);
    void report(const DatabaseError &error);

    const QString databaseName_;
    const std::function<void()> metDamage_;
    std::atomic<bool> isRescueNews_ = false;
    std::atomic<bool> isBeingMended_ = false; // nobody gets a connection
    const DispatchQueue saving_ = DispatchQueue::serial(QStringLiteral("song database"));
    std::atomic<bool> willSave_ = false;
    std::atomic<bool> willMerge_ = false;
    Lifetime lifetime_;
    std::atomic<bool> hasMoreToWrite_ = false;
    std::atomic<int> failures_ = 0;
    std::atomic<int> lastToldError_ = 0;
    std::mutex turn_; // serialises writers; waiting for SQLite's own lock would time out
    std::mutex lock_; // guards everything below
    int visits_ = 0;  // connections that are lent
    std::condition_variable lastVisitHasEnded_;
    Pool readers_;
    Pool writers_; // one for all changes: what it writes, the others have to read anew
    std::unique_ptr<ListDbOperator> watch_; // never writes: it sees the changes of all others
    quint64 watches_ = 0;
    quint64 versionOfFile_ = 0; // at which all was last as it is at version_
    quint64 version_ = 0;
    quint64 songsVersion_ = 0;
    quint64 versionWithSongs_ = 0; // at which the songs were last as they are at songsVersion_
};

} // namespace library
