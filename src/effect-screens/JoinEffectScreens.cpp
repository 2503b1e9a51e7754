/*
 * Registers a factory, so a new TANMainViewController is made at each call.
 */
#include "effect-screens/JoinEffectScreens.h"

#include "effect-screens/TANMainViewController.h"
#include "screen-framework/SharedScreens.h"

void joinEffectScreens() {
    sharedScreens().effects = [] { return make<TANMainViewController>(); };
}
