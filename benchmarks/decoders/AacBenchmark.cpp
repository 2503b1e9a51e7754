#include "SoundPerSecond.h"
#include "support/AacSession.h"
#include "support/TestAudio.h"

namespace {

void aac(benchmark::State &state, const char *name) {
    const auto stream = readFile(testAudioPath(name));
    AacSession session(AacTransport::Adts);
    session.keepsSamples = false;
    measureSoundPerSecond(state, [&] {
        const int frames = session.feed(stream);
        return frames * 1024.0 / session.info.sampleRate;
    });
}

} // namespace

BENCHMARK_CAPTURE(aac, lc_128, "aac-lc-128.aac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(aac, lc_other_encoder, "aac-lc-other.aac")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(aac, lc_64_mono, "aac-lc-64-mono.aac")->Unit(benchmark::kMillisecond);
