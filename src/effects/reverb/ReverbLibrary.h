/*
 * Declares the entry through which the preset reverb is offered.
 */
#pragma once

#include "effects/EffectsFactory.h"

extern const EffectLibrary ReverbLibrary;
