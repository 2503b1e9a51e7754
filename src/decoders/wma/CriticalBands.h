#pragma once

#include <array>

namespace decoders::wma {

// Where the ear's critical bands end, in Hz. Each kind of WMA goes on above them in a way of its own.
constexpr std::array<int, 24> CriticalBandEdges = {100,  200,  300,  400,  510,  630,  770,   920,
                                                   1080, 1270, 1480, 1720, 2000, 2320, 2700,  3150,
                                                   3700, 4400, 5300, 6400, 7700, 9500, 12000, 15500};

} // namespace decoders::wma
