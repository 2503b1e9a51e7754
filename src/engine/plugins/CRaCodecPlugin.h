#pragma once

#include "decoders/AudioCodecApi.h"
#include "engine/plugins/CRaBasePlugin.h"

// Drives a decoder that stands behind an AudioCodecApi. Each input buffer holds one frame, but the decoder
// may wait for the next one to confirm the sync.
class CRaCodecPlugin : public CRaBasePlugin {
public:
    ~CRaCodecPlugin() override { UninitDecoder(); }
    void UninitDecoder() final;

protected:
    using GetApi = CodecResult (*)(AudioCodecApi *);
    CRaCodecPlugin(GetApi getApi, CodecResult inputWanted, Resampler::Method interpolation);

    // Tells the new decoder what it must know of the stream.
    [[nodiscard]] virtual RaResult configure(const RaAudioInfo &format) = 0;
    [[nodiscard]] bool setParam(std::uint32_t id, const void *value);

private:
    [[nodiscard]] RaResult open(const RaAudioInfo &format) final;
    void reset() final;
    [[nodiscard]] RaResult start();
    [[nodiscard]] Step decodeNext(CRaMediaBuffer &input) final;

    AudioCodecApi api_{};
    const CodecResult needsInput_;
    CodecHandle decoder_ = nullptr;
    RaAudioInfo stream_;
    std::vector<std::int16_t> frame_;
    engine::MediaTime inputTime_{0};
    engine::MediaTime earlierTime_{0}; // of the input before
};
