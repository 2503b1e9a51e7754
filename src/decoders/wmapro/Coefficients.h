#pragma once

#include "decoders/wma/WmaTables.h"

namespace decoders::wmapro {

// The quantised lines of one channel's subframe, into lines that are all 0: four at a time while they are
// dense, then as runs and levels.
void readCoefficients(BitReader &bits, const WmaTables &tables, std::span<float> lines);

} // namespace decoders::wmapro
