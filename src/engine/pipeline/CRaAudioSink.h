#pragma once

#include "engine/AudioOutput.h"
#include "engine/core/CRaActive.h"
#include "engine/pipeline/SoundQueue.h"

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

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
    [[nodiscard]] AudioFormat Format() const { return queue_.format(); }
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
    [[nodiscard]] bool HasSound() const;                 // that hasn't been heard yet
    [[nodiscard]] engine::MediaTime GetPosition() const; // of what is heard
    // The frames that are heard next, always two channels; silence when there are none.
    void GetWave(std::span<std::int16_t> samples) const;
    void SetVolume(float volume);
    void SetBalanceChannel(float balance) { output_->setPan(balance); }

private:
    void Run() override;
    // On the output's thread:
    [[nodiscard]] std::size_t render(std::span<std::int16_t> block);
    void takeBack(std::size_t frames);
    void warmUpEffects(std::size_t frames);

    // With the lock held:
    [[nodiscard]] std::size_t takeSamples(std::span<std::int16_t> block);
    [[nodiscard]] bool comesTooSoon() const;
    void endFade();
    void tellSilence();
    [[nodiscard]] bool silenceHeard(std::chrono::milliseconds since = {}) const;
    [[nodiscard]] bool mayStop() const;
    [[nodiscard]] std::size_t unheardFrames() const; // of the sound that plays now
    void countFrames(std::size_t sound, std::size_t all);
    [[nodiscard]] Ref<CRaMediaBuffer> takeHeardBuffer(); // null when the first one may still be needed
    [[nodiscard]] engine::MediaTime timeOf(std::size_t frames) const {
        return engine::samplesToTime(static_cast<std::int64_t>(frames), queue_.format().sampleRate);
    }
    [[nodiscard]] std::size_t framesIn(engine::MediaTime time) const {
        return static_cast<std::size_t>(engine::timeToSamples(time, queue_.format().sampleRate));
    }

    [[nodiscard]] RaResult startOutput(); // unless it runs, or has nothing to do yet
    void forgetSound();
    void releaseHeard();

    const std::unique_ptr<AudioOutput> output_;
    const std::function<void()> onPlayedToEnd_;
    bool outputRuns_ = false;
    bool routeWasLost_ = false; // the output's thread alone

    mutable std::mutex lock_; // guards what both threads touch: everything below
    std::condition_variable silent_;
    SoundQueue queue_;
    mutable engine::MediaTime heardPosition_{0}; // as told last: measuring it anew never turns it back
    bool clockRuns_ = false;
    bool ended_ = false;    // nothing comes after the queue
    bool endHeard_ = false; // to be told

    // What was handed over last, and may be taken back: frames of the sound that plays now, without a break,
    // and the silence behind it.
    std::size_t soundFrames_ = 0;
    std::size_t silentFrames_ = 0;
    bool isSilent_ = false;                           // a whole block of it
    std::chrono::steady_clock::time_point soundEnds_; // for the ear

    // Nothing clicks, since the last block before silence or before other sound always fades out: at a pause,
    // a jump and the end of what has come. What follows begins at volume 0.
    bool fadesOut_ = false;  // that block is still to come
    bool beginsAnew_ = true; // what comes next doesn't go on from what was heard
    float targetVolume_ = 1;
    std::int64_t framesRendered_ = 0; // since the output was set up or stopped
};
