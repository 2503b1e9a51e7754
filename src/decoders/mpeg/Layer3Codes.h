#pragma once

#include "decoders/PrefixCode.h"

#include <array>
#include <cstdint>
#include <optional>

// The Huffman codes of the spectrum: tables for pairs of magnitudes up to 15, and for quadruples of zeros and
// ones. Behind a code stand the signs of its magnitudes that aren't 0.
class Layer3PairCode {
public:
    static constexpr int QuickBits = 9;
    // The lookup table for most codes. One that is longer or needs extra bits has length 0 here.
    struct Quick {
        std::uint8_t length;     // with the signs
        std::uint8_t codeLength; // without them
        std::uint8_t x;
        std::uint8_t y;
    };

    Layer3PairCode(int size, std::span<const std::uint8_t> lengths, std::span<const std::uint16_t> codes,
                   int extraBits);

    [[nodiscard]] const Quick &quick(std::uint64_t window) const noexcept {
        return quick_[window >> (64 - QuickBits)];
    }
    // Symbol 16 x + y.
    [[nodiscard]] decoders::PrefixCode::Match match(std::uint64_t window) const noexcept {
        return code_.match(window);
    }
    // How many bits follow a magnitude of 15, to be added to it; 0 when it is just that.
    [[nodiscard]] int extraBits() const noexcept { return extraBits_; }

private:
    decoders::PrefixCode code_;
    int extraBits_;
    std::array<Quick, 1 << QuickBits> quick_{};
};

struct Layer3Codes {
    static constexpr int QuadBits = 6;
    struct Quad {
        std::uint8_t length;     // with the signs
        std::uint8_t codeLength; // without them
        std::uint8_t values;     // from bit 3 down, a bit each
    };

    // By the number that the stream gives; 0, 4 and 14 have none.
    std::array<std::optional<Layer3PairCode>, 32> pairs;
    std::array<std::array<Quad, 1 << QuadBits>, 2> quads;

    static const Layer3Codes &get();

private:
    Layer3Codes();
};
