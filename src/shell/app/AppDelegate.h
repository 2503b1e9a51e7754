#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "foundation/statistics/StayClock.h"
#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"
#include "platform/core/Timer.h"

#include <optional>
#include <vector>

class AppWindow;
class LostDownloads;
class PlaybackWatch;
class ShakeDetector;

// The application with its window: it starts in two stages, follows the window into the background and back,
// and saves everything at the end. Screens find the root frames through ControllerUtility. Main thread.
class AppDelegate : public RaBaseSingleton<AppDelegate> {
public:
    enum class State { Launching = 0, Active = 1, Background = 2 };

    static AppDelegate &sharedAppDelegate() { return shared(); }
    ~AppDelegate() override;

    // The first stage, after joinFloors: what every screen needs, the window with its root frame. The
    // last list comes back into the player once the main loop has shown that.
    void didFinishLaunching();
    // The root frame sends it when it first appears: the rest of the start follows the first picture. It does
    // nothing a second time, nor without the first stage.
    void executeDelayedLanunching();
    void gotoSongsListPlayedRecently(); // prepared, not playing
    void applicationWillTerminate();
    void saveAtOnce(); // in place of that, when the display is gone

    AppWindow *window() const { return window_.get(); } // null before the first stage
    State appState() const { return appState_; }

    void shakeEnable(bool enabled);
    [[nodiscard]] static bool statusBarHidden();
    static void setStatusBarStyle(int style); // also shows the bar; 0 is dark text, any other light

private:
    friend RaBaseSingleton;
    AppDelegate();

    void initViewControllers();
    void checkSplashThenGotoLastPlay();
    void finishLaunching();
    void postAppFinishLanunching();
    void watchHeadset();

    void observeLifecycle();
    void applicationDidEnterBackground();
    void applicationWillEnterForeground();
    void applicationDidBecomeActive();
    void saveState();
    void playbackStatusChanged();

    std::shared_ptr<AppWindow> window_;
    std::unique_ptr<PlaybackWatch> playback_;
    std::unique_ptr<ShakeDetector> shake_;
    std::unique_ptr<LostDownloads> lostDownloads_;
    State appState_ = State::Launching;
    bool becomeActive_ = false;
    bool isSecondStageSent_ = false;
    StayClock inBackground_;
    StayClock playsInBackground_;
    Timer updateCheck_;
    Observation headset_;
    std::vector<Observation> observations_;
    Lifetime lifetime_;
};
