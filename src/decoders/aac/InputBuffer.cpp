/*
 * Presents unread bytes as one span, over the caller's block or over copy_ once an incomplete
 * frame has to be joined to the next block. keepRest has to come before setBlock, or the rest is
 * lost.
 */
#include "decoders/aac/InputBuffer.h"

#include <algorithm>

namespace decoders::aac {

void InputBuffer::setBlock(std::span<const std::uint8_t> block) {
    earlier_ = isKept_ ? copy_.size() : 0;
    cursor_ = 0;
    bytes_ = block;
    if (earlier_ > 0) {
        copy_.insert(copy_.end(), block.begin(), block.end());
        bytes_ = copy_;
    }
    blockSize_ = block.size();
    isKept_ = false;
}

void InputBuffer::advance(std::size_t count) noexcept {
    cursor_ = std::min(cursor_ + count, bytes_.size());
    isKept_ = false;
}

void InputBuffer::keepRest() {
    if (isKept_)
        return;
    // Built as a new vector, since bytes_ may look into copy_ itself.
    copy_ = std::vector(bytes_.begin() + static_cast<std::ptrdiff_t>(cursor_), bytes_.end());
    bytes_ = copy_;
    cursor_ = 0;
    earlier_ = copy_.size();
    isKept_ = true;
}

bool InputBuffer::dropEarlierBytes() noexcept {
    if (!hasEarlierBytes())
        return false;
    cursor_ = earlier_;
    return true;
}

void InputBuffer::clear() noexcept {
    bytes_ = {};
    cursor_ = earlier_ = blockSize_ = 0;
    isKept_ = false;
}

int InputBuffer::position() const noexcept {
    // With 5 bytes kept from before, a cursor of 3 gives 0 and one of 12 gives 7.
    return static_cast<int>(isKept_ ? blockSize_ : std::max(cursor_, earlier_) - earlier_);
}

} // namespace decoders::aac
