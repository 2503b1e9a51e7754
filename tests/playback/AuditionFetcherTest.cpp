#include "playback/online/AuditionFetcher.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/NotificationCenter.h"
#include "platform/core/RunLoop.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

namespace {

class Audition : public testing::Test {
protected:
    MediaItemPtr song(const std::string &path) const {
        const auto item = std::make_shared<MediaItem>();
        item->setLocationType(LocationType::Online);
        item->setUrl(QUrl(QString::fromStdString(server.url(path))));
        return item;
    }
    QVariantMap ask(const std::string &path) {
        told.clear();
        fetcher.requestSourceUrlWithMediaItem(song(path));
        EXPECT_TRUE(RunLoop::runUntil([&] { return !told.isEmpty(); }));
        return told.first().userInfo;
    }
    Observation observe(const char *name) {
        return NotificationCenter::defaultCenter().observe(
            QString::fromLatin1(name),
            [this](const Notification &notification) { told.append(notification); });
    }

    const TemporaryHome home;
    LocalServer server;
    AuditionFetcher fetcher;
    QList<Notification> told;
    const Observation obtained = observe("AuditionUrlObtained");
    const Observation failed = observe("RequireAuditionUrlFailed");
};

TEST_F(Audition, TellsWhereASongCanBeHeard) {
    server.answer("/song", {.body = R"({"resourceUrl": "http://music.example/1.mp3", "duration": "200"})"});
    server.answer("/list", {.body = "[1, 2]"});
    const QVariantMap answer = ask("/song?id=1");
    EXPECT_EQ(answer["AudtionUrl"], "http://music.example/1.mp3");
    EXPECT_EQ(answer["Duration"], 200);
    EXPECT_EQ(ask("/list?id=1").keys(), QStringList("MediaItem"));
    EXPECT_EQ(told.first().name, "AuditionUrlObtained");
    ask("/missing");
    EXPECT_EQ(told.first().name, "RequireAuditionUrlFailed");
}

TEST_F(Audition, TellsTheServiceAloneWhatDeviceAsks) {
    server.answer("/song", {.body = "{}"});
    ask("/song?id=1");
    ServiceConfiguration::setValue("online.host", QString::fromStdString(server.url("")));
    ask("/song?id=1");
    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 2);
    EXPECT_EQ(requests[0].path, "/song?id=1");
    EXPECT_THAT(requests[1].path, testing::StartsWith("/song?id=1&"));
    ServiceConfiguration::setValue("online.host", {});
}

} // namespace
