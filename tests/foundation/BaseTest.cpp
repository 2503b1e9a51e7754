#include "foundation/base/NilSafeCollections.h"
#include "foundation/base/RaBaseSingleton.h"
#include "foundation/base/RaMultiTaskQueue.h"
#include "platform/core/RunLoop.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

using testing::ElementsAre;

class Other : public RaBaseSingleton<Other> {
    friend RaBaseSingleton;
    Other() = default;
};

class Watched : public RaBaseSingleton<Watched> {
    friend RaBaseSingleton;

public:
    void change() { keyDidChange({"key", {}, ++value_}); }
    QVariant valueForKey(const QString &) const override { return value_; }

private:
    Watched() { Other::shared(); } // one may ask for another while it is made
    int value_ = 0;
};

TEST(Singletons, AreMadeOnceAndAnewAfterTheirRelease) {
    std::vector<Watched *> seen(8);
    std::vector<std::thread> threads;
    for (auto &one : seen)
        threads.emplace_back([&one] { one = &Watched::shared(); });
    for (auto &thread : threads)
        thread.join();
    EXPECT_THAT(seen, testing::Each(seen[0]));

    Watched::shared().change();
    Watched::releasesharedInstance();
    Watched::releasesharedInstance();
    EXPECT_EQ(Watched::shared().valueForKey("key"), 0);
}

TEST(ObservationRecords, CountOnceByObserverKeyAndContext) {
    auto &watched = Watched::shared();
    int told = 0;
    const auto count = [&](const KeyChange &) { ++told; };
    const int observer = 0;
    const int context = 0;
    watched.addObserver(&observer, "key", count, &context);
    watched.addObserver(&observer, "key", count, &context);
    watched.change();
    EXPECT_EQ(told, 1);
    watched.removeObserver(&observer, "key"); // another context
    EXPECT_TRUE(watched.isObserver(&observer, "key", &context));
    watched.removeObserver(&observer, "key", &context);
    watched.removeObserver(&observer, "key", &context);
    watched.change();
    EXPECT_EQ(told, 1);
    watched.addObserver(&observer, "key", count, nullptr, KeyObservable::FirstCall::AtOnce);
    EXPECT_EQ(told, 2);
    watched.removeObserver(&observer, "key");
}

TEST(TaskQueues, AreChosenByNumber) {
    int done = 0;
    for (unsigned priority = 0; priority < 4; ++priority)
        RaMultiTaskQueue::addOperationBlock([&] { ++done; }, ConcurrentQueuePriority(priority), false);
    RaMultiTaskQueue::addOperationBlock([&] { ++done; }, MultiTaskQueueType::Serial, "test", false);
    EXPECT_EQ(done, 5);
    RaMultiTaskQueue::addOperationBlockToMainQueue([&] { ++done; }, true);
    EXPECT_EQ(done, 5);
    RunLoop::runPending();
    EXPECT_EQ(done, 6);
    EXPECT_THROW(RaMultiTaskQueue::createSystemConcurrentQueuePriority(ConcurrentQueuePriority(4)),
                 std::invalid_argument);
    EXPECT_THROW(RaMultiTaskQueue::createCustomQueueWithType(MultiTaskQueueType(2), "test"),
                 std::invalid_argument);
}

TEST(Collections, SkipWhatIsMissing) {
    QVariantMap map{{"a", 1}};
    setObject(map, "a", {});
    setObject(map, {}, 1);
    setObject(map, "b", "");
    EXPECT_EQ(map, QVariantMap({{"a", 1}, {"b", ""}}));
    QVariantList list{1};
    addObject(list, QString());
    insertObject(list, {}, 0);
    replaceObject(list, 0, {});
    addObject(list, 2);
    EXPECT_EQ(list, QVariantList({1, 2}));
    EXPECT_EQ(dictionaryWithPairs({{"a", 1}, {"b", QVariant()}, {"c", 3}}), QVariantMap({{"a", 1}}));
}

} // namespace
