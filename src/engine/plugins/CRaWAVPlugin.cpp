#include "engine/plugins/CRaWAVPlugin.h"

#include <algorithm>
#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little, "the samples of a file are used as they stand");

namespace {

template <class Float>
std::int16_t fromFloat(const std::uint8_t *bytes) {
    Float value;
    std::memcpy(&value, bytes, sizeof value);
    value *= 32768;
    return value >= 32767 ? INT16_MAX : value > -32768 ? static_cast<std::int16_t>(value) : INT16_MIN;
}

std::int16_t fromInteger(const std::uint8_t *bytes, std::size_t width) {
    if (width == 1) {
        return static_cast<std::int16_t>((bytes[0] - 128) * 256);
    }
    return static_cast<std::int16_t>(bytes[width - 2] | bytes[width - 1] << 8); // the upper 16 bits
}

} // namespace

RaResult CRaWAVPlugin::open(const RaAudioInfo &format) {
    config = std::dynamic_pointer_cast<const RaWavConfig>(format.iDecoderConfig);
    return config ? RaKErrNone : RaKErrArgument;
}

CRaBasePlugin::Step CRaWAVPlugin::decodeNext(CRaMediaBuffer &input) {
    const auto width = static_cast<std::size_t>(config->bytesPerSample);
    const auto channels = static_cast<std::size_t>(config->channels);
    const auto bytes = input.Remaining();
    const auto count = bytes.size() / (width * channels) * channels;
    if (count == 0) {
        return Step::InputUsed;
    }
    samples.resize(count);
    if (!config->isFloat && width == sizeof(std::int16_t)) {
        std::memcpy(samples.data(), bytes.data(), count * width);
    } else {
        const auto *at = bytes.data();
        for (auto &sample : samples) {
            sample = !config->isFloat ? fromInteger(at, width)
                     : width == 4     ? fromFloat<float>(at)
                                      : fromFloat<double>(at);
            at += width;
        }
    }
    input.SetPosition(input.Size());
    put(samples, config->channels, config->sampleRate, input.StartTime());
    return Step::Decoded;
}
