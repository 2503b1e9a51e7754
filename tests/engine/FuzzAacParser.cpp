/*
 * Plays each input through the AAC parser twice, as a file and as an HTTP source.
 */
#include "engine/parsers/CRaAACParser.h"

#include "DamagedSong.h"
#include "support/Fuzz.h"

const char *const FuzzSamples = "aac";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    DamagedSong::play<CRaAACParser>({data, size});
    DamagedSong::play<CRaAACParser>({data, size}, RaReaderId::Http);
    return 0;
}
