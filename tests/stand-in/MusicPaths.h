#pragma once

#include "stand-in/Call.h"

namespace stand_in {

constexpr int firstRadioTagId = 701;
constexpr int firstChannelId = 801;

// As the configuration reply travels.
[[nodiscard]] Answer enciphered(const Answer &plain);

} // namespace stand_in
