/*
 * Plays PCM under two format ids with the same code; all it keeps from the stream is the parsed
 * config.
 */
#pragma once

#include "engine/parsers/DecoderConfigs.h"
#include "engine/plugins/CRaBasePlugin.h"

// PCM of every width.
class CRaWAVPlugin : public CRaBasePlugin {
public:
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::Wav; }
    void UninitDecoder() override {}

private:
    [[nodiscard]] RaResult open(const RaAudioInfo &format) override;
    void reset() override {}
    [[nodiscard]] Step decodeNext(CRaMediaBuffer &input) override;

    // Set by open() and read without a check in decodeNext(), so a successful open() must come
    // first.
    std::shared_ptr<const RaWavConfig> config_;
    std::vector<std::int16_t> samples_;
};

// The PCM that the device's media library has decoded.
class CRaIPodLibraryPlugin final : public CRaWAVPlugin {
public:
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::MediaLibrary; }
};
