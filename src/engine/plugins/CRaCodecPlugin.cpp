#include "engine/plugins/CRaCodecPlugin.h"

#include <utility>

namespace {
constexpr std::size_t MostFrameSamples = 2048 * 8;
constexpr int MostDamagedFrames = 16; // in one input buffer
} // namespace

CRaCodecPlugin::CRaCodecPlugin(GetApi getApi, CodecResult inputWanted, Resampler::Method interpolation)
    : CRaBasePlugin(interpolation), needsInput(inputWanted), frame(MostFrameSamples) {
    getApi(&api);
}

RaResult CRaCodecPlugin::open(const RaAudioInfo &format) {
    stream = format;
    return start();
}

// A new decoder has no history that could get into the sound.
void CRaCodecPlugin::reset() {
    if (decoder)
        (void)start();
}

RaResult CRaCodecPlugin::start() {
    UninitDecoder();
    if (api.Init(&decoder) != 0) {
        decoder = nullptr;
        return RaKErrNotReady;
    }
    return configure(stream);
}

void CRaCodecPlugin::UninitDecoder() {
    if (decoder) {
        api.Uninit(decoder);
        decoder = nullptr;
    }
}

bool CRaCodecPlugin::setParam(std::uint32_t id, const void *value) {
    return api.SetParam(decoder, id, value) == 0;
}

CRaBasePlugin::Step CRaCodecPlugin::decodeNext(CRaMediaBuffer &input) {
    if (!decoder)
        return Step::Failed;
    if (const auto bytes = input.Remaining(); !bytes.empty()) {
        const CodecBuffer block{bytes.data(), static_cast<std::uint32_t>(bytes.size())};
        api.SetInputData(decoder, &block);
        input.SetPosition(input.Size());
        earlierTime = std::exchange(inputTime, input.StartTime());
    }
    for (int damaged = 0; damaged < MostDamagedFrames;) {
        CodecBuffer output{frame.data(), static_cast<std::uint32_t>(frame.size() * sizeof(std::int16_t))};
        CodecOutputInfo info{};
        const auto result = api.GetOutputData(decoder, &output, &info);
        if (result == needsInput)
            break;
        if (result != 0) {
            ++damaged;
        } else if (output.length > 0) {
            put(std::span(frame).first(output.length / sizeof(std::int16_t)), info.channels, info.sampleRate,
                info.inputPosition > 0 ? inputTime : earlierTime);
            return Step::Decoded;
        }
    }
    return Step::InputUsed;
}
