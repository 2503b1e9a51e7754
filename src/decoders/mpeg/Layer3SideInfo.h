#pragma once

#include "decoders/BitReader.h"
#include "decoders/mpeg/MpegFrameHeader.h"

#include <array>
#include <cstdint>

// How one granule of one channel is coded.
struct Mp3GranuleInfo {
    int part23Length = 0; // bits of the scale factors and the spectrum
    int bigValues = 0;    // pairs of lines that are coded with the tables below
    int globalGain = 0;
    int scalefacCompress = 0;
    bool windowSwitching = false;
    int blockType = 0; // 0 long, 1 start, 2 short, 3 stop
    bool mixedBlock = false;
    std::array<int, 3> tableSelect{};
    std::array<int, 3> subblockGain{};
    int region0Count = 0;
    int region1Count = 0;
    bool preflag = false;
    int scalefacScale = 0;
    int count1Table = 0;
    bool silent = false; // coded in a way that the format forbids

    [[nodiscard]] bool isShort() const noexcept { return blockType == 2; }
};

struct Layer3SideInfo {
    int mainDataBegin = 0; // how many bytes before this frame its main data starts
    std::array<std::array<bool, 4>, 2> scaleFactorSelection{};
    std::array<std::array<Mp3GranuleInfo, 2>, 2> granules{}; // by granule and channel
};

constexpr int layer3Granules(const MpegFrameHeader &header) noexcept {
    return header.lowSampleRate() ? 1 : 2;
}
constexpr int layer3SideInfoLength(const MpegFrameHeader &header) noexcept {
    if (header.lowSampleRate())
        return header.channels == 1 ? 9 : 17;
    return header.channels == 1 ? 17 : 32;
}

Layer3SideInfo readLayer3SideInfo(decoders::BitReader &bits, const MpegFrameHeader &header) noexcept;
