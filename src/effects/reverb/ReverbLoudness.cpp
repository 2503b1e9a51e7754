/*
 * Estimates how loud a room gets from its size and decay time. The table has a cubic for some
 * sizes; for a size between two rows, both cubics are worked out and blended linearly. The result
 * is at least 1, so a caller can divide by it.
 */
#include "effects/reverb/ReverbLoudness.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// For some room sizes, a cubic in the decay time, where 1 stands for 7 seconds.
struct Row {
    int roomSize;
    std::array<double, 4> cubic;

    double at(double decay) const {
        // The coefficients are fixed-point numbers with 24 fractional bits. Room size 100 with a
        // decay of 1490 ms, or 0.213, gives about 1.48.
        return (cubic[0] + decay * (cubic[1] + decay * (cubic[2] + decay * cubic[3]))) / (1 << 24);
    }
};

// Room sizes must ascend, because the search below is a binary one.
constexpr std::array Rows = {
    Row{1, {17547434, 128867434, -120988896, 50761228}},
    Row{2, {18256869, 172666902, -193169292, 88345744}},
    Row{3, {16591311, 139250151, -149667234, 66770059}},
    Row{4, {17379977, 170835131, -173579321, 76278163}},
    Row{5, {18963512, 210364934, -228623519, 103435022}},
    Row{6, {17796318, 135756417, -144084053, 64327698}},
    Row{7, {17454695, 174593214, -187513064, 85146582}},
    Row{8, {17229257, 140715570, -145790588, 65361740}},
    Row{9, {17000547, 163195946, -176733969, 79562130}},
    Row{10, {16711699, 142476304, -133339887, 58366547}},
    Row{13, {18108419, 149223697, -161762020, 74397589}},
    Row{15, {16682043, 124844884, -134284487, 60082180}},
    Row{17, {16627346, 120936430, -121766674, 53146421}},
    Row{20, {17338325, 125432694, -126616983, 56534237}},
    Row{25, {16489146, 99218217, -94597467, 40616506}},
    Row{30, {15582373, 84479043, -75365006, 30952348}},
    Row{40, {16000669, 84896611, -75031127, 30696306}},
    Row{50, {15087054, 71695031, -59349268, 23279669}},
    Row{60, {15830714, 68672971, -58211201, 23671158}},
    Row{70, {15536061, 66657972, -55901437, 22560153}},
    Row{75, {15013145, 48179917, -24138354, 5232074}},
    Row{80, {15688738, 50195036, -34206760, 11515792}},
    Row{90, {16003322, 48323661, -35607378, 13153872}},
    Row{100, {15955223, 48558201, -33706865, 11715792}},
};

} // namespace

double reverbLoudness(int roomSize, int decay) {
    const double time = std::max(decay, 100) / 7000.0;
    // Size 0 uses the row of size 1. The clamp also ensures that a row is found, and that one
    // stands before it whenever the size isn't matched exactly.
    const int size = std::clamp(roomSize, Rows.front().roomSize, Rows.back().roomSize);
    const auto *const above = std::ranges::lower_bound(Rows, size, {}, &Row::roomSize);
    if (above->roomSize == size)
        return std::max(above->at(time), 1.0);
    const auto *const below = above - 1;
    // Size 12 lies two thirds of the way from row 10 to row 13.
    const double share = double(size - below->roomSize) / (above->roomSize - below->roomSize);
    return std::max(std::lerp(below->at(time), above->at(time), share), 1.0);
}
