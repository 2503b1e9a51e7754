#pragma once

#include "account/AccountServices.h"
#include "account/JoinAccount.h"
#include "account/RaUser.h"
#include "account/RaUserAPI.h"
#include "account/favourites/RaUserFavourites.h"
#include "account/favourites/RaUserSongLists.h"
#include "account/favourites/SongsCollector.h"
#include "foundation/network/GeneralParameter.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/Keychain.h"
#include "platform/core/ManualClock.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/HttpRules.h"
#include "platform/net/Reachability.h"
#include "playback/PlaybackServices.h"
#include "stand-in/AccountPaths.h"
#include "stand-in/StandInService.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

using stand_in::Accounts;

// The account and its favourites against the stand-in service, with nobody logged in.
class AccountFixture : public testing::Test {
protected:
    // launch() comes last, so that what it starts already finds the keychain file and the
    // pretended network.
    AccountFixture() {
        Keychain::useFile(keychainFolder.filePath("keychain.plist"));
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        launch();
    }
    // Members are destroyed after this body, so the service and the home still exist while the
    // requests are cancelled. The network is put back because a test may have left the process
    // without one.
    ~AccountFixture() override {
        crash();
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }

    // Pass false where the test has set the service's addresses itself, or wants none: use() would
    // set them anew.
    void launch(bool withService = true) {
        if (withService)
            service.use();
        ListManager::sharedListManager().ensureDBExecutable();
        playbackServices().ask = [this](const PlaybackServices::Question &question,
                                        std::function<void(bool)> reply) {
            // Nothing replies by itself. A second question replaces the reply to the first, so a
            // test that needs the earlier one has to copy answer in time.
            questions.append(question.message);
            answer = std::move(reply);
        };
        joinAccount();
    }
    // Without any word of its end; no answer reaches it any more.
    static void crash() {
        // Cancelled on both sides of the restart, so that requests queued in the course of it are
        // dropped too.
        HttpQueue::shared().cancelAll();
        TemporaryHome::restart();
        HttpQueue::shared().cancelAll();
    }
    void relaunch() {
        crash();
        launch();
    }

    // Until all that was asked has been answered and dealt with.
    static void settle() {
        // Both have to hold in the same turn, since dealing with one reply may send the next
        // request. A failing ASSERT leaves only this helper, and the calling test goes on.
        ASSERT_TRUE(
            RunLoop::runUntil([] { return RunLoop::settle() && HttpQueue::shared().requests().isEmpty(); }));
    }
    // Makes a synchronous call of an asynchronous one by turning the run loop until the callback
    // has filled result. If no reply comes, the expectation fails and value() throws, which ends
    // the test.
    static RaUserDicResult run(UserAPI api, const RaUserDicBase &parameters) {
        std::optional<RaUserDicResult> result;
        RaUserAPI::create(api)->runAPIWithParam(
            parameters, {Unowned, [&](const RaUserDicResult &told) { result = told; }});
        EXPECT_TRUE(RunLoop::runUntil([&] { return result.has_value(); }));
        return result.value();
    }
    static RaUserDicLogin credentials(const QString &name) {
        RaUserDicLogin parameters;
        parameters.setParam_user_name(name + "@example.org");
        parameters.setParam_password("secret-" + name);
        return parameters;
    }
    static void logIn(const QString &name = "anna") {
        ASSERT_TRUE(run(UserAPI::Login, credentials(name)).isSuccess());
        settle();
    }

    // As the queue of downloads tells it.
    static void downloaded(const QString &path, int onlineId) {
        SongsSynchronizationManager::sharedSynchronizedManager().scanSongWithFilePath(path, RunLoop::date(),
                                                                                      onlineId);
        settle();
    }

    static RaUser &user() { return RaUser::currentActiveUser(); }
    static SongsCollector &songs() { return SongsCollector::sharedSongsCollector(); }
    void pull() {
        clock.advance(std::chrono::milliseconds(200));
        user().requestUserFavorite();
        settle();
    }
    // As when the favourites are opened.
    void merge() {
        clock.advance(std::chrono::milliseconds(200));
        songs().updateNewIds();
        awaitMerge();
    }
    static void awaitMerge() {
        // An empty queue alone doesn't show that a merge is over, so the collector is asked as
        // well.
        ASSERT_TRUE(RunLoop::runUntil([] {
            return RunLoop::settle() && HttpQueue::shared().requests().isEmpty() && !songs().isMerging();
        }));
    }

    Accounts &accounts() { return service.state<Accounts>(); }
    stand_in::Account &anna() { return accounts().users[Accounts::Anna]; }
    // Waits until requests have arrived at the service, not until they are answered, so a test can
    // act in between. The count includes earlier calls: after one finished request, the next is
    // awaited with 2.
    [[nodiscard]] bool awaitCall(const QString &path, qsizetype count = 1) {
        return RunLoop::runUntil([&] { return service.calls(path).size() >= count; });
    }

    const QTemporaryDir keychainFolder;
    const TemporaryHome home;
    ManualClock clock;
    StandInService service;
    QStringList questions;
    std::function<void(bool)> answer; // to the last of them
};
