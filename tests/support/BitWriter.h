#pragma once

#include <cstdint>
#include <vector>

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
