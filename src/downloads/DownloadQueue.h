#pragma once

#include "downloads/DownloadManager.h"
#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Notice.h"

#include <array>

// A higher one holds the lower ones up.
enum class DownloadPriority {
    Automatic = 0, // offline copies: on Wi-Fi only, into the data folder, like the next two
    Low = 1,
    High = 2,
    User = 3, // what the user asks for: as the setting allows, into the Download folder
};

namespace Notices {
// The user's downloads took on so many tasks.
inline constexpr Notice<int> NewDownloadSongCount{u"NewDownloadSongCount"};
// They had it all already.
inline constexpr Notice<> NewTaskInDownloadQueue{u"NewTaskInDownloadQueue"};
} // namespace Notices

// The downloads of songs. It follows the network and the settings by itself, gives way to a song that is
// heard and runs dry, and stores its tasks. Main thread.
//     queue.addRequest(DownloadingMusicRequestInfo::create(url, song, title), DownloadPriority::User);
//     queue.startQueue(DownloadPriority::User);
class DownloadQueue : public RaBaseSingleton<DownloadQueue> {
public:
    using Priority = DownloadPriority;
    using Tasks = QList<RequestInfoPtr>;

    static DownloadQueue &sharedDownloadQueue() { return shared(); }

    // Once, at the launch, after joinDownloads: the stored tasks go on. True when some run.
    bool resumeWhenAppBecameActive();

    // A task moves up from a lower priority, and is refused when a higher one has it. One that didn't come
    // starts again, in the quality that is asked for now. Whether, or how many, were taken on.
    bool addRequest(const RequestInfoPtr &task, Priority priority = Priority::Low);
    int addArrayRequest(const Tasks &tasks, Priority priority = Priority::Low);

    // These answer whether the priority runs now. What is refused for the network's sake waits for another.
    bool startQueue(Priority priority);
    bool resumeQueue(Priority priority); // with its paused and failed tasks
    void pauseQueue(Priority priority);
    void stopQueue(Priority priority); // its tasks are removed

    // Single tasks; without a priority, those of the active one.
    using Which = std::optional<Priority>;
    void pauseRequest(const RequestInfo &task, Which priority = {});
    void pauseArrayRequest(const Tasks &tasks, Which priority = {});
    bool resumeRequest(const RequestInfo &task, Which priority = {});
    bool resumeArrayRequest(const Tasks &tasks, Which priority = {}); // up to the first that can't
    void stopRequest(const RequestInfo &task, Which priority = {});
    void stopArrayRequest(const Tasks &tasks, Which priority = {});
    void stopRequestWithSongID(const QString &identity, Which priority = {});
    void stopArrayRequestWithSongID(const QStringList &identities, Which priority = {});
    bool requestOpration(const RequestInfoPtr &task, Which priority = {}); // what a tap on its row does

    // The lists as they are now; the tasks in them go on changing.
    [[nodiscard]] Tasks getDownloadRequestInfo(Which priority = {}) const;
    [[nodiscard]] Tasks getAllDownloadRequestInfo() const;
    [[nodiscard]] RequestInfoPtr requestInfoWithID(const QString &identity) const; // of any priority

    // The song is at a fresh address. What has arrived of the same file is still good.
    void moveTo(const RequestInfoPtr &task, const RequestInfoPtr &fresh);
    // The service that knows its address doesn't answer.
    void waitForLine(const RequestInfoPtr &task);

    [[nodiscard]] static bool canDownloadSong(Priority priority);
    [[nodiscard]] Priority currentActiveQueue() const { return currentActiveQueue_; }
    [[nodiscard]] bool isInDownloadQueue() const { return currentActiveQueue_ == Priority::User; }

    void setProgressDelegate(const DownloadDelegate &delegate, Priority priority);
    void resetProgressDelegate(const DownloadManagerDelegate *delegate, Priority priority);
    void setDownloadDirectory(const QString &folder, Priority priority);

    // It does these itself: the first when the application ends, the second when it goes into the background.
    void archiveToFile();
    void asynToArchiveToFile();

private:
    friend RaBaseSingleton;
    DownloadQueue();

    DownloadManager &manager(Which priority) const;
    bool insertRequest(const RequestInfoPtr &task, Priority priority);
    void arrange();
    void followNetwork();
    void serialization() const;

    std::array<std::shared_ptr<DownloadManager>, 4> managers_;
    QList<Priority> activeDownloadQueue_; // those that were ever used, in that order
    Priority currentActiveQueue_ = Priority::Automatic;
    std::vector<Observation> observations_;
    Lifetime lifetime_;
};

[[nodiscard]] QString offlineCopiesDirectory();
