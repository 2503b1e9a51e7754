#include "video/H264Sequence.h"

#include "decoders/BitReader.h"

using decoders::BitReader, decoders::VideoColors;

namespace {

enum Profile : std::uint32_t { Baseline = 66, Main = 77, ScalableBaseline = 83, Extended = 88 };
enum ColorFormat : std::uint32_t { BlackAndWhite = 0, FullColors = 3 };

// In a unit, a 3 keeps two zeros from what would look like the start of another.
std::vector<std::uint8_t> withoutGuards(engine::Bytes unit) {
    std::vector<std::uint8_t> bytes;
    int zeros = 0;
    for (const auto byte : unit) {
        const bool isGuard = zeros >= 2 && byte == 3;
        zeros = byte == 0 ? zeros + 1 : 0;
        if (!isGuard)
            bytes.push_back(byte);
    }
    return bytes;
}

std::vector<std::uint8_t> withGuards(engine::Bytes bytes) {
    std::vector<std::uint8_t> unit;
    int zeros = 0;
    for (const auto byte : bytes) {
        if (zeros == 2 && byte <= 3) {
            unit.push_back(3);
            zeros = 0;
        }
        zeros = byte == 0 ? zeros + 1 : 0;
        unit.push_back(byte);
    }
    return unit;
}

// Without the zeros at the end, which a unit may not have.
std::vector<std::uint8_t> pack(const std::vector<bool> &bits) {
    std::vector<std::uint8_t> bytes((bits.size() + 7) / 8);
    for (std::size_t index = 0; index < bits.size(); ++index)
        bytes[index / 8] |= static_cast<std::uint8_t>(bits[index] << (7 - index % 8));
    while (!bytes.empty() && bytes.back() == 0)
        bytes.pop_back();
    return bytes;
}

// As many zeros as digits follow the first 1.
std::uint32_t readNumber(BitReader &bits) {
    int digits = 0;
    while (digits < 31 && !bits.readBit())
        ++digits;
    return (1u << digits) - 1 + bits.read(digits);
}

void skipNumbers(BitReader &bits, std::uint32_t count) {
    for (; count > 0; --count)
        readNumber(bits);
}

void skipScales(BitReader &bits, int count) {
    for (std::uint32_t scale = 8; count > 0 && scale != 0; --count) {
        const auto change = readNumber(bits);
        scale = (scale + (change % 2 == 1 ? change / 2 + 1 : 0 - change / 2)) % 256;
    }
}

// Of the high profiles: how many pixels share a colour.
std::uint32_t readFormat(BitReader &bits) {
    const auto format = readNumber(bits);
    bits.skip(format == FullColors);
    skipNumbers(bits, 2);
    bits.skip(1);
    if (!bits.readBit())
        return format;
    for (int list = 0; list < (format == FullColors ? 12 : 8); ++list)
        if (bits.readBit())
            skipScales(bits, list < 6 ? 16 : 64);
    return format;
}

H264Sequence::Numbering readNumbering(BitReader &bits) {
    const auto readDigits = [&bits] { return 4 + static_cast<int>(std::min(readNumber(bits), 12u)); };
    H264Sequence::Numbering numbering{.frameDigits = readDigits()};
    const auto kind = readNumber(bits);
    if (kind == 0) {
        numbering.digits = readDigits();
    } else if (kind == 1) {
        bits.skip(1);
        skipNumbers(bits, 2);
        skipNumbers(bits, std::min(readNumber(bits), 255u));
    }
    return numbering;
}

VideoColors readColors(BitReader &bits) {
    constexpr std::uint32_t OwnShape = 255;
    VideoColors colors;
    if (bits.readBit() && bits.read(8) == OwnShape)
        bits.skip(32);
    if (bits.readBit()) // how far it may be cut off
        bits.skip(1);
    if (!bits.readBit())
        return colors;
    bits.skip(3);
    colors.isFullRange = bits.readBit();
    if (bits.readBit()) {
        bits.skip(16);
        colors.matrix = static_cast<int>(bits.read(8));
    }
    return colors;
}

} // namespace

// The decoder holds pictures back to put them in order, and then loses some at cuts or never lets go of them.
// It doesn't with the scalable baseline profile, and decodes that as it does the others. It also has to take
// it calmly that pictures are missing, as they are before the one that playing begins with.
H264Sequence H264Sequence::read(engine::Bytes unit) {
    const auto bytes = withoutGuards(unit);
    BitReader bits(bytes.data(), bytes.size());
    bits.skip(8);
    const auto profile = bits.read(8);
    bits.skip(16);
    skipNumbers(bits, 1);
    const auto format = static_cast<std::ptrdiff_t>(bits.position());
    const bool hasFormat = profile != Baseline && profile != Main && profile != Extended;
    const bool isBlackAndWhite = hasFormat && readFormat(bits) == BlackAndWhite;
    auto numbering = readNumbering(bits);
    // No more than are kept for others to refer to.
    numbering.mostReordered = std::min(readNumber(bits), 16u);
    if (profile == Baseline || numbering.digits == 0)
        numbering.mostReordered = 0;
    const auto mayMissPictures = bits.position();
    bits.skip(1);
    skipNumbers(bits, 2);
    numbering.hasHalves = !bits.readBit();
    bits.skip(numbering.hasHalves ? 2 : 1);
    if (bits.readBit()) // only a part is seen
        skipNumbers(bits, 4);
    const auto colors = bits.readBit() ? readColors(bits) : VideoColors();
    if (bits.overrun() > 0)
        return {.unit = {unit.begin(), unit.end()}};

    std::vector<bool> changed;
    bits.setPosition(0);
    while (bits.bitsLeft() > 0)
        changed.push_back(bits.readBit());
    changed[mayMissPictures] = true;
    if (!hasFormat) // 8 bits, and one colour for four pixels
        changed.insert(changed.begin() + format, {false, true, false, true, true, false, false});
    auto packed = pack(changed);
    packed[1] = ScalableBaseline;
    return {colors, isBlackAndWhite, withGuards(packed), numbering};
}

std::uint32_t H264Sequence::numberOf(engine::Bytes picture) const {
    constexpr std::size_t Longest = 40; // of what stands before it
    const auto bytes = withoutGuards(picture.first(std::min(picture.size(), Longest)));
    BitReader bits(bytes.data(), bytes.size());
    bits.skip(8);
    skipNumbers(bits, 3);
    bits.skip(numbering.frameDigits);
    if (numbering.hasHalves && bits.readBit())
        bits.skip(1);
    if ((picture[0] & 0x1f) == KeyPictureType)
        skipNumbers(bits, 1);
    return bits.read(numbering.digits);
}
