/*
 * Decodes the packets of an ALAC file made of the fuzzer's bytes, with one decoder for the whole
 * file, once its cookie has been accepted.
 */
#include "decoders/alac/AlacDecoder.h"
#include "support/Fuzz.h"
#include "support/LosslessFiles.h"

const char *const FuzzSamples = "alac";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    const AlacFile file({data, size});
    AlacDecoder decoder;
    if (alacDecoderInit(decoder, file.cookie.data(), file.cookie.size()) != 0)
        return 0;
    const auto &config = decoder.config;
    // Sized for one full packet by the same config values that are passed to alacDecoderDecode as
    // its limits.
    std::vector<std::uint8_t> output(config.frameLength * config.numChannels * config.bytesPerSample());
    for (const auto packet : file.packets) {
        // An own copy, so that reading one byte too many is seen.
        const std::vector<std::uint8_t> bytes(packet.begin(), packet.end());
        AlacBitBuffer bits(bytes.data(), bytes.size());
        std::uint32_t count = 0;
        // The result is ignored, so later packets also meet a decoder that has just failed.
        alacDecoderDecode(decoder, bits, output, config.frameLength, config.numChannels, count);
    }
    return 0;
}
