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
    // An output that is stopped drops what isn't heard yet, and what it says of that may be some way off.
    static constexpr int SafeLatencies = 2;

    void Run() override;
    [[nodiscard]] std::size_t render(std::span<std::int16_t> block); // on the output's thread
    // With the lock held:
    [[nodiscard]] std::size_t takeSamples(std::span<std::int16_t> block);
    [[nodiscard]] bool holdsSound(std::size_t frames) const; // of the kind that plays now
    void endFade();
    void tellSilence();
    [[nodiscard]] bool silenceHeard(int latencies = 1) const;
    [[nodiscard]] bool mayStop() const { return !clockRuns_ && !fadesOut_ && silenceHeard(SafeLatencies); }
    [[nodiscard]] std::size_t frameSize() const {
        return sizeof(std::int16_t) * static_cast<std::size_t>(format_.channels);
    }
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
    std::int64_t silentFrames_ = 0; // whole blocks of them since the last sound

    // Nothing clicks, since the last block before silence or before other sound always fades out: at a pause,
    // a jump and the end of what has come. What follows begins at volume 0.
    bool fadesOut_ = false;               // that block is still to come
    std::optional<std::size_t> newSound_; // where in the queue the other sound begins
    bool beginsAnew_ = true;              // what comes next doesn't go on from what was heard
    float targetVolume_ = 1;
    std::int64_t framesRendered_ = 0; // since the output was set up or stopped
};
