/*
 * Plays each input through the APE parser and its decoder as a file.
 */
#include "engine/parsers/CRaAPEParser.h"

#include "DamagedSong.h"
#include "support/Fuzz.h"

const char *const FuzzSamples = "ape";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    DamagedSong::play<CRaAPEParser>({data, size});
    return 0;
}
