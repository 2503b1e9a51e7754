/*
 * Plays each input through the FLAC parser and its decoder as a file.
 */
#include "engine/parsers/CRaFLACParser.h"

#include "DamagedSong.h"
#include "support/Fuzz.h"

const char *const FuzzSamples = "flac";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    DamagedSong::play<CRaFLACParser>({data, size});
    return 0;
}
