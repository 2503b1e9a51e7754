#pragma once

#include <array>

namespace engine {

// ISO/IEC 14496-3: sample rates by sampling-frequency index.
inline constexpr std::array<int, 12> AacRates{96000, 88200, 64000, 48000, 44100, 32000,
                                              24000, 22050, 16000, 12000, 11025, 8000};
// From this index on a stream is taken to carry spectral band replication, which doubles its rate ...
inline constexpr int FirstDoubledRate = 6;
// ... and that rate stands three places up.
inline constexpr int DoubledBy = 3;

} // namespace engine
