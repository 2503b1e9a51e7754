#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace decoders {

// Reads bits, most significant first, from bytes that somebody else keeps. Past the end it gives zeros and
// counts them, so a decoder may read on without care and look at overrun() once, when it is through.
class BitReader {
public:
    BitReader() = default;
    BitReader(const void *data, std::size_t size) noexcept
        : data_(static_cast<const std::uint8_t *>(data)), size_(size) {}

    // Up to 32 bits.
    [[nodiscard]] std::uint32_t peek(int count) const noexcept {
        return static_cast<std::uint32_t>(window() >> 1 >> (63 - count));
    }
    std::uint32_t read(int count) noexcept {
        const auto value = peek(count);
        skip(static_cast<std::size_t>(count));
        return value;
    }
    // The same as a two's complement number.
    std::int32_t readSigned(int count) noexcept {
        const auto value = static_cast<std::int64_t>(window()) >> 1 >> (63 - count);
        skip(static_cast<std::size_t>(count));
        return static_cast<std::int32_t>(value);
    }
    bool readBit() noexcept { return read(1) != 0; }
    void skip(std::size_t count) noexcept { position_ += count; }
    void alignToByte() noexcept { position_ = (position_ + 7) & ~std::size_t{7}; }

    // The coming bits from the top bit down; the first 57 or more are real. For loops that take several short
    // codes out of one 64-bit load.
    [[nodiscard]] std::uint64_t window() const noexcept {
        const auto byte = position_ / 8;
        std::uint64_t bytes = 0;
        if (byte + sizeof bytes <= size_) [[likely]]
            std::memcpy(&bytes, data_ + byte, sizeof bytes);
        else if (byte < size_)
            std::memcpy(&bytes, data_ + byte, size_ - byte);
        if constexpr (std::endian::native == std::endian::little)
            bytes = __builtin_bswap64(bytes);
        return bytes << (position_ & 7);
    }

    // All in bits from the start of the data.
    [[nodiscard]] std::size_t position() const noexcept { return position_; }
    void setPosition(std::size_t position) noexcept { position_ = position; }
    [[nodiscard]] std::size_t bitsLeft() const noexcept { return 8 * size_ - std::min(position_, 8 * size_); }
    // How many bits were taken that the data doesn't have.
    [[nodiscard]] std::size_t overrun() const noexcept { return std::max(position_, 8 * size_) - 8 * size_; }

private:
    const std::uint8_t *data_ = nullptr;
    std::size_t size_ = 0;
    std::size_t position_ = 0;
};

} // namespace decoders
