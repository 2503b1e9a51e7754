#include "effect-screens/TANMainViewController.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/cloud/TAEffectLibraryViewController.h"
#include "effect-screens/cloud/TANowPlayingEffectViewController.h"
#include "effect-screens/editors/TAControlPanelViewController.h"
#include "foundation/settings/NewMarkers.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/PageGuideController.h"

void TANMainViewController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    EffectLook::showTabs(*this,
                         {make<TANowPlayingEffectViewController>(), make<TAControlPanelViewController>(),
                          make<TAEffectLibraryViewController>()});
    if (!ServiceAddress::isSet(Service::CloudEffects))
        scrollToTabId(1);
}

void TANMainViewController::viewDidAppear(bool animated) {
    TabBarFrameController::viewDidAppear(animated);
    markAsRead(NewMarker::SoundEffects);
    const auto stack = sharedNavigationController();
    if (const auto guide =
            stack ? PageGuideController::unseenGuide(PageGuideController::Guide::SoundEffects) : nullptr) {
        guide->depth = depthAbove();
        stack->pushViewController(guide, false);
    }
}

NavigationItemPtr TANMainViewController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Audio Effect"));
}

TabBarButtonDescription TANMainViewController::cellForIndex(int index) const {
    return {Bundle::text(QStringList{"CloudAudioEffect", "ControlPanel", "MyEffects"}.value(index))};
}
