#pragma once

#include "decoders/BitReader.h"
#include "decoders/aac/AacDecoder.h"
#include "decoders/aac/StreamFormat.h"

#include <cstdint>
#include <optional>
#include <span>

namespace decoders::aac {

// The header of a LOAS frame: a sync word and a length around one LATM element.
struct LoasHeader {
    static constexpr std::size_t Size = 3;
    std::size_t frameLength; // bytes, with the header

    static std::optional<LoasHeader> parse(std::span<const std::uint8_t> bytes) noexcept;
    [[nodiscard]] bool sameStream(const LoasHeader & /*other*/) const noexcept { return true; }
};

// The LATM multiplex: access units, with their configuration repeated now and then.
// One program with one layer.
class LatmReader {
public:
    // Reads up to the length of the first access unit.
    AacResult readConfig(BitReader &bits, StreamFormat &format);
    [[nodiscard]] int unitCount() const noexcept { return unitCount_; }
    // In bytes.
    std::size_t readUnitLength(BitReader &bits) const noexcept;

private:
    int unitCount_ = 0; // 0 until the first configuration
    std::optional<std::size_t> fixedLength_;
};

// A sum of bytes, of which the last is less than 255.
std::size_t readByteSum(BitReader &bits) noexcept;

} // namespace decoders::aac
