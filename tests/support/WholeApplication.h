#pragma once

#include "library/synchronization/SongsSynchronizationManager.h"
#include "shell/app/AppDelegate.h"
#include "shell/app/AppWindow.h"
#include "shell/app/Floors.h"
#include "support/Hand.h"
#include "support/TemporaryHome.h"

// The application as the program starts it, with all floors joined, in a fresh home.
class WholeApplication {
public:
    WholeApplication() { qputenv("ORVAN_AUDIO", "silent"); }
    ~WholeApplication() { quit(); }

    void launch(Idiom idiom = Idiom::Pad) {
        joinFloors(idiom);
        AppDelegate::shared().didFinishLaunching();
        hand.emplace(window());
    }
    void launchAndReadSongs(Idiom idiom = Idiom::Pad) {
        launch(idiom);
        readSongs();
    }
    void readSongs() {
        settle();
        const auto &library = SongsSynchronizationManager::sharedSynchronizedManager();
        EXPECT_TRUE(until([&] { return library.isSynchronizationFinished(); }));
        settle();
    }
    // Only what is on the disk remains.
    void quit() {
        AppDelegate::shared().applicationWillTerminate();
        RunLoop::settle();
        hand.reset();
        AppDelegate::releasesharedInstance();
        TemporaryHome::restart();
    }

    // Until background work, slides and fades are over.
    void settle() {
        for (int round = 0; round < 3; ++round) {
            EXPECT_TRUE(RunLoop::settle());
            hand->wait(200);
        }
    }
    // For what comes from other threads; the clock stands still.
    [[nodiscard]] bool until(const std::function<bool()> &condition) {
        return RunLoop::runUntil([&] {
            hand->wait(0);
            return condition();
        });
    }
    static AppWindow &window() { return *AppDelegate::shared().window(); }

    TemporaryHome home;
    std::optional<Hand> hand; // while it runs
};
