/*
 * Plays each input through the WAV parser and its decoder as a file.
 */
#include "engine/parsers/CRaWAVParser.h"

#include "DamagedSong.h"
#include "support/Fuzz.h"

const char *const FuzzSamples = "music";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    DamagedSong::play<CRaWAVParser>({data, size});
    return 0;
}
