#pragma once

#include "decoders/wma/Synthesis.h"
#include "decoders/wmapro/ChannelGroup.h"
#include "decoders/wmapro/ScaleFactors.h"
#include "decoders/wmapro/Tiling.h"

namespace decoders::wmapro {

// Turns the bits of one frame of WMA Pro into sound, subframe by subframe.
class FrameDecoder {
public:
    FrameDecoder(WmaProConfig config, std::shared_ptr<const WmaTables> tables);

    [[nodiscard]] const WmaProConfig &config() const noexcept { return config_; }

    enum class Result { Damaged, LastOfPacket, MoreFollow };
    // The bits begin with the frame's length. Interleaved, frameLength of each channel, full scale being 1.
    [[nodiscard]] Result decode(BitReader bits, std::span<float> sound);

private:
    struct Channel {
        int previousLength = 0; // of its last subframe
        bool transmits = false;
        int step = 0; // of the quantiser, in decibels
        ScaleFactors scaleFactors;
    };

    [[nodiscard]] bool readHeader(BitReader &bits);
    [[nodiscard]] bool decodeSubframe(BitReader &bits, const Subframe &subframe);
    [[nodiscard]] bool readGroups(BitReader &bits, const Subframe &subframe);
    void readSteps(BitReader &bits);
    void scale(int channel, const WmaProConfig::SubframeSize &size);

    WmaProConfig config_;
    std::shared_ptr<const WmaTables> tables_;
    std::vector<Channel> channels_;
    std::vector<std::vector<float>> lines_; // of each channel
    wma::Synthesis synthesis_;

    std::size_t end_ = 0; // of the frame's bits
    std::vector<Subframe> subframes_;
    std::vector<int> members_; // the channels of the present subframe
    std::vector<ChannelGroup> groups_;
};

} // namespace decoders::wmapro
