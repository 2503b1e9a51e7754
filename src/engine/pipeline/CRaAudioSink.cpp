#include "engine/pipeline/CRaAudioSink.h"

#include "effects/CRaAudioEffectManager.h"
#include "engine/core/EngineSettings.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

using namespace std::chrono_literals;

// An output that takes longer to fall silent is stopped all the same.
constexpr auto LongestFade = 100ms;

// A song begins softly: silent for 70 ms, then in three steps up to the volume.
float startVolume(std::int64_t framesRendered, int sampleRate) {
    constexpr std::int64_t StepRate = 44100;
    constexpr std::int64_t Steps[] = {3072, 5120, 7168};
    const auto isReached = [=](auto step) { return framesRendered * StepRate >= step * sampleRate; };
    return static_cast<float>(std::ranges::count_if(Steps, isReached)) / 3;
}

} // namespace

CRaAudioSink::CRaAudioSink(std::unique_ptr<AudioOutput> audioOutput, std::function<void()> playedToEnd)
    : output_(std::move(audioOutput)), onPlayedToEnd_(std::move(playedToEnd)) {
    CRaActiveScheduler::Add(*this);
}

CRaAudioSink::~CRaAudioSink() {
    Close();
}

void CRaAudioSink::Close() {
    Pause();
    forgetSound();
    if (outputRuns_) {
        std::unique_lock guard(lock_);
        silent_.wait_for(guard, LongestFade, [this] { return !fadesOut_ && silenceHeard(); });
    }
    output_->stop();
    outputRuns_ = false;
    forgetSound();
}

RaResult CRaAudioSink::SetFormat(AudioFormat newFormat) {
    if (newFormat != format_) {
        const bool running = clockRuns_;
        Close();
        const RaResult result = output_->open(newFormat, [this](auto block) { return render(block); });
        const std::lock_guard guard(lock_);
        clockRuns_ = running;
        format_ = result == RaKErrNone ? newFormat : AudioFormat{};
        if (result != RaKErrNone)
            return RaKErrResumeFailed; // not AccessFailed: that is the song's fault
    }
    AudioEffectSetFormat(format_.channels, format_.sampleRate);
    const std::lock_guard guard(lock_);
    framesRendered_ = 0;
    return RaKErrNone;
}

RaResult CRaAudioSink::Start() {
    {
        const std::lock_guard guard(lock_);
        clockRuns_ = true;
        fadesOut_ = newSound_.has_value();
    }
    return startOutput();
}

void CRaAudioSink::Pause() {
    const std::lock_guard guard(lock_);
    fadesOut_ = fadesOut_ || (clockRuns_ && outputRuns_ && current_ != queueEnd_);
    clockRuns_ = false;
    ended_ = std::exchange(endHeard_, false) || ended_; // told after the pause
}

void CRaAudioSink::Stop() {
    Pause();
    SetPosition(0ns);
    const std::lock_guard guard(lock_);
    framesRendered_ = 0;
}

void CRaAudioSink::SetPosition(engine::MediaTime newPosition) {
    forgetSound();
    position_ = newPosition.count();
    AudioEffectSetFormat(format_.channels, format_.sampleRate); // they hold some of the old sound too
}

void CRaAudioSink::forgetSound() {
    {
        const std::lock_guard guard(lock_);
        fadesOut_ = outputRuns_ && (fadesOut_ || clockRuns_) && current_ != queueEnd_;
        if (!fadesOut_)
            newSound_.reset();
        else if (!newSound_)
            newSound_ = current_ + 1;
        while (queueEnd_ != newSound_.value_or(current_))
            queue_[--queueEnd_ % queue_.size()].reset();
        ended_ = false;
        endHeard_ = false;
    }
    releasePlayed();
}

RaResult CRaAudioSink::Deliver(Ref<CRaMediaBuffer> buffer) {
    {
        const std::lock_guard guard(lock_);
        queue_[queueEnd_++ % queue_.size()] = std::move(buffer);
    }
    return startOutput();
}

RaResult CRaAudioSink::SetEndOfStream() {
    {
        const std::lock_guard guard(lock_);
        ended_ = true;
    }
    return startOutput();
}

bool CRaAudioSink::HasSound() const {
    const std::lock_guard guard(lock_);
    return newSound_.value_or(current_) != queueEnd_;
}

void CRaAudioSink::GetWave(std::span<std::int16_t> samples) const {
    std::ranges::fill(samples, std::int16_t{0});
    const std::lock_guard guard(lock_);
    if (current_ == queueEnd_)
        return;
    const std::span<std::uint8_t> sound = currentBuffer().Data();
    const std::size_t frameSize = sizeof(std::int16_t) * static_cast<std::size_t>(format_.channels);
    const std::size_t frames = std::min(samples.size() / 2, sound.size() / frameSize);
    // Near the end of a buffer its last samples serve.
    const std::size_t from = std::min(currentBuffer().Position(), sound.size() - frames * frameSize);
    const std::uint8_t *next = sound.data() + from;
    for (std::size_t i = 0; i < frames; ++i, next += frameSize) {
        std::memcpy(&samples[2 * i], next, sizeof(std::int16_t));
        std::memcpy(&samples[2 * i + 1], next + frameSize - sizeof(std::int16_t), sizeof(std::int16_t));
    }
}

void CRaAudioSink::SetVolume(float volume) {
    const std::lock_guard guard(lock_);
    targetVolume_ = volume;
}

void CRaAudioSink::Run() {
    releasePlayed();
    bool heardAll = false;
    bool idle = false;
    {
        const std::lock_guard guard(lock_);
        heardAll = std::exchange(endHeard_, false);
        idle = !clockRuns_ && !fadesOut_ && silenceHeard();
    }
    if (idle && outputRuns_) {
        output_->stop();
        outputRuns_ = false;
    }
    if (heardAll)
        onPlayedToEnd_();
}

std::size_t CRaAudioSink::render(std::span<std::int16_t> block) {
    std::size_t filled = 0;
    {
        const std::lock_guard guard(lock_);
        if (!OutputRouteLost && (clockRuns_ || fadesOut_)) {
            filled = takeSamples(block);
            framesRendered_ += static_cast<std::int64_t>(filled) / format_.channels;
            output_->setVolume(fadesOut_ ? 0
                                         : targetVolume_ * startVolume(framesRendered_, format_.sampleRate));
        }
        endFade();
        silentSamples_ = filled > 0 ? 0 : silentSamples_ + block.size();
        tellSilence();
    }
    if (filled > 0)
        CRaAudioEffectManager::Instance().Process(block.data(), filled * sizeof(std::int16_t));
    std::ranges::fill(block.subspan(filled), std::int16_t{0});
    return filled;
}

std::size_t CRaAudioSink::takeSamples(std::span<std::int16_t> block) {
    const std::size_t end = newSound_.value_or(queueEnd_);
    std::size_t filled = 0;
    while (filled < block.size() && current_ != end) {
        CRaMediaBuffer &buffer = *queue_[current_ % queue_.size()];
        const std::span<std::uint8_t> sound = buffer.Remaining();
        const std::size_t samples = std::min(sound.size() / sizeof(std::int16_t), block.size() - filled);
        std::memcpy(block.data() + filled, sound.data(), samples * sizeof(std::int16_t));
        buffer.Advance(samples * sizeof(std::int16_t));
        filled += samples;
        if (!newSound_) {
            const auto played = static_cast<std::int64_t>(buffer.Position() / sizeof(std::int16_t));
            const std::int64_t start = engine::timeToSamples(buffer.StartTime(), format_.sampleRate);
            position_ = engine::samplesToTime(start + played / format_.channels, format_.sampleRate).count();
        }
        if (buffer.Remaining().size() < sizeof(std::int16_t)) {
            ++current_;
            SetActive();
        }
    }
    return filled;
}

void CRaAudioSink::endFade() {
    fadesOut_ = false;
    if (newSound_) {
        current_ = *newSound_;
        newSound_.reset();
        SetActive();
    }
}

void CRaAudioSink::tellSilence() {
    if (!silenceHeard())
        return;
    if (!clockRuns_) {
        SetActive();
    } else if (ended_ && current_ == queueEnd_) {
        ended_ = false;
        endHeard_ = true;
        SetActive();
    }
    silent_.notify_all();
}

bool CRaAudioSink::silenceHeard() const {
    const auto latency = engine::timeToSamples(output_->latency(), format_.sampleRate) * format_.channels;
    return silentSamples_ > 0 && silentSamples_ >= static_cast<std::size_t>(latency);
}

RaResult CRaAudioSink::startOutput() {
    if (outputRuns_)
        return RaKErrNone;
    {
        const std::lock_guard guard(lock_);
        if (!clockRuns_ || (current_ == queueEnd_ && !ended_))
            return RaKErrNone;
    }
    outputRuns_ = output_->start() == RaKErrNone;
    return outputRuns_ ? RaKErrNone : RaKErrResumeFailed;
}

void CRaAudioSink::releasePlayed() {
    for (;;) {
        Ref<CRaMediaBuffer> played;
        {
            const std::lock_guard guard(lock_);
            if (firstPlayed_ == current_)
                return;
            played = std::move(queue_[firstPlayed_++ % queue_.size()]);
        }
    }
}
