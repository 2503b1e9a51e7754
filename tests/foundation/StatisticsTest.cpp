/*
 * Drives statistic events and their manager against a local HTTP server, a manual clock and a
 * temporary home. An event handed to the manager either travels to the service in a POST body or
 * lands in the archive file "stat"; the fixture's sent and archived read those two ends instead of
 * asking the manager. Uploads need the run loop, so a test waits for isDone before it looks. The
 * first two tests do without a manager and check how events compare, merge and turn into
 * dictionaries.
 */
#include "foundation/statistics/StatisticManager.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/Keychain.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/ManualClock.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

auto shown(const QString &page) {
    return std::make_shared<SingleStatisticEvent>("my", "show", page);
}

// The song number tells sessions apart, while the time goes into accEventDict, whose numbers add
// up when two events combine.
auto download(int song, int milliseconds) {
    const auto event = std::make_shared<SessionStatisticEvent>("download", "song", "list", song);
    event->accEventDict["download_time"] = milliseconds;
    return event;
}

TEST(StatisticEvents, AreEqualByNamesHourAndDetails) {
    // One minute before ten: the time is kept to the hour as 2015020209, so the short advance
    // below is enough to part two otherwise equal events.
    ManualClock clock(QDateTime(QDate(2015, 2, 2), QTime(9, 59)));
    const auto first = shown("home");
    EXPECT_EQ(first->time, "2015020209");
    EXPECT_TRUE(first->isEqual(*shown("home")));
    EXPECT_FALSE(first->isEqual(*shown("download")));
    const auto detailed = shown("home");
    // An empty message counts as none; only the text "a" makes a difference.
    detailed->optionalMessage = "";
    EXPECT_TRUE(first->isEqual(*detailed));
    detailed->optionalMessage = "a";
    EXPECT_FALSE(first->isEqual(*detailed));
    EXPECT_FALSE(first->isEqual(SessionStatisticEvent("my", "show", "home", 0)));
    EXPECT_FALSE(shown({})->isEqual(*shown({}))); // without a name it may be anything
    clock.advance(std::chrono::minutes(1));
    EXPECT_FALSE(first->isEqual(*shown("home")));
    // Version 0 makes an event unequal even to itself.
    first->version = 0;
    EXPECT_FALSE(first->isEqual(*first));

    detailed->count = 2;
    detailed->optValue = -1;
    EXPECT_EQ(detailed->dictionaryValue(), QVariantMap({{"v", 1},
                                                        {"module", "my"},
                                                        {"type", "show"},
                                                        {"origin", "home"},
                                                        {"value", 2},
                                                        {"time", "2015020209"},
                                                        {"optvalue", -1},
                                                        {"optmessage", "a"}}));
    // Naming the base class skips the override, which is what adds the type.
    EXPECT_EQ(shown({})->StatisticEvent::dictionaryValue(), QVariantMap({{"v", 1}, {"module", "my"}}));
}

TEST(StatisticEvents, OfASessionSumUpUntilItIsOver) {
    ManualClock clock;
    const auto kept = download(7, 1200);
    kept->eventDict = {{"url", "a"}, {"size", 1}};
    const auto next = download(7, 800);
    next->eventDict = {{"url", "b"}};
    ASSERT_TRUE(kept->isEqual(*next));
    EXPECT_FALSE(kept->isEqual(*download(8, 0)));
    // Plain details are overwritten and accumulated ones added: url turns from a to b, size stays,
    // and 1200 + 800 gives 2000.
    kept->combine(*next);
    EXPECT_EQ(kept->dictionaryValue(), QVariantMap({{"url", "b"}, {"size", 1}, {"download_time", 2000}}));

    EXPECT_FALSE(kept->isComplete());
    kept->complete();
    const auto stamp = kept->uuid();
    clock.advance(std::chrono::seconds(2));
    // Completing again two seconds later must not change the stamp. A completed session also stops
    // matching the event it has just taken in, so later ones are not merged into it.
    kept->complete();
    EXPECT_EQ(kept->uuid(), stamp);
    EXPECT_FALSE(kept->isEqual(*next));
}

class Statistics : public testing::Test {
protected:
    // The home and the server exist by now, since members are built before this body runs. Code 1
    // is the answer that counts as accepted.
    Statistics() {
        Keychain::useFile(home.path("keychain.plist"));
        ServiceConfiguration::setValue("statistics.host", QString::fromStdString(server.url("")));
        serviceAnswers(R"({"code": 1})");
    }
    ~Statistics() override {
        ServiceConfiguration::setValue("statistics.host", "");
        Keychain::useFile({});
    }

    void serviceAnswers(const std::string &body) { server.answer(service, {.body = body}); }

    static bool isDone(const StatisticManager &manager) {
        return RunLoop::runUntil([&] { return !manager.commitRunning(); }) && RunLoop::settle();
    }

    // Pages or sessions, and how often.
    using Events = std::vector<std::pair<QString, int>>;
    Events sent(std::size_t request) const {
        const auto body = QByteArray::fromStdString(server.requests().at(request).body);
        const auto values = QJsonDocument::fromJson(body).object().toVariantMap();
        EXPECT_EQ(values["param"].toMap()["app"], "zeriziv");
        Events events;
        for (const auto &event : values["data"].toList())
            events.emplace_back(event.toMap()["origin"].toString(), event.toMap()["value"].toInt());
        return events;
    }

    // Reads the file, so it shows what a restart would find. A session has neither origin nor
    // value in its dictionary and appears as an empty name with 0.
    static Events archived() {
        Events events;
        for (const auto &event : KeyedArchive::read(dataFolderPath() + "/stat").toList()) {
            const auto values = event.value<StatisticEventPtr>()->dictionaryValue();
            events.emplace_back(values["origin"].toString(), values["value"].toInt());
        }
        return events;
    }

    const std::string service = "/orvan_ios_pad/index.html";
    TemporaryHome home;
    ManualClock clock; // events of one hour
    LocalServer server;
};

TEST_F(Statistics, ReachTheServiceOnceAndStayWhileItRefuses) {
    {
        StatisticManager manager;
        manager.addEvent(shown("home"));
        ASSERT_TRUE(isDone(manager));
        EXPECT_THAT(sent(0), ElementsAre(std::pair("home", 1)));
        EXPECT_EQ(server.requests()[0].method, "POST");

        manager.addEvent(shown("local"));
        manager.addEvent(download(7, 10)); // open: waits for its end
        manager.addEvent(shown("local"));
        manager.archiveEvents();
        // Too soon after the first upload, so the new events only wait. The archive now holds
        // local twice and the open session.
        EXPECT_FALSE(manager.commitRunning());
    }
    StatisticManager next;
    // Another code, text that is no JSON and an empty body all count as refusals. Two archived
    // events plus one per round make local 3, 4 and 5 in requests 1 to 3.
    for (const char *refusal : {R"({"code": 0})", "no JSON", ""}) {
        serviceAnswers(refusal);
        clock.advance(std::chrono::minutes(5));
        next.addEvent(shown("local"));
        ASSERT_TRUE(isDone(next));
    }
    EXPECT_THAT(sent(3), ElementsAre(std::pair("local", 5)));
    EXPECT_THAT(archived(), ElementsAre(std::pair("", 0), std::pair("local", 5)));

    serviceAnswers(R"({"code": 1})");
    clock.advance(std::chrono::minutes(5));
    next.addEvent(shown("download"));
    ASSERT_TRUE(isDone(next));
    EXPECT_THAT(sent(4), ElementsAre(std::pair("download", 1), std::pair("local", 5)));
    // Even an accepted upload leaves the session behind, because it has not been completed.
    EXPECT_THAT(archived(), ElementsAre(std::pair("", 0)));
}

TEST_F(Statistics, OnTheirWayAreNotSentAgainAfterACrash) {
    {
        ServiceConfiguration::setValue("statistics.host", "");
        StatisticManager manager;
        manager.addEvent(shown("home"));
        manager.archiveEvents();
        EXPECT_THAT(archived(), ElementsAre(std::pair("home", 1)));
    }
    ServiceConfiguration::setValue("statistics.host", QString::fromStdString(server.url("")));
    // The request arrives, but its answer is held back until release, which keeps the upload
    // running.
    server.answer(service, {.body = R"({"code": 1})", .silent = true});
    StatisticManager manager;
    manager.addEvent(shown("download"));
    ASSERT_TRUE(server.waitForRequests(1));
    // The archive is emptied before the answer comes, so a start after a crash at this point finds
    // nothing to send twice.
    EXPECT_THAT(archived(), IsEmpty());

    // However many there are, one upload waits for the other.
    for (int i = 0; i < 600; ++i)
        manager.addEvent(shown(QString::number(i)));
    server.release();
    ASSERT_TRUE(isDone(manager));
    EXPECT_EQ(server.requests().size(), 1);
    EXPECT_EQ(archived().size(), 600);
    // The clock has not moved since the first upload, so it is the length of the list that lets
    // this event start another.
    manager.addEvent(shown("601"));
    ASSERT_TRUE(isDone(manager));
    EXPECT_EQ(sent(1).size(), 601);
}

TEST_F(Statistics, StayWithinBoundsWithoutAService) {
    ServiceConfiguration::setValue("statistics.host", "");
    StatisticManager manager;
    for (int i = 0; i < 600; ++i)
        manager.addEvent(shown(QString::number(i)));
    manager.archiveEvents();
    EXPECT_EQ(archived().size(), 500);
    EXPECT_TRUE(server.requests().empty());
}

TEST_F(Statistics, BeginAnewBesideADamagedArchive) {
    ASSERT_TRUE(ensureDirectoryExists(dataFolderPath()));
    const auto path = dataFolderPath() + "/stat";
    ASSERT_TRUE(writeAtomically(path, "damaged"));
    // The capture spans both managers: the first reports the damage and moves the file aside, the
    // second finds nothing to report, hence one message.
    testing::internal::CaptureStderr();
    { const StatisticManager manager; }
    StatisticManager manager;
    EXPECT_EQ(QString::fromStdString(testing::internal::GetCapturedStderr()).count("stat is damaged"), 1);
    QFile kept(path + ".damaged");
    ASSERT_TRUE(kept.open(QIODevice::ReadOnly));
    EXPECT_EQ(kept.readAll(), "damaged");
}

} // namespace
