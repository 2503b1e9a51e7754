/*
 * Fills the shared table of screens with makers for the online ones, so that callers can open them
 * without including their classes. Each entry is a function that builds or shows its screen only
 * when called; nothing is constructed while joining. The entries must be set before anyone calls
 * them, and joining again merely assigns them anew.
 */
#include "online-screens/JoinOnlineScreens.h"

#include "online-screens/home/OMRadioController.h"
#include "online-screens/home/SongFirstPublicViewController.h"
#include "online-screens/lists/DownloadQualityPopup.h"
#include "online-screens/lists/OMPlazaController.h"
#include "online-screens/lists/OMSingerController.h"
#include "online-screens/lists/OMSongAccessoryOperation.h"
#include "online-screens/lists/OMSongListController.h"
#include "online-screens/lists/OnlineSonglistHeaderView.h"
#include "online-screens/search/OnlineSearchHomeController.h"
#include "online-screens/video/MVPlayerController.h"
#include "online-screens/video/OMMVListController.h"
#include "screen-framework/SharedScreens.h"
#include "video/VideoFile.h"

namespace {

// Each instantiation is a plain function from a list to a new screen, so the entries below differ
// only in the class and every call gives a screen of its own.
template <class Screen>
ScreenPtr screenOfOnlineList(const OnlineListPtr &list) {
    return make<Screen>(list);
}

} // namespace

void joinOnlineScreens() {
    VideoFile::removeLeftovers();
    auto &screens = sharedScreens();
    screens.searchHome = [] { return make<OnlineSearchHomeController>(); };
    screens.onlineHome = [] { return make<SongFirstPublicViewController>(); };
    screens.radio = screenOfOnlineList<OMRadioController>;
    screens.songListGrid = screenOfOnlineList<OMSongGridController>;
    screens.onlineSongs = screenOfOnlineList<OMSongsController>;
    screens.plaza = screenOfOnlineList<OMPlazaController>;
    screens.songListCategories = screenOfOnlineList<OMSongListController>;
    screens.singers = screenOfOnlineList<OMSingerController>;
    screens.musicVideos = screenOfOnlineList<OMMVListController>;

    screens.onlineSongMenu = [](const OnlineMusicInfoModel &song) {
        OMSongAccessoryOperation::overRoot()->showContextMenu(song);
    };
    screens.watchMusicVideo = MVPlayerController::watchVideoOf;
    screens.downloadQualityMenu = [](const DownloadChoice &choice) {
        // No pointer to the popup is kept here; the one from make lasts only until this statement
        // ends.
        make<DownloadQualityPopup>(choice.song, choice.origin, choice.isPlayingSong)
            ->offer(choice.anchor, choice.in);
    };
    // The handler is received by value and handed over to the header, which thus carries it for as
    // long as it needs.
    screens.autoDownloadHeader = [](double width, bool on, Deferred<bool> switched) {
        const auto header = make<OnlineSonglistHeaderView>({0, 0, width, 0}, nullptr);
        header->autodownSwitched = std::move(switched);
        header->setAutoDownloadSwitch(on);
        return header;
    };
}
