#include "engine/parsers/CRaWMAParser.h"

#include "../DamagedSong.h"
#include "engine/core/EngineSettings.h"
#include "support/Fuzz.h"
#include "support/TemporaryFile.h"
#include "support/wma/TestTables.h"

const char *const FuzzSamples = "wma";

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    static const std::string text = wmatest::Tables::get().text();
    static const TemporaryFile tables("tables.txt", std::vector<std::uint8_t>(text.begin(), text.end()));
    WmaTablesPath.set(tables.path());
    DamagedSong::play<CRaWMAParser>({data, size});
    return 0;
}
