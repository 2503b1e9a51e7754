#pragma once

#include "decoders/BitReader.h"
#include "decoders/aac/AacDecoder.h"
#include "decoders/aac/AdtsHeader.h"
#include "decoders/aac/FrameSearch.h"
#include "decoders/aac/InputBuffer.h"
#include "decoders/aac/LatmReader.h"
#include "decoders/aac/StreamFormat.h"

#include <span>

namespace decoders::aac {

// Finds the raw data blocks of a stream that arrives in pieces cut anywhere, whatever their framing (ADTS,
// ADIF, LATM, LOAS or none).
class AccessUnitFinder {
public:
    AacTransport transport = AacTransport::Raw;

    // What is unread of the last piece is dropped.
    void setInput(std::span<const std::uint8_t> piece);
    // Points `bits` at the next raw data block, and puts into the format what the headers before it say.
    AacResult next(StreamFormat &format, BitReader &bits);
    // Has to follow when the block has been read, well or not. NeedsInput: the block isn't all there yet, and
    // will be found again with the next piece.
    AacResult finish(const BitReader &bits, bool isGood, const StreamFormat &format);
    // After a damaged block: whether it began in an earlier piece, so that the last one deserves
    // to be read by itself.
    [[nodiscard]] bool canRetry() const noexcept { return canRetry_; }
    void flush() noexcept;

    [[nodiscard]] int position() const noexcept { return input_.position(); }

private:
    AacResult openFrame(StreamFormat &format);
    AacResult openAdts(StreamFormat &format);
    AacResult openLoas(StreamFormat &format);
    AacResult openLatm();
    AacResult readAdif(StreamFormat &format);
    void takeFrame(std::size_t length);
    AacResult waitForInput(std::size_t mostBytes);
    AacResult dropAll(AacResult reason);
    [[nodiscard]] bool hasFrames() const noexcept {
        return transport != AacTransport::Raw && transport != AacTransport::Adif;
    }

    InputBuffer input_;
    FrameSearch<AdtsHeader> adtsSearch_;
    FrameSearch<LoasHeader> loasSearch_;
    AdtsHeader adts_{};
    LatmReader latm_;

    // What comes next in the current frame, and how many of its raw data blocks do.
    BitReader frame_;
    int blocksLeft_ = 0;

    bool hasStarted_ = false; // a block has been read well
    bool canRetry_ = false;
    // Pieces of a raw stream mostly are whole blocks. So is one that follows a damaged block, which left
    // bytes as if it went on.
    bool triesPiece_ = false;
    int adtsLookalikes_ = 0; // among the first blocks of a raw stream
    int unsupportedCount_ = 0;
};

} // namespace decoders::aac
