/*
 * Brings the blocks that a derived class decodes to one rate and one or two channels, and fills
 * the output buffers with them. Decode calls decodeNext, which hands its sound to put; the
 * converted sound lies in waiting_ until writeTo has copied it. The first blocks stay in opening_
 * until settleFormat fixes the output format, and that may correct the record given to
 * InitDecoder, which must therefore live on. Times are counted in samples from origin_.
 */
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
// Spectral band replication, and with it the higher rate that was announced, may begin some frames late.
constexpr std::size_t MostOpeningBlocks = 12;
} // namespace

RaResult CRaBasePlugin::InitDecoder(RaAudioInfo &format) {
    reported_ = &format;
    if (const auto result = open(format); result != RaKErrNone)
        return result;
    // An announced output rate goes before the stream's own; neither may pass the highest one.
    outputRate_ = std::min<int>(format.iOutputSampleRate > 0 ? format.iOutputSampleRate : format.iSampleRate,
                                HighestOutputSampleRate);
    outputChannels_ = std::clamp(format.iChannels, 1, 2);
    format.iSampleRate = outputRate_;
    format.iChannels = outputChannels_;
    format.iOutputSampleRate = 0;
    format.iFormatChanged = false;
    settled_ = false;
    silentInputs_ = 0;
    forget();
    return RaKErrNone;
}

void CRaBasePlugin::ResetDecoder() {
    // The settled format stays, so after a jump the sound goes on as it was reported.
    forget();
    reset();
}

void CRaBasePlugin::forget() {
    opening_.clear();
    waiting_.clear();
    taken_ = 0;
    timeKnown_ = false;
    // Makes convert set up the resampler again, without the old sound in it.
    resampledFrom_ = 0;
}

RaDecodeResult CRaBasePlugin::Decode(CRaMediaBuffer &input, CRaMediaBuffer &output) {
    while (writeTo(output)) {
        switch (decodeNext(input)) {
        case Step::Decoded:
            silentInputs_ = 0;
            break;
        case Step::InputUsed:
            // An input that gave sound ends here too, but Decoded has set the count back. Only the
            // 201st input in a row without sound fails.
            return ++silentInputs_ > MostSilentInputs ? RaDecodeResult::Failed : RaDecodeResult::InputUsed;
        case Step::Failed:
            return RaDecodeResult::Failed;
        }
    }
    return RaDecodeResult::OutputFull;
}

RaDecodeResult CRaBasePlugin::Drain(CRaMediaBuffer &output) {
    // A song may end before its opening blocks were enough to settle the format.
    if (!opening_.empty())
        settleFormat();
    // Input came, but no sound was ever decoded from it.
    if (!settled_ && silentInputs_ > 0)
        return RaDecodeResult::Failed;
    if (resampledFrom_ != 0) {
        resampler_.Finish(waiting_);
        // Drain is called again while output buffers fill up, but the resampler may be finished
        // only once.
        resampledFrom_ = 0;
    }
    return writeTo(output) ? RaDecodeResult::InputUsed : RaDecodeResult::OutputFull;
}

void CRaBasePlugin::put(std::span<const std::int16_t> samples, int channels, int sampleRate, MediaTime time) {
    if (samples.empty() || channels < 1 || sampleRate < 1)
        return;
    waiting_.clear(); // all of it was taken: only then more is decoded
    taken_ = 0;
    if (settled_) {
        beginAt(time);
        convert(samples, channels, sampleRate);
        return;
    }
    opening_.push_back({{samples.begin(), samples.end()}, channels, sampleRate, time});
    // With 44100 announced and blocks at 22050, sound is held back until a block at 44100 comes.
    // If the twelfth is still at 22050, that becomes the output rate.
    if (isRateSure() || sampleRate >= outputRate_ || opening_.size() == MostOpeningBlocks)
        settleFormat();
}

void CRaBasePlugin::settleFormat() {
    settled_ = true;
    // Sound that begins with one channel may go on with the two that were announced.
    outputChannels_ = std::clamp(opening_.back().channels, reported_->iChannels, 2);
    if (!isRateSure())
        outputRate_ = std::min<int>(opening_.back().sampleRate, HighestOutputSampleRate);
    if (reported_->iChannels != outputChannels_ || reported_->iSampleRate != outputRate_) {
        reported_->iChannels = outputChannels_;
        reported_->iSampleRate = outputRate_;
        reported_->iFormatChanged = true;
    }
    beginAt(opening_.front().time);
    for (const auto &block : opening_)
        convert(block.samples, block.channels, block.sampleRate);
    opening_.clear();
}

void CRaBasePlugin::beginAt(MediaTime time) {
    // Within the gap the count goes on, so rounded block times cause no jumps. Nothing waits
    // unwritten here, so timeOfNext is the end of what was put out.
    if (!timeKnown_ || std::chrono::abs(timeOfNext() - time) > Gap) {
        timeKnown_ = true;
        origin_ = time;
        sinceOrigin_ = 0;
    }
}

void CRaBasePlugin::convert(std::span<const std::int16_t> samples, int channels, int sampleRate) {
    if (sampleRate == outputRate_) {
        resampledFrom_ = 0;
        mixInto(waiting_, samples, channels);
        return;
    }
    // Only when the rate changes, as the resampler carries sound over from one block to the next.
    if (resampledFrom_ != sampleRate) {
        resampledFrom_ = sampleRate;
        resampler_.Setup(sampleRate, outputRate_, outputChannels_);
    }
    mixed_.clear();
    // Mixed first, since the resampler was set up for the output's channels.
    mixInto(mixed_, samples, channels);
    resampler_.Convert(mixed_, waiting_);
}

// The first two channels stay; one channel plays on both sides.
void CRaBasePlugin::mixInto(std::vector<std::int16_t> &target, std::span<const std::int16_t> samples,
                            int channels) const {
    if (channels == outputChannels_) {
        target.insert(target.end(), samples.begin(), samples.end());
        return;
    }
    const auto step = static_cast<std::size_t>(channels);
    for (std::size_t at = 0; at + step <= samples.size(); at += step) {
        const auto left = samples[at];
        const auto right = channels == 1 ? left : samples[at + 1];
        if (outputChannels_ == 2) {
            target.push_back(left);
            target.push_back(right);
        } else {
            // The sum is an int, so 30000 + 30000 doesn't overflow before it is halved.
            target.push_back(static_cast<std::int16_t>((left + right) / 2));
        }
    }
}

MediaTime CRaBasePlugin::timeOfNext() const {
    return origin_ + samplesToTime(sinceOrigin_, outputRate_);
}

// True when all waiting sound is written and the buffer has room for more; false makes the caller
// hand the buffer on.
bool CRaBasePlugin::writeTo(CRaMediaBuffer &output) {
    if (taken_ == waiting_.size())
        return output.Remaining().size() >= sizeof(std::int16_t) * 2;
    if (output.Position() == 0)
        output.SetTime(timeOfNext(), timeOfNext());
    else if (std::chrono::abs(output.EndTime() - timeOfNext()) > Gap)
        return false; // sound is missing here: the next buffer tells the new time
    const auto room = output.Remaining();
    const auto frameSamples = static_cast<std::size_t>(outputChannels_);
    // Whole frames only: 10 bytes of room hold 5 samples, of which stereo uses 4.
    const auto fitting = room.size() / sizeof(std::int16_t) / frameSamples * frameSamples;
    const auto count = std::min(waiting_.size() - taken_, fitting);
    std::memcpy(room.data(), waiting_.data() + taken_, count * sizeof(std::int16_t));
    output.Advance(count * sizeof(std::int16_t));
    taken_ += count;
    sinceOrigin_ += static_cast<std::int64_t>(count / frameSamples);
    output.SetEndTime(timeOfNext());
    // A buffer filled exactly counts as full, even with nothing left waiting.
    return taken_ == waiting_.size() && count < fitting;
}
