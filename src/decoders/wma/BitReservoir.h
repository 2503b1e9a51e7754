#pragma once

#include "decoders/BitReader.h"

#include <span>
#include <vector>

namespace decoders::wma {

// Keeps the beginning of a frame until the next payloads bring its rest.
class BitReservoir {
public:
    // All from this bit to the end of the payload. Each bit keeps its place within its byte.
    void begin(std::span<const std::uint8_t> payload, std::size_t position) {
        const auto rest = payload.subspan(std::min(position / 8, payload.size()));
        bytes_.assign(rest.begin(), rest.end());
        begin_ = rest.empty() ? 0 : position % 8;
        end_ = 8 * bytes_.size();
    }
    void append(BitReader from, std::size_t count) {
        while (count > 0) {
            if (end_ % 8 == 0)
                bytes_.push_back(0);
            const auto room = 8 - end_ % 8;
            const auto taken = std::min(room, count);
            bytes_.back() |= static_cast<std::uint8_t>(from.read(static_cast<int>(taken)) << (room - taken));
            end_ += taken;
            count -= taken;
        }
    }
    void clear() { begin({}, 0); }

    [[nodiscard]] std::size_t bitCount() const noexcept { return end_ - begin_; }
    [[nodiscard]] BitReader reader() const noexcept {
        BitReader bits(bytes_.data(), bytes_.size());
        bits.skip(begin_);
        return bits;
    }

private:
    std::vector<std::uint8_t> bytes_;
    std::size_t begin_ = 0;
    std::size_t end_ = 0;
};

} // namespace decoders::wma
