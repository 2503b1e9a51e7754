/*
 * Renames, copies, retags and removes music files while the player has them in its queue, with the
 * real library following the disk. Each test writes its songs, waits for the first
 * synchronization, starts a song, changes the disk, and then turns clock and event loop until
 * library and player have caught up. The commands to the engine show whether the listener was
 * disturbed: a file that merely moved must cause none, while number, names and heart follow it.
 * Ends and failures of a song come from the test, which speaks for the engine.
 */
#include "PlayerFixture.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "playback/queue/PlaceKeeper.h"
#include "playback/queue/SongsOfList.h"
#include "support/TaggedSong.h"

namespace {

using testing::IsEmpty;

// The player over the real library, which follows the disk.
class MovedSong : public PlayerFixture {
protected:
    static QString at(const QString &name) { return Home::documents() + u'/' + name; }
    // Takes the path as the library keeps it, from /Documents on, while at() gives the one on the
    // disk. A path that the library doesn't know yields null, on which the conditions below rely.
    static MediaItemPtr songAt(const QString &name) {
        return ListManager::sharedListManager().mediaItemsWithFilePath("/Documents/" + name);
    }
    // Each try moves the test's clock by 250 ms, so that whatever is delayed comes due, and looks
    // at the condition once the event loop has settled. The result is false if the condition never
    // held, so callers have to check it.
    bool comesTrue(const std::function<bool()> &condition) {
        return RunLoop::runUntil([&] {
            clock.advance(std::chrono::milliseconds(250));
            return RunLoop::settle() && condition(); // the player has time to hear of each change
        });
    }
};

TEST_F(MovedSong, GoesOnPlayingAndStaysTheSongOfTheBar) {
    for (const QString name : {"Morning", "Noon", "Night"})
        writeSong(at(name + ".mp3"), {name, "Anna"});
    QDir().mkpath(at("Sorted"));
    auto &library = ListManager::sharedListManager();
    ASSERT_TRUE(library.ensureDBExecutable());
    const auto &files = SongsSynchronizationManager::sharedSynchronizedManager();
    // Songs can be looked up by path once the first synchronization is over. Before that songAt()
    // might give null, and there would be nothing to play.
    ASSERT_TRUE(RunLoop::runUntil([&] { return files.isSynchronizationFinished(); }));
    const auto all = library.permanentListByPermanentListType(PermanentList::AllSong);
    player.setPlayerList(all, songsOfList(*all));
    player.playMediaItem(songAt("Noon.mp3"));
    prepare();
    // Drops the commands that opened the song, so that the empty list expected below speaks of the
    // renaming alone.
    engine->takeCommands();
    const int id = player.currentMediaItem()->songId();

    ASSERT_TRUE(QFile::rename(at("Noon.mp3"), at("Sorted/1.mp3")));
    EXPECT_TRUE(comesTrue([] { return songAt("Sorted/1.mp3") && !songAt("Noon.mp3"); }));
    // A late reaction would show within these ten seconds: the engine must not be told to stop or
    // to open the song again.
    clock.advance(std::chrono::seconds(10));
    EXPECT_THAT(commands(), IsEmpty());
    EXPECT_EQ(player.currentMediaItem()->songId(), id);
    // Player and library agree on the old number, so the entry has moved along with its file and
    // wasn't made anew.
    EXPECT_EQ(songAt("Sorted/1.mp3")->songId(), id);

    // The copy is heard, and the older one of both goes.
    ASSERT_TRUE(QFile::copy(at("Sorted/1.mp3"), at("Sorted/2.mp3")));
    EXPECT_TRUE(comesTrue([] { return songAt("Sorted/2.mp3") != nullptr; }));
    player.playMediaItem(songAt("Sorted/2.mp3"));
    prepare();
    engine->takeCommands();
    ASSERT_TRUE(QFile::remove(at("Sorted/1.mp3")));
    EXPECT_TRUE(comesTrue([] { return !songAt("Sorted/1.mp3"); }));
    clock.advance(std::chrono::seconds(10));
    EXPECT_THAT(commands(), IsEmpty());
    // The number isn't compared with id, since it doesn't matter here which one the copy goes by,
    // as long as player and library have the same.
    EXPECT_EQ(player.currentMediaItem()->songId(), songAt("Sorted/2.mp3")->songId());
}

// As the tagging programs do it, which also name the file anew.
TEST_F(MovedSong, HasItsNewNamesWhileItPlaysAndAfterwards) {
    // The fourth value stays as it is when the files are written again below, while title, artist
    // and file name change. So the song can still be told to be the same one.
    writeSong(at("track01.mp3"), {"Mornig", "Ana", "First", "its sound"});
    writeSong(at("track02.mp3"), {"Non", "Ana", "First", "another sound"});
    auto &library = ListManager::sharedListManager();
    ASSERT_TRUE(library.ensureDBExecutable());
    const auto &files = SongsSynchronizationManager::sharedSynchronizedManager();
    ASSERT_TRUE(RunLoop::runUntil([&] { return files.isSynchronizationFinished(); }));
    const MediaItemPtr song = songAt("track01.mp3");
    player.setPlayerList(nullptr, {song}); // the file was opened
    player.setRepeatMode(RepeatMode::Once);
    player.playMediaItem(song);
    prepare();
    // The first round changes the names while the song is heard, the second after it has ended and
    // the player is idle. Each starts from track01.mp3, which is why the file gets its old name
    // back in between.
    for (const QString title : {"Morning", "Good Morning"}) {
        told.clear();
        writeSong(at("track01.mp3"), {title, "Anna", "First", "its sound"});
        ASSERT_TRUE(QFile::rename(at("track01.mp3"), at(title + ".mp3")));
        EXPECT_TRUE(comesTrue([&] { return player.currentMediaItem()->title() == title; }));
        EXPECT_THAT(told, testing::ElementsAre("item " + title.toStdString()));
        // A song that is being heard keeps its 200 seconds, whatever the rewritten file says. In
        // the idle round the length isn't checked.
        EXPECT_TRUE(player.duration() == 200 ||
                    player.playbackStatus() == PlaybackStatus::Idle);        // as it is heard
        EXPECT_EQ(song->identifier(), songAt(title + ".mp3")->identifier()); // by which its picture is found
        // The item taken before the changes is asked here, not a new one from the library: whoever
        // still holds it must find the file.
        EXPECT_TRUE(QFile::exists(song->absoluteUrl().toLocalFile()));
        QFile::rename(at(title + ".mp3"), at("track01.mp3"));
        engine->ends();
        settle();
        EXPECT_EQ(player.playbackStatus(), PlaybackStatus::Idle);
    }

    // So does the one that comes after it.
    player.setPlayerList(nullptr, {song, songAt("track02.mp3")});
    player.playMediaItem(song);
    prepare();
    writeSong(at("track02.mp3"), {"Noon", "Anna", "First", "another sound"});
    ASSERT_TRUE(QFile::rename(at("track02.mp3"), at("Noon.mp3")));
    EXPECT_TRUE(comesTrue([] { return songAt("Noon.mp3") && !songAt("track02.mp3"); }));
    // The queue was filled while the second song was still track02.mp3. What the engine is told
    // from here on shows whether its new path has reached the queue.
    engine->takeCommands();
    engine->ends();
    prepare();
    EXPECT_EQ(player.currentMediaItem()->title(), "Noon");
    EXPECT_THAT(commands(), testing::ElementsAre("open Noon.mp3", "play"));
}

// All of the music is on a stick, which is pulled out.
TEST_F(MovedSong, GoesOnWhereItWasOnceItsDiskIsBack) {
    const PlaceKeeper keeper(player);
    for (const QString name : {"Evening", "Morning", "Night"})
        writeSong(at("Stick/" + name + ".mp3"), {name, "Anna", "First", name});
    auto &library = ListManager::sharedListManager();
    ASSERT_TRUE(library.ensureDBExecutable());
    const auto &files = SongsSynchronizationManager::sharedSynchronizedManager();
    ASSERT_TRUE(RunLoop::runUntil([&] { return files.isSynchronizationFinished(); }));
    player.playDefaultSong();
    // The default list is in the order Evening, Morning, Night, so the item at 1 is Morning, which
    // has to be opened again at the end.
    player.playMediaItem(player.playCollection().items()[1]);
    prepare();
    engine->position = 2'000;
    // In the first round the player keeps what it knows. In the second it is stopped and its queue
    // emptied, as after a new start, so song and place must come from elsewhere.
    for (const bool isProgramStartedMeanwhile : {false, true}) {
        ASSERT_TRUE(QDir().rename(at("Stick"), at("../away")));
        EXPECT_TRUE(comesTrue([&] { return player.playCollection().itemCount() == 0; }));
        clock.advance(std::chrono::seconds(10));
        settle();
        EXPECT_EQ(player.playbackStatus(), PlaybackStatus::Playing); // what the engine still has
        engine->fails(RaKErrAccessFailed, 2'000);
        settle();
        // With the disk away, each further song or attempt fails too. The loop goes on until the
        // player opens nothing more.
        while (engine->GetPlayStatus() == RaPlayStatus::Opening) {
            engine->fails(RaKErrAccessFailed);
            settle();
        }
        if (isProgramStartedMeanwhile) {
            player.stop();
            player.setPlayerList(nullptr, {});
        }
        ASSERT_TRUE(QDir().rename(at("../away"), at("Stick")));
        EXPECT_TRUE(comesTrue([&] { return songAt("Stick/Night.mp3") && songAt("Stick/Morning.mp3"); }));
        engine->takeCommands();
        player.play();
        prepare();
        // The place comes between open and play, so the song isn't heard from its beginning first.
        // The 2000 are the milliseconds at which the engine stood when the disk went.
        EXPECT_THAT(commands(), testing::ElementsAre("open Morning.mp3", "seek 2000", "play"));
        EXPECT_EQ(player.playCollection().itemCount(), 3);
    }
}

TEST_F(MovedSong, KeepsItsHeartWhileAnotherStandsForIt) {
    writeSong(at("Flac/Morning.mp3"), {"Morning", "Anna", "First", "one encoding"});
    // Title, artist and album are the same and just the sound differs, so the library can let one
    // file stand for the other.
    writeSong(at("Mp3/Morning.mp3"), {"Morning", "Anna", "First", "another"});
    auto &library = ListManager::sharedListManager();
    ASSERT_TRUE(library.ensureDBExecutable());
    const auto &files = SongsSynchronizationManager::sharedSynchronizedManager();
    ASSERT_TRUE(RunLoop::runUntil([&] { return files.isSynchronizationFinished(); }));
    const auto favorites = library.permanentListByPermanentListType(PermanentList::Favorite);
    ASSERT_TRUE(library.addMediaItem({songAt("Flac/Morning.mp3")}, favorites));
    player.setPlayerList(favorites, songsOfList(*favorites));
    player.playMediaItem(songAt("Flac/Morning.mp3"));
    prepare();
    engine->takeCommands();
    const int id = player.currentMediaItem()->songId();

    ASSERT_TRUE(QDir().rename(at("Flac"), at("../away")));
    // The current item becomes the other encoding, with another number, although the engine plays
    // on from what it has opened. The heart has to pass to it for this time.
    EXPECT_TRUE(comesTrue([&] { return player.currentMediaItem()->songId() != id; }));
    EXPECT_TRUE(player.currentMediaItem()->isFavorite());
    clock.advance(std::chrono::seconds(10));
    ASSERT_TRUE(QDir().rename(at("../away"), at("Flac")));
    EXPECT_TRUE(comesTrue([&] { return player.currentMediaItem()->songId() == id; }));
    EXPECT_TRUE(player.currentMediaItem()->isFavorite());
    // The heart went back with the song. If it stayed here as well, the favorites would hold the
    // same song twice.
    EXPECT_FALSE(songAt("Mp3/Morning.mp3")->isFavorite());
    EXPECT_THAT(commands(), IsEmpty());
}

TEST_F(MovedSong, IsFollowedByTheNextOneThoughItIsBackWhileAnotherStandsForIt) {
    // Evening and Morning exist in two encodings, Night in one. Just the first two are taken away,
    // so the list has to end up with two substitutes and one original.
    for (const QString name : {"Evening", "Morning", "Night"})
        writeSong(at("Flac/" + name + ".mp3"), {name, "Anna", "First", name});
    const QStringList away{"Evening", "Morning"};
    for (const QString &name : away)
        writeSong(at("Mp3/" + name + ".mp3"), {name, "Anna", "First", name + " in another encoding"});
    auto &library = ListManager::sharedListManager();
    ASSERT_TRUE(library.ensureDBExecutable());
    const auto &files = SongsSynchronizationManager::sharedSynchronizedManager();
    ASSERT_TRUE(RunLoop::runUntil([&] { return files.isSynchronizationFinished(); }));
    library.addMediaList("Mine");
    const auto mine = library.userdefinedListByListName("Mine");
    for (const QString name : {"Evening", "Morning", "Night"})
        ASSERT_TRUE(library.addMediaItem({songAt("Flac/" + name + ".mp3")}, mine));
    // Compares paths, because the titles are the same in both folders and wouldn't tell which file
    // the queue has.
    const auto queueHas = [&](const QString &path) {
        return std::ranges::any_of(player.playCollection().items(), [&](const MediaItemPtr &song) {
            return song->contentOfURL() == "/Documents/" + path;
        });
    };

    for (const QString &name : away)
        ASSERT_TRUE(QFile::rename(at("Flac/" + name + ".mp3"), at("../" + name)));
    EXPECT_TRUE(comesTrue([&] {
        return std::ranges::all_of(away, [&](const QString &name) {
            return library.isMediaItem(*songAt("Mp3/" + name + ".mp3"), *mine);
        });
    }));
    player.setPlayerList(mine, songsOfList(*mine));
    player.playMediaItem(songAt("Mp3/Morning.mp3"));
    prepare();
    for (const QString &name : away)
        ASSERT_TRUE(QFile::rename(at("../" + name), at("Flac/" + name + ".mp3")));
    EXPECT_TRUE(comesTrue([&] {
        return std::ranges::all_of(away, [&](const QString &name) {
            return queueHas("Flac/" + name + ".mp3") && !queueHas("Mp3/" + name + ".mp3");
        });
    }));
    EXPECT_EQ(player.currentMediaItem()->contentOfURL(), "/Documents/Mp3/Morning.mp3");
    // The song that plays is no longer in the queue, which has Flac/Morning.mp3 in its place. The
    // next one must be found from there: Night, and not Evening, with which the list begins.
    player.playsynchronouslyNext();
    EXPECT_EQ(player.currentMediaItem()->title(), "Night");
}

} // namespace
