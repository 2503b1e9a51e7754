#pragma once

#include "account/favourites/IdsAtService.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/RunLoop.h"

#include <deque>

// What one user has collected and uncollected last, until the service holds it. The changes of some ten
// seconds go out together, in batches. What was sent without an answer, perhaps by an earlier run of the
// program, may still be on its way. Only when it can't be any more does a pull tell what the service lacks,
// and that is sent. Of a batch that is refused, the rest is sent without those that the service doesn't want.
// These wait for the next start. Main thread.
template <class Id>
class PendingChanges {
public:
    using Answer = Deferred<ChangeAnswer, const QList<Id> &>;
    using Send = std::function<void(Change, const QList<Id> &, const Answer &)>;

    // A pull ends in compare, if it brings anything. The last is called when there is something to store.
    PendingChanges(Send send, std::function<void()> pull, std::function<void()> store)
        : send_(std::move(send)), pull_(std::move(pull)), store_(std::move(store)) {}

    [[nodiscard]] const QList<Id> &adds() const { return adds_; }
    [[nodiscard]] const QList<Id> &removes() const { return removes_; }

    // Those of another user, as they were stored. Answers that are still on their way are passed over.
    void restore(const QList<Id> &adds, const QList<Id> &removes) {
        adds_ = adds;
        removes_ = removes;
        refused_.clear();
        batches_.clear();
        user_ = {};
        whenAnswered_ = {};
        timer_.cancel();
        endDoubt();
        if (hasUnsent())
            beginDoubt();
    }

    // A change and its opposite cancel out, but only while the service surely has what the user wants anyway.
    void record(Change change, const Id &id, bool isAtService) {
        refused_.remove(id);
        const bool isAdd = change == Change::Add;
        const bool undoes = queue(isAdd ? Change::Remove : Change::Add).removeAll(id) > 0;
        const bool cancels = undoes && isAtService == isAdd && !knownFrom_ && batches_.empty();
        if (!cancels && !queue(change).contains(id))
            queue(change).append(id);
        startTimerToSubmit();
    }

    // What the queues held before a change that has come to nothing in the same moment.
    void takeBack(const QList<Id> &adds, const QList<Id> &removes) {
        adds_ = adds;
        removes_ = removes;
    }

    // With what a pull has brought. True when there is something to store.
    bool compare(const QList<Id> &atService) {
        if (!batches_.empty() || (knownFrom_ && RunLoop::now() < *knownFrom_))
            return false;
        const QSet<Id> present(atService.begin(), atService.end());
        const auto added = adds_.removeIf([&](const Id &id) { return present.contains(id); });
        const auto removed = removes_.removeIf([&](const Id &id) { return !present.contains(id); });
        if (knownFrom_) {
            endDoubt();
            submit();
        }
        return added + removed > 0;
    }

    // While earlier ones are unanswered, the timer goes on.
    void submit() {
        if (!batches_.empty())
            return;
        timer_.cancel();
        refusedInRow_ = 0;
        if (!knownFrom_)
            for (const Change change : {Change::Add, Change::Remove})
                for (QList<Id> ids = unsent(change); !ids.isEmpty(); ids = ids.mid(MostAtOnce))
                    batches_.push_back({change, ids.first(std::min(ids.size(), MostAtOnce))});
        sendNext();
    }

    // Sends all that there is, also what has changed since the last submission began, and tells when each has
    // its answer, whatever that says.
    void submitAll(const Deferred<> &done) {
        if (!batches_.empty()) {
            whenAnswered_ = {user_, [this, done] { submitAll(done); }};
            return;
        }
        whenAnswered_ = done;
        submit();
    }

private:
    static constexpr Milliseconds Together = std::chrono::seconds(11);
    static constexpr Milliseconds LongestWay = std::chrono::seconds(30); // of a request to the service
    static constexpr qsizetype MostAtOnce = 100;
    static constexpr int MostRefusedInRow = 10; // then it isn't about them

    QList<Id> &queue(Change change) { return change == Change::Add ? adds_ : removes_; }

    QList<Id> unsent(Change change) {
        QList<Id> ids = queue(change);
        ids.removeIf([&](const Id &id) { return refused_.contains(id); });
        return ids;
    }

    bool hasUnsent() { return !unsent(Change::Add).isEmpty() || !unsent(Change::Remove).isEmpty(); }

    void startTimerToSubmit() {
        if (!timer_.isActive() && hasUnsent())
            timer_ = RunLoop::every(
                Together, [this] { submit(); });
    }

    void beginDoubt() {
        knownFrom_ = RunLoop::now() + LongestWay;
        asking_ = RunLoop::every(LongestWay, [this] {
            if (!RaNetworkSwitcher::shared().warnning()) // a pull tells of the network's return
                pull_();
        });
    }

    void endDoubt() {
        knownFrom_.reset();
        asking_.cancel();
    }

    void sendNext() {
        for (; !batches_.empty(); batches_.pop_front()) {
            const Change change = batches_.front().first;
            QList<Id> &ids = batches_.front().second;
            ids.removeIf([&](const Id &id) { return !queue(change).contains(id); }); // the user's last word
            if (!ids.isEmpty())
                return send_(change, QList(ids),
                             {user_, std::bind_front(&PendingChanges::answered, this, change)});
        }
        std::exchange(whenAnswered_, {})();
    }

    void answered(Change change, ChangeAnswer answer, const QList<Id> &ids) {
        const QSet<Id> sent(ids.begin(), ids.end());
        batches_.pop_front();
        if (answer == ChangeAnswer::Done) {
            refusedInRow_ = 0;
            queue(change).removeIf([&](const Id &id) { return sent.contains(id); });
            store_();
        } else if (answer == ChangeAnswer::Refused && ids.size() > 1) {
            batches_.push_front({change, ids.mid(ids.size() / 2)});
            batches_.push_front({change, ids.first(ids.size() / 2)});
        } else if (answer == ChangeAnswer::Refused && ++refusedInRow_ <= MostRefusedInRow) {
            refused_ += sent;
        } else {
            batches_.clear();
            beginDoubt();
        }
        sendNext();
    }

    const Send send_;
    const std::function<void()> pull_;
    const std::function<void()> store_;
    QList<Id> adds_;
    QList<Id> removes_;
    QSet<Id> refused_;
    std::optional<Milliseconds> knownFrom_; // set while only a pull after that time can tell what arrived
    Timer asking_;
    int refusedInRow_ = 0;
    std::deque<std::pair<Change, QList<Id>>> batches_; // the first is on its way
    Deferred<> whenAnswered_;
    Timer timer_;
    Lifetime user_;
};
