/*
 * Plays two songs into files through the real player and compares the files byte by byte with what
 * was played. A listener's promise tells when a song is over, so the test waits for the player's
 * own event. The gliding volume is checked separately, on blocks small enough to be worked out by
 * hand.
 */
#include "platform/audio/SoundOutput.h"
#include "engine/control/IRaMediaPlayer.h"
#include "platform/audio/GlidingVolume.h"
#include "support/TestAudio.h"

#include <QTemporaryDir>
#include <algorithm>
#include <fstream>
#include <future>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The system calls with which this process has written so far.
long writeCalls() {
    std::ifstream counts("/proc/self/io");
    std::string name;
    long count = 0;
    // Each pass reads a name with its number, so the number of the wanted line is already in place
    // when the loop ends.
    while (counts >> name >> count && name != "syscw:") {
    }
    return count;
}

} // namespace

TEST(SoundOutput, WritesWhatIsPlayedToAFile) {
    struct Listener final : IRaMediaPlayerObserver {
        void PlayerNotifdEdaru(const RaPlayerEvent &event) override {
            if (event.code == RaPlayerEventCode::PlayCompleted)
                completed->set_value();
        }
        // Points to the present song's promise. A promise can be kept only once, so each song
        // brings its own.
        std::promise<void> *completed = nullptr;
    } listener;
    const QTemporaryDir folder;
    const std::string path = folder.filePath("played.wav").toStdString();
    qputenv("ORVAN_AUDIO", QByteArray::fromStdString("wav:" + path));
    const auto writesBefore = writeCalls();
    auto player = CreateMediaPlayer(listener, CreateSoundOutput);
    std::uint32_t sources = 0;
    for (const char *song : {"music-44100-stereo.wav", "music-22050-stereo.wav"}) {
        std::promise<void> completed;
        listener.completed = &completed;
        player->SetDataSourceSync(testAudioPath(song), ++sources);
        player->Play();
        completed.get_future().wait();
    }
    // The player has to go before the files are read, so that nothing is left unwritten.
    player.reset();
    EXPECT_LT(writeCalls() - writesBefore, 100); // 1.5 MB, in few large writes
    EXPECT_TRUE(readFile(path) == readFile(testAudioPath("music-44100-stereo.wav")));
    // The second song has another sample rate, which one WAV file can't hold beside the first.
    EXPECT_TRUE(readFile(folder.filePath("played-2.wav").toStdString()) ==
                readFile(testAudioPath("music-22050-stereo.wav")));
}

TEST(GlidingVolume, ChangesWithinABlockAndLeavesFullVolumeAlone) {
    GlidingVolume volume;
    volume.set(1);
    const std::vector<std::int16_t> block{32767, -32768, 32767, -32768, 32767, -32768, 32767, -32768};
    std::vector<std::int16_t> out(8);
    volume.apply(block, 2, out.data());
    // Four frames glide to full volume in quarters: 32767 * 0.25 gives 8192, and 32767 * 0.75
    // gives 24575.
    EXPECT_THAT(out, ElementsAre(8192, -8192, 16384, -16384, 24575, -24576, 32767, -32768));
    volume.apply(block, 2, out.data());
    EXPECT_EQ(out, block);

    volume.setPan(-1);
    volume.apply(block, 2, out.data());
    // The first block still glides to the new position, so only the second is compared.
    volume.apply(block, 2, out.data());
    EXPECT_THAT(out, ElementsAre(32767, 0, 32767, 0, 32767, 0, 32767, 0));
    volume.setPan(0.5F);
    const std::vector<std::int16_t> mono{1000, 1000, 1000, 1000};
    volume.apply(mono, 1, out.data());
    volume.apply(mono, 1, out.data());
    // Halfway to the right the left side is halved and the right one stays full. Four mono samples
    // fill four stereo frames.
    EXPECT_THAT(out, ElementsAre(500, 1000, 500, 1000, 500, 1000, 500, 1000));
}
