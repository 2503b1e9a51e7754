#include "foundation/FoundationServices.h"
#include "foundation/application/AppUtil.h"
#include "foundation/application/RaCrantab.h"
#include "foundation/application/RaLog.h"
#include "foundation/application/RaUtil.h"
#include "foundation/network/RaNetWorkBenchmark.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/ManualClock.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Warning.h"
#include "support/TemporaryHome.h"

#include <QDir>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class Life : public testing::Test {
protected:
    Life() { setupStorageDirectories(); }
    ~Life() override { foundationServices() = {}; }

    static void goAway() { RaCrantab::shared().doCrantabAt(RaCrantab::DidEnterBackground); }
    static void comeBack() { RaCrantab::shared().doCrantabAt(RaCrantab::DidResumeActive); }

    static QStringList lines(const QString &path) {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
        return QString::fromUtf8(file.readAll()).split('\n');
    }

    TemporaryHome home;
    ManualClock clock{QDateTime(QDate(2015, 2, 2), QTime(23, 59, 58))};
};

TEST_F(Life, HasWorkForItsTurns) {
    RaCrantab scheduler;
    QString done;
    const auto note = [&](const QString &text) { done += text; };
    EXPECT_EQ(scheduler.setCrantab(nullptr, "", RaCrantab::DidLaunch), -1);
    const auto both =
        scheduler.setCrantab(note, "a", RaCrantab::DidEnterBackground | RaCrantab::DidResumeActive);
    const auto back = scheduler.setCrantab(note, "b", RaCrantab::DidResumeActive);
    const auto often = scheduler.setCrantab(note, "r", RaCrantab::Repeat, 60);
    EXPECT_THAT((std::vector{both, back, often}), ElementsAre(0, 1, 2));

    scheduler.doCrantabAt(RaCrantab::DidEnterBackground);
    scheduler.doCrantabAt(RaCrantab::DidResumeActive);
    scheduler.doCrantabAt(RaCrantab::DidLaunch);
    scheduler.doCrantabAt(RaCrantab::Repeat);
    EXPECT_EQ(done, "aab");
    EXPECT_EQ(scheduler.lastRunTime(both), scheduler.lastRunTime(back));
    clock.advance(std::chrono::minutes(2));
    EXPECT_EQ(done, "aabrr");

    // A task may end another that would follow it.
    scheduler.cancelCrantab(both);
    scheduler.cancelCrantab(often);
    int second = 0;
    scheduler.setCrantab([&](const QString &) { scheduler.cancelCrantab(second); }, "",
                         RaCrantab::DidResumeActive);
    second = scheduler.setCrantab(note, "never", RaCrantab::DidResumeActive);
    scheduler.doCrantabAt(RaCrantab::DidResumeActive);
    clock.advance(std::chrono::minutes(2));
    EXPECT_EQ(done, "aabrrb");
}

TEST_F(Life, IsLoggedByTheDay) {
    auto &log = RaLog::shared();
    const auto first = log.fileName();
    EXPECT_EQ(first, dataFolderPath() + "/Log/RaLOG-2015-02-02.txt");
    log.logToFile("abc");
    clock.advance(std::chrono::seconds(3));
    log.logToFile("after midnight");
    comeBack();
    log.logToFile("next day");
    RunLoop::settle();
    const QString header = "----------------%1 启动日志----1.2.7.20150202513------------";
    EXPECT_EQ(lines(first), QStringList({header.arg("2015-02-02-23:59:58"), "2015-02-02-23:59:58: abc",
                                         "2015-02-03-00:00:01: after midnight", ""}));
    EXPECT_EQ(lines(log.fileName()),
              QStringList({header.arg("2015-02-03-00:00:01"), "2015-02-03-00:00:01: next day", ""}));
    EXPECT_TRUE(log.fileName().endsWith("2015-02-03.txt"));
    RaLog::releasesharedInstance();
}

// The user may send it to others.
TEST_F(Life, IsLoggedWithoutWhatIsPrivate) {
    auto &log = RaLog::shared();
    const QString path = home.path("Lists.plist");
    ASSERT_TRUE(writeAtomically(path, "nothing that can be read"));
    testing::internal::CaptureStderr();
    for (int time = 0; time < 2; ++time) // the second one is no news
        warn("% of % songs came from %",
             {3, QString("7"), QString("https://user:key@host/song?token=secret")});
    std::thread([&] { PropertyList::read(path); }).join();
    RunLoop::settle();
    const auto shown = QString::fromStdString(testing::internal::GetCapturedStderr());
    EXPECT_EQ(shown.count("3 of 7 songs came from https://user:key@host/song?token=secret\n"), 2);
    EXPECT_TRUE(shown.contains(path + " is damaged; it was kept as " + path + ".damaged.\n"));
    EXPECT_THAT(lines(log.fileName()).mid(1),
                ElementsAre("2015-02-02-23:59:58: 3 of … songs came from …",
                            "2015-02-02-23:59:58: Lists.plist is damaged; it was kept as ….", ""));

    comeBack();
    warn("% of % songs came from %", {3, 7, QString("elsewhere")});
    RunLoop::settle();
    EXPECT_TRUE(lines(log.fileName()).at(4).endsWith("3 of 7 songs came from …"));
}

TEST_F(Life, GoesOnWithoutALogFolder) {
    const auto folder = dataFolderPath() + "/Log";
    ASSERT_TRUE(writeAtomically(folder, "something else"));
    RaLog::shared().logToFile("nowhere");
    comeBack();
    RunLoop::settle();
    EXPECT_EQ(lines(folder), QStringList("something else"));

    ASSERT_TRUE(QFile::remove(folder));
    comeBack();
    RaLog::shared().logToFile("here");
    RunLoop::settle();
    EXPECT_EQ(lines(RaLog::shared().fileName()).size(), 3);
    RaLog::releasesharedInstance();
}

TEST_F(Life, KeepsAnAccountOfItsTraffic) {
    const auto path = dataFolderPath() + "/User/0/network.plist";
    {
        RaNetWorkBenchmark traffic;
        traffic.enableLog(true);
        comeBack(); // without a file
        traffic.onRequestFinished("http://user@host/a?uuid=secret#b", 0.5, 2048);
        traffic.onRequestFinished({}, 1.5, 1024);
        EXPECT_TRUE(traffic.benchmark().contains(
            "[2], cost [2.000000s] and [3.000000k], average speed [1.500000k/s]"));
        goAway();
        traffic.onRequestFinished("http://host/late", 1, 1024);
        comeBack();
        EXPECT_EQ(traffic.requestCount(), 3);
        goAway();
        traffic.enableLog(false);
    }
    auto stored = PropertyList::readDictionary(path);
    EXPECT_EQ(stored["network"].toList()[0], QVariantMap({{"RaNetWorkBenchmarkURL", "http://host/a"},
                                                          {"RaNetWorkBenchmarkTime", 0.5},
                                                          {"RaNetWorkBenchmarkFlow", 2048.0}}));

    RaNetWorkBenchmark next;
    next.enableLog(true);
    next.onRequestFinished("http://host/", 1, 1024);
    goAway();
    EXPECT_EQ(next.requestCount(), 4);
    EXPECT_EQ(PropertyList::readDictionary(path)["total network flow"], 5.0);

    foundationServices().loggedInUser = [] { return 7; };
    next.onRequestFinished("http://host/", 1, 1024);
    goAway();
    EXPECT_EQ(PropertyList::readDictionary(path)["total network flow"], 5.0);
    EXPECT_EQ(PropertyList::readDictionary(userFolderPath() + "/network.plist")["total network flow"], 1.0);

    for (int i = 0; i < 2000; ++i)
        next.onRequestFinished("http://host/often", 1, 1024);
    goAway();
    stored = PropertyList::readDictionary(userFolderPath() + "/network.plist");
    EXPECT_EQ(stored["network"].toList().size(), 1000);
    EXPECT_EQ(stored["total network flow"], 2001.0);
    comeBack();
    EXPECT_EQ(next.requestCount(), 2001);
    next.enableLog(false);
}

TEST_F(Life, KeepsTheScreenLitForLyricsOnlyWhenTheUserWantsIt) {
    std::vector<bool> lit;
    foundationServices().keepScreenLit = [&](bool on) { lit.push_back(on); };
    RaSetting::currentSettings().setIsLyricLightAlwaysOn(false);
    AppUtil::setLyricLightAlwaysOn(true);
    AppUtil::setLyricLightAlwaysOn(false);
    RaSetting::currentSettings().setIsLyricLightAlwaysOn(true);
    AppUtil::setLyricLightAlwaysOn(true);
    EXPECT_THAT(lit, ElementsAre(false, true));
}

TEST(Messages, ComeApartIntoKeysAndValues) {
    EXPECT_EQ(RaUtil::dictionaryWithMessage("a=1; b = 2;c;alertBody=Two words = more;a=3", ';', '='),
              (QMap<QString, QString>{{"a", "3"}, {"b", "2"}, {"alertBody", "Two words = more"}}));
}

TEST(Versions, CompareByNumber) {
    for (const char *older : {"v1.2.7", "1.2", "V1.1.9", "0.9.9.9"})
        EXPECT_TRUE(RaUtil::versionIsEqualOrNewerTo(older)) << older;
    for (const char *newer : {"1.2.8", "1.10", "1.2.7.1", "V2"})
        EXPECT_FALSE(RaUtil::versionIsEqualOrNewerTo(newer)) << newer;
}

} // namespace
