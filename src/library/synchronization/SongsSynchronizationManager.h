#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "library/device/DeviceLibraryImport.h"
#include "library/synchronization/DirectoryMoniter.h"
#include "library/synchronization/FilePass.h"
#include "platform/core/Notice.h"
#include "platform/core/Timer.h"

#include <atomic>

enum class SynchronizedStatus { NotStarted = 0, Running = 1, Finished = 2 };

namespace Notices {
// The device's media library has other songs now.
inline constexpr Notice<> kiPodLibraryChangedNotification{u"kiPodLibraryChangedNotification"};
// On the synchronising thread. The status is also the observable value "synchronizedStatus".
inline constexpr Notice<SynchronizedStatus> SynchronizedStatusChanged{u"SynchronizedStatusChanged"};
// Some file has changed in the user's music folder, a song or any other. Downloads have their own way.
inline constexpr Notice<> MusicFilesChanged{u"MusicFilesChanged"};
// The user's music lies in another folder now. It names the former one.
inline constexpr Notice<QString> MusicFolderChanged{u"MusicFolderChanged"};
// Songs that can't be opened, since they or their folders have names that aren't UTF-8: how many there are
// for each such name. No text can hold it, so its hash stands there.
inline constexpr Notice<QMap<QString, int>> SongsOutOfReach{u"SongsOutOfReach"};
} // namespace Notices

// Keeps the song library in step with the device: the user's audio files and cue sheets, and the device's own
// media library. One full pass begins when it is made; from then on it follows each change. It never deletes
// a file, and nobody waits for it.
class SongsSynchronizationManager : public RaBaseSingleton<SongsSynchronizationManager>,
                                    private DirectoryChangedDelegate {
public:
    static SongsSynchronizationManager &sharedSynchronizedManager() { return shared(); }
    ~SongsSynchronizationManager() override;

    [[nodiscard]] SynchronizedStatus synchronizedStatus() const noexcept { return status_; }
    [[nodiscard]] bool isSynchronizationFinished() const noexcept {
        return status_ == SynchronizedStatus::Finished;
    }
    [[nodiscard]] const library::PassProgress &progress() const noexcept { return progress_; }
    [[nodiscard]] QVariant valueForKey(const QString &key) const override;

    // A file that another feature has just finished, with its online song's id or 0. It joins the library as
    // soon as its disk has given it, and the favourites when its online song is one. The title and artist are
    // for a file without tags. False when the player can't play such files. Main thread.
    bool scanSongWithFilePath(const QString &path, const QDateTime &addedTime, qint64 persistentId,
                              const QString &title = {}, const QString &artist = {},
                              const Deferred<> &added = {});

    // Where those are read, one after another. What brings their files into place comes before, on the same.
    [[nodiscard]] const DispatchQueue &arrivals() const noexcept { return arrivals_; }

    void lookAgain(); // soon, at all files: for a change in a folder that isn't watched

    // As Home::linkDocuments, while the program runs: the library follows at once. Answers whether it could.
    void linkDocuments(const QString &folder, Deferred<bool> done);

private:
    friend RaBaseSingleton;
    SongsSynchronizationManager();

    void setSynchronizedStatus(SynchronizedStatus status);

    // These run one after another on the queue.
    void initDocumentsDirectoryWatcher();
    void synchronizeWhenAppLaunched();
    void synchronizeFiles();
    void compareWithFiles();
    void tellOfSongsOutOfReach(const QMap<QString, int> &songs);
    void listenSoon();
    void listen();
    void synchronizeCachedSongs();
    void synchronizedFinished();
    void didChangeAtDirectory(const QString &directory, const QSet<FileAttribute> &changes) override;

    void iPodSongsChanged();
    void stopSoon();

    ListManager &lists_;
    const DispatchQueue queue_;
    const DispatchQueue arrivals_; // they don't wait for a pass
    std::shared_ptr<DirectoryMoniter> autoDirectoryWatcher_;
    DeviceLibraryImport deviceImport_;
    std::atomic<SynchronizedStatus> status_ = SynchronizedStatus::NotStarted;
    std::atomic<int> stops_ = 0; // reasons why no pass may go on
    library::PassProgress progress_;
    library::FilePass::Times neverHeard_;
    bool isToListen_ = false;
    QMap<QString, int> songsOutOfReach_;
    int failedPasses_ = 0; // in a row
    bool isToRetry_ = false;
    bool isPassDue_ = false;
    bool isChanging_ = false; // some folder was, during the last pass
    bool hasDatabaseChanged_ = false;

    Timer importTimer_; // main thread
    Observation mediaLibraryObservation_;
    Observation terminationObservation_;
    Observation rescueObservation_;
};
