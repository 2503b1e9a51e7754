/*
 * Feeds arbitrary bytes to the HTTP head parser and aborts, which the fuzzer reports as a crash,
 * if the part it tells of or the address it redirects to breaks a rule that callers rely on.
 */
#include "engine/http/HttpAddress.h"
#include "engine/http/HttpHead.h"
#include "support/Fuzz.h"

#include <cstdlib>

const char *const FuzzSamples = "answer";

// Whatever a server answers: what is made of it can be used without a further look.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    const auto head = engine::HttpHead::parse({data, data + size});
    // Refusing the input is a valid outcome.
    if (!head)
        return 0;
    const auto part = head->part();
    // The end is exclusive, so an empty part is a failure too.
    if (part && (part->begin < 0 || part->begin >= part->end || part->end > part->total))
        std::abort();
    const auto address = engine::redirectedFrom({true, "host", 443, "/a/b"}, head->header("Location"));
    if (address &&
        (!address->secure || address->host.empty() || address->port < 1 || address->port > 65535 ||
         !address->path.starts_with('/') || address->path.find_first_of(" \r\n\t") != std::string::npos))
        std::abort();
    return 0;
}
