#pragma once

#include "decoders/wma/Envelope.h"
#include "decoders/wma/Synthesis.h"

namespace decoders::wma {

// Turns the bits of one frame of version 1 or 2 into sound, block by block.
class FrameDecoder {
public:
    FrameDecoder(WmaConfig config, std::shared_ptr<const WmaTables> tables);

    [[nodiscard]] const WmaConfig &config() const noexcept { return config_; }
    // The next frame doesn't go on from the block sizes of the one before: it tells them all.
    void expectAllBlockSizes() noexcept { readAllBlockSizes_ = true; }
    // Interleaved, frameSamples of each channel. False when the frame is damaged.
    [[nodiscard]] bool decode(BitReader &bits, std::span<std::int16_t> pcm);

private:
    struct Channel {
        explicit Channel(int frameSamples)
            : envelope(frameSamples), levels(frameSamples), lines(frameSamples) {}

        std::vector<std::optional<int>> noiseGains; // of the noise bands that are noise indeed
        int codedLines = 0;
        Envelope envelope;
        std::vector<float> levels; // of the coded lines, one after the other
        std::vector<float> lines;
    };

    [[nodiscard]] const WmaConfig::BlockSize &size() const noexcept { return config_.blockSizes[current_]; }
    [[nodiscard]] bool decodeBlocks(BitReader &bits);
    [[nodiscard]] bool readBlockSizes(BitReader &bits);
    [[nodiscard]] bool readSpectra(BitReader &bits, bool isMidSide);
    void readNoiseBands(BitReader &bits, std::span<Channel *const> present);
    void readEnvelope(BitReader &bits, Channel &channel);
    void readLevels(BitReader &bits, Channel &channel, const CodeTable &table, int gain) const;
    void scale(Channel &channel, int gain);
    void scaleWithNoise(Channel &channel, std::span<const float> envelope, int gain);
    [[nodiscard]] float factorOf(int gain) const;
    [[nodiscard]] float nextNoise() noexcept;

    WmaConfig config_;
    std::shared_ptr<const WmaTables> tables_;
    std::vector<float> lspCosines_;
    std::vector<Channel> channels_;
    Synthesis synthesis_;

    bool readAllBlockSizes_ = true;
    std::size_t previous_ = 0, current_ = 0, next_ = 0; // among the block sizes
    std::size_t noisePosition_ = 0;
};

} // namespace decoders::wma
