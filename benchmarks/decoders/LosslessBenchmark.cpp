/*
 * Times the FLAC, ALAC and APE decoders without a player around them. Each function reads and
 * splits its file into frames or packets before the timing starts, sets up one decoder and then
 * decodes the whole file in every round. The samples counted in a round, divided by the sample
 * rate, are the seconds that measureSoundPerSecond adds up.
 */
#include "SoundPerSecond.h"
#include "decoders/alac/AlacDecoder.h"
#include "decoders/ape/ApeDecoder.h"
#include "decoders/flac/FlacFrameDecoder.h"
#include "support/LosslessFiles.h"
#include "support/TestAudio.h"

namespace {

void flac(benchmark::State &state, const char *name) {
    const auto bytes = readFile(testAudioPath(name));
    const FlacFile file(bytes);
    FlacFrameDecoder decoder;
    decoder.stream = file.stream;
    measureSoundPerSecond(state, [&] {
        std::int64_t samples = 0;
        // The block size is added after the body, when the frame just decoded has filled it in;
        // the break skips this step.
        for (auto rest = file.frames; !rest.empty(); samples += decoder.frame.blockSize) {
            const int used = flacDecodeFrame(decoder, rest.data(), rest.size());
            if (used < 0)
                break;
            rest = rest.subspan(static_cast<std::size_t>(used));
        }
        return static_cast<double>(samples) / file.stream.sampleRate;
    });
}

void alac(benchmark::State &state, const char *name) {
    const auto bytes = readFile(testAudioPath(name));
    const AlacFile file(bytes);
    AlacDecoder decoder;
    alacDecoderInit(decoder, file.cookie.data(), file.cookie.size());
    const auto &config = decoder.config;
    // Room for a full packet: 4096 frames of 2 channels at 2 bytes take 16,384 bytes.
    std::vector<std::uint8_t> output(config.frameLength * config.numChannels * config.bytesPerSample());
    measureSoundPerSecond(state, [&] {
        std::uint64_t samples = 0;
        for (const auto packet : file.packets) {
            AlacBitBuffer bits(packet.data(), packet.size());
            std::uint32_t count = 0;
            // The decoder reports the real count, as a last packet can be shorter than
            // frameLength.
            alacDecoderDecode(decoder, bits, output, config.frameLength, config.numChannels, count);
            samples += count;
        }
        return static_cast<double>(samples) / config.sampleRate;
    });
}

void ape(benchmark::State &state, const char *name) {
    const auto bytes = readFile(testAudioPath(name));
    const ApeFile file(bytes);
    ApeDecoder decoder(file.stream);
    std::vector<std::int32_t> left(1024), right(left.size());
    measureSoundPerSecond(state, [&] {
        std::uint64_t samples = 0;
        for (const auto &frame : file.frames) {
            // A copy, because the loop below moves it on while file.frames has to stay whole for
            // the next round.
            auto data = frame.data;
            int byteIndex = frame.byteIndex;
            std::size_t consumed = 0;
            apeDecoderStartFrame(decoder, data, byteIndex, consumed);
            decoder.frameBlocks = frame.blocks;
            while (decoder.blocksDone < frame.blocks) {
                // Skips what the call before has consumed: the start of the frame in the first
                // round, afterwards the last blocks.
                data = data.subspan(consumed);
                // A frame of 2500 blocks is decoded as 1024, 1024 and 452, so left and right never
                // overflow.
                const auto count = std::min<std::uint32_t>(1024, frame.blocks - decoder.blocksDone);
                // A failure returns 1e9 seconds, far more than the minute that is waited for, so
                // the measuring ends at once with an absurd rate.
                if (apeDecoderDecodeBlocks(decoder, data, byteIndex, consumed, left.data(), right.data(),
                                           static_cast<int>(count)) != 0)
                    return 1e9;
            }
            samples += frame.blocks;
        }
        return static_cast<double>(samples) / file.stream.sampleRate;
    });
}

} // namespace

BENCHMARK_CAPTURE(flac, level_0, "flac-0.flac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(flac, level_5, "flac-5.flac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(flac, level_8, "flac-8.flac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(flac, 24_bits, "flac-24bit.flac")->Unit(benchmark::kMillisecond);

BENCHMARK_CAPTURE(alac, 16_bits, "alac-16bit.m4a")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(alac, 24_bits, "alac-24bit.m4a")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(alac, hard, "alac-hard.m4a")->Unit(benchmark::kMillisecond);

BENCHMARK_CAPTURE(ape, fast, "ape-c1.ape")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ape, normal, "ape-c2.ape")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ape, high, "ape-c3.ape")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ape, extra_high, "ape-c4.ape")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ape, insane, "ape-c5.ape")->Unit(benchmark::kMillisecond);
