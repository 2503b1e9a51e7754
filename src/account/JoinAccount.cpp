/*
 * Connects the account with the parts below it, which reach it through hooks. The hooks ask the
 * session, the current user or a collector when they are called, so a log-in or log-out needs no
 * second joining. Afterwards it creates the objects that listen for account notices.
 */
#include "account/JoinAccount.h"

#include "account/RaUser.h"
#include "account/Session.h"
#include "account/favourites/FavouritesSync.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/OfflineStorage.h"
#include "foundation/FoundationServices.h"
#include "library/LibraryServices.h"
#include "online/OnlineServices.h"
#include "playback/PlaybackServices.h"

namespace {

// Offline copies are made for a user's lists.
struct EndOfAutomaticDownloads {
    // Held by a singleton, so the observation lasts from joinAccount on.
    Observation loggedOut =
        Notices::RaUserLogout.observe([] { OfflineStorage::sharedStorage().stopAllAutoDownloads(); });
};

} // namespace

void joinAccount() {
    foundationServices().loggedInUser = Session::userId;
    foundationServices().session = Session::number;

    libraryServices().collectedListCount = [] { return ListCollector::defaultCollector().itemCount(); };
    libraryServices().favListWithOnlineSong = SongsCollector::favListWithOnlineSong;

    // RaUser belongs to the main thread, so this hook must be called there; the user id and
    // session number above come from Session instead.
    onlineServices().accessToken = [] { return RaUser::currentActiveUser().access_token(); };
    onlineServices().hasCollectSongsCollection = [](int listType, int listId) {
        return ListCollector::defaultCollector().hasCollectSongsCollection(listType, listId);
    };

    playbackServices().updateFavoriteOnlineSong = SongsCollector::updateOnlineMusicInfo;

    // They must be there to hear of the first log-in and the first pull.
    SongsCollector::sharedSongsCollector();
    ListCollector::defaultCollector();
    FavouritesSync::shared();
    Singleton<EndOfAutomaticDownloads>::get();
}
