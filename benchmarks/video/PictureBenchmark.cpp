/*
 * Times the decoding of one video sample after another from a short generated film that is held
 * whole in memory.
 */
#include "stand-in/MusicVideo.h"
#include "video/H264Decoder.h"
#include "video/Mp4Movie.h"

#include <benchmark/benchmark.h>

namespace {

// One picture of 1280 by 720, from its sample to RGB. There are 33 ms for it.
void DecodePicture(benchmark::State &state) {
    const QByteArray bytes = stand_in::MusicVideo{.seconds = 2, .size = {1280, 720}}.file();
    // This is a view of bytes, not a copy, so bytes must live as long as file is used.
    const engine::Bytes file(reinterpret_cast<const std::uint8_t *>(bytes.data()), bytes.size());
    const auto track = Mp4Movie::read(engine::findMp4Box(file, "moov"), bytes.size())->pictures;
    const auto decoder = H264Decoder::create(track.config);
    std::size_t index = 0;
    for (auto _ : state) {
        // Starts over at the first sample when the track ends, so any number of rounds has input.
        const auto &sample = track.samples[index++ % track.samples.size()];
        if (decoder->decode(file.subspan(sample.position, sample.size), sample.time, sample.time).empty())
            state.SkipWithError("no picture");
    }
}
BENCHMARK(DecodePicture)->Unit(benchmark::kMillisecond);

} // namespace
