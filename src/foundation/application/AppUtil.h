#pragma once

namespace AppUtil {

// Keeps the screen lit while lyrics show, if the user wants that.
void setLyricLightAlwaysOn(bool on);

} // namespace AppUtil
