#pragma once

#include "decoders/aac/sbr/DifferenceCode.h"

namespace decoders::aac {

// The Huffman codes of spectral band replication. Values are delta-coded, along frequency or time.
struct SbrCodes {
    struct Pair {
        DifferenceCode frequency, time;
    };
    struct Steps {
        Pair level, balance; // balance is what the second channel of a coupled pair has in place of levels
    };
    Steps fine;   // 1.5 dB
    Steps coarse; // 3 dB
    Steps noise;  // 3 dB

    static const SbrCodes &standard();
};

} // namespace decoders::aac
