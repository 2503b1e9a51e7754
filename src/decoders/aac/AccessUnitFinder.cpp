/*
 * Cuts the input into access units for each transport. next() opens a frame when no blocks are
 * left of the last one and hands out a reader; after parsing, finish() has to be called with that
 * reader to settle what was used up. ADTS, LOAS and LATM frames tell their length and leave the
 * input as they are opened. Without framing the end of a unit is known only after parsing, so the
 * input moves on in finish().
 */
#include "decoders/aac/AccessUnitFinder.h"

#include "decoders/aac/StreamHeaders.h"

#include <utility>

namespace decoders::aac {

namespace {
constexpr std::size_t MostFrameBytes = 8200;  // more than ADTS and LOAS can say
// Bounds the wait for a unit without framing: two channels may take 1536 bytes.
constexpr std::size_t MostChannelBytes = 768; // in one raw data block

bool hasOnlyPadding(BitReader bits) {
    bits.alignToByte();
    while (bits.bitsLeft() > 0)
        if (bits.read(8) != 0)
            return false;
    return true;
}
} // namespace

// Blocks left of an open frame are given up. If raw bytes were kept from before, the new piece is
// first tried alone, as it may be a whole unit that the old bytes don't belong to.
void AccessUnitFinder::setInput(std::span<const std::uint8_t> piece) {
    input_.setBlock(piece);
    blocksLeft_ = 0;
    triesPiece_ = transport == AacTransport::Raw && input_.hasEarlierBytes();
}

AacResult AccessUnitFinder::next(StreamFormat &format, BitReader &bits) {
    if (blocksLeft_ == 0) {
        if (const auto result = openFrame(format); result != AacResult::Success)
            return result;
    }
    bits = frame_;
    if (transport == AacTransport::Loas) {
        // Moves past the unit before it is parsed, so that a damaged one doesn't shift the start
        // of the next.
        const auto length = latm_.readUnitLength(bits);
        frame_.setPosition(bits.position() + 8 * length);
    }
    return AacResult::Success;
}

AacResult AccessUnitFinder::finish(const BitReader &bits, bool isGood, const StreamFormat &format) {
    canRetry_ = false;
    if (!hasFrames()) {
        // The piece counts as a unit only if it parses and nothing but zero bytes follow.
        // Otherwise the flag is down now, and the retry reads the earlier bytes and the piece
        // together.
        if (std::exchange(triesPiece_, false)) {
            if (!isGood || bits.overrun() > 0 || !hasOnlyPadding(bits)) {
                canRetry_ = true;
                return AacResult::DamagedFrame;
            }
            input_.dropEarlierBytes();
        }
        // Asked before isGood, since a unit that is cut short may look damaged when it only needs
        // more input.
        if (bits.overrun() > 0)
            return waitForInput(MostChannelBytes * static_cast<std::size_t>(format.mostChannels()));
        if (!isGood) {
            canRetry_ = input_.dropEarlierBytes();
            return canRetry_ ? AacResult::DamagedFrame : dropAll(AacResult::DamagedFrame);
        }
        // A unit ends on a whole byte: 13 bits use up 2 bytes.
        input_.advance((bits.position() + 7) / 8);
        hasStarted_ = true;
        return AacResult::Success;
    }

    --blocksLeft_;
    const bool isWhole = isGood && bits.overrun() == 0;
    if (transport == AacTransport::Adts) {
        // Where a damaged one ends, nobody knows.
        if (!isWhole)
            blocksLeft_ = 0;
        // The next block of this frame starts where the parser stopped.
        frame_ = bits;
        adts_.skipBlockEnd(frame_);
    }
    hasStarted_ = hasStarted_ || isWhole;
    return isWhole ? AacResult::Success : AacResult::DamagedFrame;
}

// hasStarted_ stays, so the search for ADIF and ADTS headers in raw input isn't taken up again
// after a seek.
void AccessUnitFinder::flush() noexcept {
    input_.clear();
    blocksLeft_ = 0;
}

AacResult AccessUnitFinder::openFrame(StreamFormat &format) {
    constexpr int MostLookalikes = 2;
    if (!hasStarted_ && beginsAdif(input_.rest())) {
        if (const auto result = readAdif(format); result != AacResult::Success)
            return result;
    }
    const auto rest = input_.rest();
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
        // A raw unit can look like an ADTS header by chance, so one match isn't enough to change
        // the transport.
        if (!hasStarted_ && transport == AacTransport::Raw && AdtsHeader::parse(rest) &&
            ++adtsLookalikes_ > MostLookalikes) {
            transport = AacTransport::Adts;
            return openAdts(format);
        }
        const auto block = triesPiece_ ? input_.lastBlock() : rest;
        frame_ = BitReader(block.data(), block.size());
        return AacResult::Success;
    }
}

AacResult AccessUnitFinder::openAdts(StreamFormat &format) {
    const auto found = adtsSearch_.find(input_.rest());
    input_.advance(found.skipped);
    if (!found.header)
        return waitForInput(MostFrameBytes);
    adts_ = *found.header;
    takeFrame(adts_.frameLength);

    constexpr int MostUnsupported = 5;
    // Counts such frames in a row, and any other sets it back to 0. The sixth gives Unsupported;
    // its bytes are taken already, so the next call goes on behind it.
    unsupportedCount_ = adts_.objectType == ObjectType::ScalableSampleRate ? unsupportedCount_ + 1 : 0;
    if (unsupportedCount_ > MostUnsupported)
        return AacResult::Unsupported;
    adts_.apply(format);
    adts_.skip(frame_);
    blocksLeft_ = adts_.blockCount;
    return AacResult::Success;
}

AacResult AccessUnitFinder::openLoas(StreamFormat &format) {
    const auto found = loasSearch_.find(input_.rest());
    input_.advance(found.skipped);
    if (!found.header)
        return waitForInput(MostFrameBytes);
    // Taken before the configuration is read, so that a bad one costs only this frame.
    takeFrame(found.header->frameLength);
    frame_.skip(8 * LoasHeader::Size);
    if (const auto result = latm_.readConfig(frame_, format); result != AacResult::Success)
        return result;
    blocksLeft_ = latm_.unitCount();
    return AacResult::Success;
}

AacResult AccessUnitFinder::openLatm() {
    const auto rest = input_.rest();
    BitReader bits(rest.data(), rest.size());
    const auto length = readByteSum(bits);
    const auto headerLength = bits.position() / 8;
    // With a length field of 1 byte that says 200, 201 bytes have to be there.
    if (rest.size() < headerLength + length)
        return waitForInput(MostFrameBytes);
    takeFrame(headerLength + length);
    frame_.skip(8 * headerLength);
    blocksLeft_ = 1;
    return AacResult::Success;
}

AacResult AccessUnitFinder::readAdif(StreamFormat &format) {
    const auto rest = input_.rest();
    BitReader bits(rest.data(), rest.size());
    // Read apart from the caller's format, which stays as it was if the header is incomplete or
    // refused. Until then no input is used up, and the next try starts at the header again.
    StreamFormat announced;
    const auto result = readAdifHeader(bits, announced);
    if (bits.overrun() > 0)
        return waitForInput(MostFrameBytes);
    if (result != AacResult::Success)
        return dropAll(result);
    input_.advance(bits.position() / 8);
    format = std::move(announced);
    transport = AacTransport::Adif;
    return AacResult::Success;
}

// The reader has to be made first, as rest() begins behind the frame after advance().
void AccessUnitFinder::takeFrame(std::size_t length) {
    frame_ = BitReader(input_.rest().data(), length);
    input_.advance(length);
}

// Keeps the rest for the next block, but only up to the limit, so that a false length can't make
// it grow without end.
AacResult AccessUnitFinder::waitForInput(std::size_t mostBytes) {
    if (input_.rest().size() > mostBytes)
        return dropAll(AacResult::FrameTooLong);
    input_.keepRest();
    return AacResult::NeedsInput;
}

AacResult AccessUnitFinder::dropAll(AacResult reason) {
    input_.advance(input_.rest().size());
    return reason;
}

} // namespace decoders::aac
