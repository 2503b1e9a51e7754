#include "decoders/flac/FlacFrameDecoder.h"
#include "support/Fuzz.h"
#include "support/LosslessFiles.h"

#include <algorithm>

const char *const FuzzSamples = "flac";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    const FlacFile file({data, size});
    FlacFrameDecoder decoder;
    decoder.stream = file.stream;
    // After a damaged frame the search for the next one goes on behind its first byte.
    for (auto rest = file.frames; !rest.empty();) {
        const int used = flacDecodeFrame(decoder, rest.data(), rest.size());
        const auto next = std::find(rest.begin() + std::max(used, 1), rest.end(), 0xff);
        rest = rest.last(static_cast<std::size_t>(rest.end() - next));
    }
    return 0;
}
