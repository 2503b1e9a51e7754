/*
 * Times how soon the player's position moves on after a command, once for opening a song and once
 * for seeking in it. Both benchmarks drive a Player, which turns the asynchronous media player
 * into blocking calls: open waits for the listener's flag, plays and then polls the position,
 * while seek sets a position and polls. A seek needs a song that is already open. The list at the
 * end runs both with several formats and with songs made long by repetition.
 */
#include "engine/control/IRaMediaPlayer.h"
#include "platform/audio/SoundOutput.h"
#include "support/TestAudio.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <fstream>
#include <thread>

// How soon a song is heard: from the command to the first sample that the output takes. The output asks every
// 10 milliseconds, which is part of the time.

namespace {

struct Listener final : IRaMediaPlayerObserver {
    void PlayerNotifdEdaru(const RaPlayerEvent &event) override {
        if (event.code == RaPlayerEventCode::PrepareFinished) {
            prepared = true;
            prepared.notify_one();
        }
    }
    std::atomic<bool> prepared = false;
};

class Player {
public:
    Player() { qputenv("ORVAN_AUDIO", "silent"); }

    void open(const std::string &path) {
        // Cleared before the source is set: cleared later, it could wipe out the event of the new
        // song, and the wait would not end.
        listener_.prepared = false;
        player_->SetDataSource(path, ++sources_);
        listener_.prepared.wait(false);
        player_->Play();
        waitForSoundAfter(0);
    }
    void seek(std::int64_t position) {
        player_->SetPosition(position);
        waitForSoundAfter(position);
    }
    std::int64_t duration() const { return player_->Duration(); }
    void stop() { player_->Stop(); }

private:
    void waitForSoundAfter(std::int64_t position) {
        while (player_->GetPosition() <= position)
            std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
    // Declared before player_, which is built with it and so must also be destroyed first.
    Listener listener_;
    std::uint32_t sources_ = 0;
    Ref<IRaMediaPlayer> player_ = CreateMediaPlayer(listener_, CreateSoundOutput);
};

// The same song again and again; its header, if any, tells only of the first time.
std::string twoHours(const QTemporaryDir &folder, const std::string &name) {
    // A song of 6 seconds would last 1200 × 6 = 7200 seconds. The file is flushed and closed on
    // return, before a player opens it.
    const auto song = readFile(testAudioPath(name));
    const std::string path = folder.filePath("long").toStdString();
    std::ofstream file(path, std::ios::binary);
    for (int i = 0; i < 1200; ++i)
        file.write(reinterpret_cast<const char *>(song.data()), std::ssize(song));
    return path;
}

void open(benchmark::State &state, const std::string &name, bool isLong = false) {
    const QTemporaryDir folder;
    const std::string path = isLong ? twoHours(folder, name) : testAudioPath(name);
    Player player;
    for (auto _ : state) {
        player.open(path);
        state.PauseTiming();
        player.stop();
        state.ResumeTiming();
    }
}

void seek(benchmark::State &state, const std::string &name, bool isLong = false) {
    const QTemporaryDir folder;
    Player player;
    player.open(isLong ? twoHours(folder, name) : testAudioPath(name));
    std::int64_t step = 0;
    for (auto _ : state) {
        // Gives 37, 74, 31, 68, 25 and so on, forwards and backwards. As 37 and 80 share no
        // factor, all 80 steps come before one repeats, and none lies beyond 79 % of the song.
        step = (step + 37) % 80;
        player.seek(player.duration() * step / 100);
    }
}

} // namespace

// Real time counts, because the measuring thread mostly sleeps while it waits.
#define BOTH(name, ...)                                                                                      \
    BENCHMARK_CAPTURE(open, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime();                \
    BENCHMARK_CAPTURE(seek, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()

BOTH(wav, "music-44100-stereo.wav");
BOTH(flac, "flac-8.flac");
BOTH(ape_extra_high, "ape-c4.ape");
BOTH(ape_insane, "ape-c5.ape");
BOTH(alac, "alac-16bit.m4a");
BOTH(m4a, "m4a-lc-160.m4a");
BOTH(mp3_variable, "mp3-vbr-crc.mp3");
BOTH(mp3_two_hours, "mp3-64-mono.mp3", true);
BOTH(aac_two_hours, "aac-lc-64-mono.aac", true);
