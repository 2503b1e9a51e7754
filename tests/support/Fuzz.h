#pragma once

#include <cstddef>
#include <cstdint>

// What a fuzz target consists of: the entry point that clang's fuzzer calls, and the beginning of the names
// of the files in tests/audio that ./test damages for it.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size);
extern const char *const FuzzSamples;
