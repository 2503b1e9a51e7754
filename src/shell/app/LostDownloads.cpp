/*
 * Compares the downloads the library knew before it was synchronised with the files that are there
 * afterwards. look() notes the ids and waits for the notice that the synchronisation has finished;
 * ask() then runs on the main thread, works out what is missing and offers to show those songs in
 * a list.
 */
#include "shell/app/LostDownloads.h"

#include "foundation/text/Format.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "online-screens/lists/IdsSongsController.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "ui-kit/alerts/Questions.h"

void LostDownloads::look() {
    const auto &library = ListManager::sharedListManager();
    if (!ServiceAddress::isSet(Service::Songs))
        return;
    songIds_ = library.persistentIdsOfDownloads();
    if (songIds_.isEmpty())
        return;
    const Deferred<> finished{lifetime_, [this] { ask(); }};
    synchronized_ = Notices::SynchronizedStatusChanged.observe([finished](SynchronizedStatus status) {
        if (status == SynchronizedStatus::Finished)
            RunLoop::onMain(finished);
    });
}

void LostDownloads::ask() {
    synchronized_.end();
    const auto &library = ListManager::sharedListManager();
    // When the library refuses the query there is nothing to compare with, and no question comes;
    // an empty set instead would make every download look lost.
    const auto present = library.unlessRefused([&] { return library.songPersistentIdsWithLocalFile(); });
    if (!present)
        return;
    QList<int> lost;
    // With 3, 5 and 8 noted and files for 3 and 8, only 5 is lost. The exchange leaves songIds_
    // empty.
    for (const qint64 id : std::exchange(songIds_, {}))
        if (!present->contains(id))
            lost.append(static_cast<int>(id));
    if (lost.isEmpty())
        return;
    askToConfirm(
        Bundle::text("Lost Downloads"),
        stringWithFormat(Bundle::text("Lost Downloads Note"), {QString::number(lost.size())}),
        Bundle::text("Sure"),
        {Unowned, [lost] { ControllerUtility::pushOnActiveStack(make<IdsSongsController>(lost), {}); }});
}
