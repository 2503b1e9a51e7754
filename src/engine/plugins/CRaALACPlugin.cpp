#include "engine/plugins/CRaALACPlugin.h"

#include "engine/parsers/DecoderConfigs.h"
#include "engine/plugins/PcmWidth.h"

RaResult CRaALACPlugin::open(const RaAudioInfo &format) {
    const auto config = std::dynamic_pointer_cast<const RaCookieConfig>(format.iDecoderConfig);
    decoder_ = {};
    if (!config || alacDecoderInit(decoder_, config->cookie.data(), config->cookie.size()) != 0)
        return RaKErrNotSupported;
    packet_.resize(decoder_.config.frameLength * decoder_.config.numChannels *
                   decoder_.config.bytesPerSample());
    return RaKErrNone;
}

// Each input buffer holds one packet. A damaged one stays silent.
CRaBasePlugin::Step CRaALACPlugin::decodeNext(CRaMediaBuffer &input) {
    const auto bytes = input.Remaining();
    if (bytes.empty())
        return Step::InputUsed;
    input.SetPosition(input.Size());
    const auto &config = decoder_.config;
    AlacBitBuffer bits(bytes.data(), bytes.size());
    std::uint32_t count = 0;
    if (alacDecoderDecode(decoder_, bits, packet_, config.frameLength, config.numChannels, count) != 0 ||
        count == 0)
        return Step::InputUsed;
    const auto width = config.bytesPerSample();
    engine::toSixteenBits(std::span(packet_).first(count * config.numChannels * width), width, samples_);
    put(samples_, config.numChannels, static_cast<int>(config.sampleRate), input.StartTime());
    return Step::Decoded;
}
