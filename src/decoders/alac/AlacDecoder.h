#pragma once

#include "decoders/BitReader.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// The magic cookie that the container keeps for the decoder.
struct AlacConfig {
    std::uint32_t frameLength = 0; // samples per channel in a full packet
    std::uint8_t compatibleVersion = 0;
    std::uint8_t bitDepth = 0; // 16, 20, 24 or 32
    std::uint8_t pb = 0;       // the three constants of the entropy coder:
    std::uint8_t mb = 0;       // how fast its history moves, where it starts,
    std::uint8_t kb = 0;       // and the widest parameter it may take
    std::uint8_t numChannels = 0;
    std::uint16_t maxRun = 0;
    std::uint32_t maxFrameBytes = 0;
    std::uint32_t avgBitRate = 0;
    std::uint32_t sampleRate = 0;

    // 2, 3 or 4. Samples of 20 bits fill the upper ones of 3 bytes.
    [[nodiscard]] std::size_t bytesPerSample() const noexcept { return (bitDepth + 7u) / 8; }
};

enum AlacError : int { AlacBadData = -50, AlacOutOfMemory = -108 };

using AlacBitBuffer = decoders::BitReader;

struct AlacDecoder {
    AlacConfig config;
    std::uint16_t elementTags = 0; // bit n: the last packet had an element with instance tag n

    // The work space for one packet, frameLength entries each.
    std::vector<std::int32_t> mixU;
    std::vector<std::int32_t> mixV;
};

// Returns 0 or an AlacError. The cookie may still stand in its "frma" and "alac" atoms.
int alacDecoderInit(AlacDecoder &decoder, const std::uint8_t *cookie, std::size_t size);

// Decodes one packet and leaves the bit buffer behind it, where the next packet may follow. The samples go to
// `output`, interleaved and little-endian, config.bytesPerSample() bytes each. `numSamples` is the length of
// a full packet; `decodedSamples` tells how many per channel there were. Returns 0 or an AlacError, also when
// the bit buffer is used up or `output` is too small.
int alacDecoderDecode(AlacDecoder &decoder, AlacBitBuffer &bits, std::span<std::uint8_t> output,
                      std::uint32_t numSamples, std::uint32_t numChannels, std::uint32_t &decodedSamples);
