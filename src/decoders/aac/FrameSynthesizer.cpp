/*
 * Makes PCM of a parsed frame in two stages. synthesizeCore takes each element from quantized
 * lines through noise, stereo, prediction and shaping to the filter bank; once the stream calls
 * for replication, replicate makes twice the samples at twice the rate from that. Both stages
 * carry state from frame to frame, so frames have to come in order. A new rate or other elements
 * start over with begin, and a damaged core frame drops the channels' memory. The pointers in
 * FrameSound lead into buffers that later frames overwrite.
 */
#include "decoders/aac/FrameSynthesizer.h"

#include "decoders/aac/StreamFormat.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace decoders::aac {

namespace {

// Prediction and shaping filters of damaged streams can diverge and would never recover.
bool isSound(const Samples &spectrum) noexcept {
    constexpr float Largest = 1 << 28;
    float peak = 0;
    // The comparison is this way round so that NaN, for which it is false, counts as too large.
    for (const float line : spectrum)
        peak = std::abs(line) < Largest ? peak : 1;
    return peak == 0;
}

} // namespace

AacResult FrameSynthesizer::process(const RawFrame &frame, const StreamFormat &format,
                                    const ReplicationOptions &options, FrameSound &sound) {
    if (!continues(frame, format))
        begin(frame, format);

    // Flipped before anything is written, so that core[1 - core_] still holds the last frame,
    // which startReplication needs.
    core_ = 1 - core_;
    for (const auto &element : frame.elements) {
        if (!synthesizeCore(frame, element, format)) {
            forgetSound();
            return AacResult::DamagedFrame;
        }
    }
    sound.channels = frame.channelCount;
    sound.length = FrameLength;
    sound.sampleRate = sampleRate_;
    for (int i = 0; i < frame.channelCount; ++i)
        sound.samples[i] = channels_[i]->core[core_].data();

    const bool hasData = std::any_of(frame.elements.begin(), frame.elements.end(),
                                     [](const auto &element) { return !element.replicationData.empty(); });
    // Turning replication off goes back to Awaited, so that it can start again later. Impossible
    // stays until then or until begin.
    if (options.isOff)
        replication_ = Replication::Awaited;
    else if (replication_ == Replication::Awaited && (hasData || format.extensionType != 0))
        replication_ = startReplication(frame, sampleRate_) ? Replication::Running : Replication::Impossible;

    const bool playsCore = replication_ != Replication::Running;
    const bool hasPlayedCore = std::exchange(hasPlayedCore_, playsCore);
    if (playsCore)
        return AacResult::Success;
    // replicate points `sound` at its own output, while leadOver still needs the core's.
    const auto core = sound;
    if (!replicate(frame, options, sound))
        return AacResult::DamagedReplication;
    if (hasPlayedCore)
        leadOver(core, sound.channels);
    return AacResult::Success;
}

// Rate, elements and a running replication stay, so the next frame goes on at the same output
// rate.
void FrameSynthesizer::flush() noexcept {
    forgetSound();
    for (auto &replicator : replicators_)
        replicator->reset();
}

void FrameSynthesizer::forgetSound() noexcept {
    for (auto &channel : channels_)
        channel.reset();
}

// A pair and two single channels have the same number of channels but don't match, as each
// replicator is tied to its element.
bool FrameSynthesizer::continues(const RawFrame &frame, const StreamFormat &format) const noexcept {
    return sampleRate_ == format.sampleRate &&
           std::equal(
               frame.elements.begin(), frame.elements.end(), elements_.begin(), elements_.end(),
               [](const auto &element, int channels) { return element.channelCount == channels; });
}

void FrameSynthesizer::begin(const RawFrame &frame, const StreamFormat &format) {
    forgetSound();
    sampleRate_ = format.sampleRate;
    elements_.clear();
    for (const auto &element : frame.elements)
        elements_.push_back(element.channelCount);
    replication_ = Replication::Awaited;
    replicators_.clear();
    hasParametricStereo_ = false;
    hasPlayedCore_ = false;
}

bool FrameSynthesizer::synthesizeCore(const RawFrame &frame, const ChannelElement &element,
                                      const StreamFormat &format) {
    const auto stream = [&](int i) -> const ChannelStream & {
        return *frame.channels[element.firstChannel + i];
    };
    // Both channels have to be ready before noise and stereo, which work on the pair.
    for (int i = 0; i < element.channelCount; ++i)
        if (!dequantize(stream(i), spectra_[i]))
            return false;
    if (element.channelCount == 2) {
        noise_.fill(element, stream(0), stream(1), spectra_[0], spectra_[1]);
        separateStereo(element, stream(0), stream(1), spectra_[0], spectra_[1]);
    } else {
        noise_.fill(stream(0), spectra_[0]);
    }

    for (int i = 0; i < element.channelCount; ++i) {
        auto &channel = channels_[element.firstChannel + i];
        if (!channel)
            channel = std::make_unique<Channel>();
        auto &spectrum = spectra_[i];
        if (format.objectType == ObjectType::Main) {
            if (!channel->mainPredictor)
                channel->mainPredictor = std::make_unique<MainPredictor>();
            channel->mainPredictor->process(stream(i), rateTables(rateIndex(format.sampleRate)), spectrum);
        }
        // Missing until a frame has been synthesized, as there is no past sound to predict from.
        // The shape is still the last frame's here; synthesize replaces it.
        if (channel->longTermPredictor)
            channel->longTermPredictor->process(stream(i), channel->filterBank.shape, format.objectType,
                                                filterBank_, spectrum);
        shape(stream(i), format.objectType, spectrum);
        // Checked before the overlap takes up the lines. On false, process drops the predictors
        // too, since they may hold the same bad values.
        if (!isSound(spectrum))
            return false;

        auto &core = channel->core[core_];
        filterBank_.synthesize(stream(i).window, spectrum, channel->filterBank, core);
        if (format.objectType == ObjectType::LongTermPrediction) {
            if (!channel->longTermPredictor)
                channel->longTermPredictor = std::make_unique<LongTermPredictor>();
            channel->longTermPredictor->update(core, channel->filterBank.overlap);
        }
    }
    return true;
}

SbrFrame FrameSynthesizer::replicationFrame(const RawFrame &frame, const ChannelElement &element, int core) {
    SbrFrame result{{}, element.channelCount, frame.channelCount, false, {}, {}};
    for (int i = 0; i < 2; ++i) {
        if (i < element.channelCount)
            result.core[i] = channels_[element.firstChannel + i]->core[core].data();
        // A single channel that can't become two has nothing to write there.
        const int second =
            element.channelCount == 2 || frame.channelCount == 1 ? element.firstChannel + 1 : MostChannels;
        // When a single channel is followed by a pair, its second output goes to the spare row
        // MostChannels, as row 1 belongs to the pair.
        result.output[i] = replicated_[i == 0 ? element.firstChannel : second].data();
    }
    return result;
}

bool FrameSynthesizer::startReplication(const RawFrame &frame, int sampleRate) {
    replicated_.resize(MostChannels + 1);
    replicators_.clear();
    for (const auto &element : frame.elements) {
        auto replicator = SbrElement::create(sampleRate);
        if (!replicator)
            return false;
        // The filters remember the last frame, so that there is no gap.
        replicator->process(replicationFrame(frame, element, 1 - core_));
        replicators_.push_back(std::move(replicator));
    }
    return true;
}

bool FrameSynthesizer::replicate(const RawFrame &frame, const ReplicationOptions &options,
                                 FrameSound &sound) {
    bool isSound = true;
    // The loop goes on after a failure, so that each replicator gets its part of the frame.
    // replicators_[i] fits elements[i] because begin empties the list when the elements change.
    for (std::size_t i = 0; i < frame.elements.size(); ++i) {
        const auto &element = frame.elements[i];
        auto input = replicationFrame(frame, element, core_);
        input.data = element.replicationData;
        input.parametricStereo = frame.channelCount == 1 && !options.parametricStereoIsOff;
        const int channels = replicators_[i]->process(input);
        isSound = isSound && channels > 0;
        // Parametric stereo is allowed for frames of one channel only, hence the fixed rows 0 and
        // 1 below.
        if (channels > element.channelCount)
            hasParametricStereo_ = true;
        // The sound stays stereo when a frame comes without.
        else if (hasParametricStereo_ && channels == 1)
            replicated_[1] = replicated_[0];
    }
    sound.channels = hasParametricStereo_ ? 2 : frame.channelCount;
    sound.length = 2 * FrameLength;
    sound.sampleRate = 2 * sampleRate_;
    for (int i = 0; i < sound.channels; ++i)
        sound.samples[i] = replicated_[i].data();
    return isSound;
}

// Replication delays the sound. Where the core has played without it, that fades into the later sound.
void FrameSynthesizer::leadOver(const FrameSound &core, int channels) noexcept {
    constexpr int Length = FrameLength / 2; // in samples of the core
    for (int channel = 0; channel < channels; ++channel) {
        // A single core channel leads over into both channels of parametric stereo.
        const float *from = core.samples[std::min(channel, core.channels - 1)];
        auto &to = replicated_[channel];
        // The fade covers the first 1024 of 2048 output samples, with share growing from 0 to
        // 1023/1024. An even i takes a core sample as it is, an odd one the mean of two: i = 3
        // gives (from[1] + from[2]) / 2. The last i, 1023, reads up to from[512].
        for (int i = 0; i < 2 * Length; ++i) {
            const float direct = (from[i / 2] + from[(i + 1) / 2]) / 2;
            const float share = static_cast<float>(i) / (2 * Length);
            to[i] = direct + share * (to[i] - direct);
        }
    }
}

} // namespace decoders::aac
