#include "engine/parsers/AacConfig.h"

#include "decoders/aac/StreamHeaders.h"

#include <algorithm>

namespace engine {
namespace {

enum DescriptorTag : std::uint8_t { ElementaryStream = 3, DecoderConfig = 4, DecoderSpecificInfo = 5 };

// The content of the first descriptor with this tag.
Bytes findDescriptor(Bytes descriptors, DescriptorTag tag) {
    while (descriptors.size() > 1) {
        const auto found = descriptors[0];
        std::size_t length = 0;
        std::size_t at = 1;
        bool more = true;
        for (; more && at < descriptors.size() && at <= 4; ++at) {
            more = (descriptors[at] & 0x80) != 0;
            length = length << 7 | (descriptors[at] & 0x7f);
        }
        descriptors = descriptors.subspan(at);
        const auto content = descriptors.first(std::min(length, descriptors.size()));
        if (found == tag)
            return content;
        descriptors = descriptors.subspan(content.size());
    }
    return {};
}

Bytes withoutStreamFields(Bytes stream) {
    constexpr std::uint8_t DependsOnStream = 0x80;
    constexpr std::uint8_t HasUrl = 0x40;
    constexpr std::uint8_t HasClockStream = 0x20;
    if (stream.size() < 4)
        return {};
    const auto flags = stream[2];
    std::size_t bytes = 3;
    bytes += flags & DependsOnStream ? 2 : 0;
    bytes += flags & HasUrl && bytes < stream.size() ? 1u + stream[bytes] : 0;
    bytes += flags & HasClockStream ? 2 : 0;
    return stream.subspan(std::min(bytes, stream.size()));
}

} // namespace

Bytes findAacConfig(Bytes descriptors) {
    constexpr std::size_t ConfigFields = 13;
    const auto stream = withoutStreamFields(findDescriptor(descriptors, ElementaryStream));
    const auto config = findDescriptor(stream, DecoderConfig);
    return findDescriptor(config.subspan(std::min(ConfigFields, config.size())), DecoderSpecificInfo);
}

bool describeAac(Bytes config, RaAudioInfo &stream) {
    decoders::BitReader bits(config.data(), config.size());
    decoders::aac::StreamFormat format;
    if (readAudioSpecificConfig(bits, format) != AacResult::Success)
        return false;
    stream.iSampleRate = format.sampleRate;
    stream.iChannels = AacChannels;
    if (format.extensionType != 0 || isDoubled(format.sampleRate))
        stream.iOutputSampleRate = 2 * format.sampleRate;
    return true;
}

} // namespace engine
