/*
 * Copies the test sounds into a temporary music folder, adds those that make a media item to the
 * library, and plays them in shuffle through the real engine, with the sound going to a wav file.
 * For 300 steps the loop waits until something plays and then skips, goes back, seeks, pauses,
 * chooses or listens to the end. An observer moves on from songs that fail, so the wait can
 * succeed. The lengths known before playback are finally compared with those in the library.
 */
#include "library/lists/ListManager.h"
#include "platform/audio/SoundOutput.h"
#include "platform/core/RunLoop.h"
#include "playback/player/AuMusicPlayer.h"
#include "support/TemporaryHome.h"
#include "support/TestAudio.h"

#include <QDirIterator>
#include <gtest/gtest.h>
#include <random>

using enum PlaybackStatus;

namespace {

// Songs of every kind through the real engine, by an impatient user: the player is never stuck, and the
// library never learns a wrong length.
TEST(ManySongs, PlaySkipAndSeek) {
    const TemporaryHome home;
    qputenv("ORVAN_AUDIO", "wav:" + home.path("sound.wav").toUtf8());
    auto &library = ListManager::sharedListManager();
    QList<MediaItemPtr> songs;
    const QFileInfo folder(QString::fromStdString(testAudioPath("")));
    for (QDirIterator file(folder.path(), QDir::Files); file.hasNext();) {
        const QString copy = Home::documents() + u'/' + file.nextFileInfo().fileName();
        ASSERT_TRUE(QFile::copy(file.filePath(), copy));
        const auto song = ConcreteMediaItem::concreteMediaItemWithFilePath(copy, {});
        // A file that yields no item is left out, so the count asserted below is that of playable
        // candidates.
        if (!song)
            continue;
        // The number from the library is the key under which lengths are noted and looked up again
        // at the end.
        song->setSongId(library.addNewMediaItem(song));
        songs.append(song);
    }
    ASSERT_GT(songs.size(), 30);
    QHash<int, int> lengths;
    for (const MediaItemPtr &song : songs)
        lengths[song->songId()] = song->duration();

    AuMusicPlayer player(
        [](IRaMediaPlayerObserver &observer) { return CreateMediaPlayer(observer, CreateSoundOutput); });
    player.setPlayerList(nullptr, songs);
    player.setRepeatMode(RepeatMode::Shuffle);
    player.playNext();
    // The fixed seed gives the same choices in each run.
    std::mt19937 random(1);
    // A few of the files are of kinds that nobody plays.
    int failures = 0;
    const auto goesOn = Notices::PlayStatusChanged.observe([&] {
        if (player.playbackStatus() != Failed)
            return;
        // Failures are counted as well as skipped, so that an engine which can play hardly
        // anything doesn't pass: the limit is checked after the loop.
        ++failures;
        player.playNextByForce(false);
    });
    const auto plays = [&] { return RunLoop::runUntil([&] { return player.playbackStatus() == Playing; }); };
    for (int step = 0; step < 300; ++step) {
        ASSERT_TRUE(plays()) << step << " " << qPrintable(player.currentMediaItem()->contentOfURL())
                             << int(player.playbackStatus());
        switch (random() % 6) {
        case 0:
            player.playNext();
            break;
        case 1:
            player.playPrevious();
            break;
        case 2:
            // Places from 0 to 5 seconds, so short songs are also sought beyond their end.
            player.seek(double(random() % 6));
            break;
        case 3:
            player.pause();
            ASSERT_TRUE(RunLoop::runUntil([&] { return player.playbackStatus() == Paused; })) << step;
            player.play();
            break;
        case 4:
            player.playMediaItem(songs[qsizetype(random() % size_t(songs.size()))]);
            break;
        default: // listens to the end
            const MediaItemPtr song = player.currentMediaItem();
            ASSERT_TRUE(RunLoop::runUntil([&] { return player.currentMediaItem() != song; }))
                << qPrintable(song->contentOfURL());
        }
    }
    EXPECT_LT(failures, 60);
    for (const MediaItemPtr &song : songs) {
        const int length = library.mediaItemWithSongId(song->songId())->duration();
        const int tagged = lengths[song->songId()];
        // A song without a noted length may have learned one of up to 6 seconds. Otherwise one
        // second of difference is allowed: 5 may become 4 or 6, but not 7.
        EXPECT_TRUE(tagged == 0 ? length <= 6 : std::abs(length - tagged) <= 1)
            << qPrintable(song->contentOfURL()) << length << " " << tagged;
    }
}

} // namespace
