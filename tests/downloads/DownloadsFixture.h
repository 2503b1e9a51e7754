#pragma once

#include "downloads/JoinDownloads.h"
#include "downloads/OfflineStorage.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/ReplyEntry.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongFiles.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/Keychain.h"
#include "platform/core/ManualClock.h"
#include "platform/net/Reachability.h"
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

// A file that can't be opened gives the same empty array as an empty file.
inline QByteArray contentsOf(const QString &path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// The program's downloads, on Wi-Fi, from the stand-in service.
class DownloadsFixture : public testing::Test {
protected:
    using enum DownloadPriority;
    using enum DownloadState;
    static constexpr int Lossless = 0, Compressed = 1, Normal = 3, Extreme = 5; // quality types

    DownloadsFixture() {
        // The members are already built here, so the home has a path to give; the keychain must
        // point into it before the launch.
        Keychain::useFile(home.path("keychain.plist"));
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        launch();
    }
    // Runs before the members are destroyed, so the restart still has its home and service. The
    // network is put back because a test may have changed it through networkIs.
    ~DownloadsFixture() override {
        TemporaryHome::restart();
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }

    void launch() {
        service.use();
        ListManager::sharedListManager().ensureDBExecutable();
        SongsSynchronizationManager::sharedSynchronizedManager(); // as at the start of the program
        RunLoop::settle();
        joinDownloads();
        queue().resumeWhenAppBecameActive();
    }
    // Without any word of its end.
    void crashAndLaunch() {
        // The queue gets no call to pause or save first, and the home stays the same, so the new
        // launch has only what was already on disk.
        TemporaryHome::restart();
        launch();
    }
    static void networkIs(NetworkStatus status) {
        Reachability::pretend(status);
        RunLoop::runPending();
    }

    static DownloadQueue &queue() { return DownloadQueue::sharedDownloadQueue(); }
    static OfflineStorage &storage() { return OfflineStorage::sharedStorage(); }
    // The id must be in the catalogue, since the lookup is dereferenced unchecked; the same holds
    // for the helpers below.
    static QString pathAtService(int songId, int type = Normal) {
        return stand_in::songPath(*stand_in::songWithId(songId), type);
    }
    static QByteArray original(int songId, int type = Normal) {
        return stand_in::songFile(*stand_in::songWithId(songId), type);
    }
    OnlineMusicInfoModel song(int songId) const {
        OnlineMusicInfoModel made;
        made.parseFromData(stand_in::songEntry(*stand_in::songWithId(songId), {{"GET", "/"}, service.url()}));
        return made;
    }
    RequestInfoPtr task(int songId, int type = Normal) const {
        const OnlineMusicInfoModel model = song(songId);
        return DownloadingMusicRequestInfo::create(*model.getUrlInfoByQualityType(type), model, "Charts");
    }
    // Returns without waiting; the caller keeps the queued request itself and can watch it.
    RequestInfoPtr download(int songId, DownloadPriority priority = User, int type = Normal) const {
        const RequestInfoPtr made = task(songId, type);
        queue().addRequest(made, priority);
        queue().startQueue(priority);
        return made;
    }

    [[nodiscard]] static bool await(const std::function<bool()> &condition) {
        return RunLoop::runUntil(condition);
    }
    [[nodiscard]] static bool awaitState(int songId, OfflineState state) {
        return await([=] { return storage().stateOfOnlineSongId(songId) == state; });
    }
    // The song is whole, in the library once, and the player would take it from the disk.
    static void expectStored(int songId, const QByteArray &bytes) {
        // A failed ASSERT leaves only this function, and the calling test goes on.
        ASSERT_TRUE(await([=] { return !queue().requestInfoWithID(QString::number(songId)); })) << songId;
        EXPECT_TRUE(RunLoop::settle()); // until the library has it
        EXPECT_EQ(storage().stateOfOnlineSongId(songId), OfflineState::Stored);
        // Compared inside EXPECT_TRUE, so a failure prints the song's id and not the whole file.
        EXPECT_TRUE(contentsOf(OfflineStorage::localPathWithOnlineSongId(songId)) == bytes) << songId;
        EXPECT_EQ(ListManager::sharedListManager().mediaItemsWithPersistentId(songId).size(), 1);
    }
    static QStringList filesIn(const QString &folder = library::downloadDirectory()) {
        return QDir(folder).entryList(QDir::Files);
    }

    // Declared first, so it is built before the service and destroyed after it.
    const TemporaryHome home;
    ManualClock clock;
    StandInService service;
};
