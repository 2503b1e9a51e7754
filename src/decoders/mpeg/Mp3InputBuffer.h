#pragma once

#include "decoders/mpeg/MpegFrame.h"

#include <array>
#include <cstdint>
#include <optional>

// Finds the frames in a stream that arrives in blocks cut anywhere. Which frames it finds depends on the
// stream alone, not on the cuts: a frame counts when it stands where one is expected, belongs to the same
// stream as the one before and looks whole, or else when another frame of the same stream follows it.
class Mp3InputBuffer {
public:
    // The block is read in place: it must stay valid until the next one. What is unread of the last one is
    // dropped, but not what was kept before it.
    void setBlock(std::span<const std::uint8_t> block) noexcept;
    // Nothing when more input is needed; an incomplete frame at the end of the block is kept for the next.
    std::optional<MpegFrame> nextFrame() noexcept;
    // Forgets all bytes. The next block may come from another place of the same stream.
    void flush() noexcept;

    // How far the current block is used up; negative while bytes of earlier ones come first.
    [[nodiscard]] int position() const noexcept;

private:
    enum class Verdict { Frame, NoFrame, NeedsInput };
    Verdict judge(std::span<const std::uint8_t> rest, MpegFrameHeader &header) noexcept;
    Verdict measureFreeFormat(std::span<const std::uint8_t> rest, MpegFrameHeader &header) noexcept;
    void advance(std::size_t count) noexcept;
    void keepRest() noexcept;

    // Enough for the kept bytes, and after them for all that is needed to judge a frame among them.
    static constexpr std::size_t CarryCapacity = 2 * (MostMpegFrameLength + 16);

    std::array<std::uint8_t, CarryCapacity> carry_{};
    std::span<const std::uint8_t> block_;
    std::span<const std::uint8_t> view_; // the block, or the carry buffer with the block's beginning
    std::size_t cursor_ = 0;             // in the view
    std::size_t carried_ = 0;            // how many bytes of the view stand before the block
    bool keptRest_ = false;              // the carry buffer waits for the next block

    MpegFrameHeader last_;     // of the last frame found
    bool expected_ = true;     // a frame should start at the cursor
    bool follows_ = false;     // no byte was skipped since the last frame
    int freeFormatLength_ = 0; // without padding; 0 until it is measured
};
