/*
 * Connects playback and library hooks to the online client. Song addresses and further songs are
 * fetched through them, and song records written to the cache.
 */
#include "online/JoinOnline.h"

#include "library/LibraryServices.h"
#include "online/OnlineMusicCache.h"
#include "online/OnlineMusicManager.h"
#include "online/OnlinePlayList.h"
#include "online/ServiceAddress.h"
#include "platform/core/RunLoop.h"
#include "playback/PlaybackServices.h"

void joinOnline() {
    // Without an address for the service an answer with just the id is posted at once, so the one
    // who asked still hears back.
    playbackServices().requestDownloadUrl = [](int id) {
        if (ServiceAddress::isSet(Service::Songs))
            OnlineMusicManager::getInstance().requestDownloadUrl(id);
        else
            Notices::OMMessage_GetUrlListBySongId.post({id});
    };
    playbackServices().lastOnlineList = [] { return OnlinePlayList::shared().restore(); };
    playbackServices().fetchMoreSongs = [] { return OnlinePlayList::shared().fetchMoreSongs(); };
    // Song records are made on any thread.
    libraryServices().storeOnlineMusicDict = [](const QVariantMap &answer, const QString &key) {
        // Copies both arguments, because the call may run later on the main thread, where the
        // cache belongs.
        const auto store = [answer, key] {
            OnlineMusicCache::sharedOnlineMusicCache().storeOnlineMusicDict(answer, key);
        };
        if (RunLoop::isMain())
            store();
        else
            RunLoop::onMain({Unowned, store});
    };
}
