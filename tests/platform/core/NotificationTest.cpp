/*
 * Checks when and in which order notifications reach their observers, and how a single object
 * tells of changes to a key. The fixture's hear() subscribes with a handler that appends name and
 * number to heard, so an order can be read off as "a1", "b3". A subscription is an Observation,
 * which the tests keep for as long as the handler should be called. Posts that wait are delivered
 * only when RunLoop::runPending turns the loop.
 */
#include "platform/core/KeyObservable.h"
#include "platform/core/NotificationCenter.h"
#include "platform/core/RunLoop.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

using testing::ElementsAre;

class Notifications : public testing::Test {
protected:
    [[nodiscard]] Observation hear(const QString &name) {
        return center.observe(
            name,
            [this](const Notification &notice) {
                // any_cast throws unless the content is an int, so a post without a number must
                // not reach a handler made by hear().
                heard.push_back(notice.name.toStdString() +
                                std::to_string(std::any_cast<int>(notice.content)));
            });
    }
    static Notification notice(const QString &name, int number, const void *subject = nullptr) {
        return {name, number, subject};
    }

    NotificationCenter center;
    std::vector<std::string> heard;
};

TEST_F(Notifications, AreDeliveredAtOnceToWhoeverStillObserves) {
    const auto twice = hear("a");
    auto both = hear("a");
    Observation inner;
    Observation self;
    self = center.observe("a", [&](const Notification &) {
        self.end(); // from inside its own call
        both.end(); // told already in this round
        inner = hear("a");
        center.post(notice("b", 3));
    });
    const auto other = hear("b");
    // twice and both add "a1" before self has its turn. inner joins during the round and isn't
    // told in it, while "b3" is delivered inside the outer post.
    center.post(notice("a", 1));
    EXPECT_THAT(heard, ElementsAre("a1", "a1", "b3"));
    // self and both have ended, so the two entries come from twice and inner.
    center.post(notice("a", 2));
    EXPECT_THAT(heard, ElementsAre("a1", "a1", "b3", "a2", "a2"));
}

TEST_F(Notifications, WaitForTheMainThreadInTheirOwnWays) {
    const std::vector<Observation> all = [this] {
        std::vector<Observation> made;
        for (const char *name : {"main", "soon", "idle"})
            made.push_back(hear(name));
        return made;
    }();

    // Equal idle posts are both kept. Of the waiting "soon" posts, 2 replaces 1, but 3 has another
    // subject and stands beside it.
    center.postWhenIdle(notice("idle", 1));
    center.postWhenIdle(notice("idle", 1));
    center.postSoon(notice("soon", 1));
    center.postSoon(notice("soon", 2));
    center.postSoon(notice("soon", 3, this));
    center.postOnMain(notice("main", 1));
    EXPECT_THAT(heard, ElementsAre("main1")); // this is the main thread
    // After join() the post has surely been made, so the unchanged list shows that it waits for
    // the loop.
    std::thread([this] { center.postOnMain(notice("main", 2)); }).join();
    EXPECT_THAT(heard, ElementsAre("main1"));

    RunLoop::runPending();
    EXPECT_THAT(heard, ElementsAre("main1", "soon2", "soon3", "main2", "idle1", "idle1"));
    // Only waiting posts are merged; after a delivery the same name is queued anew.
    center.postSoon(notice("soon", 4));
    RunLoop::runPending();
    EXPECT_EQ(heard.back(), "soon4");
}

TEST_F(Notifications, ThatWaitEndWithTheNewest) {
    const auto done = hear("done");
    const auto buffering = hear("buffering");
    center.postSoon(notice("done", 1));
    center.postSoon(notice("buffering", 2));
    // Replaces done 1 and takes its place at the end, behind buffering 2, so the last thing heard
    // is the latest state.
    center.postSoon(notice("done", 3));
    RunLoop::runPending();
    EXPECT_THAT(heard, ElementsAre("buffering2", "done3"));
}

TEST_F(Notifications, MayComeFromManyThreads) {
    std::atomic<int> count = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int n = 0; n < 500; ++n) {
                const auto watching = center.observe("a", [&](const Notification &) { ++count; });
                center.post({"a"});
            }
        });
    for (auto &thread : threads)
        thread.join();
    // Each thread observes while it posts, so its own handler runs for each of its posts: 4 times
    // 500 is 2000. Observers of other threads can add to that, so there is no exact number.
    EXPECT_GE(count, 2000);
}

class Volume : public KeyObservable {
public:
    void set(int value) {
        // The new value is stored before anyone is told, so an observer that calls valueForKey
        // gets the new one. Setting an equal value is told as well.
        const int old = std::exchange(volume_, value);
        keyDidChange({"volume", old, value});
    }
    QVariant valueForKey(const QString &key) const override {
        return key == u"volume" ? QVariant(volume_) : QVariant();
    }

private:
    int volume_ = 5;
};

TEST(KeyObserving, TellsEverySetUntilItEnds) {
    std::vector<std::pair<int, int>> changes;
    Observation watching;
    {
        Volume volume;
        const auto note = [&](const KeyChange &change) {
            changes.emplace_back(change.oldValue.toInt(), change.newValue.toInt());
        };
        // AtOnce calls note within observeKey with the present value 5. The old value of that call
        // reads as 0, which gives the pair (0, 5).
        watching = volume.observeKey("volume", note, KeyObservable::FirstCall::AtOnce);
        volume.set(7);
        volume.set(7);
        watching.end();
        volume.set(8);
        // Without AtOnce this adds no entry. It is still open when volume is destroyed at the
        // closing brace.
        watching = volume.observeKey("volume", note);
    }
    watching.end(); // the object is gone
    EXPECT_THAT(changes, ElementsAre(std::pair(0, 5), std::pair(5, 7), std::pair(7, 7)));
}

} // namespace
