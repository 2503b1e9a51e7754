/*
 * Decodes ALAC packets for the base class, with the decoded bytes and the 16-bit samples in
 * members whose memory serves again.
 */
#pragma once

#include "decoders/alac/AlacDecoder.h"
#include "engine/plugins/CRaBasePlugin.h"

class CRaALACPlugin final : public CRaBasePlugin {
public:
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::Alac; }
    void UninitDecoder() override { decoder_ = {}; }

private:
    [[nodiscard]] RaResult open(const RaAudioInfo &format) override;
    // Nothing to forget: each packet writes both buffers anew.
    void reset() override {}
    [[nodiscard]] Step decodeNext(CRaMediaBuffer &input) override;
    void mixToStereo();

    AlacDecoder decoder_;
    std::vector<std::uint8_t> packet_; // decoded, at the stream's own width
    std::vector<std::int16_t> samples_;
};
