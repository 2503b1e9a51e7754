#include "engine/plugins/CRaBasePlugin.h"

#include "engine/core/EngineSettings.h"

#include <algorithm>
#include <cstring>

using namespace engine;
using namespace std::chrono_literals;

namespace {
// Rounding and the resampler's own delay stay below this; the shortest frame that can be missing is longer.
constexpr MediaTime Gap = 4ms;
// Damaged places are passed over, but a stream of nothing else can't be played.
constexpr int MostSilentInputs = 200;
// Treble that is to be rebuilt, and with it the higher rate that was announced, may begin some frames late.
constexpr std::size_t MostOpeningBlocks = 12;
} // namespace

RaResult CRaBasePlugin::InitDecoder(RaAudioInfo &format) {
    reported = &format;
    if (const auto result = open(format); result != RaKErrNone)
        return result;
    outputRate = std::min<int>(format.iOutputSampleRate > 0 ? format.iOutputSampleRate : format.iSampleRate,
                               HighestOutputSampleRate);
    outputChannels = std::clamp(format.iChannels, 1, 2);
    format.iSampleRate = outputRate;
    format.iChannels = outputChannels;
    format.iOutputSampleRate = 0;
    format.iFormatChanged = false;
    settled = false;
    silentInputs = 0;
    forget();
    return RaKErrNone;
}

void CRaBasePlugin::ResetDecoder() {
    forget();
    reset();
}

void CRaBasePlugin::forget() {
    opening.clear();
    waiting.clear();
    taken = 0;
    timeKnown = false;
    resampledFrom = 0;
}

RaDecodeResult CRaBasePlugin::Decode(CRaMediaBuffer &input, CRaMediaBuffer &output) {
    while (writeTo(output)) {
        switch (decodeNext(input)) {
        case Step::Decoded:
            silentInputs = 0;
            break;
        case Step::InputUsed:
            return ++silentInputs > MostSilentInputs ? RaDecodeResult::Failed : RaDecodeResult::InputUsed;
        case Step::Failed:
            return RaDecodeResult::Failed;
        }
    }
    return RaDecodeResult::OutputFull;
}

RaDecodeResult CRaBasePlugin::Drain(CRaMediaBuffer &output) {
    if (!opening.empty())
        settleFormat();
    if (!settled && silentInputs > 0)
        return RaDecodeResult::Failed;
    if (resampledFrom != 0) {
        resampler.Finish(waiting);
        resampledFrom = 0;
    }
    return writeTo(output) ? RaDecodeResult::InputUsed : RaDecodeResult::OutputFull;
}

void CRaBasePlugin::put(std::span<const std::int16_t> samples, int channels, int sampleRate, MediaTime time) {
    if (samples.empty() || channels < 1 || sampleRate < 1)
        return;
    waiting.clear(); // all of it was taken: only then more is decoded
    taken = 0;
    if (settled) {
        beginAt(time);
        convert(samples, channels, sampleRate);
        return;
    }
    opening.push_back({{samples.begin(), samples.end()}, channels, sampleRate, time});
    if (sampleRate >= outputRate || opening.size() == MostOpeningBlocks)
        settleFormat();
}

void CRaBasePlugin::settleFormat() {
    settled = true;
    // Sound that begins with one channel may go on with the two that were announced.
    outputChannels = std::clamp(opening.back().channels, reported->iChannels, 2);
    outputRate = std::min<int>(opening.back().sampleRate, HighestOutputSampleRate);
    if (reported->iChannels != outputChannels || reported->iSampleRate != outputRate) {
        reported->iChannels = outputChannels;
        reported->iSampleRate = outputRate;
        reported->iFormatChanged = true;
    }
    beginAt(opening.front().time);
    for (const auto &block : opening)
        convert(block.samples, block.channels, block.sampleRate);
    opening.clear();
}

void CRaBasePlugin::beginAt(MediaTime time) {
    if (!timeKnown || std::chrono::abs(timeOfNext() - time) > Gap) {
        timeKnown = true;
        origin = time;
        sinceOrigin = 0;
    }
}

void CRaBasePlugin::convert(std::span<const std::int16_t> samples, int channels, int sampleRate) {
    if (sampleRate == outputRate) {
        resampledFrom = 0;
        mixInto(waiting, samples, channels);
        return;
    }
    if (resampledFrom != sampleRate) {
        resampledFrom = sampleRate;
        resampler.Setup(sampleRate, outputRate, outputChannels);
    }
    mixed.clear();
    mixInto(mixed, samples, channels);
    resampler.Convert(mixed, waiting);
}

// The first two channels stay; one channel plays on both sides.
void CRaBasePlugin::mixInto(std::vector<std::int16_t> &target, std::span<const std::int16_t> samples,
                            int channels) const {
    if (channels == outputChannels) {
        target.insert(target.end(), samples.begin(), samples.end());
        return;
    }
    const auto step = static_cast<std::size_t>(channels);
    for (std::size_t at = 0; at + step <= samples.size(); at += step) {
        const auto left = samples[at];
        const auto right = channels == 1 ? left : samples[at + 1];
        if (outputChannels == 2) {
            target.push_back(left);
            target.push_back(right);
        } else {
            target.push_back(static_cast<std::int16_t>((left + right) / 2));
        }
    }
}

MediaTime CRaBasePlugin::timeOfNext() const {
    return origin + samplesToTime(sinceOrigin, outputRate);
}

bool CRaBasePlugin::writeTo(CRaMediaBuffer &output) {
    if (taken == waiting.size())
        return output.Remaining().size() >= sizeof(std::int16_t) * 2;
    if (output.Position() == 0)
        output.SetTime(timeOfNext(), timeOfNext());
    else if (std::chrono::abs(output.EndTime() - timeOfNext()) > Gap)
        return false; // sound is missing here: the next buffer tells the new time
    const auto room = output.Remaining();
    const auto frameSamples = static_cast<std::size_t>(outputChannels);
    const auto fitting = room.size() / sizeof(std::int16_t) / frameSamples * frameSamples;
    const auto count = std::min(waiting.size() - taken, fitting);
    std::memcpy(room.data(), waiting.data() + taken, count * sizeof(std::int16_t));
    output.Advance(count * sizeof(std::int16_t));
    taken += count;
    sinceOrigin += static_cast<std::int64_t>(count / frameSamples);
    output.SetEndTime(timeOfNext());
    return taken == waiting.size() && count < fitting;
}
