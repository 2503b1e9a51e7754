/*
 * Sets up the AAC decoder for the shared codec plug-in. A format with a cookie gets raw transport
 * and the cookie as configuration; without one, the frames are read as ADTS.
 */
#include "engine/plugins/CRaAACPlugin.h"

#include "decoders/aac/AacDecoder.h"
#include "engine/parsers/DecoderConfigs.h"

CRaAACPlugin::CRaAACPlugin()
    : CRaCodecPlugin(aacDecoderGetApi, static_cast<CodecResult>(AacResult::NeedsInput),
                     Resampler::Method::Linear) {}

RaResult CRaAACPlugin::configure(const RaAudioInfo &format) {
    // An MP4 file has the frames' common header for itself; else each frame has one.
    const auto config = std::dynamic_pointer_cast<const RaCookieConfig>(format.iDecoderConfig);
    const auto transport = config ? AacTransport::Raw : AacTransport::Adts;
    bool good = setParam(AacTransportParam, &transport);
    if (config) {
        auto bytes = config->cookie;
        const CodecBuffer configuration{bytes.data(), static_cast<std::uint32_t>(bytes.size())};
        // Not tried once the transport was refused; either refusal makes the format unsupported.
        good = good && setParam(AacConfigurationParam, &configuration);
    }
    return good ? RaKErrNone : RaKErrNotSupported;
}
