#pragma once

#include <array>
#include <cstdint>
#include <vector>

// What encoders of all layers need, for streams that the samples don't have.

class BitWriter {
public:
    void write(std::uint32_t value, int count) {
        for (int bit = count - 1; bit >= 0; --bit, ++m_size) {
            if (m_size % 8 == 0)
                m_bytes.push_back(0);
            m_bytes.back() |= static_cast<std::uint8_t>((value >> bit & 1) << (7 - m_size % 8));
        }
    }
    void write(const BitWriter &other) {
        for (std::size_t i = 0; i < other.m_size; ++i)
            write(other.m_bytes[i / 8] >> (7 - i % 8) & 1, 1);
    }
    [[nodiscard]] std::size_t size() const { return m_size; }
    [[nodiscard]] const std::vector<std::uint8_t> &bytes() const { return m_bytes; }

private:
    std::vector<std::uint8_t> m_bytes;
    std::size_t m_size = 0; // In bits.
};

// The 32 subbands of one time slot: of the 32 samples there and of those before them.
std::array<double, 32> analyseSubbands(const std::vector<double> &samples, std::size_t slot);
