/*
 * Plays each input through the MP3 parser twice, as a file and as an HTTP source.
 */
#include "engine/parsers/CRaMP3Parser.h"

#include "DamagedSong.h"
#include "support/Fuzz.h"

const char *const FuzzSamples = "mp";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    DamagedSong::play<CRaMP3Parser>({data, size});
    DamagedSong::play<CRaMP3Parser>({data, size}, RaReaderId::Http);
    return 0;
}
