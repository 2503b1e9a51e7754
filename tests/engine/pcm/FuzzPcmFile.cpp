/*
 * Opens arbitrary bytes as an uncompressed sound file and, if they are accepted, reads to the end
 * and aborts unless the frames add up to the number in the format.
 */
#include "engine/readers/PcmFile.h"

#include "../MemoryReader.h"
#include "support/Fuzz.h"

#include <cstdlib>

const char *const FuzzSamples = "pcm";

// A file that is taken has all the frames that it announces.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    CRaActiveScheduler scheduler;
    scheduler.Install();
    const auto source = engine::openPcmFile(makeRef<MemoryReader>(std::span(data, size), RaReaderId::File));
    if (!source)
        return 0;
    std::int16_t samples[256];
    std::int64_t frames = 0;
    // Both the end and an error stop the loop, so a failing read shows up as a count that is too
    // low.
    for (std::int64_t more; (more = source->read(samples)) > 0;)
        frames += more;
    if (frames != source->format().frames)
        std::abort();
    return 0;
}
