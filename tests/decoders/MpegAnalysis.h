#pragma once

#include "support/BitWriter.h"

#include <array>
#include <cstdint>
#include <vector>

// What encoders of all layers need, for streams that the samples don't have.

// The 32 subbands of one time slot: of the 32 samples there and of those before them.
std::array<double, 32> analyseSubbands(const std::vector<double> &samples, std::size_t slot);

// cos(pi steps / halfTurn), out of a table: a half turn is 24, 64 or 72 steps.
double cosineOfSteps(std::size_t steps, std::size_t halfTurn);
