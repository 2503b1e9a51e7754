/*
 * Drives a song of an online list through lookup, connection, download, pause and end, and checks
 * the one listening record that results. The test plays the engine's part: it moves the clock,
 * then reports an event, so the gaps between events become the durations in the record. The player
 * and its statistics do the rest, and the archived records are read back and narrowed down by the
 * name of the list. Song 72, which fails before it is heard, must leave no record there.
 */
#include "PlayerFixture.h"
#include "foundation/statistics/StatisticManager.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/KeyedArchive.h"

using Event = RaPlayerEventCode;

namespace {

class Listening : public PlayerFixture {
protected:
    // The clock moves before the event is told, so milliseconds is the time since the step before.
    // Settling at once keeps two events from being handled together.
    void happens(Event event, int milliseconds, std::int64_t first = 0, std::int64_t second = 0) {
        clock.advance(Milliseconds(milliseconds));
        engine->tell(event, first, second);
        settle();
    }

    std::vector<QVariantMap> counted(const QString &list) const {
        // The records are read from the archive below, so it has to be brought up to date first.
        StatisticManager::sharedManager().archiveEvents();
        std::vector<QVariantMap> values;
        for (const auto &event : KeyedArchive::read(dataFolderPath() + "/stat").toList()) {
            const auto one = event.value<StatisticEventPtr>()->dictionaryValue();
            if (one["origin"] == list)
                values.push_back(one);
        }
        return values;
    }

    const MediaItemPtr song = onlineSong(71, "http://127.0.0.1/71.mp3");
};

TEST_F(Listening, IsCountedFromTheFirstByteToTheLast) {
    const auto list = std::make_shared<ListTypeNormal>(1, "Charts", 1, 0, ListKind::OnlineMusic);
    player.setPlayerList(list, {song, a});
    player.playMediaItem(onlineSong(72, "http://127.0.0.1/72.mp3"));
    settle();
    happens(Event::DnsResolved, 1);
    engine->fails(RaKErrNetwork, 0, 404); // it is never heard, but the next one is
    player.playMediaItem(a);
    prepare();
    player.playMediaItem(song);
    settle();
    happens(Event::DnsResolved, 1);
    happens(Event::ServerConnected, 20);
    happens(Event::HeaderReceived, 300);
    happens(Event::DownloadStarted, 4);
    // The steps so far took 1 + 20 + 300 + 4 = 325 ms, the expected respone_time. These 100 ms up
    // to the prepared song are loading_time.
    clock.advance(Milliseconds(100));
    prepare();
    happens(Event::PlayStarted, 0);
    happens(Event::BufferingStarted, 1000);
    happens(Event::PlayPaused, 0);
    happens(Event::PlayStarted, 5000); // the same song goes on
    // play_time must be this place in the song, not the time on the clock, which has moved by just
    // 1000 + 5000 ms since playback began.
    engine->position = 61'000;

    player.playMediaItem(a);
    prepare();
    happens(Event::PlayStarted, 0);
    player.stop();
    settle();
    const auto values = counted("Charts");
    ASSERT_EQ(values.size(), 1);
    const QVariantMap expected{{"module", "listen_info"},
                               {"type", "listen"},
                               {"songid", 71},
                               {"dnsDone_time", 1},
                               {"connetdone_time", 20},
                               {"httpheader_received_time", 300},
                               {"respone_time", 325},
                               {"loading_time", 100},
                               {"buffer_count", 1},
                               {"play_time", 61000},
                               {"play_control", 1},
                               {"is_buffer", 0},
                               {"song_time", 200},
                               {"url", "http://127.0.0.1/71.mp3"}};
    for (auto value = expected.begin(); value != expected.end(); ++value)
        EXPECT_EQ(values[0][value.key()], *value) << value.key().toStdString();
}

} // namespace
