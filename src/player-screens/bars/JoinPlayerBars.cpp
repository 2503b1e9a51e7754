/*
 * Fills the shared screens with makers for both bars, the play queue and the sleep screen. Nothing
 * is built until a maker is called.
 */
#include "player-screens/bars/JoinPlayerBars.h"

#include "player-screens/bars/MusicPlayerBarView_iPad.h"
#include "player-screens/bars/RaPlayListController.h"
#include "player-screens/bars/SleepController.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/SharedScreens.h"

void joinPlayerBars() {
    auto &screens = sharedScreens();
    screens.miniPlayerBar = [](const QRectF &frame, const std::weak_ptr<NBaseFrameController> &responder) {
        // The bar holds its controller only weakly and so doesn't keep it alive. The lock relies
        // on the call being bound to that same controller.
        return make<MusicPlayerBarView>(
            frame, Deferred<>{responder, [responder] { responder.lock()->showPlaylist(); }});
    };
    screens.padPlayerBar = [](const QRectF &frame, const auto &) {
        return make<MusicPlayerBarView_iPad>(frame);
    };
    screens.popUpPlayQueue = [](const std::shared_ptr<NBaseNavigationController> &stack) {
        if (stack)
            make<RaPlayListController>()->popUp(*stack->view());
    };
    screens.sleep = [] { return make<SleepController>(); };
}
