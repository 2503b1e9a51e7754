#pragma once

#include "decoders/mpeg/Layer3Hybrid.h"
#include "decoders/mpeg/MpegFrame.h"

// Layer III. A frame's data may begin in the frames before it, so the decoder keeps the end of what they had.
class Layer3Decoder {
public:
    // NeedsEarlierData: the frame begins in one that was never seen. The next frames can do without.
    enum class Result { Decoded, NeedsEarlierData, Damaged };
    Result decode(const MpegFrame &frame, SubbandFrame &subbands) noexcept;

private:
    [[nodiscard]] bool decodeGranule(std::size_t granule, SubbandFrame &subbands) noexcept;
    [[nodiscard]] bool readChannel(std::size_t granule, std::size_t channel) noexcept;

    static constexpr std::size_t MostEarlierBytes = 511;
    static constexpr std::size_t Capacity = MostEarlierBytes + MostMpegFrameLength;

    std::array<std::uint8_t, Capacity + Layer3ReadAhead> m_data{};
    std::size_t m_size = 0;
    std::size_t m_position = 0; // In bits.

    // Of the frame that is being decoded.
    MpegFrameHeader m_header;
    Layer3SideInfo m_side;
    struct Channel {
        Layer3ScaleFactors factors;
        Layer3Spectrum spectrum;
        int lines = 0; // From here on the spectrum is 0.
    };
    std::array<Channel, 2> m_channels{};

    std::array<Layer3Hybrid, 2> m_hybrids{};
};
