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
    Close();
}

void CRaAudioSink::Close() {
    Pause();
    forgetSound();
    if (outputRuns) {
        std::unique_lock guard(lock);
        silent.wait_for(guard, longestFade, [this] { return !fadesOut && silenceHeard(); });
    }
    output->stop();
    outputRuns = false;
    forgetSound();
}

RaResult CRaAudioSink::SetFormat(AudioFormat newFormat) {
    if (newFormat != format) {
        const bool running = clockRuns;
        Close();
        const RaResult result = output->open(newFormat, [this](auto block) { return render(block); });
        const std::lock_guard guard(lock);
        clockRuns = running;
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
    {
        const std::lock_guard guard(lock);
        clockRuns = true;
        fadesOut = newSound.has_value();
    }
    return startOutput();
}

void CRaAudioSink::Pause() {
    const std::lock_guard guard(lock);
    fadesOut = fadesOut || (clockRuns && outputRuns && current != queueEnd);
    clockRuns = false;
    ended = std::exchange(endHeard, false) || ended; // told after the pause
}

void CRaAudioSink::Stop() {
    Pause();
    SetPosition(0ns);
    const std::lock_guard guard(lock);
    bytesRendered = 0;
}

void CRaAudioSink::SetPosition(engine::MediaTime newPosition) {
    forgetSound();
    position = newPosition.count();
    AudioEffectSetFormat(format.channels, format.sampleRate); // they hold some of the old sound too
}

void CRaAudioSink::forgetSound() {
    {
        const std::lock_guard guard(lock);
        fadesOut = outputRuns && (fadesOut || clockRuns) && current != queueEnd;
        if (!fadesOut)
            newSound.reset();
        else if (!newSound)
            newSound = current + 1;
        while (queueEnd != newSound.value_or(current))
            queue[--queueEnd % queue.size()].reset();
        ended = false;
        endHeard = false;
    }
    releasePlayed();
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
    return newSound.value_or(current) != queueEnd;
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
    bool idle = false;
    {
        const std::lock_guard guard(lock);
        heardAll = std::exchange(endHeard, false);
        idle = !clockRuns && !fadesOut && silenceHeard();
    }
    if (idle && outputRuns) {
        output->stop();
        outputRuns = false;
    }
    if (heardAll)
        onPlayedToEnd();
}

std::size_t CRaAudioSink::render(std::span<std::int16_t> block) {
    std::size_t filled = 0;
    {
        const std::lock_guard guard(lock);
        if (!OutputRouteLost && (clockRuns || fadesOut)) {
            filled = takeSamples(block);
            bytesRendered += filled * sizeof(std::int16_t);
            output->setVolume(fadesOut ? 0 : targetVolume * startVolume(bytesRendered));
        }
        endFade();
        silentSamples = filled > 0 ? 0 : silentSamples + block.size();
        tellSilence();
    }
    if (filled > 0)
        CRaAudioEffectManager::Instance().Process(block.data(), filled * sizeof(std::int16_t));
    std::ranges::fill(block.subspan(filled), std::int16_t{0});
    return filled;
}

std::size_t CRaAudioSink::takeSamples(std::span<std::int16_t> block) {
    const std::size_t end = newSound.value_or(queueEnd);
    std::size_t filled = 0;
    while (filled < block.size() && current != end) {
        CRaMediaBuffer &buffer = *queue[current % queue.size()];
        const std::span<std::uint8_t> sound = buffer.Remaining();
        const std::size_t samples = std::min(sound.size() / sizeof(std::int16_t), block.size() - filled);
        std::memcpy(block.data() + filled, sound.data(), samples * sizeof(std::int16_t));
        buffer.Advance(samples * sizeof(std::int16_t));
        filled += samples;
        if (!newSound) {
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

void CRaAudioSink::endFade() {
    fadesOut = false;
    if (newSound) {
        current = *newSound;
        newSound.reset();
        SetActive();
    }
}

void CRaAudioSink::tellSilence() {
    if (!silenceHeard())
        return;
    if (!clockRuns) {
        SetActive();
    } else if (ended && current == queueEnd) {
        ended = false;
        endHeard = true;
        SetActive();
    }
    silent.notify_all();
}

bool CRaAudioSink::silenceHeard() const {
    const auto latency = engine::timeToSamples(output->latency(), format.sampleRate) * format.channels;
    return silentSamples > 0 && silentSamples >= static_cast<std::size_t>(latency);
}

RaResult CRaAudioSink::startOutput() {
    if (outputRuns)
        return RaKErrNone;
    {
        const std::lock_guard guard(lock);
        if (!clockRuns || (current == queueEnd && !ended))
            return RaKErrNone;
    }
    outputRuns = output->start() == RaKErrNone;
    return outputRuns ? RaKErrNone : RaKErrResumeFailed;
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
