/*
 * Feeds a decoder through the function table that getApi fills in: new input is handed over whole,
 * then output is fetched until some sound comes or the decoder asks for more. Opening and
 * resetting both go through start(), which replaces the decoder and lets the derived class
 * configure it; stream_ keeps the format for that.
 */
#include "engine/plugins/CRaCodecPlugin.h"

#include <utility>

namespace {
constexpr std::size_t MostFrameSamples = 2048 * 8;
constexpr int MostDamagedFrames = 16; // in one input buffer
} // namespace

CRaCodecPlugin::CRaCodecPlugin(GetApi getApi, CodecResult inputWanted, Resampler::Method interpolation)
    : CRaBasePlugin(interpolation), needsInput_(inputWanted), frame_(MostFrameSamples) {
    getApi(&api_);
}

RaResult CRaCodecPlugin::open(const RaAudioInfo &format) {
    stream_ = format;
    return start();
}

// A new decoder has no history that could get into the sound.
void CRaCodecPlugin::reset() {
    if (decoder_)
        (void)start();
}

RaResult CRaCodecPlugin::start() {
    UninitDecoder();
    // After a failed Init the handle is cleared, so decodeNext() reports Failed and
    // UninitDecoder() has nothing to release.
    if (api_.Init(&decoder_) != 0) {
        decoder_ = nullptr;
        return RaKErrNotReady;
    }
    return configure(stream_);
}

void CRaCodecPlugin::UninitDecoder() {
    if (decoder_) {
        api_.Uninit(decoder_);
        decoder_ = nullptr;
    }
}

bool CRaCodecPlugin::setParam(std::uint32_t id, const void *value) {
    return api_.SetParam(decoder_, id, value) == 0;
}

CRaBasePlugin::Step CRaCodecPlugin::decodeNext(CRaMediaBuffer &input) {
    if (!decoder_)
        return Step::Failed;
    // A buffer that is already used up isn't handed over again; the call then just fetches what
    // the decoder can still give.
    if (const auto bytes = input.Remaining(); !bytes.empty()) {
        const CodecBuffer block{bytes.data(), static_cast<std::uint32_t>(bytes.size())};
        api_.SetInputData(decoder_, &block);
        input.SetPosition(input.Size());
        earlierTime_ = std::exchange(inputTime_, input.StartTime());
    }
    for (int damaged = 0; damaged < MostDamagedFrames;) {
        CodecBuffer output{frame_.data(), static_cast<std::uint32_t>(frame_.size() * sizeof(std::int16_t))};
        CodecOutputInfo info{};
        const auto result = api_.GetOutputData(decoder_, &output, &info);
        if (result == needsInput_)
            break;
        // Errors are passed over until the sixteenth in one call, which ends it as if the input
        // were used.
        if (result != 0) {
            ++damaged;
        } else if (output.length > 0) {
            // The decoder may hold a frame back until the next buffer arrives. With buffers at 0
            // and 26 ms, an inputPosition of 0 gives the sound the time 0, a greater one 26.
            put(std::span(frame_).first(output.length / sizeof(std::int16_t)), info.channels, info.sampleRate,
                info.inputPosition > 0 ? inputTime_ : earlierTime_);
            return Step::Decoded;
        }
    }
    return Step::InputUsed;
}
