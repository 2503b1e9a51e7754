#pragma once

#include "engine/AudioOutput.h"

// The sound output of this machine, for the player: its sound server's. The environment variable ORVAN_AUDIO
// chooses another: pulse, silent or wav:FILE.
[[nodiscard]] std::unique_ptr<AudioOutput> CreateSoundOutput();
