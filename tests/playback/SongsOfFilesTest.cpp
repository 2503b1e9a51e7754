/*
 * Checks how a list of opened paths becomes songs that arrive in portions on the run loop. The
 * fixture puts links to one test recording, and sheets that divide it, into a temporary home. Its
 * read() hands the paths to readSongsOfFiles and turns the loop until a portion calls itself the
 * last. The tests watch the sizes of the portions, a reading that is given up halfway, and when
 * songs the library already knows stand in for new ones.
 */
#include "playback/queue/SongsOfFiles.h"
#include "platform/core/RunLoop.h"
#include "support/TemporaryHome.h"
#include "support/TestAudio.h"

#include <QFile>
#include <gmock/gmock.h>
#include <semaphore>

using testing::ElementsAre;

namespace {

// What the user opens from a file manager or names in a terminal.
class OpenedFiles : public testing::Test {
protected:
    QString song(const QString &name) const {
        const QString path = home.path(name);
        EXPECT_TRUE(QFile::link(QString::fromStdString(testAudioPath("music-44100-stereo.wav")), path));
        return path;
    }
    // It divides the song of its name, which is four seconds long.
    QString sheet(const QString &name, const QList<int> &seconds) const {
        QFile file(home.path(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write("FILE song.wav WAVE\n");
        // The track number goes up before it is written: {0, 20} gives TRACK 1 at 0:0:0 and TRACK
        // 2 at 0:20:0.
        for (int track = 0; const int second : seconds)
            file.write(QStringLiteral("TRACK %1 AUDIO\nINDEX 1 0:%2:0\n").arg(++track).arg(second).toUtf8());
        return file.fileName();
    }
    std::vector<SongsOfFiles> read(const QStringList &paths, const SongsOfKnownFile &known = {}) {
        std::vector<SongsOfFiles> portions;
        readSongsOfFiles(paths, known,
                         {reading, [&](const SongsOfFiles &portion) { portions.push_back(portion); }});
        // The callback writes into the local vector, so the last portion has to be here before the
        // vector is returned.
        EXPECT_TRUE(RunLoop::runUntil([&] { return !portions.empty() && portions.back().isLast; }));
        return portions;
    }

    const TemporaryHome home;
    // Declared after home and so destroyed before it: the reading ends while its files are still
    // there.
    Lifetime reading;
};

TEST_F(OpenedFiles, BringTheFirstSongAtOnceAndManyInFewPortions) {
    QStringList paths{song("Without its kind")}, titles;
    for (int number = 1; number < 9; ++number)
        paths.append(song(QString::number(number) + ".wav"));
    // The sheet names this file, but it is not among the opened paths and adds no song.
    song("song.wav");
    paths.append(sheet("notes.txt", {0, 1})); // else each song would be read as a sheet, too
    std::vector<qsizetype> sizes;
    const auto portions = read(paths);
    for (const auto &portion : portions)
        sizes.push_back(portion.songs.size());
    // Nine songs in all, the one without a suffix and eight numbered ones: 1 + 2 + 4 + 2. The
    // sheet under the name of a text file is the one refused path.
    EXPECT_THAT(sizes, ElementsAre(1, 2, 4, 2));
    EXPECT_EQ(portions.front().songs.first()->title(), "Without its kind");
    EXPECT_EQ(portions.back().refused.size(), 1);
}

TEST_F(OpenedFiles, AreLeftAloneOnceOthersAreOpened) {
    std::atomic<int> looked = 0;
    std::binary_semaphore goesOn{0};
    const auto known = [&](const QString &) {
        // Holds the reading at its second file while the run loop goes on, so the lookup must not
        // run on the loop's own thread.
        if (++looked == 2)
            goesOn.acquire();
        return QList<MediaItemPtr>();
    };
    readSongsOfFiles({song("1.wav"), song("2.wav"), song("3.wav")}, known,
                     {reading, [](const SongsOfFiles &) {}});
    EXPECT_TRUE(RunLoop::runUntil([&] { return looked == 2; }));
    // The old Lifetime has to end before the reading is let go. The third file is then never
    // looked up, and the count stays at 2.
    reading = {};
    goesOn.release();
    EXPECT_TRUE(RunLoop::settle());
    EXPECT_EQ(looked, 2);
}

TEST_F(OpenedFiles, AreTheLibrarysOwnSongsUnlessASheetDividesThem) {
    song("song.wav");
    const struct {
        int known;
        QList<int> begins; // of the sheet's songs
        int songs;
        bool areKnown;
    } cases[] = {
        {0, {0}, 1, false},        {1, {0}, 1, true},
        {1, {0, 1, 2}, 3, false},  // the library has yet to see it
        {2, {0, 1, 2}, 2, true},   // the user has deleted one
        {1, {0, 20, 40}, 1, true}, // it was left behind by an album
    };
    for (const auto &[known, begins, count, areKnown] : cases) {
        const auto songsOfLibrary = [known = known](const QString &) {
            QList<MediaItemPtr> songs;
            for (int id = 1; id <= known; ++id) {
                songs.append(std::make_shared<MediaItem>());
                // Ids begin at 1 here, so an id above zero tells a song of the library from one
                // newly made from the file.
                songs.last()->setSongId(id);
            }
            return songs;
        };
        const auto songs = read({sheet("song.cue", begins)}, songsOfLibrary).front().songs;
        ASSERT_EQ(songs.size(), count);
        // In the last case the tracks at 20 and 40 seconds lie behind the end of a four-second
        // song. One song is left, and the one the library knows takes its place.
        EXPECT_EQ(songs.first()->songId() > 0, areKnown) << known;
    }
}

} // namespace
