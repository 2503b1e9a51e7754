// Layers I to III, in blocks of a size that the data itself decides.
#include "support/Fuzz.h"
#include "support/Mp3Session.h"

#include <algorithm>

const char *const FuzzSamples = "mp";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    if (size < 2)
        return 0;
    constexpr std::size_t MostBytes = 16 * 1024; // dozens of frames, soon decoded
    const std::span stream(data + 1, std::min(size - 1, MostBytes));
    const std::size_t blockSize = 1 + 16 * std::size_t{data[0]};
    Mp3Session session;
    session.keepsSamples = false;
    session.feed(stream, blockSize);

    session.flush();
    session.feed(stream.subspan(stream.size() / 2));
    return 0;
}
