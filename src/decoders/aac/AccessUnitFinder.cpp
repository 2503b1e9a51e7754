#include "decoders/aac/AccessUnitFinder.h"

#include "decoders/aac/StreamHeaders.h"

#include <utility>

namespace decoders::aac {

namespace {
constexpr std::size_t MostFrameBytes = 8200;  // More than ADTS and LOAS can say.
constexpr std::size_t MostChannelBytes = 768; // In one raw data block.
} // namespace

void AccessUnitFinder::setInput(std::span<const std::uint8_t> piece) {
    m_input.setBlock(piece);
    m_blocksLeft = 0;
    m_triesPiece = transport == AacTransport::Raw && m_input.hasEarlierBytes();
}

AacResult AccessUnitFinder::next(StreamFormat &format, BitReader &bits) {
    if (m_blocksLeft == 0) {
        if (const auto result = openFrame(format); result != AacResult::Success)
            return result;
    }
    bits = m_frame;
    if (transport == AacTransport::Loas) {
        const auto length = m_latm.readUnitLength(bits);
        m_frame.setPosition(bits.position() + 8 * length);
    }
    return AacResult::Success;
}

AacResult AccessUnitFinder::finish(const BitReader &bits, bool isGood, const StreamFormat &format) {
    m_canRetry = false;
    if (!hasFrames()) {
        if (std::exchange(m_triesPiece, false)) {
            if (!isGood || bits.overrun() > 0 || bits.bitsLeft() >= 8) {
                m_canRetry = true;
                return AacResult::DamagedFrame;
            }
            m_input.dropEarlierBytes();
        }
        if (bits.overrun() > 0)
            return waitForInput(MostChannelBytes * static_cast<std::size_t>(format.mostChannels()));
        if (!isGood) {
            m_canRetry = m_input.dropEarlierBytes();
            return m_canRetry ? AacResult::DamagedFrame : dropAll(AacResult::DamagedFrame);
        }
        m_input.advance((bits.position() + 7) / 8);
        m_hasStarted = true;
        return AacResult::Success;
    }

    --m_blocksLeft;
    const bool isWhole = isGood && bits.overrun() == 0;
    if (transport == AacTransport::Adts) {
        // Where a damaged one ends, nobody knows.
        if (!isWhole)
            m_blocksLeft = 0;
        m_frame = bits;
        m_adts.skipBlockEnd(m_frame);
    }
    m_hasStarted = m_hasStarted || isWhole;
    return isWhole ? AacResult::Success : AacResult::DamagedFrame;
}

void AccessUnitFinder::flush() noexcept {
    m_input.clear();
    m_blocksLeft = 0;
}

AacResult AccessUnitFinder::openFrame(StreamFormat &format) {
    constexpr int MostLookalikes = 2;
    if (!m_hasStarted && beginsAdif(m_input.rest())) {
        if (const auto result = readAdif(format); result != AacResult::Success)
            return result;
    }
    const auto rest = m_input.rest();
    if (rest.empty())
        return waitForInput(MostFrameBytes);
    switch (transport) {
    case AacTransport::Adts:
        return openAdts(format);
    case AacTransport::Loas:
        return openLoas(format);
    case AacTransport::Latm:
        return openLatm();
    default:
        if (!m_hasStarted && transport == AacTransport::Raw && AdtsHeader::parse(rest) &&
            ++m_adtsLookalikes > MostLookalikes) {
            transport = AacTransport::Adts;
            return openAdts(format);
        }
        const auto block = m_triesPiece ? m_input.lastBlock() : rest;
        m_frame = BitReader(block.data(), block.size());
        return AacResult::Success;
    }
}

AacResult AccessUnitFinder::openAdts(StreamFormat &format) {
    const auto found = m_adtsSearch.find(m_input.rest());
    m_input.advance(found.skipped);
    if (!found.header)
        return waitForInput(MostFrameBytes);
    m_adts = *found.header;
    takeFrame(m_adts.frameLength);

    constexpr int MostUnsupported = 5;
    m_unsupportedCount = m_adts.objectType == ObjectType::ScalableSampleRate ? m_unsupportedCount + 1 : 0;
    if (m_unsupportedCount > MostUnsupported)
        return AacResult::Unsupported;
    m_adts.apply(format);
    m_adts.skip(m_frame);
    m_blocksLeft = m_adts.blockCount;
    return AacResult::Success;
}

AacResult AccessUnitFinder::openLoas(StreamFormat &format) {
    const auto found = m_loasSearch.find(m_input.rest());
    m_input.advance(found.skipped);
    if (!found.header)
        return waitForInput(MostFrameBytes);
    takeFrame(found.header->frameLength);
    m_frame.skip(8 * LoasHeader::Size);
    if (const auto result = m_latm.readConfig(m_frame, format); result != AacResult::Success)
        return result;
    m_blocksLeft = m_latm.unitCount();
    return AacResult::Success;
}

AacResult AccessUnitFinder::openLatm() {
    const auto rest = m_input.rest();
    BitReader bits(rest.data(), rest.size());
    const auto length = readByteSum(bits);
    const auto headerLength = bits.position() / 8;
    if (rest.size() < headerLength + length)
        return waitForInput(MostFrameBytes);
    takeFrame(headerLength + length);
    m_frame.skip(8 * headerLength);
    m_blocksLeft = 1;
    return AacResult::Success;
}

AacResult AccessUnitFinder::readAdif(StreamFormat &format) {
    const auto rest = m_input.rest();
    BitReader bits(rest.data(), rest.size());
    StreamFormat announced;
    const auto result = readAdifHeader(bits, announced);
    if (bits.overrun() > 0)
        return waitForInput(MostFrameBytes);
    if (result != AacResult::Success)
        return dropAll(result);
    m_input.advance(bits.position() / 8);
    format = std::move(announced);
    transport = AacTransport::Adif;
    return AacResult::Success;
}

void AccessUnitFinder::takeFrame(std::size_t length) {
    m_frame = BitReader(m_input.rest().data(), length);
    m_input.advance(length);
}

AacResult AccessUnitFinder::waitForInput(std::size_t mostBytes) {
    if (m_input.rest().size() > mostBytes)
        return dropAll(AacResult::FrameTooLong);
    m_input.keepRest();
    return AacResult::NeedsInput;
}

AacResult AccessUnitFinder::dropAll(AacResult reason) {
    m_input.advance(m_input.rest().size());
    return reason;
}

} // namespace decoders::aac
