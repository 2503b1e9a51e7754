/*
 * Packs numbers of up to 32 bits without gaps, highest bit first; zeros fill the last byte.
 */
#pragma once

#include <cstdint>
#include <vector>

class BitWriter {
public:
    // Writing 5 in 3 bits and then 1 in 2 gives 10101000. Bits of the value above count are left
    // out.
    void write(std::uint32_t value, int count) {
        for (int bit = count - 1; bit >= 0; --bit, ++size_) {
            if (size_ % 8 == 0)
                bytes_.push_back(0);
            bytes_.back() |= static_cast<std::uint8_t>((value >> bit & 1) << (7 - size_ % 8));
        }
    }
    void write(const BitWriter &other) {
        for (std::size_t i = 0; i < other.size_; ++i)
            write(other.bytes_[i / 8] >> (7 - i % 8) & 1, 1);
    }
    [[nodiscard]] std::size_t size() const { return size_; }
    [[nodiscard]] const std::vector<std::uint8_t> &bytes() const { return bytes_; }

private:
    std::vector<std::uint8_t> bytes_;
    std::size_t size_ = 0; // in bits
};
