#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

// Takes numbers out of a frame's compressed bytes. `low` is where the stream's number lies in the current
// range; every number decoded narrows the range, which then grows again by whole bytes of the stream.
class ApeRangeDecoder {
public:
    struct State {
        std::uint32_t low;
        std::uint32_t range;
    };

    // Bytes are counted in the order of the stream: the highest byte of each little-endian word comes first.
    ApeRangeDecoder(std::span<const std::uint8_t> data, std::size_t position, State state = {}) noexcept
        : m_data(data), m_position(position), m_state(state) {}

    [[nodiscard]] std::size_t position() const noexcept { return m_position; }
    [[nodiscard]] State state() const noexcept { return m_state; }

    // Plain bytes, between frames.
    std::uint32_t readWord() noexcept {
        const auto word = static_cast<std::uint32_t>(window() >> 32);
        m_position += 4;
        return word;
    }

    void start() noexcept {
        m_position += 1; // The encoder's first byte says nothing.
        m_state = {static_cast<std::uint32_t>(window() >> (64 - FirstBits)), 1u << FirstBits};
    }

    // Leaves the position behind the frame.
    void finish() noexcept {
        grow();
        m_position += 1;
    }

    // One of `count` values that are all as likely, at most 65536.
    std::uint32_t read(std::uint32_t count) noexcept {
        grow();
        return take(m_state.range / count);
    }
    std::uint32_t readBits(int bits) noexcept {
        grow();
        return take(m_state.range >> bits);
    }

    // Makes 65536 parts of the range, each as large as the new range. The caller finds the one where `low`
    // lies, and keeps all that mean the same.
    State split() noexcept {
        grow();
        m_state.range >>= 16;
        return m_state;
    }
    void keep(std::uint32_t first, std::uint32_t count) noexcept {
        m_state.low -= m_state.range * first;
        m_state.range *= count;
    }

private:
    static constexpr int FirstBits = 7;

    std::uint32_t take(std::uint32_t unit) noexcept {
        const auto value = m_state.low / unit;
        m_state = {m_state.low - value * unit, unit};
        return value;
    }

    // Makes the range larger than 2^23, so that a value always has some of it.
    void grow() noexcept {
        const int bits = (std::countl_zero(m_state.range - 1) - 1) & ~7;
        m_state.low =
            static_cast<std::uint32_t>(m_state.low << bits | window() << FirstBits >> 1 >> (63 - bits));
        m_state.range <<= bits;
        m_position += static_cast<std::size_t>(bits) / 8;
    }

    // The bytes from the position on, from the top down; the first five are real. Past the end they are zero.
    [[nodiscard]] std::uint64_t window() const noexcept {
        const auto word = m_position & ~std::size_t{3};
        std::uint32_t words[2] = {};
        if (word + sizeof words <= m_data.size()) [[likely]]
            std::memcpy(words, m_data.data() + word, sizeof words);
        else if (word < m_data.size())
            std::memcpy(words, m_data.data() + word, m_data.size() - word);
        return (std::uint64_t{words[0]} << 32 | words[1]) << 8 * (m_position & 3);
    }

    std::span<const std::uint8_t> m_data;
    std::size_t m_position;
    State m_state;
};
