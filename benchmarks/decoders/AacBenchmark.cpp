/*
 * Times AAC decoding: each benchmark reads an ADTS file once, then feeds the whole stream again
 * and again to one session and turns the returned number of frames into seconds of sound.
 */
#include "SoundPerSecond.h"
#include "support/AacSession.h"
#include "support/TestAudio.h"

namespace {

void aac(benchmark::State &state, const char *name, int frameLength = 1024) {
    const auto stream = readFile(testAudioPath(name));
    AacSession session(AacTransport::Adts);
    session.keepsSamples = false;
    measureSoundPerSecond(state, [&] {
        const int frames = session.feed(stream);
        return static_cast<double>(frames) * frameLength / session.info.sampleRate;
    });
}

} // namespace

BENCHMARK_CAPTURE(aac, lc_128, "aac-lc-128.aac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(aac, lc_other_encoder, "aac-lc-other.aac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(aac, lc_64_mono, "aac-lc-64-mono.aac")->Unit(benchmark::kMillisecond);
// With SBR a frame gives 2048 samples, so the default of 1024 would halve the result.
BENCHMARK_CAPTURE(aac, he_48, "aac-he-48.aac", 2048)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(aac, he_v2_32, "aac-hev2-32.aac", 2048)->Unit(benchmark::kMillisecond);
