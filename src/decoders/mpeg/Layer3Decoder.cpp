/*
 * Decodes a Layer III frame from side information, bit reservoir and spectrum down to subband
 * samples. The frame's main data is first appended to the reservoir in Layer3State; a FrameDecoder
 * then goes through the granules, reading both channels, joining them for stereo and passing them
 * to the hybrids. The reservoir and the hybrids' overlap last from frame to frame, so frames have
 * to come in stream order with the same state.
 */
#include "decoders/mpeg/Layer3Decoder.h"

#include "decoders/mpeg/Layer3Stereo.h"

#include <algorithm>

using decoders::BitReader;

namespace {

// One frame whose data is all there.
class FrameDecoder {
public:
    FrameDecoder(const MpegFrameHeader &header, const Layer3SideInfo &side, Layer3State &state,
                 std::size_t start)
        : header_(header), side_(side), state_(state), position_(8 * start) {}

    [[nodiscard]] bool decodeGranule(std::size_t granule, SubbandFrame &subbands) noexcept;

private:
    struct Channel {
        Layer3ScaleFactors factors;
        Layer3Spectrum spectrum;
        int lines = 0; // from here on the spectrum is 0
    };
    [[nodiscard]] bool readChannel(std::size_t granule, std::size_t channel) noexcept;

    const MpegFrameHeader &header_;
    // A copy, because readMpeg2ScaleFactors sets preflag in it.
    Layer3SideInfo side_;
    Layer3State &state_;
    std::size_t position_; // in bits
    // Kept between the granules, as granule 1 may copy scale factors of granule 0.
    std::array<Channel, 2> channels_;
};

// Both channels are read before the hybrids run, so a damaged one leaves their overlap untouched
// in this granule. Granules must come in order, since position_ moves on with them.
bool FrameDecoder::decodeGranule(std::size_t granule, SubbandFrame &subbands) noexcept {
    const auto channels = static_cast<std::size_t>(header_.channels);
    for (std::size_t channel = 0; channel < channels; ++channel)
        if (!readChannel(granule, channel))
            return false;

    const auto &infos = side_.granules[granule];
    const auto &bands = layer3Bands(header_.sampleRateIndex, infos[0]);
    if (header_.jointStereo() && header_.modeExtension != 0) {
        // layer3Stereo gets one band layout for both channels, so their blocks have to be divided
        // alike.
        if (infos[0].blockType != infos[1].blockType || infos[0].mixedBlock != infos[1].mixedBlock)
            return false;
        auto &[left, right] = channels_;
        const bool coarse = infos[1].scalefacCompress % 2 != 0;
        layer3Stereo({header_, bands, right.factors, coarse, right.lines}, left.spectrum, right.spectrum);
        // Joining can carry values from one channel to the other, so both now reach as far as the
        // longer one.
        left.lines = right.lines = std::max(left.lines, right.lines);
    }
    for (std::size_t channel = 0; channel < channels; ++channel) {
        auto &[factors, spectrum, lines] = channels_[channel];
        state_.hybrids[channel].run(spectrum, lines, infos[channel],
                                    layer3Bands(header_.sampleRateIndex, infos[channel]),
                                    &subbands[channel][granule * Layer3Hybrid::Slots]);
    }
    return true;
}

bool FrameDecoder::readChannel(std::size_t granule, std::size_t channel) noexcept {
    auto &info = side_.granules[granule][channel];
    auto &[factors, spectrum, lines] = channels_[channel];
    // Positions count bits from the start of the reservoir. The part must end inside it before
    // anything is read.
    const auto end = position_ + static_cast<std::size_t>(info.part23Length);
    if (end > 8 * state_.size)
        return false;
    if (info.silent) {
        spectrum.fill(0);
        lines = 0;
        position_ = end;
        return true;
    }

    BitReader bits(state_.data.data(), state_.size);
    bits.setPosition(position_);
    if (header_.lowSampleRate()) {
        const bool intensity = header_.jointStereo() && (header_.modeExtension & 1) != 0;
        factors = readMpeg2ScaleFactors(bits, info, intensity && channel == 1);
    } else {
        const auto *selection = granule == 1 ? &side_.scaleFactorSelection[channel] : nullptr;
        factors = readMpeg1ScaleFactors(bits, info, selection, factors);
    }
    if (bits.position() > end)
        return false;

    const auto &bands = layer3Bands(header_.sampleRateIndex, info);
    lines = readLayer3Spectrum(state_.data.data(), bits.position(), end, info, bands,
                               layer3Gains(info, bands, factors), spectrum);
    // Goes on at the declared end, however many bits the spectrum used, so padding is skipped.
    position_ = end;
    return lines >= 0;
}

// Appends the frame's data to the bit reservoir. Returns how much that is.
std::size_t append(std::span<const std::uint8_t> mainData, bool follows, Layer3State &state) {
    // With 1000 bytes held, the last 511 move to the front, and 400 new ones make the size 911.
    // When the frame doesn't follow the one before, nothing old is kept.
    const auto kept = follows ? std::min(state.size, Layer3State::MostEarlierBytes) : 0;
    const auto end = state.data.begin() + static_cast<std::ptrdiff_t>(state.size);
    const auto behind = std::copy(end - static_cast<std::ptrdiff_t>(kept), end, state.data.begin());
    std::copy(mainData.begin(), mainData.end(), behind);
    state.size = kept + mainData.size();
    return kept;
}

} // namespace

Layer3Result mp3DecodeLayer3(const MpegFrame &frame, Layer3State &state, SubbandFrame &subbands) noexcept {
    const auto &header = frame.header;
    const auto sideStart = static_cast<std::size_t>(header.headerLength);
    const auto sideLength = static_cast<std::size_t>(layer3SideInfoLength(header));
    if (frame.bytes.size() < sideStart + sideLength) {
        // Empties the reservoir, so that the next frame can't take bytes from before the gap.
        state.size = 0;
        return Layer3Result::Damaged;
    }
    // Comes before the test of mainDataBegin, so a frame that can't be decoded still supplies data
    // to later ones.
    const auto kept = append(frame.bytes.subspan(sideStart + sideLength), frame.follows, state);

    BitReader bits(frame.bytes.data() + sideStart, sideLength);
    const auto side = readLayer3SideInfo(bits, header);
    const auto earlier = static_cast<std::size_t>(side.mainDataBegin);
    if (earlier > kept)
        return Layer3Result::NeedsEarlierData;
    // With 511 bytes kept and a mainDataBegin of 100, the data starts at byte 411.
    FrameDecoder decoder(header, side, state, kept - earlier);
    for (std::size_t granule = 0; granule < static_cast<std::size_t>(layer3Granules(header)); ++granule)
        if (!decoder.decodeGranule(granule, subbands))
            return Layer3Result::Damaged;
    return Layer3Result::Decoded;
}
