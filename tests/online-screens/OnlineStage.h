#pragma once

#include "account/AccountServices.h"
#include "account/JoinAccount.h"
#include "downloads/JoinDownloads.h"
#include "downloads/OfflineStorage.h"
#include "foundation/network/NetworkRules.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "online-screens/JoinOnlineScreens.h"
#include "online/JoinOnline.h"
#include "online/OnlineServices.h"
#include "platform/core/Keychain.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/Reachability.h"
#include "screen-framework/JoinScreenFramework.h"
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"
#include "support/Stage.h"
#include "themes/ThemeManage.h"

// A stage with all that the online screens stand on:
// on Wi-Fi, before the stand-in service, over a blank screen.
class OnlineStage : public Stage {
public:
    explicit OnlineStage(Idiom idiom = Idiom::Pad) : Stage(idiom) {
        // Keeps the tests' entries in the temporary home and out of the real keychain.
        Keychain::useFile(home.path("keychain.plist"));
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        // In use before anything is joined, so that no module starts out with another service.
        service.use();
        applyNetworkRules();
        ListManager::sharedListManager().ensureDBExecutable();
        SongsSynchronizationManager::sharedSynchronizedManager();
        RunLoop::settle();
        joinOnline();
        joinAccount();
        joinDownloads();
        joinScreenFramework();
        joinOnlineScreens();
        DownloadQueue::sharedDownloadQueue().resumeWhenAppBecameActive();
        // Gives the stack a root that stays when a test pops the screen it opened.
        show(make<NRaBaseViewController>());
    }
    ~OnlineStage() {
        // The screens go first, then the requests they may have left open.
        window->setRootViewController(nullptr);
        HttpQueue::shared().cancelAll();
        TemporaryHome::restart();
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }

    template <class Screen, class... Arguments>
    std::shared_ptr<Screen> open(Arguments &&...arguments) {
        const auto screen = make<Screen>(std::forward<Arguments>(arguments)...);
        push(screen);
        // Pushing may already have loaded the screen's contents; a second call would start the
        // load again.
        if (!screen->viewInfoLoaded())
            screen->initViewInfos();
        return screen;
    }
    void back() {
        stack()->popViewControllerAnimated(true);
        settle();
    }
    [[nodiscard]] bool comesToSee(const QString &text) {
        return RunLoop::runUntil([&] { return hand.sees(text); });
    }
    void choose(const QString &text) { // of a menu or an alert, once it has come in
        settle();
        hand.tap(text);
        settle();
    }
    // With the pictures that are on their way, if pictures are kept at all.
    void save(const QString &name) {
        // Unset and empty count alike, and the waiting below is then skipped too.
        if (qEnvironmentVariableIsEmpty("ORVAN_PICTURES"))
            return;
        // Drawing can ask for pictures, and their arrival can bring up views that ask for more,
        // hence several rounds of drawing and waiting for the queue to empty.
        for (int round = 0; round < 3; ++round) {
            hand.picture();
            RunLoop::runUntil([] { return HttpQueue::shared().requests().isEmpty(); });
            settle();
        }
        hand.save(name);
    }
    static void networkIs(NetworkStatus status) {
        Reachability::pretend(status);
        // Lets the screens hear of the change before the caller goes on.
        RunLoop::runPending();
    }
    static void changeSkin(const QString &name) {
        ThemeManage::shared().replaceThemeWithThemeName(name, SkinType::BuiltIn);
        RunLoop::settle();
    }

    // Of the stand-in's catalogue.
    OnlineListPtr list(int id) const {
        // Goes through the same parser as an answer from the service. The id must be in the
        // catalogue, as the entry is dereferenced unchecked.
        const auto made = std::make_shared<OnlineListInfoModel>();
        made->parseFromData(stand_in::listEntry(*stand_in::listWithId(id), {{"GET", "/"}, service.url()}),
                            OnlineListType::SongList);
        return made;
    }
    OnlineMusicInfoModel song(int id) const {
        OnlineMusicInfoModel made;
        made.parseFromData(stand_in::songEntry(*stand_in::songWithId(id), {{"GET", "/"}, service.url()}));
        return made;
    }
    static QList<RequestInfoPtr> tasks(DownloadPriority priority = DownloadPriority::User) {
        return DownloadQueue::sharedDownloadQueue().getDownloadRequestInfo(priority);
    }

    // Destroyed only after the destructor's body has run, so it outlives the requests cancelled
    // there.
    StandInService service;
};
