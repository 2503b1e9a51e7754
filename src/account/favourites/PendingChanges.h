#pragma once

#include "account/favourites/IdsAtService.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/RetryDelay.h"

#include <deque>

// What one user has collected and uncollected, until the service has confirmed it. The changes of some ten
// seconds go out together, in batches; those that get no answer go out again soon, before another device
// changes the same. Of a batch that is refused, the rest is sent without those that the service doesn't want.
// These wait for the next start. Main thread.
template <class Id>
class PendingChanges {
public:
    using Answer = Deferred<ChangeAnswer, const QList<Id> &>;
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
        sentAdds_ = sentRemoves_ = setOf(adds) + setOf(removes);
        refused_.clear();
        batches_.clear();
        user_ = {};
        whenAnswered_ = {};
        timer_.cancel();
        askingAgain_.cancel();
        startTimerToSubmit();
    }

    // A change and its opposite cancel out, but only while the service can't have heard of the first and has
    // what the user wants anyway.
    void record(Change change, const Id &id, bool isAtService) {
        refused_.remove(id);
        const bool isAdd = change == Change::Add;
        const bool undoes = queue(isAdd ? Change::Remove : Change::Add).removeAll(id) > 0;
        const bool mayHaveArrived = sentAdds_.contains(id) || sentRemoves_.contains(id);
        const bool cancels = undoes && isAtService == isAdd && !mayHaveArrived;
        if (!cancels && !queue(change).contains(id))
            queue(change).append(id);
        startTimerToSubmit();
    }

    // What the queues held before a change that has come to nothing in the same moment.
    void takeBack(const QList<Id> &adds, const QList<Id> &removes) {
        adds_ = adds;
        removes_ = removes;
    }

    // A pull shows which changes the service has without having said so. One stays when its opposite was sent
    // too, and may still be on its way. True when some were done.
    bool compare(const QList<Id> &atService) {
        const QSet<Id> present = setOf(atService);
        const auto added =
            adds_.removeIf([&](const Id &id) { return present.contains(id) && !sentRemoves_.contains(id); });
        const auto removed =
            removes_.removeIf([&](const Id &id) { return !present.contains(id) && !sentAdds_.contains(id); });
        return added + removed > 0;
    }

    void startTimerToSubmit() {
        if (!timer_.isActive() && !(unsent(Change::Add).isEmpty() && unsent(Change::Remove).isEmpty()))
            timer_ = RunLoop::every(
                std::chrono::seconds(1), [this] { timeToSubmit(); });
    }

    // While earlier ones are unanswered, the timer goes on.
    void submit() {
        if (!batches_.empty())
            return;
        timer_.cancel();
        askingAgain_.cancel();
        refusedInRow_ = 0;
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
    static constexpr int QuietTicks = 10;
    static constexpr qsizetype MostAtOnce = 100;
    static constexpr int MostRefusedInRow = 10; // then it isn't about them

    static QSet<Id> setOf(const QList<Id> &ids) { return {ids.begin(), ids.end()}; }

    QList<Id> &queue(Change change) { return change == Change::Add ? adds_ : removes_; }

    QList<Id> unsent(Change change) {
        QList<Id> ids = queue(change);
        ids.removeIf([&](const Id &id) { return refused_.contains(id); });
        return ids;
    }

    void timeToSubmit() {
        if (++ticks_ > QuietTicks && batches_.empty()) {
            ticks_ = 0;
            submit();
        }
    }

    void sendNext() {
        for (; !batches_.empty(); batches_.pop_front()) {
            const Change change = batches_.front().first;
            QList<Id> &ids = batches_.front().second;
            ids.removeIf([&](const Id &id) { return !queue(change).contains(id); }); // the user's last word
            if (ids.isEmpty())
                continue;
            (change == Change::Add ? sentAdds_ : sentRemoves_) += setOf(ids);
            return send_(change, QList(ids),
                         {user_, std::bind_front(&PendingChanges::answered, this, change)});
        }
        std::exchange(whenAnswered_, {})();
    }

    void answered(Change change, ChangeAnswer answer, const QList<Id> &ids) {
        const QSet<Id> sent = setOf(ids);
        batches_.pop_front();
        if (answer == ChangeAnswer::Done) {
            refusedInRow_ = 0;
            sentAdds_ -= sent;
            sentRemoves_ -= sent;
            queue(change).removeIf([&](const Id &id) { return sent.contains(id); });
            confirmed_();
        } else if (answer == ChangeAnswer::Refused && ids.size() > 1) {
            batches_.push_front({change, ids.mid(ids.size() / 2)});
            batches_.push_front({change, ids.first(ids.size() / 2)});
        } else if (answer == ChangeAnswer::Refused && ++refusedInRow_ <= MostRefusedInRow) {
            refused_ += sent;
        } else {
            batches_.clear();
            askingAgain_ = RunLoop::after(delay_.next(), [this] {
                if (RaNetworkSwitcher::shared().allowsLoading()) // a pull tells of the network's return
                    submit();
            });
        }
        sendNext();
    }

    const Send send_;
    const std::function<void()> confirmed_;
    QList<Id> adds_;
    QList<Id> removes_;
    QSet<Id> sentAdds_; // and not confirmed: a failure may be the answer's alone
    QSet<Id> sentRemoves_;
    QSet<Id> refused_;
    int refusedInRow_ = 0;
    std::deque<std::pair<Change, QList<Id>>> batches_; // the first is on its way
    Deferred<> whenAnswered_;
    int ticks_ = 0;
    Timer timer_;
    RetryDelay delay_;
    Timer askingAgain_;
    Lifetime user_;
};
