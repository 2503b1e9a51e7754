/*
 * Drives RaAVPlayer through a scripted video backend and checks what it reports to its delegate.
 * The tests play the backend's part by hand: they call the stored load callback and event
 * handlers, and the player's reactions end up as short words in the delegate's list. Time moves
 * only when a test advances the manual clock, so no real media or waiting is involved.
 */
#include "video/RaAVPlayer.h"
#include "platform/core/ManualClock.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using enum VideoStatus;

namespace {

class FakeVideo final : public VideoBackend {
public:
    void setEvents(Events wanted) override { events = std::move(wanted); }
    void load(const QUrl &, std::function<void(const Asset &)> done) override { loaded = std::move(done); }
    void setItem(const QUrl &url) override { item = url; }
    // The exchange stores the new speed before the handler runs, so a handler that asks for rate()
    // already sees 1. It also yields the old speed: a first play sends (1, 0), a repeated one (1,
    // 1).
    void play() override { events.rateChanged(1, std::exchange(speed, 1)); }
    void pause() override { events.rateChanged(0, std::exchange(speed, 0)); }
    void seek(double) override {}
    double rate() const override { return speed; }
    double currentTime() const override { return 12; }
    double duration() const override { return 60; }

    Events events;
    std::function<void(const Asset &)> loaded;
    QUrl item;
    double speed = 0;
};

class Screen final : public RaAVPlayerDelegate {
public:
    void playerReadyToPlay() override { told.push_back("ready"); }
    void playerDidPlay() override { told.push_back("plays"); }
    void playerDidPause() override { told.push_back("paused"); }
    // Kept out of the list, so the expected sequence doesn't depend on how many ticks fire.
    void playerPlaybackProgress(double seconds) override { progress = seconds; }
    void playerLoadProgress(float) override {}
    void playerAssetLoading() override { told.push_back("waits"); }
    void playerAssetLoadFinish() override { told.push_back("goes on"); }
    void playerDidFinish() override { told.push_back("ends"); }
    void playerDidFail(const VideoError &error) override {
        told.push_back("fails: " + error.domain.toStdString());
    }

    std::vector<std::string> told;
    double progress = 0;
};

class Video : public testing::Test {
protected:
    Video() { player.setPlayerDelegate(screen); }

    ManualClock clock;
    const std::shared_ptr<Screen> screen = std::make_shared<Screen>();
    // The player's unique_ptr owns this object; the raw pointer only lets tests reach it. It must
    // be declared before player, whose initializer reads it.
    FakeVideo *video = new FakeVideo;
    RaAVPlayer player{std::unique_ptr<VideoBackend>(video)};
    const QUrl url = QUrl("http://music.example/a.mp4");
};

TEST_F(Video, GoesFromLoadingToItsEnd) {
    player.prepareToPlay(url);
    video->loaded({.playable = true});
    EXPECT_EQ(video->item, url);
    // The backend answers 60 from the start, so 0 here comes from the player, which withholds the
    // duration until the item is ready.
    EXPECT_EQ(player.playerItemDuration(), 0);
    video->events.itemStatusChanged(VideoBackend::ItemStatus::Ready, {});
    EXPECT_EQ(player.playerItemDuration(), 60);
    player.play();
    clock.advance(100ms);
    EXPECT_EQ(screen->progress, 12);
    video->events.bufferEmpty();
    EXPECT_FALSE(player.isActive());
    video->events.loadedRangesChanged({{0, 14}}); // two seconds aren't enough
    // The position is fixed at 12, so this range leaves 2.1 seconds ahead and playback resumes.
    video->events.loadedRangesChanged({{0, 14.1}});
    EXPECT_TRUE(player.isActive());
    player.pause();
    video->events.playedToEnd();
    EXPECT_THAT(screen->told, ElementsAre("ready", "plays", "waits", "goes on", "paused", "ends"));
}

TEST_F(Video, AnEarlierVideoComesTooLate) {
    player.prepareToPlay(url);
    // Copied before stop() so the old load can still finish afterwards, whatever happens to the
    // stored callback.
    const auto earlier = video->loaded;
    player.stop();
    earlier({.playable = true});
    EXPECT_TRUE(video->item.isEmpty());
    EXPECT_EQ(player.avPlayerStatus(), Stopped);
}

} // namespace
