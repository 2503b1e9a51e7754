#include "effect-screens/editors/EffectTabs.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/editors/EffectGrids.h"
#include "effect-screens/editors/StrengthEffectController.h"
#include "effect-screens/editors/TAPresetsListViewController.h"
#include "foundation/settings/NewMarkers.h"
#include "platform/core/Bundle.h"

void TANEqualizerPickerViewController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    EffectLook::showTabs(*this, {make<EqualizerEffectController>(), make<TAPresetsListViewController>()});
}

NavigationItemPtr TANEqualizerPickerViewController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("EqPresets"));
}

TabBarButtonDescription TANEqualizerPickerViewController::cellForIndex(int index) const {
    return {Bundle::text(index == 0 ? "EQ.TopPresets" : "EQ.ALL")};
}

void NAudioEffectController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    EffectLook::showTabs(*this, {make<EqualizerEffectController>(), make<ReverbEffectController>(),
                                 make<StrengthEffectController>()});
}

void NAudioEffectController::viewDidAppear(bool animated) {
    TabBarFrameController::viewDidAppear(animated);
    markAsRead(NewMarker::SoundEffects);
}

NavigationItemPtr NAudioEffectController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Audio Effect"));
}

TabBarButtonDescription NAudioEffectController::cellForIndex(int index) const {
    return {Bundle::text(QStringList{"Equalizer Mode", "Reverb Mode", "Advanced Mode"}.value(index))};
}
