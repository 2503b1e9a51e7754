#pragma once

#include "account/favourites/IdsAtService.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/RetryDelay.h"

#include <deque>

// What one user has collected and uncollected, until the service has confirmed it. The changes of some ten
// seconds go out together, in batches. After one without an answer the service is asked what it has, and gets
// only what it lacks: another device may have taken the others back. Of a batch that is refused, the rest is
// sent without those that the service doesn't want. These wait for the next start. Main thread.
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
    [[nodiscard]] const QList<Id> &begun() const { return begun_; } // ChangeAnswer::Begun

    // Those of another user, as they were stored. Answers that are still on their way are passed over.
    void restore(const QList<Id> &adds, const QList<Id> &removes, const QList<Id> &begun) {
        adds_ = adds;
        removes_ = removes;
        begun_ = begun;
        sentAdds_ = setOf(adds);
        sentRemoves_ = setOf(removes);
        service_ = Service::InDoubt;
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
        if (begun_.contains(id))
            begun_.clear();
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
    // too, and may still be on its way. True when there is something to store.
    bool compare(const QList<Id> &atService) {
        const QSet<Id> present = setOf(atService);
        const QSet<Id> undone = undoneElsewhere(present);
        const auto added = adds_.removeIf([&](const Id &id) {
            return undone.contains(id) || (present.contains(id) && !sentRemoves_.contains(id));
        });
        const auto removed = removes_.removeIf([&](const Id &id) {
            return undone.contains(id) || (!present.contains(id) && !sentAdds_.contains(id));
        });
        sentAdds_ -= present;
        sentRemoves_.removeIf([&](const Id &id) { return !present.contains(id); });
        return added + removed + std::exchange(begun_, {}).size() > 0;
    }

    // After each comparison: the service answers again.
    void goOn() {
        if (std::exchange(service_, Service::Known) == Service::Asked)
            submit();
        else if (!askingAgain_.isActive())
            startTimerToSubmit();
    }

    void startTimerToSubmit() {
        if (!timer_.isActive() && hasUnsent())
            timer_ = RunLoop::every(
                std::chrono::seconds(1), [this] { timeToSubmit(); });
    }

    // While earlier ones are unanswered, the timer goes on.
    void submit() {
        if (!batches_.empty())
            return;
        timer_.cancel();
        if (service_ != Service::Known && hasUnsent()) {
            service_ = Service::Asked;
            if (!askingAgain_.isActive()) // else each change would make the others wait longer
                submitAgainLater();
            return pull_();
        }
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
    // What is known of the changes that it has been sent. In all but the first case only a pull can tell.
    enum class Service {
        Known,
        JustFailed,
        InDoubt, // for a while
        Asked,   // what there is goes out after the pull
    };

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

    bool hasUnsent() { return !unsent(Change::Add).isEmpty() || !unsent(Change::Remove).isEmpty(); }

    // What was begun was done, unless the service refused it all for one among them: what it lacks now has
    // been taken back by another device. Right after the change it is likelier that something went wrong
    // there.
    QSet<Id> undoneElsewhere(const QSet<Id> &present) const {
        const auto isDone = [&](const Id &id) { return present.contains(id) == adds_.contains(id); };
        const bool wereDone = begun_.size() == 1 || std::ranges::any_of(begun_, isDone);
        return service_ != Service::JustFailed && wereDone ? setOf(begun_) : QSet<Id>();
    }

    void submitAgainLater() {
        askingAgain_ = RunLoop::after(
            delay_.next(),
            [this] {
                if (RaNetworkSwitcher::shared().allowsLoading()) // a pull tells of the network's return
                    submit();
            });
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
            store_();
        } else if (answer == ChangeAnswer::Refused && ids.size() > 1) {
            batches_.push_front({change, ids.mid(ids.size() / 2)});
            batches_.push_front({change, ids.first(ids.size() / 2)});
        } else if (answer == ChangeAnswer::Refused && ++refusedInRow_ <= MostRefusedInRow) {
            refused_ += sent;
        } else {
            batches_.clear();
            service_ = Service::JustFailed;
            if (answer == ChangeAnswer::Begun) {
                begun_ = ids;
                store_();
            }
            submitAgainLater();
            pull_();
        }
        sendNext();
    }

    const Send send_;
    const std::function<void()> pull_;
    const std::function<void()> store_;
    QList<Id> adds_;
    QList<Id> removes_;
    QSet<Id> sentAdds_; // and not confirmed: a failure may be the answer's alone
    QSet<Id> sentRemoves_;
    QSet<Id> refused_;
    QList<Id> begun_; // the last batch, if its answer broke off
    Service service_ = Service::Known;
    int refusedInRow_ = 0;
    std::deque<std::pair<Change, QList<Id>>> batches_; // the first is on its way
    Deferred<> whenAnswered_;
    int ticks_ = 0;
    Timer timer_;
    RetryDelay delay_;
    Timer askingAgain_;
    Lifetime user_;
};
