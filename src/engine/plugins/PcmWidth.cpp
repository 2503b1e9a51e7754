/*
 * Brings PCM of several widths to 16 bits, resizing the caller's vector to the number of whole
 * samples.
 */
#include "engine/plugins/PcmWidth.h"

#include "decoders/Arithmetic.h"

#include <bit>
#include <cstring>

namespace {

template <class Float>
std::int16_t fromFloat(const std::uint8_t *bytes) {
    Float value;
    // The bytes may lie at any address, so they are copied rather than read through a cast
    // pointer.
    std::memcpy(&value, bytes, sizeof value);
    // 1.0 would become 32768 and is held at 32767; -1.0 gives -32768.
    return decoders::saturate<std::int16_t>(value * 32768);
}

} // namespace

void engine::toSixteenBits(std::span<const std::uint8_t> pcm, std::size_t width,
                           std::vector<std::int16_t> &samples) {
    samples.resize(pcm.size() / width);
    if (width == sizeof(std::int16_t) && std::endian::native == std::endian::little) {
        std::memcpy(samples.data(), pcm.data(), samples.size() * width);
        return;
    }
    const auto *end = pcm.data();
    for (auto &sample : samples) {
        end += width;
        // The upper bytes come last: 56 34 12 in hex gives 1234. A single byte is centred on 128,
        // so 0 becomes -32768 and 255 becomes 32512.
        sample = static_cast<std::int16_t>(width == 1 ? (end[-1] - 128) * 256 : end[-2] | end[-1] << 8);
    }
}

void engine::floatsToSixteenBits(std::span<const std::uint8_t> pcm, std::size_t width,
                                 std::vector<std::int16_t> &samples) {
    samples.resize(pcm.size() / width);
    const auto *at = pcm.data();
    for (auto &sample : samples) {
        sample = width == sizeof(float) ? fromFloat<float>(at) : fromFloat<double>(at);
        at += width;
    }
}
