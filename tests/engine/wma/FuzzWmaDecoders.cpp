#include "decoders/wma/AsfPacket.h"
#include "support/Fuzz.h"
#include "support/wma/Decoding.h"

const char *const FuzzSamples = "wma";

// Both decoders without the engine's parser before them: the wave format is taken from where the samples have
// it, and a packet from wherever one may begin.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    constexpr std::size_t PacketSizeAt = 122, FormatAt = 212, CodecDataAt = FormatAt + 18,
                          End = CodecDataAt + 18;
    if (size < End)
        return 0;
    const auto number = [&](std::size_t at) { return data[at] | data[at + 1] << 8; };
    wmatest::Stream stream{.record = {.packetSize = static_cast<std::uint32_t>(number(PacketSizeAt)),
                                      .streamNumber = 2,
                                      .formatTag = static_cast<WmaFormatTag>(number(FormatAt)),
                                      .channels = number(FormatAt + 2),
                                      .sampleRate = number(FormatAt + 4) | data[FormatAt + 6] << 16,
                                      .bitRate = 8 * number(FormatAt + 8),
                                      .blockAlign = number(FormatAt + 12),
                                      .codecData = {data + CodecDataAt, data + End}}};
    std::vector<std::span<const std::uint8_t>> payloads;
    for (std::size_t at = End; at < size && stream.payloads.size() < 50; ++at) {
        asfParseDataPacket({data + at, size - at}, stream.record, payloads);
        // Own copies, so that reading one byte too many is seen.
        for (const auto payload : payloads)
            stream.payloads.push_back({{payload.begin(), payload.end()}});
    }
    wmatest::Decoded(stream, false);
    return 0;
}
