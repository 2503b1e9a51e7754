/*
 * Reads the side information of a Layer III frame, strictly in the order of the bit stream. The
 * fields of the whole frame come first, then one record for each granule and channel. The reader's
 * position is the only link between the steps, so no read can be moved or left out without
 * shifting all that follow.
 */
#include "decoders/mpeg/Layer3SideInfo.h"

using decoders::BitReader;

namespace {

int number(BitReader &bits, int width) {
    return static_cast<int>(bits.read(width));
}

Mp3GranuleInfo readGranule(BitReader &bits, bool lowSampleRate) {
    Mp3GranuleInfo info;
    info.part23Length = number(bits, 12);
    info.bigValues = number(bits, 9);
    info.globalGain = number(bits, 8);
    info.scalefacCompress = number(bits, lowSampleRate ? 9 : 4);
    info.windowSwitching = bits.readBit();
    // Both branches take 22 bits, so a granule has 59 bits, or 63 at low sample rates.
    if (info.windowSwitching) {
        info.blockType = number(bits, 2);
        info.mixedBlock = bits.readBit();
        info.tableSelect[0] = number(bits, 5);
        info.tableSelect[1] = number(bits, 5);
        for (int &gain : info.subblockGain)
            gain = number(bits, 3);
        // The region sizes aren't sent here. 8 + 1 + 36 = 45 is beyond the last band, where
        // regionEnds clamps it, so the third region is empty and its table can stay 0.
        info.region0Count = info.isShort() && !info.mixedBlock ? 8 : 7;
        info.region1Count = 36; // up to the end
        info.silent = info.blockType == 0;
    } else {
        for (int &table : info.tableSelect)
            table = number(bits, 5);
        info.region0Count = number(bits, 4);
        info.region1Count = number(bits, 3);
    }
    info.preflag = !lowSampleRate && bits.readBit();
    info.scalefacScale = number(bits, 1);
    info.count1Table = number(bits, 1);
    return info;
}

} // namespace

Layer3SideInfo readLayer3SideInfo(BitReader &bits, const MpegFrameHeader &header) noexcept {
    const bool low = header.lowSampleRate();
    const auto channels = static_cast<std::size_t>(header.channels);
    Layer3SideInfo side;
    side.mainDataBegin = number(bits, low ? 8 : 9);
    // Mono MPEG-1: 9 + 5 + 4 + 2 * 59 = 136 bits, the 17 bytes of layer3SideInfoLength.
    bits.skip(low ? channels : channels == 1 ? 5 : 3); // private bits
    if (!low) {
        for (std::size_t channel = 0; channel < channels; ++channel)
            for (bool &selection : side.scaleFactorSelection[channel])
                selection = bits.readBit();
    }
    for (std::size_t granule = 0; granule < static_cast<std::size_t>(layer3Granules(header)); ++granule)
        for (std::size_t channel = 0; channel < channels; ++channel)
            side.granules[granule][channel] = readGranule(bits, low);
    return side;
}
