#pragma once

#include "effects/EffectsFactory.h"

// Bass boost, treble boost, virtualizer, equalizer and volume.
extern const EffectLibrary BundleLibrary;
