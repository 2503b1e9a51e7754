/*
 * Decodes a FLAC frame, narrows it to 16 bits and interleaves at most two channels for put(). The
 * stream parameters must have come from the parser's config in open() first, since the raw frames
 * are decoded against them.
 */
#include "engine/plugins/CRaFLACPlugin.h"

#include "engine/parsers/DecoderConfigs.h"

#include <algorithm>

RaResult CRaFLACPlugin::open(const RaAudioInfo &format) {
    const auto config = std::dynamic_pointer_cast<const RaFlacConfig>(format.iDecoderConfig);
    if (!config)
        return RaKErrArgument;
    // A fresh decoder keeps nothing of the song before.
    decoder_ = {};
    decoder_.stream = config->stream;
    return RaKErrNone;
}

// Each input buffer holds one frame. A damaged one stays silent.
CRaBasePlugin::Step CRaFLACPlugin::decodeNext(CRaMediaBuffer &input) {
    const auto bytes = input.Remaining();
    if (bytes.empty())
        return Step::InputUsed;
    // Marked as used before decoding, so that a damaged frame is skipped and not tried again.
    input.SetPosition(input.Size());
    if (flacDecodeFrame(decoder_, bytes.data(), bytes.size()) < 0)
        return Step::InputUsed;
    constexpr int ToSixteenBits = FlacFrameDecoder::FullScaleBits - 16;
    const auto channels = static_cast<std::size_t>(std::min(decoder_.stream.channels, 2));
    const auto count = static_cast<std::size_t>(decoder_.frame.blockSize);
    samples_.resize(count * channels);
    for (std::size_t channel = 0; channel < channels; ++channel) {
        for (std::size_t i = 0; i < count; ++i) {
            // In stereo, sample 3 of channel 1 goes to index 3 * 2 + 1 = 7.
            samples_[i * channels + channel] =
                static_cast<std::int16_t>(decoder_.samples[channel][i] >> ToSixteenBits);
        }
    }
    put(samples_, static_cast<int>(channels), decoder_.stream.sampleRate, input.StartTime());
    return Step::Decoded;
}
