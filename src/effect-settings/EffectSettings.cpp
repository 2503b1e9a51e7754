/*
 * Hooks the effects' reset into the playback services, and at launch applies the saved effects
 * before the presets manager gives the equalizer its levels.
 */
#include "effect-settings/EffectSettings.h"

#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "playback/PlaybackServices.h"

void joinEffectSettings() {
    playbackServices().resetAudioEffects = [] { AudioEffectManager::sharedInstance().resetAll(); };
}

void prepareEffectSettings() {
    AudioEffectManager::sharedInstance().prepareAudioEffectWhenAppLaunched();
    TAEqualizerPresetsManager::sharedInstance(); // gives the equalizer its levels
}
