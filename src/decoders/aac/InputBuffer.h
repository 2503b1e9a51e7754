#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace decoders::aac {

// The bytes that wait to be decoded: the caller's block, read in place, or a copy of it behind what an
// incomplete frame left of the blocks before.
class InputBuffer {
public:
    // Drops what is unread, unless it was kept.
    void setBlock(std::span<const std::uint8_t> block);
    [[nodiscard]] std::span<const std::uint8_t> rest() const noexcept { return bytes_.subspan(cursor_); }
    void advance(std::size_t count) noexcept;
    // The rest is part of a frame that continues in the next block.
    void keepRest();
    [[nodiscard]] bool hasEarlierBytes() const noexcept { return cursor_ < earlier_; }
    [[nodiscard]] std::span<const std::uint8_t> lastBlock() const noexcept {
        return bytes_.subspan(earlier_);
    }
    // False when there are none.
    bool dropEarlierBytes() noexcept;
    void clear() noexcept;

    // How many bytes of the current block are used up. Kept ones count.
    [[nodiscard]] int position() const noexcept;

private:
    std::vector<std::uint8_t> copy_;
    std::span<const std::uint8_t> bytes_;
    std::size_t cursor_ = 0;
    std::size_t earlier_ = 0; // where the current block begins
    std::size_t blockSize_ = 0;
    bool isKept_ = false;
};

} // namespace decoders::aac
