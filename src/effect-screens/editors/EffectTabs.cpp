/*
 * Puts the effect editors side by side as tabs. Each screen gives its title keys to the base class
 * and makes the controllers for them in makeTabControllers. The two lists are matched by position,
 * so a tab must be added or moved in both.
 */
#include "effect-screens/editors/EffectTabs.h"

#include "effect-screens/editors/EffectGrids.h"
#include "effect-screens/editors/StrengthEffectController.h"
#include "effect-screens/editors/TAPresetsListViewController.h"
#include "foundation/settings/NewMarkers.h"

TANEqualizerPickerViewController::TANEqualizerPickerViewController()
    : TitledTabsController("EqPresets", {"EQ.TopPresets", "EQ.ALL"}, 0, Foot::None) {
    themeInsensitive = true;
}

void TANEqualizerPickerViewController::viewDidLoad() {
    TitledTabsController::viewDidLoad();
    // Turned off after the base class has loaded, so that its own set-up doesn't have the last
    // word.
    setEnableGesture(false);
}

std::vector<ScreenPtr> TANEqualizerPickerViewController::makeTabControllers() {
    return {make<EqualizerEffectController>(), make<TAPresetsListViewController>()};
}

NAudioEffectController::NAudioEffectController()
    : TitledTabsController("Audio Effect", {"Equalizer Mode", "Reverb Mode", "Advanced Mode"}, 80,
                           Foot::None) {
    themeInsensitive = true;
}

std::vector<ScreenPtr> NAudioEffectController::makeTabControllers() {
    return {make<EqualizerEffectController>(), make<ReverbEffectController>(),
            make<StrengthEffectController>()};
}

void NAudioEffectController::viewDidAppear(bool animated) {
    TitledTabsController::viewDidAppear(animated);
    // The marker is cleared when the screen has appeared, not when it is merely made or loaded.
    markAsRead(NewMarker::SoundEffects);
}
