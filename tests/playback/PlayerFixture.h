#pragma once

#include "FakeEngine.h"
#include "library/lists/ListManager.h"
#include "platform/core/ManualClock.h"
#include "playback/player/AuMusicPlayer.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

// The application's player over an engine that the test drives, in a home of its own.
class PlayerFixture : public testing::Test {
protected:
    static MediaItemPtr song(int id, const QString &name, int duration = 200) {
        const auto item = std::make_shared<MediaItem>();
        item->setItemWithId(id, LocationType::HomeRelative, name, "Anna", {});
        item->setFilePath("/Documents/" + name);
        item->setDuration(duration);
        return item;
    }
    static MediaItemPtr onlineSong(int id, const QString &url) {
        const auto item = std::make_shared<MediaItem>();
        item->setItemWithId(id, LocationType::Online, "online", {}, {});
        item->setUrl(QUrl(url));
        item->setPersistentID(id);
        item->setDuration(200);
        return item;
    }

    // Everything that follows from what has been said so far.
    void settle() {
        for (int round = 0; round < 4; ++round) {
            ASSERT_TRUE(RunLoop::settle());
            clock.advance({}); // for what waits for a later pass
        }
    }
    void prepare(std::int64_t duration = 200'000) {
        settle();
        engine->isPrepared(duration);
        settle();
    }
    std::vector<std::string> commands() {
        settle();
        return engine->takeCommands();
    }
    void playAll(RepeatMode mode = RepeatMode::List) {
        player.setPlayerList(nullptr, {a, b, c});
        player.setRepeatMode(mode);
        player.playMediaItem(a);
        prepare();
        engine->takeCommands();
        told.clear();
    }

    const bool withoutSound = qputenv("ORVAN_AUDIO", "silent"); // the machine's own has its say otherwise
    const TemporaryHome home;
    ManualClock clock;
    const MediaItemPtr a = song(1, "a");
    const MediaItemPtr b = song(2, "b");
    const MediaItemPtr c = song(3, "c");

    FakeEngine *engine = nullptr;
    AuMusicPlayer player{[this](IRaMediaPlayerObserver &observer) {
        const auto made = makeRef<FakeEngine>(observer);
        engine = made.get();
        return Ref<IRaMediaPlayer>(made);
    }};

    // "status 2", "item a" and so on, as the screens hear of them.
    std::vector<std::string> told;
    const Observation statuses = Notices::PlayStatusChanged.observe([this](const PlayStatus &now) {
        told.push_back("status " + std::to_string(static_cast<int>(now.status)));
    });
    const Observation items = Notices::PlayItemChanged.observe(
        [this](const MediaItemPtr &item) { told.push_back("item " + item->title().toStdString()); });
};
