// How many seconds of sound one core decodes in a second.
#include "decoders/flac/FlacFrameDecoder.h"
#include "support/LosslessFiles.h"
#include "support/TestAudio.h"

#include <benchmark/benchmark.h>

namespace {

// The samples are short, so each is decoded often enough to make a minute.
constexpr double LeastSeconds = 60;

template <typename DecodeOnce>
void measure(benchmark::State &state, DecodeOnce decodeOnce) {
    double seconds = 0;
    for (auto _ : state)
        for (const double end = seconds + LeastSeconds; seconds < end;)
            seconds += decodeOnce();
    state.counters["sound/s"] = benchmark::Counter(seconds, benchmark::Counter::kIsRate);
}

void flac(benchmark::State &state, const char *name) {
    const auto bytes = readFile(testAudioPath(name));
    const FlacFile file(bytes);
    FlacFrameDecoder decoder;
    decoder.stream = file.stream;
    measure(state, [&] {
        std::int64_t samples = 0;
        for (auto rest = file.frames; !rest.empty(); samples += decoder.frame.blockSize) {
            const int used = flacDecodeFrame(decoder, rest.data(), rest.size());
            if (used < 0)
                break;
            rest = rest.subspan(static_cast<std::size_t>(used));
        }
        return static_cast<double>(samples) / file.stream.sampleRate;
    });
}

} // namespace

BENCHMARK_CAPTURE(flac, level_0, "flac-0.flac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(flac, level_5, "flac-5.flac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(flac, level_8, "flac-8.flac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(flac, 24_bits, "flac-24bit.flac")->Unit(benchmark::kMillisecond);
