// Every framing, in blocks of a size that the data itself decides,
// and the same bytes as access units of each profile.
#include "support/AacSession.h"
#include "support/Fuzz.h"

const char *const FuzzSamples = "aac";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    constexpr std::size_t HeaderBytes = 7, MostBytes = 6 * 1024;
    if (size < 2 * HeaderBytes)
        return 0;
    const std::span stream(data, std::min(size, MostBytes));
    const std::size_t blockSize = 1 + 16 * std::size_t{data[size - 1]};

    constexpr std::uint8_t LoasSync = 0x56;
    AacSession framed(data[0] == LoasSync ? AacTransport::Loas : AacTransport::Adts);
    framed.keepsSamples = false;
    framed.set(AacChannelModeParam, data[size - 2]);
    framed.feed(stream, blockSize);
    framed.set(AacFlushParam, 1);
    framed.feed(stream.subspan(stream.size() / 2));

    AacSession raw(data[size - 3] % 2 == 0 ? AacTransport::Raw : AacTransport::Latm);
    raw.keepsSamples = false;
    raw.configure(stream.last(HeaderBytes));
    raw.set(AacObjectTypeParam, 1 << data[size - 4] % 3); // main, LC or LTP
    raw.set(AacChannelsParam, data[size - 5] % 8);
    for (std::size_t at = HeaderBytes; at < stream.size(); at += blockSize)
        raw.feed(stream.subspan(at, std::min(blockSize, stream.size() - at)));
    return 0;
}
