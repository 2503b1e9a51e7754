/*
 * Drives the usage collectors with a hand-moved clock and compares the events they hand to the
 * statistics manager, field by field. Each fixture test catches the analytics hooks in local
 * variables and reads the manager's events back from the archive it writes when the program enters
 * the background. Since that archive outlives a single test, the fixture counts how many events it
 * has already seen and looks just at those after them. A last test, without the fixture, checks
 * how running work is numbered, found and stopped.
 */
#include "foundation/base/RaCollector.h"
#include "foundation/statistics/StatisticManager.h"
#include "foundation/statistics/StayTimeHelper.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/statistics/collectors/AuditionStatCollector.h"
#include "foundation/statistics/collectors/DownloadStatCollector.h"
#include "foundation/statistics/collectors/ShareStatCollector.h"
#include "foundation/statistics/collectors/UserStatCollector.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Dates.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/ManualClock.h"
#include "support/TemporaryHome.h"

#include <QTimeZone>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// The analytics hooks are global and capture this fixture, so the destructor clears them before
// its members go away.
class Collectors : public testing::Test {
protected:
    Collectors() {
        usageAnalytics().count = [this](const QString &event, const QString &label, int times) {
            counted += event + u' ' + label + u' ' + QString::number(times) + u';';
        };
        // Keeps just the latest call: a second record replaces the first. The duration arrives as
        // its own argument and is folded into the map, so that one comparison covers both.
        usageAnalytics().record = [this](const QString &, const QVariantMap &attributes, int milliseconds) {
            recorded = attributes;
            recorded["duration"] = milliseconds;
        };
        // Takes in what earlier tests left in the archive, so that the first call inside a test
        // returns that test's own events.
        collected();
    }
    ~Collectors() override { usageAnalytics() = {}; }

    // What the manager has been given since the last call.
    QVariantList collected() {
        // The manager is asked for first so that it exists when the notice is posted; that notice
        // is what makes it write its events to the file read below.
        StatisticManager::sharedManager();
        Notices::DidEnterBackground.post();
        QVariantList values;
        // Skips the events already returned. With known at 4 and six events in the file, the last
        // two are returned and known becomes 6.
        for (const auto &event : KeyedArchive::read(dataFolderPath() + "/stat").toList().mid(known))
            values.append(event.value<StatisticEventPtr>()->dictionaryValue());
        known += values.size();
        return values;
    }

    void wait(int milliseconds) { clock.advance(Milliseconds(milliseconds)); }

    qsizetype known = 0;
    TemporaryHome home;
    // Nothing here equals what an earlier test has left with the manager.
    static inline int song = 0;
    // The counter is raised once for each test, giving it a day and a song number of its own. The
    // first test gets song 1 and starts on 3 February 2015 at 9:00.
    ManualClock clock{QDateTime(QDate(2015, 2, 2).addDays(++song), QTime(9, 0))};
    QString counted;
    QVariantMap recorded;
};

TEST_F(Collectors, TellOfSinglesWhatTheyKnow) {
    SingleStatCollector::showPage("rank", "online", {.message2 = "Title"});
    ShareStatCollector::shareWithMusicCircle(true, false, true);
    ShareStatCollector::shareWithMusicCircle(false, false, false);
    UserStatCollector::loginByQQSucceed(false);
    // These three fields are the same in the four events. The clock is not moved in this test, so
    // one reading of the hour fits them all.
    const QVariantMap common{{"v", 1}, {"value", 1}, {"time", hourString(RunLoop::date())}};
    const auto event = [&](QVariantMap values) {
        values.insert(common);
        return QVariant(values);
    };
    // The order of the calls is the order of the events. A successful share carries optvalue 1 and
    // an optmessage; the failed one carries -1 and has no optmessage field at all.
    EXPECT_THAT(
        collected(),
        ElementsAre(
            event({{"module", "online"}, {"type", "show"}, {"origin", "rank"}, {"optmessage2", "Title"}}),
            event({{"module", "share"},
                   {"type", "share"},
                   {"origin", "music_circle"},
                   {"optvalue", 1},
                   {"optmessage", "1_3"}}),
            event({{"module", "share"}, {"type", "share"}, {"origin", "music_circle"}, {"optvalue", -1}}),
            event({{"module", "user"},
                   {"type", "issue"},
                   {"origin", "login"},
                   {"optvalue", 2},
                   {"optvalue2", 2}})));
    // Of the four calls, just the page view reaches the analytics counter.
    EXPECT_EQ(counted, "online rank 1;");
}

// Each step is measured from the step before it, not from the start, which is why both connections
// show 1, 20 and 300. The second connection goes into the fields ending in 2 instead of
// overwriting the first.
TEST_F(Collectors, FollowASongOverTwoConnections) {
    AuditionStatCollector listening;
    listening.setDuration(5); // between songs: nothing to tell it of
    listening.beginWithListTitle("Charts", song);
    // The start is given in seconds since the beginning of 2001 in UTC, so the clock's date has to
    // be converted before it is passed on.
    listening.timeBeginInterval(
        double(QDateTime(QDate(2001, 1, 1), QTime(), QTimeZone::utc()).secsTo(RunLoop::date())));
    for (int connection = 0; connection < 2; ++connection) {
        wait(1);
        listening.timeDnsDoneInterval();
        wait(20);
        listening.timeConnectDoneInterval();
        wait(300);
        listening.timeHttpHeaderReceivedInterval();
    }
    // Loading and response are measured from the beginning, over both connections: 2 * (1 + 20 +
    // 300) = 642. Buffering counts from there, hence 5.
    listening.timeLoadingInterval();
    listening.timeResponseInterval();
    wait(5);
    listening.timeBufferingInterval();
    listening.increaseBufferCount();
    listening.setDuration(200);
    listening.commit();
    // The second commit finds nothing left to tell: exactly one event is expected below.
    listening.commit();
    EXPECT_THAT(collected(), ElementsAre(QVariantMap({{"module", "listen_info"},
                                                      {"type", "listen"},
                                                      {"v", 1},
                                                      {"origin", "Charts"},
                                                      {"songid", song},
                                                      {"song_time", 200},
                                                      {"file_size", 0},
                                                      {"play_time", 0},
                                                      {"play_control", 0},
                                                      {"is_buffer", 0},
                                                      {"dnsDone_time", 1},
                                                      {"connetdone_time", 20},
                                                      {"httpheader_received_time", 300},
                                                      {"dnsdone_time2", 1},
                                                      {"connetdone_time2", 20},
                                                      {"httpheader_received_time2", 300},
                                                      {"loading_time", 642},
                                                      {"respone_time", 642},
                                                      {"buffer_time", 5},
                                                      {"buffer_count", 1}})));
}

TEST_F(Collectors, CountADownloadInPieces) {
    DownloadStatCollector download;
    download.beginWithListTitle("Charts", song);
    wait(3000);
    // Suspending closes the first piece with its 3000 ms. Beginning again with the same song opens
    // a second piece whose time starts from zero.
    download.suspend();
    download.beginWithListTitle("Charts", song);
    wait(500);
    download.timeResponseInterval();
    wait(1500);
    download.setDownloadDoneStatus(DownloadStatCollector::Status::Failed);
    download.commit();
    const auto pieces = collected();
    ASSERT_EQ(pieces.size(), 2);
    EXPECT_EQ(pieces[0].toMap()["download_time"], 3000);
    // 500 ms until the response and 1500 ms after it make 2000. The analytics record carries the
    // same total as its duration and the 500 as __ct__.
    EXPECT_EQ(pieces[1].toMap()["download_time"], 2000);
    EXPECT_EQ(pieces[1].toMap()["cutoff_count"], 0);
    EXPECT_EQ(
        recorded,
        QVariantMap({{"origin", "Charts"}, {"downstatus", "failed"}, {"__ct__", 500}, {"duration", 2000}}));
}

// Seconds add up until they fill a minute, and the rest is carried over. 50 gives nothing; 50 + 75
// = 125 gives 2 minutes and leaves 5; 5 + 55 = 60 gives 1 more.
TEST_F(Collectors, CountWholeMinutesOfAPage) {
    StayTimeHelper::accumulateStayTime(50, StayTimeHelper::Page::ListAllSongs);
    StayTimeHelper::accumulateStayTime(75, StayTimeHelper::Page::ListAllSongs);
    StayTimeHelper::accumulateStayTime(55, StayTimeHelper::Page::ListAllSongs);
    EXPECT_EQ(counted, "stay_time ListAllSongs 2;stay_time ListAllSongs 1;");
}

// Counts its destroy calls, so that a test can tell being stopped once from being stopped twice.
struct Work : RaElement {
    int stopped = 0;
    void destroy() override { ++stopped; }
};

TEST(RunningWork, IsStoppedByItsNumber) {
    RaCollector one;
    RaCollector other;
    const auto work = std::make_shared<Work>();
    const auto uid = one.insertElement(work);
    // Numbers are drawn from one sequence for both collectors, so a number from one cannot hit an
    // element of the other.
    EXPECT_EQ(other.insertElement(std::make_shared<Work>()), uid + 1);
    EXPECT_EQ(one.insertElement(nullptr), RaCollector::None);
    EXPECT_EQ(one.findElement(*work), uid);
    EXPECT_EQ(other.findElement(*work), RaCollector::None);
    EXPECT_FALSE(other.removeElementWithUid(uid));
    EXPECT_TRUE(one.removeElement(*work));
    // Once removed, the element is no longer found, so the second removal fails and does not stop
    // the work again.
    EXPECT_FALSE(one.removeElement(*work));
    EXPECT_EQ(work->stopped, 1);
}

} // namespace
