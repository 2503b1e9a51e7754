/*
 * Takes the place of the sound device for tests: open, start and stop go on to a WAV file, and the
 * balance to a variable of the caller.
 */
#pragma once

#include "platform/audio/WavOutput.h"
#include "playback/player/AuMusicPlayer.h"

// Records the sound, and the balance, which only the output applies.
class Recorder final : public AudioOutput {
public:
    Recorder(const QString &path, std::atomic<float> &pan) : file_(path.toStdString()), pan_(pan) {}

    // Makes the application's player, which plays into one.
    static void record(const QString &path, std::atomic<float> &pan) {
        // Static because the player's factory reads it whenever it makes a player, long after
        // record() has returned. Another call replaces the path and the balance variable for later
        // outputs.
        static std::function<std::unique_ptr<AudioOutput>()> makeOutput;
        makeOutput = [path, &pan] { return std::make_unique<Recorder>(path, pan); };
        Singleton<AuMusicPlayer>::get([] {
            return new AuMusicPlayer(
                [](IRaMediaPlayerObserver &observer) { return CreateMediaPlayer(observer, makeOutput); });
        });
    }

    RaResult open(AudioFormat format, RenderCallback render) override {
        return file_.open(format, std::move(render));
    }
    RaResult start() override { return file_.start(); }
    void stop() override { file_.stop(); }
    void setVolume(float) override {}
    void setPan(float pan) override { pan_ = pan; }
    std::chrono::milliseconds latency() const override { return {}; }

private:
    WavOutput file_;
    // Belongs to the caller and must outlive each output made with it.
    std::atomic<float> &pan_;
};
