/*
 * Lets several threads use the shared services at once and then checks that no change was lost.
 * Each test hands its work to run, which calls it 4 × 50 times, joins the threads and settles the
 * run loop; totals are compared only after that. Where a test checks a value in the middle of the
 * work, the thread uses a key of its own, so that no other thread can change it in between.
 */
#include "foundation/application/RaCrantab.h"
#include "foundation/application/RaLog.h"
#include "foundation/network/RaNetWorkBenchmark.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/StatisticManager.h"
#include "foundation/storage/GeneralCache.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/Keychain.h"
#include "platform/core/KeyedArchive.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

constexpr int ThreadCount = 4;
constexpr int Rounds = 50;

class Threads : public testing::Test {
protected:
    // The threads may hold work by reference because they are joined before this returns; the
    // number is copied, as the loop goes on changing it. Settling comes last, since work the
    // threads left to the run loop can only run here.
    static void run(const std::function<void(int thread, int round)> &work) {
        std::vector<std::thread> threads;
        for (int thread = 0; thread < ThreadCount; ++thread)
            threads.emplace_back([&work, thread] {
                for (int round = 0; round < Rounds; ++round)
                    work(thread, round);
            });
        for (auto &thread : threads)
            thread.join();
        EXPECT_TRUE(RunLoop::settle());
    }

    TemporaryHome home;
};

TEST_F(Threads, ShareTheSettings) {
    auto &settings = RaSetting::currentSettings();
    run([&](int thread, int round) {
        changeSetting(QString::number(thread), round);
        EXPECT_EQ(settingOrDefault(QString::number(thread), -1), round);
        // The repeat mode is written by all threads, so its value cannot be foretold and is not
        // checked.
        settings.setRepeatMode(round % 4);
        settings.isLandscapeEnabled();
    });
    for (int thread = 0; thread < ThreadCount; ++thread)
        EXPECT_EQ(sharedSettingsDictionary()->value(QString::number(thread)), Rounds - 1);
}

TEST_F(Threads, ShareTheStatistics) {
    Keychain::useFile(home.path("keychain.plist"));
    LocalServer server;
    // The service refuses everything, so each event must still be in the archive at the end. With
    // an accepting one the sum below would miss those already sent.
    server.answer("/orvan_ios_pad/index.html", {.body = R"({"code": 0})"});
    ServiceConfiguration::setValue("statistics.host", QString::fromStdString(server.url("")));
    StatisticManager manager;
    run([&](int thread, int round) {
        manager.addEvent(std::make_shared<SingleStatisticEvent>("my", "show", QString::number(round % 3)));
        if (thread == 0)
            manager.archiveEvents();
    });
    // An upload under way has its events out of the archive, and they return to it when it is
    // refused.
    EXPECT_TRUE(RunLoop::runUntil([&] { return !manager.commitRunning(); }) && RunLoop::settle());
    // Events of one page merge, so their values are summed instead of the entries counted: 4 × 50
    // = 200.
    int count = 0;
    for (const auto &event : KeyedArchive::read(dataFolderPath() + "/stat").toList())
        count += event.value<StatisticEventPtr>()->dictionaryValue()["value"].toInt();
    EXPECT_EQ(count, ThreadCount * Rounds);
    ServiceConfiguration::setValue("statistics.host", "");
    Keychain::useFile({});
}

TEST_F(Threads, ShareACache) {
    GeneralCache cache;
    std::atomic<int> asked = 0;
    std::atomic<int> answered = 0;
    run([&](int thread, int round) {
        const auto mine = QString::number(thread);
        cache.storeData(QByteArray::number(round), mine);
        EXPECT_EQ(cache.dataWithKey(mine), QByteArray::number(round));
        cache.storeData("1", "shared");
        const auto path = cache.defaultCachePath() + "/shared";
        ++asked;
        // The callback must come for each query, whether or not another thread has just removed
        // the entry. It refers to the local counter, which outlives the settling in run.
        cache.queryDiskDataWithKey(
            path, {}, [&](bool, const QString &, const QByteArray &, const QVariant &) { ++answered; });
        if (round % 10 == 0)
            cache.removeDataWithKey("shared");
    });
    EXPECT_EQ(answered, asked);
    // With the memory emptied, the values below have to come from the disk.
    cache.clearMemory();
    for (int thread = 0; thread < ThreadCount; ++thread)
        EXPECT_EQ(cache.dataWithKey(QString::number(thread)), QByteArray::number(Rounds - 1));
}

TEST_F(Threads, ShareTheSchedulerTheLogAndTheTrafficAccount) {
    auto &log = RaLog::shared();
    RaNetWorkBenchmark traffic;
    traffic.enableLog(true);
    run([&](int thread, int) {
        log.logToFile("line");
        traffic.onRequestFinished("http://host/", 1, 1024);
        if (thread == 0)
            RaCrantab::shared().doCrantabAt(RaCrantab::DidResumeActive);
        if (thread == 1)
            RaCrantab::shared().doCrantabAt(RaCrantab::DidEnterBackground);
        // Registers a task and cancels it at once, while the first two threads fire events through
        // the same scheduler.
        RaCrantab::shared().cancelCrantab(
            RaCrantab::shared().setCrantab([](const QString &) {}, "", RaCrantab::DidLaunch));
    });
    EXPECT_EQ(traffic.requestCount(), ThreadCount * Rounds);
    EXPECT_EQ(traffic.totalTime(), ThreadCount * Rounds);
    RunLoop::settle();
    QFile file(log.fileName());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // Counts whole lines, so one torn apart by another thread would be missing.
    EXPECT_EQ(file.readAll().count(": line\n"), ThreadCount * Rounds);
    traffic.enableLog(false);
    RaLog::releasesharedInstance();
}

} // namespace
