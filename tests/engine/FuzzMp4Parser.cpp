/*
 * Plays each input through the MP4 parser and its decoder as a file.
 */
#include "engine/parsers/CRaMP4Parser.h"

#include "DamagedSong.h"
#include "support/Fuzz.h"

const char *const FuzzSamples = "m4a";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    DamagedSong::play<CRaMP4Parser>({data, size});
    return 0;
}
