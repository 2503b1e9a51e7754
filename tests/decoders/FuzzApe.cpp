/*
 * Decodes the first frames of an APE file made of the fuzzer's bytes, in pieces of at most 256
 * blocks. Each call reports in consumed how far it read, and the next one begins there.
 */
#include "decoders/ape/ApeDecoder.h"
#include "support/Fuzz.h"
#include "support/LosslessFiles.h"

#include <algorithm>

const char *const FuzzSamples = "ape";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    // The highest level takes its time.
    constexpr std::size_t MostFrames = 4;
    constexpr std::uint32_t MostBlocks = 600;
    ApeFile file({data, size});
    file.frames.resize(std::min(file.frames.size(), MostFrames));
    ApeDecoder decoder(file.stream);
    std::vector<std::int32_t> left(256), right(left.size());
    for (const auto &frame : file.frames) {
        auto bytes = frame.data;
        int byteIndex = frame.byteIndex;
        std::size_t consumed = 0;
        if (apeDecoderStartFrame(decoder, bytes, byteIndex, consumed) != 0)
            break;
        // Cut only after the start of the frame and before the loop, which takes its end from this
        // field.
        decoder.frameBlocks = std::min(frame.blocks, MostBlocks);
        while (decoder.blocksDone < decoder.frameBlocks && consumed < bytes.size()) {
            bytes = bytes.subspan(consumed);
            const auto count = std::min<std::size_t>(left.size(), decoder.frameBlocks - decoder.blocksDone);
            // A failure here ends only this frame; one in apeDecoderStartFrame ends the run.
            if (apeDecoderDecodeBlocks(decoder, bytes, byteIndex, consumed, left.data(), right.data(),
                                       static_cast<int>(count)) != 0)
                break;
        }
    }
    return 0;
}
