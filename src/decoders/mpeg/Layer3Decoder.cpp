#include "decoders/mpeg/Layer3Decoder.h"

#include "decoders/mpeg/Layer3Stereo.h"

#include <algorithm>
#include <cstring>

using decoders::BitReader;

Layer3Decoder::Result Layer3Decoder::decode(const MpegFrame &frame, SubbandFrame &subbands) noexcept {
    m_header = frame.header;
    const auto sideInfo = static_cast<std::size_t>(m_header.headerLength);
    const auto mainData = sideInfo + static_cast<std::size_t>(layer3SideInfoLength(m_header));

    const auto kept = frame.follows ? std::min(m_size, MostEarlierBytes) : 0;
    std::memmove(m_data.data(), m_data.data() + m_size - kept, kept);
    m_size = kept;
    if (frame.bytes.size() < mainData)
        return Result::Damaged;
    std::copy(frame.bytes.begin() + static_cast<std::ptrdiff_t>(mainData), frame.bytes.end(),
              m_data.begin() + static_cast<std::ptrdiff_t>(kept));
    m_size += frame.bytes.size() - mainData;

    BitReader bits(frame.bytes.data() + sideInfo, mainData - sideInfo);
    m_side = readLayer3SideInfo(bits, m_header);
    const auto earlier = static_cast<std::size_t>(m_side.mainDataBegin);
    if (earlier > kept)
        return Result::NeedsEarlierData;
    m_position = 8 * (kept - earlier);
    for (std::size_t granule = 0; granule < static_cast<std::size_t>(layer3Granules(m_header)); ++granule)
        if (!decodeGranule(granule, subbands))
            return Result::Damaged;
    return Result::Decoded;
}

bool Layer3Decoder::decodeGranule(std::size_t granule, SubbandFrame &subbands) noexcept {
    const auto channels = static_cast<std::size_t>(m_header.channels);
    for (std::size_t channel = 0; channel < channels; ++channel)
        if (!readChannel(granule, channel))
            return false;

    const auto &infos = m_side.granules[granule];
    const auto &bands = layer3Bands(m_header.sampleRateIndex, infos[0]);
    if (m_header.jointStereo() && m_header.modeExtension != 0) {
        if (infos[0].blockType != infos[1].blockType || infos[0].mixedBlock != infos[1].mixedBlock)
            return false;
        auto &[left, right] = m_channels;
        const bool coarse = infos[1].scalefacCompress % 2 != 0;
        layer3Stereo({m_header, bands, right.factors, coarse, right.lines}, left.spectrum, right.spectrum);
        left.lines = right.lines = std::max(left.lines, right.lines);
    }
    for (std::size_t channel = 0; channel < channels; ++channel) {
        auto &[factors, spectrum, lines] = m_channels[channel];
        m_hybrids[channel].run(spectrum, lines, infos[channel],
                               layer3Bands(m_header.sampleRateIndex, infos[channel]),
                               &subbands[channel][granule * Layer3Hybrid::Slots]);
    }
    return true;
}

bool Layer3Decoder::readChannel(std::size_t granule, std::size_t channel) noexcept {
    auto &info = m_side.granules[granule][channel];
    auto &[factors, spectrum, lines] = m_channels[channel];
    const auto end = m_position + static_cast<std::size_t>(info.part23Length);
    if (end > 8 * m_size)
        return false;
    if (info.silent) {
        spectrum.fill(0);
        lines = 0;
        m_position = end;
        return true;
    }

    BitReader bits(m_data.data(), m_size);
    bits.setPosition(m_position);
    if (m_header.lowSampleRate()) {
        const bool intensity = m_header.jointStereo() && (m_header.modeExtension & 1) != 0;
        factors = readMpeg2ScaleFactors(bits, info, intensity && channel == 1);
    } else {
        const auto *selection = granule == 1 ? &m_side.scaleFactorSelection[channel] : nullptr;
        factors = readMpeg1ScaleFactors(bits, info, selection, factors);
    }
    if (bits.position() > end)
        return false;

    const auto &bands = layer3Bands(m_header.sampleRateIndex, info);
    lines = readLayer3Spectrum(m_data.data(), bits.position(), end, info, bands,
                               layer3Gains(info, bands, factors), spectrum);
    m_position = end;
    return lines >= 0;
}
