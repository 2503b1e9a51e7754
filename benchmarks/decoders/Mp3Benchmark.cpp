/*
 * Times the decoding of MPEG audio, layer II as well as layer III, by feeding a whole file again
 * and again to one session.
 */
#include "SoundPerSecond.h"
#include "support/Mp3Session.h"
#include "support/TestAudio.h"

namespace {

void mpeg(benchmark::State &state, const char *name) {
    const auto stream = readFile(testAudioPath(name));
    Mp3Session session;
    session.keepsSamples = false;
    measureSoundPerSecond(state, [&] {
        const int frames = session.feed(stream);
        // Layer II and MPEG-1 layer III have 1152 samples in a frame: 26 ms at 44.1 kHz.
        return frames * 1152.0 / session.info.sampleRate;
    });
}

} // namespace

BENCHMARK_CAPTURE(mpeg, layer3_128, "mp3-128-joint.mp3")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(mpeg, layer3_320, "mp3-320-48000.mp3")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(mpeg, layer3_400, "mp3-freeformat-400.mp3")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(mpeg, layer2_192, "mp2-192.mp2")->Unit(benchmark::kMillisecond);
