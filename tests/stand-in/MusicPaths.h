#pragma once

#include "stand-in/Call.h"

namespace stand_in {

constexpr int FirstRadioTagId = 701;
constexpr int FirstChannelId = 801;

// As the configuration reply travels.
[[nodiscard]] Answer enciphered(const Answer &plain);

} // namespace stand_in
