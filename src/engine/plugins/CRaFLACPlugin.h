/*
 * Ties the FLAC frame decoder to the shared output path, with a buffer for the interleaved
 * samples.
 */
#pragma once

#include "decoders/flac/FlacFrameDecoder.h"
#include "engine/plugins/CRaBasePlugin.h"

class CRaFLACPlugin final : public CRaBasePlugin {
public:
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::Flac; }
    void UninitDecoder() override { decoder_ = {}; }

private:
    [[nodiscard]] RaResult open(const RaAudioInfo &format) override;
    /* FLAC frames don't depend on earlier ones, so there is no history to drop. */
    void reset() override {}
    [[nodiscard]] Step decodeNext(CRaMediaBuffer &input) override;

    FlacFrameDecoder decoder_;
    std::vector<std::int16_t> samples_;
};
