#pragma once

#include "decoders/ape/ApeDecoder.h"
#include "engine/plugins/CRaBasePlugin.h"

#include <array>

// Each input buffer holds one frame, which plays for several seconds, so it is decoded piece by piece.
class CRaAPEPlugin final : public CRaBasePlugin {
public:
    [[nodiscard]] RaFormatId GetFormatId() const override { return RaFormatId::Ape; }
    void UninitDecoder() override { decoder_ = {}; }

private:
    static constexpr std::size_t BlocksAtOnce = 1024;

    [[nodiscard]] RaResult open(const RaAudioInfo &format) override;
    void reset() override {}
    [[nodiscard]] Step decodeNext(CRaMediaBuffer &input) override;
    [[nodiscard]] bool startFrame(CRaMediaBuffer &input);
    void interleave(std::size_t blocks);

    ApeDecoder decoder_;
    int byteIndex_ = 0; // in the word that comes next
    std::array<std::int32_t, BlocksAtOnce> left_;
    std::array<std::int32_t, BlocksAtOnce> right_;
    std::vector<std::uint8_t> pcm_;
    std::uint32_t crc_ = 0; // of the frame's PCM so far
    std::vector<std::int16_t> samples_;
};
