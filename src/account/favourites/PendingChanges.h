#pragma once

#include "account/favourites/IdsAtService.h"
#include "platform/core/RunLoop.h"

// What one user has collected and uncollected, until the service has confirmed it. The changes of some ten
// seconds go out together; those that fail go out again with the next. Main thread.
template <class Id>
class PendingChanges {
public:
    using Answer = Deferred<bool, const QList<Id> &>;
    using Send = std::function<void(Change, const QList<Id> &, const Answer &)>;

    // The second is called when the service has confirmed some.
    PendingChanges(Send send, std::function<void()> confirmed)
        : send_(std::move(send)), confirmed_(std::move(confirmed)) {}

    [[nodiscard]] const QList<Id> &adds() const { return adds_; }
    [[nodiscard]] const QList<Id> &removes() const { return removes_; }

    // Those of another user, as they were stored. Answers that are still on their way are passed over.
    void restore(const QList<Id> &adds, const QList<Id> &removes) {
        adds_ = adds;
        removes_ = removes;
        mayHaveArrived_ = QSet<Id>(adds.begin(), adds.end()) + QSet<Id>(removes.begin(), removes.end());
        unanswered_ = 0;
        user_ = {};
        whenAnswered_ = {};
        timer_.cancel();
        startTimerToSubmit();
    }

    // A change and its opposite cancel out, but only while the service can't have heard of the first and has
    // what the user wants anyway.
    void record(Change change, const Id &id, bool isAtService) {
        const bool isAdd = change == Change::Add;
        const bool undoes = queue(isAdd ? Change::Remove : Change::Add).removeAll(id) > 0;
        const bool cancels = undoes && isAtService == isAdd && !mayHaveArrived_.contains(id);
        if (!cancels && !queue(change).contains(id))
            queue(change).append(id);
        startTimerToSubmit();
    }

    // What the queues held before a change that has come to nothing in the same moment.
    void takeBack(const QList<Id> &adds, const QList<Id> &removes) {
        adds_ = adds;
        removes_ = removes;
    }

    // The service has been seen to have it so already. One that was sent stays: its opposite may be on its
    // way too.
    void forget(Change change, const Id &id) {
        if (!mayHaveArrived_.contains(id))
            queue(change).removeAll(id);
    }

    void startTimerToSubmit() {
        if (!timer_.isActive() && !(adds_.isEmpty() && removes_.isEmpty()))
            timer_ = RunLoop::every(
                std::chrono::seconds(1), [this] { timeToSubmit(); });
    }

    // While earlier ones are unanswered, the timer goes on.
    void submit() {
        if (unanswered_ > 0)
            return;
        timer_.cancel();
        unanswered_ = !adds_.isEmpty() + !removes_.isEmpty();
        for (const auto &[change, ids] :
             {std::pair(Change::Add, adds_), std::pair(Change::Remove, removes_)}) {
            if (ids.isEmpty())
                continue;
            mayHaveArrived_ += QSet<Id>(ids.begin(), ids.end());
            send_(change, ids, {user_, std::bind_front(&PendingChanges::answered, this, change)});
        }
    }

    // Sends all that there is, also what has changed since the last submission began, and tells when each has
    // its answer, whatever that says.
    void submitAll(const Deferred<> &done) {
        if (unanswered_ > 0) {
            whenAnswered_ = {user_, [this, done] { submitAll(done); }};
            return;
        }
        whenAnswered_ = done;
        submit();
        tellIfAnswered();
    }

private:
    static constexpr int QuietTicks = 10;

    QList<Id> &queue(Change change) { return change == Change::Add ? adds_ : removes_; }

    void timeToSubmit() {
        if (++ticks_ > QuietTicks && unanswered_ == 0) {
            ticks_ = 0;
            submit();
        }
    }

    void answered(Change change, bool success, const QList<Id> &ids) {
        --unanswered_;
        if (success) {
            const QSet<Id> done(ids.begin(), ids.end());
            queue(change).removeIf([&](const Id &id) { return done.contains(id); });
            mayHaveArrived_ -= done;
            confirmed_();
        }
        tellIfAnswered();
    }

    void tellIfAnswered() {
        if (unanswered_ == 0)
            std::exchange(whenAnswered_, {})();
    }

    const Send send_;
    const std::function<void()> confirmed_;
    QList<Id> adds_;
    QList<Id> removes_;
    QSet<Id> mayHaveArrived_; // sent, and not confirmed: a failure may be the answer's alone
    int unanswered_ = 0;
    Deferred<> whenAnswered_;
    int ticks_ = 0;
    Timer timer_;
    Lifetime user_;
};
