#include "support/Fuzz.h"
#include "support/wma/TestTables.h"

const char *const FuzzSamples = "wma";

// Few bytes are a whole table file by chance, so they are also taken as changes to a good one: three for a
// place, one for what stands there from now on.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    constexpr std::string_view Letters = "0101019-. \n\n#[]e";
    constexpr std::size_t MostChanges = 3;
    static const std::string good = wmatest::Tables::get().text();
    (void)WmaTables::parse({reinterpret_cast<const char *>(data), size});
    std::string text = good;
    for (std::size_t i = 0; i < std::min(size / 4, MostChanges); ++i) {
        const std::uint8_t *const change = data + size - 4 * (i + 1);
        text[(change[0] << 16 | change[1] << 8 | change[2]) % text.size()] =
            Letters[change[3] % Letters.size()];
    }
    const auto result = WmaTables::parse(text);
    if (!result.tables == result.problem.empty())
        std::abort();
    return 0;
}
