#pragma once

#include "downloads/DownloadFolder.h"
#include "downloads/DownloadQueue.h"
#include "library/records/MediaItem.h"
#include "online/models/OnlineListInfoModel.h"

#include <QSet>

class DownloadStatistics;
class WholeList;
struct LibraryChange;
struct UrlListAnswer;

enum class OfflineState { Downloading = 0, Queued = 1, Stored = 2, Failed = 3, None = 4 };

struct OfflineChange {
    OfflineState state = OfflineState::None;
    int onlineSongId = 0;
};

namespace Notices {
// An offline copy began or failed, or the library has other downloaded songs now.
inline constexpr Notice<OfflineChange> OfflinedCollectionChanged{u"OfflinedCollectionChanged"};
} // namespace Notices

// Local copies of online songs and lists. It hands each finished download to the library, where it takes the
// place of an older copy. One that doesn't come gets a fresh address, once for each time that it is started.
// Main thread.
class OfflineStorage : public RaBaseSingleton<OfflineStorage>, private DownloadManagerDelegate {
public:
    static OfflineStorage &sharedStorage() { return shared(); }
    ~OfflineStorage() override;

    // These two ask neither disk nor database: they are quick enough for each row of a list.
    [[nodiscard]] OfflineState stateOfOnlineSongId(int songId) const;
    [[nodiscard]] bool hasStorageWithOnlineSongId(int songId) const;
    // The file, as the library knows it; null without one. Any thread.
    [[nodiscard]] static QString localPathWithOnlineSongId(int songId);
    [[nodiscard]] static bool isOfflinedWithOnlineSongId(int songId);

    // Queues the songs that have no copy yet, in the quality of the settings,
    // and records them all as the list's.
    void startAutoDownload(const QList<MediaItemPtr> &songs, const OnlineListInfoModel &list);
    void startAutoDownload(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &list);
    // The whole list, whatever of it has been shown, as soon as there is Wi-Fi.
    void startAutoDownload(const OnlineListInfoModel &list);
    void stopAutoDownload(const OnlineListInfoModel &list);
    void stopAllAutoDownloads(); // at a log-out

    static void storeOnlineSongIds(const QList<int> &songIds, int listType, int listId, const QString &title);
    // Deletes the list's offline copies, but for those that another list has too.
    static void clearStorageForList(int listType, int listId);

private:
    friend RaBaseSingleton;
    OfflineStorage();

    void updateProgress(const RequestInfoPtr &task) override;
    void didNotCome(const RequestInfoPtr &task) override;
    void downloadFinished(const RequestInfoPtr &task, const QString &path) override;
    void downloadFailed(const RequestInfoPtr &task, const QString &path) override;
    void downloadUrlReceived(const UrlListAnswer &answer);
    void giveUp(const RequestInfo &task);
    void stopAutoDownloadsWhere(const std::function<bool(RequestInfo &)> &isMeant);
    void listChangedNotify(const LibraryChange &change);
    bool setOfflinedSongIdsViaDb(); // true when they are other ones now

    DownloadQueue &queue_;
    QMultiHash<int, QString> offlinedFiles_;                   // by song id
    std::map<QString, std::unique_ptr<WholeList>> wholeLists_; // on their way, by identifier
    int offliningSongId_ = -1;
    int lastOfflinedSongId_ = 0;
    QSet<int> songIdsForRequestUrl_; // their address is asked for
    QSet<int> arrivedSongIds_;       // whole, but the library doesn't have them yet
    Timer diskWarning_;              // once for all that fail together
    DownloadFolder downloadFolder_;
    const std::unique_ptr<DownloadStatistics> statistics_;
    std::vector<Observation> observations_;
    const std::shared_ptr<DownloadManagerDelegate> self_{static_cast<DownloadManagerDelegate *>(this),
                                                         [](auto *) {}};
};
