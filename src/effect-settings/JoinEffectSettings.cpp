/*
 * Hooks the effects' reset into the playback services, and at launch applies the saved effects,
 * then the equalizer's levels, before the cloud effects' manager starts to follow the player.
 */
#include "effect-settings/JoinEffectSettings.h"

#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "playback/PlaybackServices.h"

void joinEffectSettings() {
    playbackServices().resetAudioEffects = [] { AudioEffectManager::sharedInstance().resetAll(); };
}

void prepareEffectSettings() {
    AudioEffectManager::sharedInstance().prepareAudioEffectWhenAppLaunched();
    TAEqualizerPresetsManager::sharedInstance(); // gives the equalizer its levels
    TAEffectManager::sharedInstance();           // follows the player from now on
}
