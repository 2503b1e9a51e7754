#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

// The range decoder (arithmetic coding) of a frame. `low` is where the stream's number lies in the current
// range; every number decoded narrows the range, which then grows again by whole bytes of the stream.
class ApeRangeDecoder {
public:
    struct State {
        std::uint32_t low;
        std::uint32_t range;
    };

    // Bytes are counted in the order of the stream: the highest byte of each little-endian word comes first.
    ApeRangeDecoder(std::span<const std::uint8_t> data, std::size_t position, State state = {}) noexcept
        : data_(data), position_(position), state_(state) {}

    [[nodiscard]] std::size_t position() const noexcept { return position_; }
    [[nodiscard]] State state() const noexcept { return state_; }

    // Plain bytes, between frames.
    std::uint32_t readWord() noexcept {
        const auto word = static_cast<std::uint32_t>(window() >> 32);
        position_ += 4;
        return word;
    }

    void start() noexcept {
        position_ += 1; // the encoder's first byte says nothing
        state_ = {static_cast<std::uint32_t>(window() >> (64 - FirstBits)), 1u << FirstBits};
    }

    // Leaves the position behind the frame.
    void finish() noexcept {
        grow();
        position_ += 1;
    }

    // One of `count` equally likely values, at most 65536.
    std::uint32_t read(std::uint32_t count) noexcept {
        grow();
        return take(state_.range / count);
    }
    std::uint32_t readBits(int bits) noexcept {
        grow();
        return take(state_.range >> bits);
    }

    // Makes 65536 parts of the range, each as large as the new range. The caller finds the one where `low`
    // lies, and keeps all that mean the same.
    State split() noexcept {
        grow();
        state_.range >>= 16;
        return state_;
    }
    void keep(std::uint32_t first, std::uint32_t count) noexcept {
        state_.low -= state_.range * first;
        state_.range *= count;
    }

private:
    static constexpr int FirstBits = 7;

    std::uint32_t take(std::uint32_t unit) noexcept {
        const auto value = state_.low / unit;
        state_ = {state_.low - value * unit, unit};
        return value;
    }

    // Makes the range larger than 2^23, so that a value always has some of it.
    void grow() noexcept {
        const int bits = (std::countl_zero(state_.range - 1) - 1) & ~7;
        state_.low =
            static_cast<std::uint32_t>(state_.low << bits | window() << FirstBits >> 1 >> (63 - bits));
        state_.range <<= bits;
        position_ += static_cast<std::size_t>(bits) / 8;
    }

    // The bytes from the position on, from the top down; the first five are real. Past the end they are zero.
    [[nodiscard]] std::uint64_t window() const noexcept {
        const auto word = position_ & ~std::size_t{3};
        std::uint32_t words[2] = {};
        if (word + sizeof words <= data_.size()) [[likely]]
            std::memcpy(words, data_.data() + word, sizeof words);
        else if (word < data_.size())
            std::memcpy(words, data_.data() + word, data_.size() - word);
        return (std::uint64_t{words[0]} << 32 | words[1]) << 8 * (position_ & 3);
    }

    std::span<const std::uint8_t> data_;
    std::size_t position_;
    State state_;
};
