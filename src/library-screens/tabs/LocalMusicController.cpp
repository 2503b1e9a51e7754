/*
 * Builds the pages for local music and, shortly after the first appearance, loads those that have
 * not been opened yet.
 */
#include "library-screens/tabs/LocalMusicController.h"

#include "library-screens/songs/NSongsController.h"
#include "library-screens/tabs/NArtistsController.h"
#include "library-screens/tabs/UserListsController.h"
#include "library/lists/ListManager.h"

std::vector<ScreenPtr> LocalMusicController::makeTabControllers() {
    const auto songs =
        ListManager::sharedListManager().permanentListByPermanentListType(PermanentList::AllSong);
    return {make<NSongsController>(songs), make<NArtistsController>(), make<NAlbumsController>(),
            make<CustomSongListsController>(), make<FoldersController>()};
}

void LocalMusicController::viewDidAppear(bool animated) {
    TitledTabsController::viewDidAppear(animated);
    // The flag is set as it is tested, so later appearances stop here.
    if (std::exchange(hasAppeared_, true))
        return;
    // The delay lets this appearance finish before the other pages are built; a page already
    // loaded is skipped.
    preparing_ = RunLoop::after(Milliseconds(100), [this] {
        for (const auto &page : viewControllers())
            if (!page->viewInfoLoaded())
                page->initViewInfos();
    });
}
