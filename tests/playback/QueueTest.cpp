/*
 * Checks which songs the player has in its queue, what follows when they change, and what a later
 * start finds again. The Queue tests put songs into the shared library and change it while the
 * player runs; its notices arrive through the run loop, so settle() comes before the queue is
 * read. LastPlaybackLocation keeps list, song and place; releasing its shared instance makes
 * lastPlayedList() work from what was stored, as after a new start. The Order and Shuffle tests
 * drive a PlaybackCollection directly, without player, engine or library.
 */
#include "PlayerFixture.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "library/lists/AllSongsOrder.h"
#include "platform/core/Bundle.h"
#include "platform/core/KeyedArchive.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/PlaceKeeper.h"
#include "playback/queue/SongsOfList.h"
#include "support/UnreadableFile.h"

using testing::ElementsAre;
using testing::UnorderedElementsAreArray;
using enum PlaybackStatus;
using Direction = PlaybackCollection::Direction;

namespace {

// A queue that follows the user's library.
class Queue : public PlayerFixture {
protected:
    static ListManager &library() { return ListManager::sharedListManager(); }
    // Notices are turned on before the first song is added. Each song takes the number that the
    // library gives it, so that a, b and c can be matched with the library's own records. The
    // notices of these additions are through before a test begins.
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

// Without a list, play() takes the whole library. SongsAreBack may arrive while nothing is
// current, or name the current song next to an unknown 99; neither may change the queue or stop
// the song.
TEST_F(Queue, BeginsWithTheWholeLibrary) {
    Notices::SongsAreBack.post({{a->songId(), b->songId()}}); // before any is played
    player.play();
    prepare();
    Notices::SongsAreBack.post({{player.currentMediaItem()->songId(), 99}}); // and gone again
    EXPECT_EQ(titles(), QStringList({"a", "b", "c"}));
    EXPECT_EQ(player.playbackStatus(), Playing);

    // In the order that the user has chosen for it alone.
    AllSongsOrder{.descending = true}.store();
    player.playDefaultSong();
    EXPECT_EQ(titles(), QStringList({"c", "b", "a"}));
    const auto summer = library().addMediaList("Summer");
    ASSERT_TRUE(library().addMediaItem({a, b}, summer));
    // The descending order holds for the queue of all songs alone; a list of the user's keeps a in
    // front of b.
    EXPECT_EQ(songsOfList(*summer).first()->title(), "a");
}

// A new song is sorted into the queue while b plays on. The place moves with the song: b goes from
// the second to the third position, and its end leads to c, not to b once more.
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
    EXPECT_EQ(player.currentMediaItem()->title(), "c");

    // The user deletes it with its file.
    ASSERT_TRUE(library().deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{player.currentMediaItem()}));
    // The deleted song was the last, so the player goes round to a. It was playing, so a plays
    // too, unlike in the cases below where nothing follows.
    prepare();
    EXPECT_EQ(player.playbackStatus(), Playing);
    EXPECT_EQ(player.currentMediaItem()->title(), "a");

    // One that can't be played, which says why, stays on show.
    const MediaItemPtr broken = song(0, "d");
    broken->setSongId(library().addNewMediaItem(broken));
    settle();
    player.playMediaItem(broken);
    settle();
    engine->fails(RaKErrNotSupported);
    settle();
    ASSERT_TRUE(library().deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{broken}));
    settle();
    EXPECT_EQ(player.currentMediaItem(), broken);

    // Or the last one of all, where nothing follows, which may be over.
    player.setRepeatMode(RepeatMode::Once);
    // Each round deletes the song that is last by then, so the second works on a shorter list. In
    // mode Once nothing comes after it, whether it still plays or is over, and the player goes to
    // the first song but only prepares it.
    for (const bool isOver : {false, true}) {
        player.playMediaItem(player.playCollection().items().last());
        prepare();
        if (isOver)
            engine->ends();
        settle();
        EXPECT_EQ(player.playbackStatus(), isOver ? Idle : Playing);
        ASSERT_TRUE(
            library().deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{player.currentMediaItem()}));
        prepare();
        EXPECT_EQ(player.currentMediaItem()->title(), "a");
        EXPECT_EQ(player.playbackStatus(), Prepared);
    }
}

// Deleting the current song normally makes the player go on, but here four failures in a row have
// just stopped it. The deletion must not set it going again, even when a source is reported as
// prepared.
TEST_F(Queue, BeginsNothingByItselfWhereTooManyWereBroken) {
    player.play();
    prepare();
    engine->ends();
    for (int failures = 0; failures < 4; ++failures) {
        settle();
        engine->fails(RaKErrNotSupported);
    }
    settle();
    EXPECT_EQ(player.playbackStatus(), Idle);
    ASSERT_TRUE(library().deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{player.currentMediaItem()}));
    prepare();
    EXPECT_FALSE(player.isPlaying());
}

TEST_F(Queue, GoesOnWhenThePlayingSongLeavesItsList) {
    // Creates an empty file where the song is expected, so that a song taken from the list is
    // still there on the disk and can't be mistaken for a deleted one.
    const auto write = [](const MediaItemPtr &item) {
        QFile file(item->absoluteUrl().toLocalFile());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    };
    const auto favorites = library().permanentListByPermanentListType(PermanentList::Favorite);
    for (const MediaItemPtr &item : {a, b, c}) {
        write(item);
        ASSERT_TRUE(library().addMediaItem({item}, favorites));
    }
    const auto begin = [&](const MediaItemPtr &item) {
        player.setPlayerList(favorites, {a, b, c});
        player.playMediaItem(item);
        prepare();
    };
    // Advances the clock by a minute, so that anything the player does later about a missing song
    // would have happened before the answer is given.
    const auto playsOn = [&](const MediaItemPtr &item) {
        settle();
        clock.advance(std::chrono::minutes(1));
        settle();
        return player.currentMediaItem() == item && player.playbackStatus() == Playing;
    };

    begin(b);
    // The song leaves the queue but goes on sounding, and its place between a and c is remembered:
    // previous leads to a.
    ASSERT_TRUE(library().removeMediaItem(b, favorites));
    EXPECT_TRUE(playsOn(b));
    EXPECT_EQ(titles(), QStringList({"a", "c"}));
    player.playPrevious();
    prepare();
    EXPECT_EQ(player.currentMediaItem()->title(), "a");

    begin(b);
    // The favorites lost b above and lose c now, so a alone is left in them. What begin() handed
    // over counts no longer once the list is read again, and the end of b leads to a.
    ASSERT_TRUE(library().removeMediaItem(c, favorites));
    EXPECT_TRUE(playsOn(b));
    engine->ends();
    prepare();
    EXPECT_EQ(player.currentMediaItem()->title(), "a");

    // The last one leaves it: the library follows.
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    location.setList(*favorites);
    ASSERT_TRUE(library().clearMediaList(favorites));
    // With the list empty, the queue becomes the whole library while the song plays on. The stored
    // location still names the favorites at this point; it changes to the library only once the
    // next song has begun.
    EXPECT_TRUE(playsOn(player.currentMediaItem()));
    EXPECT_EQ(titles(), QStringList({"a", "b", "c"}));
    EXPECT_EQ(player.playList()->kind, ListKind::AllSong);
    EXPECT_EQ(location.listCategory, "ListTypeFavorite"); // a disk may bring it back
    engine->ends();
    prepare();
    EXPECT_EQ(player.currentMediaItem()->title(), "b");
    EXPECT_EQ(location.listCategory, "ListTypeAllSong");
}

// The queue outlives its list: c plays on, and c and a stay in their order, where the whole
// library would bring b as well. Deleting another list leaves the stored location alone; deleting
// this one moves it to all songs.
TEST_F(Queue, PlaysOnWhenItsListIsDeleted) {
    const auto list = library().addMediaList("Summer");
    ASSERT_TRUE(library().addMediaItem({c, a}, list));
    settle();
    player.setPlayerList(list, {c, a});
    player.playMediaItem(c);
    prepare();
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    location.setList(*list);
    ASSERT_TRUE(library().deleteMediaList(library().addMediaList("Winter")));
    settle();
    EXPECT_EQ(location.listTitle, "Summer");
    ASSERT_TRUE(library().deleteMediaList(list));
    // Changes the library after the deletion, to show that the queue isn't filled from it: this
    // song must not turn up below.
    library().addNewMediaItem(song(0, "aa"));
    settle();
    clock.advance(std::chrono::seconds(10)); // its file can't be seen, but may be on its way
    settle();
    EXPECT_EQ(titles(), QStringList({"c", "a"}));
    EXPECT_EQ(location.listCategory, "ListTypeAllSong");
    EXPECT_EQ(player.playbackStatus(), Playing);
    EXPECT_EQ(player.currentMediaItem(), c);
}

// Nobody has asked for the songs of another one.
TEST_F(Queue, WaitsAtTheFirstOfAllSongsWhenItsFolderIsDeleted) {
    // The slash in the name puts both songs into a folder of their own, which the library then
    // offers as a list.
    const MediaItemPtr d = song(0, "Folder/d"), e = song(0, "Folder/e");
    ASSERT_TRUE(library().addNewMediaItems({d, e}));
    const ListPtr folder = ListUtily::allFolderCollections().first();
    const auto songs = library().listDataOfMediaList(*folder)->mediaCollection();
    player.setPlayerList(folder, songs);
    player.playMediaItem(songs.first());
    prepare();
    // As its row does it.
    ASSERT_TRUE(library().deleteFolder(folder));
    // Two notices with different weight. SongsWritten doesn't prove that the songs are gone, so
    // the current one stays. FilesDeleted, further down, does: the queue becomes the whole
    // library, and its first song is prepared but waits for play().
    library().postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs,
                                                          ListChangeSubtype::SongsWritten);
    settle();
    EXPECT_EQ(player.currentMediaItem(), songs.first()); // its file may be on its way
    library().postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs,
                                                          ListChangeSubtype::FilesDeleted);
    prepare();
    EXPECT_EQ(titles(), QStringList({"a", "b", "c"}));
    EXPECT_EQ(player.currentMediaItem()->title(), "a");
    EXPECT_EQ(player.playbackStatus(), Prepared);
    player.play();
    settle();
    EXPECT_EQ(player.playbackStatus(), Playing);
}

// Reading the list again would create a new record for the streamed song, so the same pointer
// after the settle() proves that nothing was read. A song added to another list and an update of a
// must not cause a reading; a song added to the favorites must.
TEST_F(Queue, IsReadAgainOnlyWhenItsOwnSongsChange) {
    const auto favorites = library().permanentListByPermanentListType(PermanentList::Favorite);
    const MediaItemPtr streamed = onlineSong(0, "http://music.example/71.mp3"); // its record is made anew
    streamed->setPersistentID(71);
    ASSERT_TRUE(library().addMediaItem({streamed}, favorites));
    settle();
    player.setPlayerList(favorites, songsOfList(*favorites));
    const MediaItemPtr first = player.playCollection().items().first();
    ASSERT_TRUE(library().addMediaItem({a}, library().addMediaList("Summer")));
    ASSERT_TRUE(library().updateMediaItem(a)); // it was played
    settle();
    EXPECT_EQ(player.playCollection().items().first(), first);
    ASSERT_TRUE(library().addMediaItem({a}, favorites));
    settle();
    EXPECT_EQ(player.playCollection().itemCount(), 2);

    // What is read then is nothing for another queue.
    ASSERT_TRUE(library().addMediaItem({b}, favorites));
    // One pass lets the reading for the favorites start without finishing it. Its result arrives
    // when the queue already belongs to another list and has to be dropped, or b and the others
    // would replace c.
    RunLoop::runPending();
    player.setPlayerList(nullptr, {c});
    settle();
    EXPECT_EQ(titles(), QStringList("c"));
}

// An empty library empties the queue but not the stored location. Nothing is current even when a
// synchronization finishes; the first song to arrive fills the queue and is prepared, without
// being played.
TEST_F(Queue, IsBackWithTheDisk) {
    player.playDefaultSong();
    prepare();
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    location.listTitle = "Summer";
    for (const MediaItemPtr &item : {a, b, c})
        ASSERT_TRUE(library().deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{item}));
    settle();
    EXPECT_EQ(titles(), QStringList());
    EXPECT_EQ(location.listTitle, "Summer"); // it may be back at the next start
    library().postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs,
                                                          ListChangeSubtype::SynchronizationFinished);
    settle();
    EXPECT_FALSE(player.currentMediaItem());
    library().addNewMediaItem(song(0, "aa"));
    settle();
    EXPECT_EQ(titles(), QStringList("aa"));
    prepare();
    EXPECT_EQ(player.playbackStatus(), Prepared); // and on show
    EXPECT_EQ(player.currentMediaItem()->title(), "aa");

    // While the library can't be read, it only seems to be empty.
    library().closeIdleConnections();
    // The connections were closed first, so that the next reading has to open the file again and
    // fails. A failed reading must not be taken for a library without songs: the queue keeps what
    // it has.
    const UnreadableFile away(dataFolderPath() + "/ratb");
    library().postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs,
                                                          ListChangeSubtype::SongsWritten);
    settle();
    EXPECT_EQ(titles(), QStringList("aa"));
}

// The guest belongs to no list, so reading the library again wouldn't find it. It is kept behind
// the library's songs, as the same object, and plays on.
TEST_F(Queue, KeepsAnOnlineSongThatWasSlippedInWhenTheLibraryChanges) {
    player.playDefaultSong();
    const MediaItemPtr guest = onlineSong(0, "http://music.example/guest.mp3");
    guest->setPersistentID(71);
    player.playMediaItemWithoutPlayingList(guest);
    prepare();
    library().addNewMediaItem(song(0, "aa"));
    settle();
    EXPECT_EQ(titles(), QStringList({"a", "aa", "b", "c", "online"}));
    EXPECT_EQ(player.currentMediaItem(), guest);
    EXPECT_EQ(player.playbackStatus(), Playing);
}

// Each copy differs from charts in one field: kind, number, type of online music or name. An equal
// list, though a different object, keeps a current even when it no longer contains it; a
// difference in one field makes it another queue and lets a go.
TEST_F(Queue, IsAnotherOnlyWithAnotherList) {
    const ListTypeNormal charts(7, "Charts", 2, 0, ListKind::OnlineMusic);
    ListTypeNormal folder = charts, other = charts, search = charts, named = charts;
    folder.kind = ListKind::Folder;
    other.listid = 8;
    search.onlinemusicType = 3;
    named.listName = "Other charts";
    for (const auto &[list, stays] :
         {std::pair(charts, true), {folder, false}, {other, false}, {search, false}, {named, false}}) {
        player.setPlayerList(std::make_shared<ListTypeNormal>(charts), {a, b});
        player.playMediaItem(a);
        player.setPlayerList(std::make_shared<ListTypeNormal>(list), {b, c}); // it has left the list
        EXPECT_EQ(player.currentMediaItem() == a, stays);
        library().addNewMediaItem(song(0, "aa"));
        settle();
        // Only the folder may be read from the library, where these songs aren't. The other lists
        // are online and must keep b and c when the library changes.
        const bool isOfLibrary = list.kind == ListKind::Folder;
        EXPECT_TRUE(isOfLibrary || titles() == QStringList({"b", "c"}));
    }
}

// A new song in the library must not make the player read these queues from there, as their songs
// are unknown to it; the streamed song has to stay alone.
TEST_F(Queue, OfOnlineSongsIsNoneOfTheLibrary) {
    for (const ListKind kind : {ListKind::OnlineMusic, ListKind::UserOfflined}) {
        player.setPlayerList(std::make_shared<ListTypeNormal>(7, "Charts", 1, 0, kind),
                             {onlineSong(0, "http://music.example/71.mp3")});
        library().addNewMediaItem(song(0, "aa"));
        settle();
        EXPECT_EQ(titles(), QStringList("online"));
    }
}

// Two tracks share one file of 320 seconds: the first takes 0 to 120, the second 120 to 320. The
// player opens the file and limits the engine to the track with a range in milliseconds, which is
// sent before "play". A whole song gets no range, and neither does a track whose length is
// unknown.
TEST_F(Queue, PlaysATrackOfACueSheetAlone) {
    const MediaItemPtr first = song(0, "album.wav", 120);
    const MediaItemPtr second = song(0, "album.wav", 200);
    first->setTrack(1);
    second->setTrack(2);
    second->setBeginPos(120);
    player.setPlayerList(nullptr, {first, second}); // the library can't be read now
    player.playMediaItem(first);
    prepare(320'000);
    EXPECT_THAT(commands(), ElementsAre("open album.wav", "range 0-120000", "play"));
    player.setPlayerList(nullptr, {first, second, a});
    player.playMediaItem(a); // which is whole
    prepare();
    EXPECT_THAT(commands(), ElementsAre("stop", "open a", "play"));
    first->setDuration(0); // a sheet may not say how long it is
    player.playMediaItem(first);
    prepare(320'000);
    EXPECT_THAT(commands(), ElementsAre("stop", "open album.wav", "play"));
    first->setDuration(120);

    for (const MediaItemPtr &track : {first, second})
        track->setSongId(library().addNewMediaItem(track));
    player.setPlayerList(nullptr, {first, second});
    player.playMediaItem(second);
    prepare(320'000);
    // The engine reports the length of the file, 320 seconds. The track must keep its own 200, or
    // its range would reach beyond its end the next time.
    engine->tell(RaPlayerEventCode::DurationChanged);
    EXPECT_THAT(commands(), ElementsAre("stop", "open album.wav", "range 120000-320000", "play"));
    EXPECT_EQ(second->duration(), 200);

    // Also the last one that is left of them, be it the first of the file.
    for (const auto &[gone, left] : {std::pair(first, second), std::pair(second, first)}) {
        left->setSongId(library().addNewMediaItem(left));
        ASSERT_TRUE(library().noteSoundsOfFiles({{left->contentOfURL(), {1, 0}}})); // as a pass does
        ASSERT_TRUE(library().deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{gone}));
        // Read before the track is played, so that a length taken over from the whole file would
        // show in the range and in the last check.
        const int length = left->duration();
        player.setPlayerList(nullptr, {left});
        player.playMediaItem(left);
        settle();
        engine->takeCommands();
        prepare(320'000);
        engine->tell(RaPlayerEventCode::DurationChanged);
        // Gives 120000 to 320000 for the second track and 0 to 120000 for the first. With its
        // neighbour deleted, a track could pass for the whole file, above all the one that begins
        // at 0.
        const int start = 1000 * left->beginPos();
        EXPECT_THAT(commands(), ElementsAre("range " + std::to_string(start) + "-" +
                                                std::to_string(start + 1000 * length),
                                            "play"));
        EXPECT_EQ(left->duration(), length);
    }

    // Or one that has gone itself, and repeats.
    player.playMediaItem(second);
    prepare(320'000);
    EXPECT_THAT(commands(), testing::Contains("range 120000-320000"));
}

// Lengths are stored in whole seconds: 241900 milliseconds become 241, cut and not rounded. The
// value is read back from the library, not from the object that was played.
TEST_F(Queue, StoresASongsTrueLength) {
    player.playMediaItem(a);
    prepare(241'900);
    engine->tell(RaPlayerEventCode::DurationChanged);
    settle();
    EXPECT_EQ(library().mediaItemWithSongId(a->songId())->duration(), 241);
    // Stays in place to the end of the test. Neither the same length once more nor a length of 0
    // may be told, and the 0 must not replace the stored 241.
    const auto isTold = Notices::DurationUpdated.observe([] { ADD_FAILURE() << "it is known already"; });
    engine->tell(RaPlayerEventCode::DurationChanged);
    settle();
    engine->isPrepared(0); // not known yet
    engine->tell(RaPlayerEventCode::DurationChanged);
    settle();
    EXPECT_EQ(library().mediaItemWithSongId(a->songId())->duration(), 241);

    engine->isPrepared(241'900);
    player.playMediaItem(b); // the engine still has the other one
    settle();
    // While b is being opened the engine still answers for the source before it, with 241 seconds.
    // The player has to give the length of b itself.
    EXPECT_EQ(player.duration(), 200);
}

// Goes through the ways back to the last song: by a list handed to the player, by a
// synchronization that finishes while nothing is current, and with the remembered progress turned
// off or the song deleted.
TEST_F(Queue, GoesOnWhereTheUserWas) {
    EXPECT_FALSE(lastPlayedList().list);
    player.playDefaultSong();
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    location.setSong(*b);
    location.progress = 42;
    location.saveToSettingFile();
    // Drops what is in memory, so that the next use has to read the file.
    LastPlaybackLocation::releasesharedInstance();
    sharedSettingsDictionary()->setValue("LibrarySongIdForLastPlayback", {}); // an older version was the last

    const auto last = lastPlayedList();
    ASSERT_TRUE(last.song);
    player.setPlayerList(last.list, last.songs);
    player.playMediaItem(last.song);
    prepare();
    EXPECT_EQ(player.currentMediaItem()->title(), "b");
    // The stored progress of 42 seconds comes back as the start of the song and reaches the engine
    // as 42000.
    EXPECT_THAT(commands(), testing::Contains("seek 42000"));

    const ListPtr summer = library().addMediaList("Summer");
    ASSERT_TRUE(library().addMediaItem({b}, summer));
    auto &place = LastPlaybackLocation::sharedLastPlaybackLocation();
    place.setList(*summer);
    place.setSong(*b);
    place.saveToSettingFile();
    settle();
    player.stop(); // a start shows none, either, whose library has yet to find the last one again
    library().postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs,
                                                          ListChangeSubtype::SynchronizationFinished);
    // Here the player finds list, song and place by itself, but the user hasn't asked for sound,
    // so the song is only prepared.
    prepare();
    EXPECT_EQ(player.currentMediaItem()->title(), "b");
    EXPECT_EQ(player.playbackStatus(), Prepared);
    EXPECT_THAT(commands(), testing::Contains("seek 42000"));
    EXPECT_EQ(player.playList()->listName, "Summer");

    RaSetting::currentSettings().setIsRemberRecentPlayedProgress(false);
    EXPECT_EQ(lastPlayedList().song->startPlayAtTime(), 0);
    ASSERT_TRUE(library().deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{b}));
    EXPECT_FALSE(lastPlayedList().song);
    place.setList(*listOfEffectSong()); // where it was alone
    place.setSong(*b);
    place.saveToSettingFile();
    // The stored list has no songs to offer and b has been deleted, so the library takes its place
    // with the remaining a and c.
    EXPECT_EQ(lastPlayedList().songs.size(), 2);
}

// As long as an audio book, by a program that is killed: only what it has stored by itself remains.
TEST_F(Queue, LosesSecondsOfItsPlaceAtMost) {
    const PlaceKeeper keeper(player);
    // Throws the shared instance away first, so the answer comes from what was stored, as after
    // the program was killed. A place of -1 stands for no song, as 0 is a valid one.
    const auto storedPlace = [] {
        LastPlaybackLocation::releasesharedInstance();
        const auto last = lastPlayedList();
        return last.song ? std::pair(last.song->title(), last.song->startPlayAtTime())
                         : std::pair(QString(), -1.0F);
    };
    player.playDefaultSong();
    player.playMediaItem(player.playCollection().items()[1]);
    prepare();
    engine->position = 100'000;
    // While a song plays, its place is stored at least once in 15 seconds. A pause and a seek,
    // below, are stored without waiting for that.
    clock.advance(std::chrono::seconds(15));
    EXPECT_EQ(storedPlace(), std::pair(QString("b"), 100.0F));

    engine->position = 107'000;
    player.pause();
    settle();
    EXPECT_EQ(storedPlace(), std::pair(QString("b"), 107.0F));
    // The engine's position is moved though the player is paused. The old 107 must stay, which
    // shows that the regular storing rests during a pause.
    engine->position = 150'000;
    clock.advance(std::chrono::minutes(1)); // nothing is written meanwhile
    EXPECT_EQ(storedPlace(), std::pair(QString("b"), 107.0F));
    player.seek(50);
    settle();
    EXPECT_EQ(storedPlace(), std::pair(QString("b"), 50.0F));

    player.setRepeatMode(RepeatMode::Once);
    player.playNext();
    prepare();
    engine->position = 190'000;
    clock.advance(std::chrono::seconds(15));
    EXPECT_EQ(storedPlace(), std::pair(QString("c"), 190.0F));
    // A song that was heard to its end is stored with 0, or the next start would begin at the last
    // seconds of c.
    engine->ends(); // and nothing follows
    settle();
    EXPECT_EQ(player.playbackStatus(), Idle);
    EXPECT_EQ(storedPlace(), std::pair(QString("c"), 0.0F));

    player.playMediaItem(song(-5, "outside")); // the library
    prepare();
    player.stop();
    // The song from outside has been stopped, so a jump has no place to store. It must not
    // overwrite the last song of the library.
    Notices::PlayPositionJumped.post();
    EXPECT_EQ(storedPlace(), std::pair(QString("c"), 0.0F));

    // Nor when its disk goes away, whatever else of the list is there.
    player.playDefaultSong();
    const QList<MediaItemPtr> all = player.playCollection().items();
    // Runs with all songs and with b alone, in three modes. The songs that are tried after b has
    // broken off were never heard, so their failures must not replace b and its 100 seconds.
    for (const QList<MediaItemPtr> &songs : {all, {all[1]}}) {
        for (const RepeatMode mode : {RepeatMode::Once, RepeatMode::List, RepeatMode::Shuffle}) {
            player.setPlayerList(nullptr, songs);
            player.setRepeatMode(mode);
            player.playMediaItem(all[1]);
            prepare();
            engine->fails(RaKErrAccessFailed, 100'000);
            settle();
            // How many tries follow depends on the list and the mode, so each one is failed until
            // the engine opens nothing more.
            while (engine->GetPlayStatus() == RaPlayStatus::Opening) {
                engine->fails(RaKErrAccessFailed);
                settle();
            }
            EXPECT_EQ(storedPlace(), std::pair(QString("b"), 100.0F));
            for (const auto press : {&AuMusicPlayer::playNext, &AuMusicPlayer::play}) {
                (player.*press)();
                settle();
                while (engine->GetPlayStatus() == RaPlayStatus::Opening) {
                    engine->fails(RaKErrAccessFailed);
                    settle();
                }
                EXPECT_EQ(storedPlace(), std::pair(QString("b"), 100.0F));
            }
            // After all the failures, also those that followed presses of next and play, a further
            // play() still goes to b at its place.
            engine->takeCommands();
            player.play();
            EXPECT_THAT(commands(), ElementsAre("open b", "seek 100000"));
        }
    }
}

TEST_F(Queue, FindsItsSongWhateverHasBecomeOfItAndOfItsList) {
    const PlaceKeeper keeper(player);
    const auto favorites = library().permanentListByPermanentListType(PermanentList::Favorite);
    const MediaItemPtr streamed = onlineSong(0, "http://music.example/71.mp3");
    // The streamed song has the same number as a, in another field. A search that compared the
    // number alone would find the wrong one of them, in either direction.
    streamed->setPersistentID(a->songId()); // no rare number
    ASSERT_TRUE(library().addMediaItem({a, streamed}, favorites));
    // Checks the songs that a new start would offer and returns the title of the song it would
    // stand at. The two are separate, as the song may be found outside its list.
    const auto returns = [&](const QStringList &songs) {
        LastPlaybackLocation::releasesharedInstance();
        const LastPlayed last = lastPlayedList();
        QStringList names;
        for (const MediaItemPtr &item : last.songs)
            names.append(item->title());
        EXPECT_EQ(names, songs);
        return last.song ? last.song->title() : QString();
    };
    const auto songs = songsOfList(*favorites);
    LastPlaybackLocation::sharedLastPlaybackLocation().setList(*favorites);
    player.setPlayerList(favorites, songs);
    // The order in which the favorites come isn't assumed here; the streamed song is recognized by
    // its source.
    player.playMediaItem(songs[0]->isMusicFromNetwork() ? songs[0] : songs[1]);
    prepare();
    EXPECT_EQ(returns({"a", "online"}), "online");
    player.playMediaItem(a);
    settle();
    EXPECT_EQ(returns({"a", "online"}), "a");
    player.playMediaItem(songs[0]->isMusicFromNetwork() ? songs[0] : songs[1]);
    settle();

    // Its download arrives while it plays.
    const MediaItemPtr download = song(0, "download");
    download->setPersistentID(streamed->persistentID());
    library().addNewMediaItem(download);
    settle();
    // The file has the persistent number of the streamed song and takes its place for the next
    // start. The player isn't disturbed: its current item stays the stream.
    EXPECT_EQ(returns({"a", "download"}), "download");
    EXPECT_TRUE(player.currentMediaItem()->isMusicFromNetwork()) << "it is still streamed";

    ASSERT_TRUE(library().removeMediaItem(player.currentMediaItem(), favorites));
    settle();
    // The song has left the favorites but is still in the library, so it is found there while the
    // list offers only a. Once the list is empty, the whole library is offered.
    EXPECT_EQ(returns({"a"}), "download");
    ASSERT_TRUE(library().clearMediaList(favorites));
    EXPECT_EQ(returns({"a", "b", "c", "download"}), "download");

    // One that an address has slipped in is in no list.
    const MediaItemPtr guest = onlineSong(0, "http://music.example/guest.mp3");
    guest->setPersistentID(streamed->persistentID());
    guest->setTitle("guest");
    player.playMediaItemWithoutPlayingList(guest);
    settle();
    // The guest shares its persistent number with the download, yet it must come back as itself,
    // added behind the songs of the library.
    EXPECT_EQ(returns({"a", "b", "c", "download", "guest"}), "guest");

    // Without a heart the library forgets a streamed one.
    const MediaItemPtr liked = onlineSong(0, "http://music.example/72.mp3");
    liked->setPersistentID(72);
    ASSERT_TRUE(library().addMediaItem({a, liked}, favorites));
    player.setPlayerList(favorites, songsOfList(*favorites));
    player.playMediaItem(player.playCollection().items().last());
    LastPlaybackLocation::sharedLastPlaybackLocation().setList(*favorites);
    settle();
    ASSERT_TRUE(library().removeMediaItem(player.currentMediaItem(), favorites));
    settle();
    clock.advance(std::chrono::seconds(10));
    settle();
    EXPECT_EQ(player.currentMediaItem()->url(), QUrl("http://music.example/72.mp3"));
    // The library no longer has a record of this song, so it has to come from what was stored with
    // the place. It is added behind the songs of the list.
    EXPECT_EQ(returns({"a", "online"}), "online");
    library().addMediaList("Summer");
    const auto winter = library().addMediaList("Winter");
    ASSERT_TRUE(library().addMediaItem({b}, winter));
    LastPlaybackLocation::sharedLastPlaybackLocation().setList(*winter);
    LastPlaybackLocation::sharedLastPlaybackLocation().saveToSettingFile();
    // The same song follows into whichever list is stored: behind b in this one, and behind the
    // whole library when the stored list no longer exists, as below.
    EXPECT_EQ(returns({"b", "online"}), "online");
    LastPlaybackLocation::sharedLastPlaybackLocation().setList({9, "Gone", 1, 0});
    LastPlaybackLocation::sharedLastPlaybackLocation().saveToSettingFile();
    EXPECT_EQ(returns({"a", "b", "c", "download", "online"}), "online");
}

// The name of the favorites depends on the language, so a search by the stored name would fail
// after the change. The list is found by its kind, and comes back with its name in the new
// language.
TEST_F(Queue, FindsTheLastListInEveryLanguage) {
    Bundle::setLanguage("zh-Hans");
    const auto favorites = library().permanentListByPermanentListType(PermanentList::Favorite);
    ASSERT_TRUE(library().addMediaItem({b}, favorites));
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    location.setList(*favorites);
    location.setSong(*b);
    location.saveToSettingFile();
    Bundle::setLanguage("zh-Hant");
    const auto last = lastPlayedList();
    ASSERT_TRUE(last.song);
    EXPECT_EQ(last.list->kind, ListKind::Favorite);
    EXPECT_NE(last.list->listName, favorites->listName);
}

// An older version has stored them as a list like any other.
TEST_F(Queue, OfAnAccountsFavouritesComesBackNewestFirst) {
    const ListPtr hearts = library().addMediaList("Orvan7", 0, 7);
    const auto at = [](int day) { return QDate(2026, 1, day).startOfDay(); };
    // The dates rise from b over c to a, so newest first gives a, c, b, the reverse of the order
    // in which they are added.
    ASSERT_TRUE(library().addMediaItem({b, c, a}, hearts, {at(1), at(2), at(3)}));
    // The list is stored once with its proper kind and once as an ordinary one. Both have to come
    // back as UserCollected, since the order of the songs depends on it.
    for (const ListKind kind : {ListKind::UserCollected, ListKind::Normal}) {
        hearts->kind = kind;
        LastPlaybackLocation location;
        location.setList(*hearts);
        location.setSong(*b);
        location.saveToSettingFile();
        const auto last = lastPlayedList();
        EXPECT_EQ(last.list->kind, ListKind::UserCollected);
        player.setPlayerList(last.list, last.songs);
        EXPECT_EQ(titles(), QStringList({"a", "c", "b"}));
    }
}

// The last argument is the list that plays already. The songs are written when there is none, when
// it is another list, or when the number of songs has changed; otherwise the file stays as it is,
// as the single 73 shows, which isn't stored.
TEST_F(Queue, KeepsAnOnlineListForTheNextStart) {
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    ListTypeNormal charts(7, "Charts", 2, 0, ListKind::OnlineMusic);
    charts.onlinemusicType = 3;
    const auto kept = [this] {
        settle();
        return KeyedArchive::read(LastPlaybackLocation::onlinePlayListPath())
            .toMap()["OnlineMusicLastPlayingListData"]
            .toList();
    };
    location.saveCurrentOnlinePlayList({{71, 72}, "info"}, charts, nullptr);
    EXPECT_EQ(kept(), QVariantList({71, 72}));
    EXPECT_EQ(location.listCategory, "ListTypeOnlineMusic");
    location.saveCurrentOnlinePlayList({{73}, "info"}, charts, &charts); // it plays already
    EXPECT_EQ(kept().size(), 2);
    ListTypeNormal search = charts; // another one, which is as long
    search.listName = "Search";
    // Both lists count two songs, so only the name tells them apart. The file now holds the single
    // 74.
    location.saveCurrentOnlinePlayList({{74}, "info"}, charts, &search);
    EXPECT_EQ(kept().size(), 1);
    ListTypeNormal longer = charts;
    longer.itemCount = 3;
    location.saveCurrentOnlinePlayList({{71, 72, 73}, "info"}, longer, &charts); // with another page
    EXPECT_EQ(kept().size(), 3);
}

TEST(Order, FollowsAListThatChanges) {
    QList<MediaItemPtr> s;
    for (int id = 0; id < 7; ++id) {
        s.append(std::make_shared<MediaItem>());
        s.last()->setSongId(id);
    }
    // Goes on as at the end of a song: with false, mode One stays where it is, as the check below
    // shows. With true, as for a press, it would move on.
    const auto next = [](PlaybackCollection &queue) {
        queue.setCurMediaItemByDir(Direction::Next, false);
        return queue.curMediaItem()->songId();
    };
    const auto queueAt = [&](int current, const QList<MediaItemPtr> &songs) {
        PlaybackCollection queue;
        queue.setPlayItems(songs);
        queue.setCurMediaItem(s[current]);
        return queue;
    };
    PlaybackCollection queue = queueAt(3, {s[1], s[2], s[3], s[4]});
    // Song 3 is no longer listed but stays current, and its place between 2 and 4 is kept. The
    // others are therefore counted from 4 and round to 2; mode One still repeats 3, and mode List
    // goes on with 4.
    queue.updatePlayItems({s[0], s[1], s[2], s[4]}); // it has left the list
    EXPECT_EQ(queue.others(), QList<MediaItemPtr>({s[4], s[0], s[1], s[2]}));
    queue.setRepeatMode(RepeatMode::One);
    EXPECT_EQ(next(queue), 3);
    queue.setRepeatMode(RepeatMode::List);
    EXPECT_EQ(next(queue), 4);

    queue = queueAt(2, {s[1], s[2], s[3]});
    queue.setRepeatMode(RepeatMode::Shuffle);
    queue.setCurMediaItem(s[1]);
    EXPECT_EQ(queue.others(), QList<MediaItemPtr>({s[3], s[2]})); // which was heard lately
    queue.setRepeatMode(RepeatMode::List);

    queue = queueAt(2, {s[1], s[2], s[3], s[4], s[5]});
    queue.stoodFor(4);
    queue.updatePlayItems({s[1], s[2], s[3], s[4], s[5]}); // which is beside it now
    // After stoodFor(4) the queue could look for its place at song 4 and go on with 5. Song 2 is
    // in the list itself, so its own place counts and 3 follows.
    EXPECT_EQ(next(queue), 3);

    // Song 1 is at the first and the third place. Two steps lead to the third; setting the same
    // song as current again must not throw the queue back to the first, from where 2 would follow
    // instead of 3.
    queue = queueAt(1, {s[1], s[2], s[1], s[3]}); // as online lists may have it
    next(queue);
    EXPECT_EQ(next(queue), 1);
    queue.setCurMediaItem(queue.curMediaItem()); // as it begins
    EXPECT_EQ(next(queue), 3);

    EXPECT_TRUE(PlaybackCollection().isOver());
    for (const RepeatMode mode : {RepeatMode::One, RepeatMode::List}) { // at its last song
        queue.setRepeatMode(mode);
        // For a press, both modes are at their end behind the last song. When the song ends by
        // itself, mode One isn't, as it repeats.
        EXPECT_TRUE(queue.isEndIn(Direction::Next, true));
        EXPECT_EQ(queue.isEndIn(Direction::Next, false), mode == RepeatMode::List);
    }
}

// Shuffle by a hand that also taps songs and goes back, while the list changes under it.
TEST(Shuffle, RemembersSongsWhateverTheirPlaces) {
    QList<MediaItemPtr> songs;
    for (int i = 0; i < 12; ++i) {
        songs.append(std::make_shared<MediaItem>());
        songs.last()->setSongId(i + 1);
    }
    PlaybackCollection queue;
    queue.setPlayItems(songs.mid(0, 10));
    queue.setRepeatMode(RepeatMode::Shuffle);
    // The fixed seed makes a run repeatable, so that the step printed by a failing check can be
    // reached again.
    std::mt19937 random(1);
    const auto any = [&](const QList<MediaItemPtr> &of) {
        return of[qsizetype(random() % size_t(of.size()))];
    };
    // The songs heard in the current round of the shuffle. The test keeps this record itself and
    // compares the queue with it.
    QSet<MediaItemPtr> heard;
    // The way back, with the latest song at the end. The test removes from it what it expects a
    // press of previous to return to.
    QList<MediaItemPtr> left;
    for (int step = 0; step < 5000; ++step) {
        const MediaItemPtr before = queue.curMediaItem();
        const int action = int(random() % 8);
        if (action == 0) {
            QList<MediaItemPtr> others = songs;
            std::shuffle(others.begin(), others.end(), random);
            // Between 8 and 12 songs in a new order. The current one may be missing from them and
            // must stay current all the same.
            queue.updatePlayItems(others.mid(0, 8 + step % 5));
            ASSERT_EQ(queue.curMediaItem(), before);
            continue;
        }
        if (action == 1) {
            queue.setCurMediaItem(any(queue.items()));
        } else if (action == 2) {
            // Songs that are no longer listed are passed over on the way back, so they are dropped
            // here before the comparison.
            while (!left.isEmpty() && !queue.items().contains(left.last()))
                left.removeLast();
            queue.setCurMediaItemByDir(Direction::Previous, true);
            if (!left.isEmpty()) {
                ASSERT_EQ(queue.curMediaItem(), left.takeLast()) << step;
                heard.insert(queue.curMediaItem());
                continue;
            }
        } else {
            queue.setCurMediaItemByDir(Direction::Next, action == 3);
        }
        const MediaItemPtr song = queue.curMediaItem();
        // A tap may choose a heard song at any time, but a step may not, unless everything now in
        // the queue has been heard. Then a new round begins, and not with the song that has just
        // played.
        if (action > 1 && heard.contains(song)) { // only when no other is left
            ASSERT_TRUE(heard.contains(QSet<MediaItemPtr>(queue.items().begin(), queue.items().end())))
                << step;
            ASSERT_NE(song, before);
            heard.clear();
        }
        heard.insert(song);
        // Going back adds nothing to the way back, or the next press of previous would return to
        // the song just left.
        if (before && before != song && action != 2)
            left.append(before);
    }

    queue.setPlayItems({songs[3]});
    // With a single song there is nothing to choose from, so each direction has to lead to the
    // same song and not to none.
    for (const Direction direction : {Direction::Next, Direction::Previous, Direction::Next}) {
        queue.setCurMediaItemByDir(direction, true);
        EXPECT_EQ(queue.curMediaItem(), songs[3]);
    }
}

// As the service may send its lists.
TEST(Shuffle, OfSongsThatAreTwiceInTheirListGoesOn) {
    QList<MediaItemPtr> songs;
    for (int id = 1; id <= 3; ++id) {
        songs.append(std::make_shared<MediaItem>());
        songs.last()->setSongId(id);
    }
    for (const int count : {1, 2, 3}) {
        PlaybackCollection queue;
        // With a count of 1 the queue holds the same song twice and nothing else, the case in
        // which a search for a different song would find none.
        queue.setPlayItems(songs.first(count) + songs.first(count));
        queue.setRepeatMode(RepeatMode::Shuffle);
        QSet<MediaItemPtr> heard;
        // Twenty steps for each song, enough for several rounds. The set counts different songs,
        // so a shuffle that keeps jumping between two places of one song would fall short.
        for (int step = 0; step < 20 * count; ++step) {
            queue.setCurMediaItemByDir(Direction::Next, false);
            heard.insert(queue.curMediaItem());
        }
        EXPECT_EQ(heard.size(), count);
    }
}

TEST(Shuffle, GoesBackPastASongThatWasChosenAgain) {
    // Makes a new object at each call, so that two records of one song have the same number but
    // different addresses.
    const auto record = [](int id) {
        const auto item = std::make_shared<MediaItem>();
        item->setSongId(id);
        return item;
    };
    PlaybackCollection queue;
    queue.setPlayItems({record(1), record(2), record(3)});
    queue.setRepeatMode(RepeatMode::Shuffle);
    queue.setCurMediaItem(record(1));
    queue.setCurMediaItem(record(2));
    // Comparing addresses would take this for a change of song and add 2 to the way back. Previous
    // has to lead to 1, so the numbers must count.
    queue.setCurMediaItem(record(2)); // its row in a list that was read anew
    queue.setCurMediaItemByDir(Direction::Previous, true);
    EXPECT_EQ(queue.curMediaItem()->songId(), 1);
}

} // namespace
