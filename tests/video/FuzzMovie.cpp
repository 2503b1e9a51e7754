/*
 * Feeds arbitrary bytes through the MP4 reader and, if they yield a movie and a decoder, decodes
 * samples from a key sample up to the sixtieth at most. Results are dropped; only a crash or a
 * hang counts.
 */
#include "support/Fuzz.h"
#include "video/H264Decoder.h"
#include "video/Mp4Movie.h"

const char *const FuzzSamples = "video";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    const engine::Bytes file(data, size);
    const auto movie = Mp4Movie::read(engine::findMp4Box(file, "moov"), std::ssize(file));
    const auto decoder = movie ? H264Decoder::create(movie->pictures.config, movie->pictures.look) : nullptr;
    if (!decoder)
        return 0;
    const auto &samples = movie->pictures.samples;
    for (auto index = movie->pictures.keySampleAt(1); index < std::min<std::size_t>(samples.size(), 60);
         ++index)
        (void)decoder->decode(file.subspan(samples[index].position, samples[index].size), samples[index].time,
                              movie->pictures.nextTimeFrom(index + 1));
    return 0;
}
