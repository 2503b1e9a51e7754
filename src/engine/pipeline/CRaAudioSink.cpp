#include "engine/pipeline/CRaAudioSink.h"

#include "effects/CRaAudioEffectManager.h"
#include "engine/core/EngineSettings.h"

#include <algorithm>
#include <utility>

namespace {

using namespace std::chrono_literals;

// An output that is stopped drops what isn't heard yet, and what it says of that may be so much off.
constexpr auto SafePause = 60ms;
// One that asks for nothing any more is stopped all the same, so long after it should have.
constexpr auto LongestDelay = 100ms;
// Of the sound that was handed over: the rest of the buffers' pool is for what comes.
constexpr std::chrono::milliseconds MostKept = 2s;
// So much of the sound before the effects remember: their filters little, a room more. Its part is kept
// while the pool can spare it.
constexpr auto FilterMemory = 50ms;
constexpr auto RoomMemory = 500ms;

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

} // namespace

CRaAudioSink::CRaAudioSink(std::unique_ptr<AudioOutput> audioOutput, std::function<void()> playedToEnd)
    : output_(std::move(audioOutput)), onPlayedToEnd_(std::move(playedToEnd)) {
    output_->setTakeBack([this](std::size_t frames) { takeBack(frames); });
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
        silent_.wait_for(guard, output_->latency() + SafePause + LongestDelay, [this] { return mayStop(); });
    }
    output_->stop();
    outputRuns_ = false;
    forgetSound();
}

RaResult CRaAudioSink::SetFormat(AudioFormat newFormat) {
    if (newFormat != queue_.format()) {
        const bool running = clockRuns_;
        Close();
        const RaResult result =
            output_->open({newFormat.sampleRate, Channels}, [this](auto block) { return render(block); });
        const std::lock_guard guard(lock_);
        clockRuns_ = running;
        queue_.setFormat(result == RaKErrNone ? newFormat : AudioFormat{});
        if (result != RaKErrNone)
            return RaKErrResumeFailed; // not AccessFailed: that is the song's fault
    }
    AudioEffectSetFormat(Channels, queue_.format().sampleRate);
    const std::lock_guard guard(lock_);
    framesRendered_ = 0;
    return RaKErrNone;
}

RaResult CRaAudioSink::Start() {
    {
        const std::lock_guard guard(lock_);
        clockRuns_ = true;
        fadesOut_ = queue_.playsRestOfOld();
    }
    output_->renew();
    return startOutput();
}

void CRaAudioSink::Pause() {
    {
        const std::lock_guard guard(lock_);
        fadesOut_ = fadesOut_ || (clockRuns_ && outputRuns_ && queue_.buffersLeft() > 0);
        clockRuns_ = false;
        ended_ = std::exchange(endHeard_, false) || ended_; // told after the pause
    }
    output_->renew();
}

void CRaAudioSink::Stop() {
    Pause();
    SetPosition(0ns);
    const std::lock_guard guard(lock_);
    framesRendered_ = 0;
}

void CRaAudioSink::SetPosition(engine::MediaTime newPosition) {
    forgetSound();
    const std::lock_guard guard(lock_);
    heardPosition_ = newPosition;
    queue_.setPosition(newPosition);
}

void CRaAudioSink::forgetSound() {
    {
        const std::lock_guard guard(lock_);
        beginsAnew_ = true;
        fadesOut_ = outputRuns_ && (fadesOut_ || clockRuns_) && queue_.buffersLeft() > 0;
        queue_.beginOther(fadesOut_ ? LargestBlock : 0);
        soundFrames_ = 0;
        ended_ = false;
        endHeard_ = false;
    }
    output_->renew();
    releaseHeard();
}

RaResult CRaAudioSink::Deliver(Ref<CRaMediaBuffer> buffer) {
    bool wasMissing = false;
    {
        const std::lock_guard guard(lock_);
        queue_.add(std::move(buffer));
        wasMissing = clockRuns_ && silentFrames_ > 0;
    }
    if (wasMissing)
        output_->renew();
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
    return queue_.hasNewest() || unheardFrames() > 0;
}

engine::MediaTime CRaAudioSink::GetPosition() const {
    const std::lock_guard guard(lock_);
    return heardPosition_ = std::max(heardPosition_, queue_.position() - timeOf(unheardFrames()));
}

void CRaAudioSink::GetWave(std::span<std::int16_t> samples) const {
    std::ranges::fill(samples, std::int16_t{0});
    const std::lock_guard guard(lock_);
    queue_.copy(unheardFrames(), samples);
}

void CRaAudioSink::SetVolume(float volume) {
    {
        const std::lock_guard guard(lock_);
        targetVolume_ = volume;
    }
    output_->renew();
}

void CRaAudioSink::Run() {
    releaseHeard();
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
        const std::lock_guard guard(lock_);
        soundEnds_ = {};
    }
    if (heardAll)
        onPlayedToEnd_();
}

std::size_t CRaAudioSink::render(std::span<std::int16_t> block) {
    auto &effects = CRaAudioEffectManager::Instance();
    const bool routeLost = OutputRouteLost;
    if (std::exchange(routeWasLost_, routeLost) != routeLost || effects.TakeChange())
        output_->renew();
    std::size_t filled = 0;
    bool beginsAnew = false;
    {
        const std::lock_guard guard(lock_);
        if (!routeLost && (clockRuns_ || fadesOut_) && !comesTooSoon())
            filled = takeSamples(block);
        if (filled > 0 && !fadesOut_)
            beginsAnew = std::exchange(beginsAnew_, false);
        framesRendered_ += static_cast<std::int64_t>(filled / Channels);
        const bool goesOn =
            filled == block.size() && !fadesOut_ && queue_.holds(std::max(filled / Channels, ShortestRest));
        output_->setVolume(goesOn ? targetVolume_ * startVolume(framesRendered_, queue_.format().sampleRate)
                                  : 0);
        countFrames(filled / Channels, block.size() / Channels);
        endFade();
        tellSilence();
    }
    if (beginsAnew)
        effects.Forget();
    if (filled > 0)
        effects.Process(block.data(), filled * sizeof(std::int16_t));
    std::ranges::fill(block.subspan(filled), std::int16_t{0});
    return filled;
}

void CRaAudioSink::countFrames(std::size_t sound, std::size_t all) {
    isSilent_ = sound == 0;
    if (sound > 0) {
        soundFrames_ = queue_.playsRestOfOld()
                           ? 0
                           : sound + (silentFrames_ > 0 ? 0 : soundFrames_); // none of the old one
        silentFrames_ = 0;
        soundEnds_ = std::chrono::steady_clock::now() + output_->latency() + timeOf(sound);
    }
    silentFrames_ += all - sound;
}

// The output fades over to what comes now.
void CRaAudioSink::takeBack(std::size_t frames) {
    std::size_t warmUp = 0;
    {
        const std::lock_guard guard(lock_);
        endFade();
        const std::size_t silence = std::min(frames, silentFrames_);
        const std::size_t sound = std::min(frames - silence, soundFrames_);
        silentFrames_ -= silence;
        soundFrames_ -= sound;
        soundEnds_ -= timeOf(sound);
        framesRendered_ = std::max<std::int64_t>(framesRendered_ - static_cast<std::int64_t>(sound), 0);
        queue_.goBack(sound);
        beginsAnew_ |= queue_.framesBehind() == 0;
        warmUp = sound > 0 ? std::min(queue_.framesBehind(), framesIn(RoomMemory)) : 0;
    }
    if (warmUp > 0)
        warmUpEffects(warmUp);
}

// They have heard what was taken back, and shall know nothing but what comes before the sound to be played
// now: a room would let the coming beats be heard ahead of time.
void CRaAudioSink::warmUpEffects(std::size_t frames) {
    auto &effects = CRaAudioEffectManager::Instance();
    effects.Forget();
    std::array<std::int16_t, Channels * ShortestRest> block;
    while (frames > 0) {
        const auto next = std::span(block).first(Channels * std::min(frames, ShortestRest));
        {
            const std::lock_guard guard(lock_);
            if (queue_.framesBehind() < frames) // after a jump: what comes now doesn't go on from there
                return;
            queue_.copy(frames, next);
        }
        effects.Process(next.data(), next.size_bytes());
        frames -= next.size() / Channels;
    }
}

std::size_t CRaAudioSink::takeSamples(std::span<std::int16_t> block) {
    const std::size_t played = queue_.buffersPlayed();
    const std::size_t filled = queue_.take(block);
    if (queue_.buffersPlayed() != played)
        SetActive();
    return filled;
}

// After a pause or for lack of data silence may stand behind sound that isn't heard yet. The output is about
// to take both back, and has to find nothing else behind them.
bool CRaAudioSink::comesTooSoon() const {
    return silentFrames_ > 0 && timeOf(unheardFrames()) > SafePause;
}

void CRaAudioSink::endFade() {
    fadesOut_ = false;
    if (queue_.playsRestOfOld()) {
        queue_.endRestOfOld();
        SetActive();
    }
}

void CRaAudioSink::tellSilence() {
    if (mayStop()) {
        SetActive();
        silent_.notify_all();
    } else if (clockRuns_ && ended_ && queue_.buffersLeft() == 0 && silenceHeard()) {
        ended_ = false;
        endHeard_ = true;
        SetActive();
    }
}

bool CRaAudioSink::silenceHeard(std::chrono::milliseconds since) const {
    return isSilent_ && silentFrames_ >= framesIn(output_->latency() + since);
}

bool CRaAudioSink::mayStop() const {
    return !clockRuns_ && !fadesOut_ &&
           silenceHeard(std::min<std::chrono::milliseconds>(output_->latency(), SafePause));
}

std::size_t CRaAudioSink::unheardFrames() const {
    const auto left = std::max<engine::MediaTime>(soundEnds_ - std::chrono::steady_clock::now(), 0ns);
    return std::min(framesIn(left), soundFrames_);
}

RaResult CRaAudioSink::startOutput() {
    if (outputRuns_)
        return RaKErrNone;
    {
        const std::lock_guard guard(lock_);
        if (!clockRuns_ || (queue_.buffersLeft() == 0 && !ended_))
            return RaKErrNone;
    }
    outputRuns_ = output_->start() == RaKErrNone;
    return outputRuns_ ? RaKErrNone : RaKErrResumeFailed;
}

void CRaAudioSink::releaseHeard() {
    for (;;) {
        Ref<CRaMediaBuffer> heard;
        {
            const std::lock_guard guard(lock_);
            heard = takeHeardBuffer();
        }
        if (!heard)
            return;
    }
}

Ref<CRaMediaBuffer> CRaAudioSink::takeHeardBuffer() {
    const auto unheard = std::min<std::chrono::milliseconds>(output_->latency() + SafePause, MostKept);
    const auto remembered = queue_.buffersLeft() > 1 ? RoomMemory : FilterMemory;
    auto heard = queue_.release(framesIn(unheard + remembered));
    if (heard)
        soundFrames_ = std::min(soundFrames_, queue_.framesBehind());
    return heard;
}
