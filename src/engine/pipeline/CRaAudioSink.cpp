#include "engine/pipeline/CRaAudioSink.h"

#include "effects/CRaAudioEffectManager.h"
#include "engine/core/EngineSettings.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

using namespace std::chrono_literals;

constexpr auto pauseFade = 40ms;
constexpr auto stopFade = 20ms;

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
    forgetSound();
}

RaResult CRaAudioSink::SetFormat(AudioFormat newFormat) {
    if (newFormat != format) {
        output->stop();
        outputStarted = false;
        format = newFormat;
        channels = format.channels;
        const RaResult result = output->open(format, [this](auto block) { return render(block); });
        if (result != RaKErrNone) {
            format = {};
            return RaKErrAccessFailed;
        }
    }
    CRaAudioEffectManager::Instance().SetFormat(format.channels, format.sampleRate);
    const std::lock_guard guard(lock);
    targetVolume = 1;
    bytesRendered = 0;
    return RaKErrNone;
}

RaResult CRaAudioSink::Start() {
    clockRunning = true;
    bool soundWaits = false;
    {
        const std::lock_guard guard(lock);
        fade = Fade::None;
        fadeLevel = 1;
        soundWaits = current != queueEnd || ended;
    }
    return soundWaits ? startOutput() : RaKErrNone;
}

void CRaAudioSink::Pause() {
    clockRunning = false;
    fadeOut(pauseFade);
    output->stop();
    outputStarted = false;
}

void CRaAudioSink::Stop() {
    clockRunning = false;
    fadeOut(stopFade);
    forgetSound();
    position = 0;
    const std::lock_guard guard(lock);
    bytesRendered = 0;
}

void CRaAudioSink::SetPosition(engine::MediaTime newPosition) {
    forgetSound();
    // The effects hold some of the old sound too.
    CRaAudioEffectManager::Instance().SetFormat(format.channels, format.sampleRate);
    position = newPosition.count();
}

void CRaAudioSink::Deliver(Ref<CRaMediaBuffer> buffer) {
    {
        const std::lock_guard guard(lock);
        queue[queueEnd++ % queue.size()] = std::move(buffer);
    }
    if (clockRunning && !outputStarted) {
        startOutput();
    }
}

void CRaAudioSink::SetEndOfStream() {
    {
        const std::lock_guard guard(lock);
        ended = true;
    }
    if (clockRunning && !outputStarted) {
        startOutput();
    }
}

void CRaAudioSink::GetWave(std::span<std::int16_t> samples) const {
    std::ranges::fill(samples, std::int16_t{0});
    const std::lock_guard guard(lock);
    if (current == queueEnd) {
        return;
    }
    // Near the end of a buffer its last samples serve.
    const std::span<std::uint8_t> sound = queue[current % queue.size()]->Data();
    const std::size_t wanted = std::min(samples.size_bytes(), sound.size());
    const std::size_t from = std::min(queue[current % queue.size()]->Position(), sound.size() - wanted);
    std::memcpy(samples.data(), sound.data() + from, wanted);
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
    if (heardAll) {
        onPlayedToEnd();
    }
}

std::size_t CRaAudioSink::render(std::span<std::int16_t> block) {
    std::size_t filled = 0;
    {
        const std::lock_guard guard(lock);
        if (!OutputRouteLost && fade != Fade::Silent) {
            filled = takeSamples(block);
            adjustVolume(filled);
        }
        noteSilence(block.size() - filled);
    }
    if (filled > 0) {
        CRaAudioEffectManager::Instance().Process(block.data(), filled * sizeof(std::int16_t));
    }
    std::ranges::fill(block.subspan(filled), std::int16_t{0});
    return filled;
}

std::size_t CRaAudioSink::takeSamples(std::span<std::int16_t> block) {
    std::size_t filled = 0;
    while (filled < block.size() && current != queueEnd) {
        CRaMediaBuffer &buffer = *queue[current % queue.size()];
        const std::span<std::uint8_t> sound = buffer.Remaining();
        const std::size_t samples = std::min(sound.size() / sizeof(std::int16_t), block.size() - filled);
        std::memcpy(block.data() + filled, sound.data(), samples * sizeof(std::int16_t));
        buffer.Advance(samples * sizeof(std::int16_t));
        filled += samples;

        const auto frames =
            static_cast<std::int64_t>(buffer.Position() / sizeof(std::int16_t)) / format.channels;
        position = (buffer.StartTime() + engine::samplesToTime(frames, format.sampleRate)).count();
        if (buffer.Remaining().size() < sizeof(std::int16_t)) {
            ++current;
            SetActive();
        }
    }
    return filled;
}

void CRaAudioSink::adjustVolume(std::size_t samples) {
    if (fade == Fade::Out) {
        fadeLevel = std::max(0.0F, fadeLevel - 0.5F);
        fade = fadeLevel > 0 ? Fade::Out : Fade::Silent;
    }
    bytesRendered += samples * sizeof(std::int16_t);
    output->setVolume(std::min(targetVolume * startVolume(bytesRendered), fadeLevel));
}

void CRaAudioSink::noteSilence(std::size_t samples) {
    silentSamples = samples > 0 ? silentSamples + samples : 0;
    if (!silenceHeard()) {
        return;
    }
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
    outputStarted = output->start() == RaKErrNone;
    return outputStarted ? RaKErrNone : RaKErrResumeFailed;
}

void CRaAudioSink::fadeOut(std::chrono::milliseconds atMost) {
    if (!outputStarted) {
        return;
    }
    std::unique_lock guard(lock);
    if (current != queueEnd) {
        fade = Fade::Out;
        silentSamples = 0;
        silent.wait_for(guard, atMost, [this] { return fade == Fade::Silent && silenceHeard(); });
    }
}

void CRaAudioSink::forgetSound() {
    output->stop();
    outputStarted = false;
    {
        const std::lock_guard guard(lock);
        current = queueEnd;
        ended = false;
        endHeard = false;
        silentSamples = 0;
    }
    releasePlayed();
}

void CRaAudioSink::releasePlayed() {
    for (;;) {
        Ref<CRaMediaBuffer> played;
        {
            const std::lock_guard guard(lock);
            if (firstPlayed == current) {
                return;
            }
            played = std::move(queue[firstPlayed++ % queue.size()]);
        }
    }
}
