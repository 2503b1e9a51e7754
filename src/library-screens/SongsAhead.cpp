/*
 * Has the library read the list of all songs on a background queue and drops the result, since the
 * read itself is the purpose; certain library changes start it again after a pause.
 */
#include "library-screens/SongsAhead.h"

#include "library/lists/ListManager.h"
#include "platform/core/DispatchQueue.h"

SongsAhead::SongsAhead()
    : library_(Notices::KNotificationListNotify.observe([this](const LibraryChange &change) {
          if (change.mayBeChange & (KListMayBeChangeSongs | KListMayBeChangeSongInfo |
                                    KListMayBeChangeRenamed | KListMayBeChangeFolderDeleted))
              quiet_ = RunLoop::after(Milliseconds(300), [this] { read(); });
      })) {}

void SongsAhead::read(Deferred<> done) {
    DispatchQueue::global().async([done] {
        (void)ListManager::sharedListManager().listDataOfAllSongs({0, {}, 0, 0, ListKind::AllSong});
        // The caller hears of the end on the main thread.
        RunLoop::onMain(done);
    });
}
