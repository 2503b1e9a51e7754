#include "PlayerFixture.h"
#include "platform/core/KeyedArchive.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/SongsOfList.h"

using testing::ElementsAre;
using testing::UnorderedElementsAreArray;
using enum PlaybackStatus;
using Direction = PlaybackCollection::Direction;

namespace {

// A queue that follows the user's library.
class Queue : public PlayerFixture {
protected:
    static ListManager &library() { return ListManager::sharedListManager(); }
    Queue() {
        library().setNeedNotify(true);
        for (const MediaItemPtr &item : {a, b, c})
            item->setSongId(library().addNewMediaItem(item));
        settle();
    }
    QStringList titles() const {
        QStringList names;
        for (const MediaItemPtr &item : player.playCollection().items())
            names.append(item->title());
        return names;
    }
};

TEST_F(Queue, BeginsWithTheWholeLibrary) {
    player.play();
    prepare();
    EXPECT_EQ(titles(), QStringList({"a", "b", "c"}));
    EXPECT_EQ(player.playbackStatus(), Playing);
}

TEST_F(Queue, FollowsTheLibrary) {
    player.playDefaultSong();
    player.playMediaItem(player.playCollection().items()[1]);
    prepare();
    library().addNewMediaItem(song(0, "aa"));
    settle();
    EXPECT_EQ(titles(), QStringList({"a", "aa", "b", "c"}));
    EXPECT_EQ(player.playbackStatus(), Playing);
    engine->ends();
    prepare();
    EXPECT_EQ(player.playingMediaItem()->title(), "c");

    // The playing song leaves it.
    ASSERT_TRUE(library().deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{player.playingMediaItem()}));
    prepare();
    EXPECT_EQ(player.playbackStatus(), Prepared);
    EXPECT_EQ(player.playingMediaItem()->title(), "a");
}

TEST_F(Queue, KeepsAnOnlineSongThatWasSlippedInWhenTheLibraryChanges) {
    player.playDefaultSong();
    const MediaItemPtr guest = onlineSong(0, "http://music.example/guest.mp3");
    guest->setPersistentID(71);
    player.playMediaItemWithoutPlayingList(guest, true);
    prepare();
    library().addNewMediaItem(song(0, "aa"));
    settle();
    EXPECT_EQ(titles(), QStringList({"a", "aa", "b", "c", "online"}));
    EXPECT_EQ(player.currentMediaItem(), guest);
    EXPECT_EQ(player.playbackStatus(), Playing);
}

TEST_F(Queue, PlaysATrackOfACueSheetAlone) {
    const MediaItemPtr first = song(0, "album", 120);
    const MediaItemPtr second = song(0, "album", 200);
    first->setTrack(1);
    second->setTrack(2);
    second->setBeginPos(120);
    for (const MediaItemPtr &track : {first, second})
        track->setSongId(library().addNewMediaItem(track));
    player.setPlayerList(nullptr, {first, second});
    player.playMediaItem(second);
    prepare(320'000);
    engine->tell(RaPlayerEventCode::DurationChanged);
    EXPECT_THAT(commands(), ElementsAre("open album", "range 120000-320000", "play"));
    EXPECT_EQ(second->duration(), 200);
}

TEST_F(Queue, StoresASongsTrueLength) {
    player.playMediaItem(a);
    prepare(241'900);
    engine->tell(RaPlayerEventCode::DurationChanged);
    settle();
    EXPECT_EQ(library().mediaItemWithSongId(a->songId())->duration(), 241);
    engine->isPrepared(0); // not known yet
    engine->tell(RaPlayerEventCode::DurationChanged);
    settle();
    EXPECT_EQ(library().mediaItemWithSongId(a->songId())->duration(), 241);
}

TEST_F(Queue, GoesOnWhereTheUserWas) {
    EXPECT_FALSE(lastPlayed());
    player.playDefaultSong();
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    location.songId = b->songId();
    location.progress = 42;
    location.saveToSettingFile();
    LastPlaybackLocation::releasesharedInstance();

    const auto last = lastPlayed();
    ASSERT_TRUE(last);
    player.setPlayerList(last->list, last->songs);
    player.playMediaItem(last->song);
    prepare();
    EXPECT_EQ(player.playingMediaItem()->title(), "b");
    EXPECT_THAT(commands(), testing::Contains("seek 42000"));
}

TEST_F(Queue, KeepsAnOnlineListForTheNextStart) {
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    ListTypeNormal charts(7, "Charts", 2, 0, ListKind::OnlineMusic);
    charts.onlinemusicType = 3;
    const auto kept = [] {
        return KeyedArchive::read(LastPlaybackLocation::onlinePlayListPath())
            .toMap()["OnlineMusicLastPlayingListData"]
            .toList();
    };
    location.saveCurrentOnlinePlayList({71, 72}, "info", charts, nullptr);
    EXPECT_EQ(kept(), QVariantList({71, 72}));
    EXPECT_EQ(location.listCategory, "ListTypeOnlineMusic");
    location.saveCurrentOnlinePlayList({73}, "info", charts, &charts); // it plays already
    EXPECT_EQ(kept().size(), 2);
    ListTypeNormal longer = charts;
    longer.itemCount = 3;
    location.saveCurrentOnlinePlayList({71, 72, 73}, "info", longer, &charts); // with another page
    EXPECT_EQ(kept().size(), 3);
}

TEST(Shuffle, PlaysEachSongOnceAPassAndFindsTheWayBack) {
    PlaybackCollection queue;
    QList<MediaItemPtr> songs;
    for (int i = 0; i < 20; ++i) {
        songs.append(std::make_shared<MediaItem>());
        songs.last()->setSongId(i + 1);
    }
    queue.setPlayItems(songs);
    queue.setCurMediaItem(songs[7]);
    queue.setRepeatMode(RepeatMode::Shuffle);
    QList<MediaItemPtr> played{songs[7]};
    for (int i = 1; i < 20; ++i) {
        queue.setCurMediaItemByDir(Direction::Next, false);
        played.append(queue.curMediaItem());
    }
    EXPECT_THAT(played, UnorderedElementsAreArray(songs));
    EXPECT_NE(played, songs);
    for (int i = 18; i >= 9; --i) {
        queue.setCurMediaItemByDir(Direction::Previous, true);
        EXPECT_EQ(queue.curMediaItem(), played[i]);
    }
    queue.setPlayItems({songs[3]});
    for (const Direction direction : {Direction::Next, Direction::Previous, Direction::Next}) {
        queue.setCurMediaItemByDir(direction, true);
        EXPECT_EQ(queue.curMediaItem(), songs[3]);
    }
}

} // namespace
