#include "engine/pipeline/CRaAudioSink.h"

#include "effects/CRaAudioEffectManager.h"
#include "engine/core/EngineSettings.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

using namespace std::chrono_literals;

// An output that asks for nothing any more is stopped all the same, so long after it should have.
constexpr auto LongestDelay = 100ms;

// So many frames behind a block are enough for another one, that can fade out.
constexpr std::size_t ShortestRest = 256;
// The output may ask for so many at a time.
constexpr std::size_t LargestBlock = 4096;

// A song begins softly: silent for 70 ms, then in three steps up to the volume.
float startVolume(std::int64_t framesRendered, int sampleRate) {
    constexpr std::int64_t StepRate = 44100;
    constexpr std::int64_t Steps[] = {3072, 5120, 7168};
    const auto isReached = [=](auto step) { return framesRendered * StepRate >= step * sampleRate; };
    return static_cast<float>(std::ranges::count_if(Steps, isReached)) / 3;
}

// The output and the sound effects get two channels, whatever the song has.
constexpr std::size_t Channels = 2;

void copyStereo(std::span<const std::uint8_t> sound, int channels, std::int16_t *stereo) {
    if (channels == Channels) {
        std::memcpy(stereo, sound.data(), sound.size());
        return;
    }
    for (std::size_t at = 0; at < sound.size(); at += sizeof(std::int16_t), stereo += Channels) {
        std::memcpy(stereo, sound.data() + at, sizeof(std::int16_t));
        stereo[1] = stereo[0];
    }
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
        silent_.wait_for(guard, SafeLatencies * output_->latency() + LongestDelay,
                         [this] { return mayStop(); });
    }
    output_->stop();
    outputRuns_ = false;
    forgetSound();
}

RaResult CRaAudioSink::SetFormat(AudioFormat newFormat) {
    if (newFormat != format_) {
        const bool running = clockRuns_;
        Close();
        const RaResult result =
            output_->open({newFormat.sampleRate, Channels}, [this](auto block) { return render(block); });
        const std::lock_guard guard(lock_);
        clockRuns_ = running;
        format_ = result == RaKErrNone ? newFormat : AudioFormat{};
        if (result != RaKErrNone)
            return RaKErrResumeFailed; // not AccessFailed: that is the song's fault
    }
    AudioEffectSetFormat(Channels, format_.sampleRate);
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
}

void CRaAudioSink::forgetSound() {
    {
        const std::lock_guard guard(lock_);
        beginsAnew_ = true;
        fadesOut_ = outputRuns_ && (fadesOut_ || clockRuns_) && current_ != queueEnd_;
        if (!fadesOut_) {
            newSound_.reset();
        } else if (!newSound_) {
            newSound_ = current_;
            while (newSound_ != queueEnd_ && !holdsSound(LargestBlock))
                ++*newSound_;
        }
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
    const std::size_t length = std::min(samples.size() / Channels, sound.size() / frameSize()) * frameSize();
    // Near the end of a buffer its last samples serve.
    const std::size_t from = std::min(currentBuffer().Position(), sound.size() - length);
    copyStereo(sound.subspan(from, length), format_.channels, samples.data());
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
        idle = mayStop();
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
    bool beginsAnew = false;
    {
        const std::lock_guard guard(lock_);
        if (!OutputRouteLost && (clockRuns_ || fadesOut_))
            filled = takeSamples(block);
        if (filled > 0 && !fadesOut_)
            beginsAnew = std::exchange(beginsAnew_, false);
        framesRendered_ += static_cast<std::int64_t>(filled / Channels);
        const bool goesOn =
            filled == block.size() && !fadesOut_ && holdsSound(std::max(filled / Channels, ShortestRest));
        output_->setVolume(goesOn ? targetVolume_ * startVolume(framesRendered_, format_.sampleRate) : 0);
        endFade();
        silentFrames_ = filled > 0 ? 0 : silentFrames_ + static_cast<std::int64_t>(block.size() / Channels);
        tellSilence();
    }
    auto &effects = CRaAudioEffectManager::Instance();
    if (beginsAnew)
        effects.Forget();
    if (filled > 0)
        effects.Process(block.data(), filled * sizeof(std::int16_t));
    std::ranges::fill(block.subspan(filled), std::int16_t{0});
    return filled;
}

std::size_t CRaAudioSink::takeSamples(std::span<std::int16_t> block) {
    const std::size_t end = newSound_.value_or(queueEnd_);
    std::size_t filled = 0;
    while (filled < block.size() && current_ != end) {
        CRaMediaBuffer &buffer = *queue_[current_ % queue_.size()];
        const std::span<std::uint8_t> sound = buffer.Remaining();
        const std::size_t frames = std::min(sound.size() / frameSize(), (block.size() - filled) / Channels);
        copyStereo(sound.first(frames * frameSize()), format_.channels, block.data() + filled);
        buffer.Advance(frames * frameSize());
        filled += frames * Channels;
        if (!newSound_) {
            const auto played = static_cast<std::int64_t>(buffer.Position() / frameSize());
            const std::int64_t start = engine::timeToSamples(buffer.StartTime(), format_.sampleRate);
            position_ = engine::samplesToTime(start + played, format_.sampleRate).count();
        }
        if (buffer.Remaining().size() < frameSize()) {
            ++current_;
            SetActive();
        }
    }
    return filled;
}

bool CRaAudioSink::holdsSound(std::size_t frames) const {
    const std::size_t end = newSound_.value_or(queueEnd_);
    for (std::size_t i = current_; i != end && frames > 0; ++i)
        frames -= std::min(frames, queue_[i % queue_.size()]->Remaining().size() / frameSize());
    return frames == 0;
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
    if (mayStop()) {
        SetActive();
        silent_.notify_all();
    } else if (clockRuns_ && ended_ && current_ == queueEnd_ && silenceHeard()) {
        ended_ = false;
        endHeard_ = true;
        SetActive();
    }
}

bool CRaAudioSink::silenceHeard(int latencies) const {
    const auto frames = engine::timeToSamples(output_->latency(), format_.sampleRate);
    return silentFrames_ > 0 && silentFrames_ >= latencies * frames;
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
