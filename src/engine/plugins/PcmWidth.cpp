#include "engine/plugins/PcmWidth.h"

#include <bit>
#include <cstring>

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
        sample = static_cast<std::int16_t>(width == 1 ? (end[-1] - 128) * 256 : end[-2] | end[-1] << 8);
    }
}
