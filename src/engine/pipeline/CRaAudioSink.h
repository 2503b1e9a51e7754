#pragma once

#include "engine/AudioOutput.h"
#include "engine/core/CRaActive.h"
#include "engine/core/MediaTime.h"
#include "engine/pipeline/CRaMediaBuffer.h"

#include <array>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

// The end of the pipeline and its clock: keeps the decoded buffers until the machine's sound output asks for
// them, runs the sound effects over them, and fades the sound in and out.
//
// The output's thread only takes samples. Buffers are released on the play thread.
class CRaAudioSink final : private CRaActive {
public:
    // playedToEnd is called on the play thread when the last sample before the end has been heard.
    CRaAudioSink(std::unique_ptr<AudioOutput> audioOutput, std::function<void()> playedToEnd);
    ~CRaAudioSink();

    // On the play thread. None of it waits for the sound to fade, but for a change of the format and Close.
    [[nodiscard]] RaResult SetFormat(AudioFormat newFormat);
    [[nodiscard]] AudioFormat Format() const { return format_; }
    // The clock runs: what is delivered is heard.
    [[nodiscard]] RaResult Start();
    void Pause();
    void Stop(); // forgets everything; the next start begins softly
    // Forgets the old sound; what is delivered next plays from here.
    void SetPosition(engine::MediaTime newPosition);
    [[nodiscard]] RaResult Deliver(Ref<CRaMediaBuffer> buffer);
    [[nodiscard]] RaResult SetEndOfStream();
    void Close(); // it holds no buffer any more

    // Any thread:
    [[nodiscard]] bool HasSound() const; // that hasn't been heard yet
    [[nodiscard]] engine::MediaTime GetPosition() const { return engine::MediaTime(position_); }
    // The frames that play next, always two channels; silence when there are none.
    void GetWave(std::span<std::int16_t> samples) const;
    void SetVolume(float volume);
    void SetBalanceChannel(float balance) { output_->setPan(balance); }

private:
    void Run() override;
    [[nodiscard]] std::size_t render(std::span<std::int16_t> block); // on the output's thread
    // With the lock held:
    [[nodiscard]] std::size_t takeSamples(std::span<std::int16_t> block);
    void endFade();
    void tellSilence();
    [[nodiscard]] bool silenceHeard() const;
    [[nodiscard]] const CRaMediaBuffer &currentBuffer() const { return *queue_[current_ % queue_.size()]; }

    [[nodiscard]] RaResult startOutput(); // unless it runs, or has nothing to do yet
    void forgetSound();
    void releasePlayed();

    const std::unique_ptr<AudioOutput> output_;
    const std::function<void()> onPlayedToEnd_;
    AudioFormat format_;
    std::atomic<engine::MediaTime::rep> position_{0};
    bool outputRuns_ = false;

    mutable std::mutex lock_; // guards what both threads touch: everything below
    std::condition_variable silent_;
    // A ring buffer with ever-growing indices: the played buffers, which the play thread still has to
    // release, then those to come. The pool that they are from can't fill it.
    std::array<Ref<CRaMediaBuffer>, 128> queue_;
    std::size_t firstPlayed_ = 0;
    std::size_t current_ = 0;
    std::size_t queueEnd_ = 0;
    bool clockRuns_ = false;
    bool ended_ = false;            // nothing comes after the queue
    bool endHeard_ = false;         // to be told
    std::size_t silentSamples_ = 0; // whole blocks of them since the last sound

    // To avoid a click one more block is faded out, before a pause or before other sound.
    bool fadesOut_ = false;
    std::optional<std::size_t> newSound_; // where in the queue the other sound begins
    float targetVolume_ = 1;
    std::int64_t framesRendered_ = 0; // since the output was set up or stopped
};
