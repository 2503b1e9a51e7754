#include "engine/pipeline/CRaAudioSink.h"

#include "effects/CRaAudioEffectManager.h"
#include "engine/core/EngineSettings.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

using namespace std::chrono_literals;

// An output that takes longer to fall silent is stopped all the same.
constexpr auto longestFade = 100ms;

// A song begins softly: silent at first, then in three steps up to the volume.
float startVolume(std::size_t bytesRendered) {
    constexpr std::size_t steps[] = {12288, 20480, 28672};
    return static_cast<float>(std::ranges::count_if(steps, [=](auto s) { return bytesRendered >= s; })) / 3;
}

} // namespace

CRaAudioSink::CRaAudioSink(std::unique_ptr<AudioOutput> audioOutput, std::function<void()> playedToEnd)
    : output(std::move(audioOutput)), onPlayedToEnd(std::move(playedToEnd)) {
    CRaActiveScheduler::Add(*this);
}

CRaAudioSink::~CRaAudioSink() {
    output->stop();
}

RaResult CRaAudioSink::SetFormat(AudioFormat newFormat) {
    if (newFormat != format) {
        stopOutput();
        const RaResult result = output->open(newFormat, [this](auto block) { return render(block); });
        const std::lock_guard guard(lock);
        format = result == RaKErrNone ? newFormat : AudioFormat{};
        if (result != RaKErrNone)
            return RaKErrAccessFailed;
    }
    AudioEffectSetFormat(format.channels, format.sampleRate);
    const std::lock_guard guard(lock);
    bytesRendered = 0;
    return RaKErrNone;
}

RaResult CRaAudioSink::Start() {
    clockRunning = true;
    {
        const std::lock_guard guard(lock);
        if (!outputRuns)
            fade = Fade::None;
    }
    return startOutput();
}

void CRaAudioSink::Pause() {
    clockRunning = false;
    if (outputRuns) {
        std::unique_lock guard(lock);
        if (fade == Fade::None && current != queueEnd) {
            fade = Fade::ToSilence;
            silent.wait_for(guard, longestFade, [this] { return fade == Fade::Silent && silenceHeard(); });
        }
    }
    stopOutput();
    const std::lock_guard guard(lock);
    ended = std::exchange(endHeard, false) || ended; // told after the pause
}

void CRaAudioSink::Stop() {
    Pause();
    SetPosition(0ns);
    const std::lock_guard guard(lock);
    bytesRendered = 0;
}

void CRaAudioSink::SetPosition(engine::MediaTime newPosition) {
    {
        const std::lock_guard guard(lock);
        if (fade != Fade::ToNewSound) {
            const bool heard = outputRuns && current != queueEnd;
            newSound = heard ? current + 1 : current;
            fade = heard ? Fade::ToNewSound : fade;
        }
        while (queueEnd != newSound)
            queue[--queueEnd % queue.size()].reset();
        ended = false;
        endHeard = false;
        silentSamples = 0;
        position = newPosition.count();
    }
    releasePlayed();
    AudioEffectSetFormat(format.channels, format.sampleRate); // they hold some of the old sound too
}

RaResult CRaAudioSink::Deliver(Ref<CRaMediaBuffer> buffer) {
    {
        const std::lock_guard guard(lock);
        queue[queueEnd++ % queue.size()] = std::move(buffer);
    }
    return startOutput();
}

RaResult CRaAudioSink::SetEndOfStream() {
    {
        const std::lock_guard guard(lock);
        ended = true;
    }
    return startOutput();
}

bool CRaAudioSink::HasSound() const {
    const std::lock_guard guard(lock);
    return current != queueEnd;
}

void CRaAudioSink::GetWave(std::span<std::int16_t> samples) const {
    std::ranges::fill(samples, std::int16_t{0});
    const std::lock_guard guard(lock);
    if (current == queueEnd)
        return;
    const std::span<std::uint8_t> sound = currentBuffer().Data();
    const std::size_t frameSize = sizeof(std::int16_t) * static_cast<std::size_t>(format.channels);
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
    const std::lock_guard guard(lock);
    targetVolume = volume;
}

void CRaAudioSink::Run() {
    releasePlayed();
    bool heardAll = false;
    {
        const std::lock_guard guard(lock);
        heardAll = std::exchange(endHeard, false);
    }
    if (heardAll)
        onPlayedToEnd();
}

std::size_t CRaAudioSink::render(std::span<std::int16_t> block) {
    std::size_t filled = 0;
    {
        const std::lock_guard guard(lock);
        if (!OutputRouteLost && fade != Fade::Silent) {
            filled = takeSamples(block);
            adjustVolume(filled);
        }
        silentSamples = filled > 0 ? 0 : silentSamples;
        noteSilence(block.size() - filled);
    }
    if (filled > 0)
        CRaAudioEffectManager::Instance().Process(block.data(), filled * sizeof(std::int16_t));
    std::ranges::fill(block.subspan(filled), std::int16_t{0});
    return filled;
}

std::size_t CRaAudioSink::takeSamples(std::span<std::int16_t> block) {
    const bool oldSound = fade == Fade::ToNewSound;
    const std::size_t end = oldSound ? newSound : queueEnd;
    std::size_t filled = 0;
    while (filled < block.size() && current != end) {
        CRaMediaBuffer &buffer = *queue[current % queue.size()];
        const std::span<std::uint8_t> sound = buffer.Remaining();
        const std::size_t samples = std::min(sound.size() / sizeof(std::int16_t), block.size() - filled);
        std::memcpy(block.data() + filled, sound.data(), samples * sizeof(std::int16_t));
        buffer.Advance(samples * sizeof(std::int16_t));
        filled += samples;
        if (!oldSound) {
            const auto played = static_cast<std::int64_t>(buffer.Position() / sizeof(std::int16_t));
            const std::int64_t start = engine::timeToSamples(buffer.StartTime(), format.sampleRate);
            position = engine::samplesToTime(start + played / format.channels, format.sampleRate).count();
        }
        if (buffer.Remaining().size() < sizeof(std::int16_t)) {
            ++current;
            SetActive();
        }
    }
    return filled;
}

void CRaAudioSink::adjustVolume(std::size_t samples) {
    bytesRendered += samples * sizeof(std::int16_t);
    output->setVolume(fade == Fade::None ? targetVolume * startVolume(bytesRendered) : 0);
    if (fade == Fade::ToSilence) {
        fade = Fade::Silent;
    } else if (fade == Fade::ToNewSound) {
        fade = Fade::None;
        current = newSound;
        SetActive();
    }
}

void CRaAudioSink::noteSilence(std::size_t samples) {
    silentSamples += samples;
    if (!silenceHeard())
        return;
    if (ended && current == queueEnd) {
        ended = false;
        endHeard = true;
        SetActive();
    }
    silent.notify_all();
}

bool CRaAudioSink::silenceHeard() const {
    const auto latency = engine::timeToSamples(output->latency(), format.sampleRate) * format.channels;
    return silentSamples >= static_cast<std::size_t>(latency);
}

RaResult CRaAudioSink::startOutput() {
    if (!clockRunning || outputRuns)
        return RaKErrNone;
    {
        const std::lock_guard guard(lock);
        if (current == queueEnd && !ended)
            return RaKErrNone;
    }
    outputRuns = output->start() == RaKErrNone;
    return outputRuns ? RaKErrNone : RaKErrResumeFailed;
}

void CRaAudioSink::stopOutput() {
    output->stop();
    outputRuns = false;
    const std::lock_guard guard(lock);
    if (fade == Fade::ToNewSound)
        current = newSound;
}

void CRaAudioSink::releasePlayed() {
    for (;;) {
        Ref<CRaMediaBuffer> played;
        {
            const std::lock_guard guard(lock);
            if (firstPlayed == current)
                return;
            played = std::move(queue[firstPlayed++ % queue.size()]);
        }
    }
}
