/*
 * Runs the audition fetcher against a small local server and checks what it announces. A question
 * starts from an online media item whose URL points at that server, and the answer comes back as
 * one of two notices. The fixture keeps both kinds in one list, a failure as an empty optional.
 * Tests turn the run loop until the list has an entry, then look at it or at the requests that the
 * server received.
 */
#include "playback/online/AuditionFetcher.h"
#include "foundation/storage/ServiceConfiguration.h"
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
    // Nothing when it failed.
    std::optional<AuditionUrl> ask(const std::string &path) {
        // An answer left from an earlier question would end the wait below at once and be returned
        // in place of the new one.
        told.clear();
        fetcher.requestSourceUrlWithMediaItem(song(path));
        EXPECT_TRUE(RunLoop::runUntil([&] { return !told.empty(); }));
        return told.at(0);
    }

    const TemporaryHome home;
    LocalServer server;
    AuditionFetcher fetcher;
    // Stands before the two observations, so it is destroyed after them; their callbacks write
    // into it.
    std::vector<std::optional<AuditionUrl>> told;
    const Observation obtained =
        Notices::AuditionUrlObtained.observe([this](const AuditionUrl &url) { told.emplace_back(url); });
    const Observation failed = Notices::RequireAuditionUrlFailed.observe([this] { told.emplace_back(); });
};

TEST_F(Audition, TellsWhereASongCanBeHeard) {
    server.answer("/song", {.body = R"({"resourceUrl": "http://music.example/1.mp3", "duration": "200"})"});
    // Valid JSON that is no object still counts as an answer, with a null address and a duration
    // of 0.
    server.answer("/list", {.body = "[1, 2]"});
    const auto answer = ask("/song?id=1").value();
    EXPECT_EQ(answer.audtionUrl, "http://music.example/1.mp3");
    EXPECT_EQ(answer.duration, 200);
    const auto empty = ask("/list?id=1").value();
    EXPECT_TRUE(empty.mediaItem && empty.audtionUrl.isNull() && empty.duration == 0);
    EXPECT_FALSE(ask("/missing"));

    // Only the newest question is answered, and none is asked for a song of this machine.
    told.clear();
    for (const char *path : {"/missing", "/song?id=1"})
        fetcher.requestSourceUrlWithMediaItem(song(path));
    const auto local = song("/missing");
    local->setLocationType(LocationType::HomeRelative);
    fetcher.requestSourceUrlWithMediaItem(local);
    EXPECT_TRUE(RunLoop::runUntil([&] { return !told.empty(); }));
    // Both /missing questions would have put an empty entry here.
    EXPECT_TRUE(told.at(0));
}

TEST_F(Audition, TellsTheServiceAloneWhatDeviceAsks) {
    server.answer("/song", {.body = "{}"});
    ask("/song?id=1");
    // The songs' address now belongs to the configured host, and just this request gets more
    // parameters after the id.
    ServiceConfiguration::setValue("online.host", QString::fromStdString(server.url("")));
    ask("/song?id=1");
    ServiceConfiguration::setValue("online.host", "http://service.example");
    ask("/song?id=1");
    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 3);
    EXPECT_EQ(requests[0].path, "/song?id=1");
    EXPECT_THAT(requests[1].path, testing::StartsWith("/song?id=1&"));
    EXPECT_EQ(requests[2].path, "/song?id=1");
    ServiceConfiguration::setValue("online.host", {});
}

} // namespace
