/*
 * Times what the engine does around the decoding of a song: parsing its file, counting its frames,
 * seeking and resampling. The first three go through an Opener, which ties the parser's proxy to a
 * scheduler and a message queue. Opening and seeking are plain calls, whereas the counting runs in
 * the scheduler's loop until the observer stops it.
 */
#include "engine/core/RRaMsgQueue.h"
#include "engine/parsers/CRaMediaInfoProxy.h"
#include "engine/plugins/Resampler.h"
#include "support/TestAudio.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <fstream>

namespace {

struct Opener final : private IRaFrameIndexBuildingObserver {
    Opener() { scheduler.Install(); }
    void OnFrameIndexDone() override { scheduler.Stop(); }
    bool open(const std::string &path) {
        return proxy.Open(path, nullptr) == RaKErrNone && proxy.Parse() == RaKErrNone;
    }

    // The order matters: the proxy is given the queue, so it is built after it and destroyed
    // before it.
    CRaActiveScheduler scheduler;
    RRaMsgQueue events;
    CRaMediaInfoProxy proxy{*this, events};
};

// Two hours that tell their length nowhere.
std::string longSong() {
    const auto path = std::filesystem::temp_directory_path() / "orvan-benchmark.mp3";
    const auto part = readFile(testAudioPath("mp3-64-mono.mp3"));
    std::ofstream file(path, std::ios::binary);
    for (int i = 0; i < 1200; ++i)
        file.write(reinterpret_cast<const char *>(part.data()), std::ssize(part));
    // The stream's destructor flushes and closes the file before the caller opens it.
    return path.string();
}

void openLongSong(benchmark::State &state) {
    const auto path = longSong();
    for (auto _ : state) {
        // A new one in each round, so that nothing parsed earlier is used again.
        Opener opener;
        if (!opener.open(path))
            state.SkipWithError("can't be opened");
    }
    std::filesystem::remove(path);
}

void countItsFrames(benchmark::State &state) {
    const auto path = longSong();
    for (auto _ : state) {
        Opener opener;
        if (!opener.open(path))
            state.SkipWithError("can't be opened");
        // The work has to be requested first: Start() then runs the loop and returns after
        // OnFrameIndexDone has called Stop().
        opener.proxy.StartFrameIndexBuilding();
        opener.scheduler.Start();
    }
    std::filesystem::remove(path);
}

void seek(benchmark::State &state, const char *name) {
    Opener opener;
    if (!opener.open(testAudioPath(name)))
        state.SkipWithError("can't be opened");
    std::int64_t frame = 0, step = 0;
    for (auto _ : state) {
        RaFrameInfo info;
        // 37 and 100 have no common divisor, so all hundred positions are visited before one
        // repeats: 37, 74, 11, 48 and so on, forwards and backwards.
        step = (step + 37) % 100;
        benchmark::DoNotOptimize(opener.proxy.Seek(opener.proxy.MediaDuration() * step / 100, frame));
        benchmark::DoNotOptimize(opener.proxy.GetFrameInfo(frame, info));
    }
}

// One second of stereo sound.
void resample(benchmark::State &state, Resampler::Method method, int from, int to) {
    const std::vector<std::int16_t> input(static_cast<std::size_t>(2 * from), 1000);
    std::vector<std::int16_t> output;
    Resampler resampler(method);
    resampler.Setup(from, to, 2);
    for (auto _ : state) {
        // Keeps the capacity, so later rounds don't pay for growing the buffer.
        output.clear();
        resampler.Convert(input, output);
    }
}

} // namespace

BENCHMARK(openLongSong)->Unit(benchmark::kMillisecond);
BENCHMARK(countItsFrames)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(seek, flac, "flac-8.flac")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(seek, mp3, "mp3-vbr-crc.mp3")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(resample, filtered_96_to_48, Resampler::Method::Filtered, 96000, 48000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(resample, filtered_48_to_44, Resampler::Method::Filtered, 48000, 44100)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(resample, linear_48_to_44, Resampler::Method::Linear, 48000, 44100)
    ->Unit(benchmark::kMillisecond);
