/*
 * Takes a channel element frame by frame from the core's samples to output at twice the rate.
 * `process` lets `read` parse the data into a copy of the stream state, which replaces the state
 * once everything could be read. Each channel is then analyzed and either gets its high band or
 * passes as it is, and the synthesis follows, behind parametric stereo where that is present. The
 * filters run for damaged frames too, so that their histories stay continuous.
 */
#include "decoders/aac/sbr/SbrElement.h"

#include "decoders/aac/RateTables.h"
#include "decoders/aac/sbr/ParametricStereo.h"
#include "decoders/aac/sbr/SbrChannel.h"
#include "decoders/aac/sbr/SbrFrameData.h"

#include <optional>
#include <utility>

namespace decoders::aac {

namespace {

// What the element's data have told so far.
struct SbrStream {
    SbrHeader header;
    std::optional<FrequencyBands> bands; // none before the first header
    SbrFrameData data;
    StereoData stereo;

    // True when the range has changed. One that makes no sense leaves the last in place.
    bool setHeader(const SbrHeader &next, int outputRate) {
        const auto before = std::exchange(header, next);
        if (bands && next.range == before.range && next.limiterBands == before.limiterBands)
            return false;
        // New limiter bands alone also lead to new tables, but are reported as false: the channels
        // restart only for a new range.
        if (auto made = makeFrequencyBands(next.range, next.limiterBands, outputRate)) {
            bands = std::move(made);
            return next.range != before.range;
        }
        header.range = before.range;
        return false;
    }
};

} // namespace

struct SbrElement::State {
    enum class Reading { Damaged, NotYetStarted, Complete };
    Reading read(const SbrFrame &frame);

    int outputRate;
    SbrStream stream;
    std::array<std::unique_ptr<SbrChannel>, 2> channels;
    std::array<QmfSynthesis, 2> syntheses;
    std::unique_ptr<ParametricStereo> stereo;
};

SbrElement::SbrElement() = default;
// State is complete here, which its unique_ptr needs in order to delete it.
SbrElement::~SbrElement() = default;

std::unique_ptr<SbrElement> SbrElement::create(int coreSampleRate) {
    constexpr int LowestRate = 16000;
    const int outputRate = 2 * coreSampleRate;
    // A core at 7350 Hz would give 14700 and fails the lower bound; above that the rate table
    // decides.
    if (outputRate < LowestRate || rateIndex(outputRate) < 0)
        return nullptr;
    std::unique_ptr<SbrElement> element(new SbrElement);
    element->state_ = std::make_unique<State>();
    element->state_->outputRate = outputRate;
    return element;
}

SbrElement::State::Reading SbrElement::State::read(const SbrFrame &frame) {
    constexpr std::uint32_t WithChecksum = 14;
    BitReader bits(frame.data.data(), frame.data.size());
    if (bits.read(4) == WithChecksum)
        bits.skip(10);
    // Levels coded in time build on the last frame's, so a frame that breaks off halfway must not
    // leave its values in `stream`.
    auto next = stream;
    const bool hasNewRange = bits.readBit() && next.setHeader(readSbrHeader(bits), outputRate);
    if (!next.bands)
        return Reading::NotYetStarted;
    if (!readSbrData(bits, frame.channels, next.header, *next.bands, next.data,
                     frame.parametricStereo ? &next.stereo : nullptr)) {
        // Another first header may be long in coming.
        if (!stream.bands) {
            stream.header = next.header;
            stream.bands = next.bands;
        }
        return Reading::Damaged;
    }
    stream = next;
    for (auto &channel : channels)
        if (hasNewRange && channel)
            channel->restart();
    return Reading::Complete;
}

int SbrElement::process(const SbrFrame &frame) {
    auto &state = *state_;
    auto &stream = state.stream;
    // Has to come before `read`, whose working copy is taken from this state.
    stream.stereo.hold();
    const auto reading = frame.data.empty() ? State::Reading::NotYetStarted : state.read(frame);
    // Beyond this rate only mono is rebuilt; other streams just have their rate doubled.
    constexpr int HighestRate = 48000;
    // A stereo stream with a core at 32000 Hz would come to 64000 and just passes, while a mono
    // one is rebuilt. Complete also means that stream.bands, which is dereferenced below, has a
    // value.
    const bool replicates =
        reading == State::Reading::Complete && (frame.streamChannels == 1 || state.outputRate <= HighestRate);

    for (int i = 0; i < frame.channels; ++i) {
        auto &channel = state.channels[i];
        if (!channel)
            channel = std::make_unique<SbrChannel>();
        channel->analyze(frame.core[i]);
        if (replicates)
            channel->replicate(stream.header, *stream.bands, stream.data.channels[i],
                               sbrLevels(stream.data, i));
        else
            channel->pass();
    }

    if (frame.parametricStereo && stream.stereo.isPresent()) {
        if (!state.stereo) {
            state.stereo = std::make_unique<ParametricStereo>();
            state.syntheses[1] = state.syntheses[0]; // both sides have had the same sound so far
        }
        const auto &sides =
            state.stereo->run(state.channels[0]->core(), state.channels[0]->spectrum(), stream.stereo);
        for (int i = 0; i < 2; ++i)
            state.syntheses[i].run(sides[i].data(), frame.output[i]);
        return reading == State::Reading::Damaged ? 0 : 2;
    }
    // When stereo comes back it starts afresh, and the second synthesis is copied from the first
    // again, as its own history is out of date by then.
    state.stereo.reset();
    for (int i = 0; i < frame.channels; ++i)
        state.syntheses[i].run(state.channels[i]->spectrum(), frame.output[i]);
    return reading == State::Reading::Damaged ? 0 : frame.channels;
}

void SbrElement::reset() {
    // Channels and filters keep what they hold. Until a header has come again, `process` passes
    // the core.
    state_->stream = {};
}

} // namespace decoders::aac
