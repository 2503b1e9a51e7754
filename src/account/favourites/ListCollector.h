#pragma once

#include "account/favourites/ListId.h"
#include "account/favourites/PendingChanges.h"
#include "foundation/base/RaBaseSingleton.h"
#include "online/models/OnlineListInfoModel.h"
#include "platform/core/Notice.h"

namespace Notices {
inline constexpr Notice<> ListCollectionChanged{u"ListCollectionChanged"};
} // namespace Notices

// The online song lists that the user has collected, kept in step with the service, and what is set for
// each. While nobody is logged in there are none, and collecting leaves no trace. Main thread.
class ListCollector : public RaBaseSingleton<ListCollector> {
public:
    static ListCollector &defaultCollector() { return shared(); }
    [[nodiscard]] static bool canBeCollected(int listType);

    void collectSongsCollection(const OnlineListInfoModel &list);
    void uncollectSongsCollection(const OnlineListInfoModel &list); // its offline copy goes too
    [[nodiscard]] bool hasCollectSongsCollection(const OnlineListInfoModel &list) const;
    [[nodiscard]] bool hasCollectSongsCollection(int listType, int listId) const;
    [[nodiscard]] const QList<ListId> &collectedListIds() const { return collectedListIds_; } // latest first
    [[nodiscard]] int itemCount() const { return static_cast<int>(collectedListIds_.size()); }

    [[nodiscard]] bool hasTurnedOnAutoDownload(const OnlineListInfoModel &list) const;
    void turnOnAutoDownload(const OnlineListInfoModel &list); // and takes all of it offline
    void turnOffAutodownload(const OnlineListInfoModel &list);

    // What the first so many look like, in their order; perhaps before this returns. When the service can't
    // be asked for those that nothing is known of, the rest comes with false.
    using Descriptions = Deferred<bool, const QList<OnlineListPtr> &>;
    void listsCollectionToIndex(int count, const Descriptions &handler);
    void cancelListInfoRequests() { listInfoRequests_ = {}; }

    // Each change is on the disk at once, and is sent after some seconds: nobody needs to call these.
    void save() const;
    void submit() { pending_.submit(); }
    void submitAll(const Deferred<> &done) { pending_.submitAll(done); }
    [[nodiscard]] const QList<ListId> &periodicCollectedIds() const { return pending_.adds(); }
    [[nodiscard]] const QList<ListId> &periodicUncollectedIds() const { return pending_.removes(); }

private:
    friend RaBaseSingleton;
    ListCollector();

    void loadData();
    void record(Change change, ListId id);
    void mergeNewIds();
    void dropCopyOf(ListId id);
    [[nodiscard]] QList<ListId> withPendingChanges(QList<ListId> ids) const;
    void keepListInfo(const OnlineListInfoModel &list);
    void takeListsOffline() const;
    void saveUsersChange() const;
    bool saveListIds() const;
    void saveCache() const;
    [[nodiscard]] QString pathOf(const char *file) const;

    qint64 userId_ = 0;
    QList<ListId> collectedListIds_;
    PendingChanges<ListId> pending_;
    QVariantMap collectedListPreferences_;         // by identifier, like the next
    QHash<QString, OnlineListPtr> cacheListInfos_; // what the lists look like, also without a network
    Timer takingOffline_;
    Lifetime listInfoRequests_;
    std::vector<Observation> observations_;
};
