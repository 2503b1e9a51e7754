/*
 * Converts a whole input buffer of PCM to 16 bits in one step and puts it at the buffer's start
 * time. The config from open() gives the layout.
 */
#include "engine/plugins/CRaWAVPlugin.h"

#include "engine/plugins/PcmWidth.h"

RaResult CRaWAVPlugin::open(const RaAudioInfo &format) {
    config_ = std::dynamic_pointer_cast<const RaWavConfig>(format.iDecoderConfig);
    return config_ ? RaKErrNone : RaKErrArgument;
}

CRaBasePlugin::Step CRaWAVPlugin::decodeNext(CRaMediaBuffer &input) {
    const auto width = static_cast<std::size_t>(config_->bytesPerSample);
    const auto frameBytes = width * static_cast<std::size_t>(config_->channels);
    const auto bytes = input.Remaining();
    // Only whole frames count, so the channels stay aligned: in 16-bit stereo, 4098 bytes give
    // 4096, or 1024 frames.
    const auto whole = bytes.first(bytes.size() / frameBytes * frameBytes);
    if (whole.empty())
        return Step::InputUsed;
    (config_->isFloat ? engine::floatsToSixteenBits : engine::toSixteenBits)(whole, width, samples_);
    input.SetPosition(input.Size());
    put(samples_, config_->channels, config_->sampleRate, input.StartTime());
    return Step::Decoded;
}
