#pragma once

#include "library/database/ListDbOperator.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <type_traits>
#include <vector>

namespace library {

// The connections to one song database. Each piece of work has one to itself; what it leaves open serves the
// next, since opening one costs more than most of the work.
class Connections {
public:
    explicit Connections(const QString &databaseName) : databaseName_(databaseName) {}

    // Opens the database once. A file that is proven to be damaged is set aside under another name and a new
    // one begun; whatever else fails leaves it as it is.
    bool ensureDatabase();

    // What the work answers; an empty answer when the database fails.
    template <class Work>
    auto use(Work work) -> std::invoke_result_t<Work, ListDbOperator &> {
        try {
            const Loan database(*this);
            return work(*database);
        } catch (const DatabaseError &error) {
            report(error);
            return {};
        }
    }

    // The same as one change: it holds when the work's answer is true, and never happened otherwise.
    template <class Work>
    auto change(Work work) -> std::invoke_result_t<Work, ListDbOperator &> {
        return use([&](ListDbOperator &database) {
            Transaction transaction(database);
            auto answer = work(database);
            if (answer) {
                transaction.commit();
                ++changes_;
            }
            return answer;
        });
    }

    // Another number after each change: what was read at this one is as good as new.
    [[nodiscard]] quint64 changes() const noexcept { return changes_; }

    void closeIdle();

private:
    class Loan {
    public:
        explicit Loan(Connections &owner) : owner_(owner), database_(owner.take()) {}
        ~Loan() { owner_.giveBack(std::move(database_)); }
        Loan(const Loan &) = delete;
        Loan &operator=(const Loan &) = delete;
        ListDbOperator &operator*() const noexcept { return *database_; }

    private:
        Connections &owner_;
        std::unique_ptr<ListDbOperator> database_;
    };

    [[nodiscard]] QString path() const;
    std::unique_ptr<ListDbOperator> take();
    void giveBack(std::unique_ptr<ListDbOperator> database);
    static void report(const DatabaseError &error);

    const QString databaseName_;
    std::atomic<quint64> changes_ = 0;
    std::mutex lock_; // guards idle_
    std::vector<std::unique_ptr<ListDbOperator>> idle_;
};

} // namespace library
