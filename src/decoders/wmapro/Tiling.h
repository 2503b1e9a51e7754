#pragma once

#include "decoders/BitReader.h"
#include "decoders/wmapro/WmaProConfig.h"

namespace decoders::wmapro {

// Each channel cuts a frame into subframes in a way of its own;
// those that begin and end together are coded together.
struct Subframe {
    int start;
    int length;
    unsigned channels; // a bit for each

    bool operator==(const Subframe &) const = default;
};

// All subframes of a frame, in the order of their coding. False when they don't fill it exactly.
[[nodiscard]] bool readTiling(BitReader &bits, const WmaProConfig &config, std::vector<Subframe> &subframes);

} // namespace decoders::wmapro
