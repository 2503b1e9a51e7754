/*
 * Times the WMA decoders on streams that the test encoders make from generated music, so no sound
 * files are needed. The encoding is done once, before the timing; every round then decodes the
 * whole stream anew.
 */
#include "SoundPerSecond.h"
#include "support/wma/Decoding.h"
#include "support/wma/WmaEncoder.h"
#include "support/wma/WmaProEncoder.h"

using namespace wmatest;

namespace {

// Six seconds at 44.1 kHz, so about ten decodings make up the minute.
constexpr int Samples = 6 * 44100;

void measure(benchmark::State &state, const Stream &stream) {
    measureSoundPerSecond(state, [&] {
        // The decoding happens while this temporary is made; only its count of failures is used.
        if (Decoded(stream, false).failures > 0)
            state.SkipWithError("damaged");
        return static_cast<double>(stream.samples) / stream.record.sampleRate;
    });
    state.counters["kbit/s"] = static_cast<double>(stream.record.bitRate) / 1000;
}

void wma(benchmark::State &state, WmaSettings settings) {
    measure(state, WmaEncoder::encode(music(2, Samples), settings));
}

void wmaPro(benchmark::State &state, int channels) {
    measure(state, WmaProEncoder::encode(music(channels, Samples), {.step = 72}));
}

} // namespace

BENCHMARK_CAPTURE(wma, 128, WmaSettings{})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(wma, 320, WmaSettings{.bitRate = 320'000})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(wma, 32_lsp_and_noise, (WmaSettings{.bitRate = 32'000, .flags = Lsp | Reservoir}))
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(wmaPro, stereo, 2)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(wmaPro, six_channels, 6)->Unit(benchmark::kMillisecond);
