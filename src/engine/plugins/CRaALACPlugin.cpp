/*
 * Decodes ALAC packets into 16-bit sound of one or two channels. The cookie gives open the
 * stream's settings and the size of packet_. For each input buffer decodeNext decodes into packet_
 * at the stream's width, narrows that into samples_, mixes more than two channels down and hands
 * the block to put.
 */
#include "engine/plugins/CRaALACPlugin.h"

#include "decoders/aac/OutputMix.h"
#include "engine/parsers/DecoderConfigs.h"
#include "engine/plugins/PcmWidth.h"

RaResult CRaALACPlugin::open(const RaAudioInfo &format) {
    const auto config = std::dynamic_pointer_cast<const RaCookieConfig>(format.iDecoderConfig);
    decoder_ = {};
    if (!config || alacDecoderInit(decoder_, config->cookie.data(), config->cookie.size()) != 0 ||
        decoder_.config.numChannels > decoders::aac::MostChannels)
        return RaKErrNotSupported;
    // Room for the longest packet: 4096 frames of two channels at 2 bytes take 16384 bytes.
    packet_.resize(decoder_.config.frameLength * decoder_.config.numChannels *
                   decoder_.config.bytesPerSample());
    return RaKErrNone;
}

// Each input buffer holds one packet. A damaged one stays silent.
CRaBasePlugin::Step CRaALACPlugin::decodeNext(CRaMediaBuffer &input) {
    const auto bytes = input.Remaining();
    if (bytes.empty())
        return Step::InputUsed;
    // Used up before decoding, so a damaged packet isn't tried again, and the call after a good
    // one finds the buffer empty and asks for the next.
    input.SetPosition(input.Size());
    const auto &config = decoder_.config;
    AlacBitBuffer bits(bytes.data(), bytes.size());
    std::uint32_t count = 0;
    if (alacDecoderDecode(decoder_, bits, packet_, config.frameLength, config.numChannels, count) != 0 ||
        count == 0)
        return Step::InputUsed;
    const auto width = config.bytesPerSample();
    engine::toSixteenBits(std::span(packet_).first(count * config.numChannels * width), width, samples_);
    if (config.numChannels > 2)
        mixToStereo();
    put(samples_, std::min<int>(config.numChannels, 2), static_cast<int>(config.sampleRate),
        input.StartTime());
    return Step::Decoded;
}

// The channels stand in the same order as those of AAC: the centre, the front pair, and what there is behind.
void CRaALACPlugin::mixToStereo() {
    using namespace decoders::aac;
    const std::size_t channels = decoder_.config.numChannels;
    auto layout = channelLayout(static_cast<int>(channels), false, {});
    if (auto &places = layout.places; channels == MostChannels) { // the inner pair comes before the outer one
        std::swap(places[0].channel, places[3].channel);
        std::swap(places[2].channel, places[4].channel);
    }
    const OutputMix mix(layout, {});
    std::array<std::array<float, FrameLength>, MostChannels> sound;
    std::array<const float *, MostChannels> channelsOfSound;
    std::ranges::transform(sound, channelsOfSound.begin(),
                           [](const auto &channel) { return channel.data(); });
    const std::size_t frames = samples_.size() / channels;
    // The mix works on separate channels of at most FrameLength frames, so a longer packet goes
    // through in pieces.
    for (std::size_t done = 0; done < frames; done += FrameLength) {
        const auto count = std::min<std::size_t>(frames - done, FrameLength);
        for (std::size_t i = 0; i < count; ++i)
            for (std::size_t channel = 0; channel < channels; ++channel)
                sound[channel][i] = samples_[(done + i) * channels + channel];
        // Writing into the same vector works because each frame shrinks: with six channels, frame
        // 1000 is read from sample 6000 on and written to sample 2000.
        mix.write(channelsOfSound, static_cast<int>(count), &samples_[2 * done]); // behind what is read
    }
    samples_.resize(2 * frames);
}
