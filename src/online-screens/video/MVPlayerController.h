/*
 * Joins the player, its controls and the quality menu by being the delegate of both player and
 * menu. The static functions open the screen, and from then on callbacks from the player, the menu
 * and the device drive it. The flags at the end record how far it has come, and with them it
 * decides how to take a late or repeated event.
 */
#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/controllers/UIViewController.h"
#include "ui-kit/menus/ContextMenu.h"
#include "video/RaAVPlayer.h"

class MVControlsView;
class MVPlayerView;
class RaMVLoadingView;
struct OnlineMusicInfoModel;

// Plays a music video over everything else, and closes itself at its end or when it can't be played.
class MVPlayerController : public UIViewController, public RaAVPlayerDelegate, public ContextMenuDelegate {
public:
    // Both pause the music and present a new screen. The addresses are one video in its qualities.
    static void watch(const QStringList &addresses, int selected, const QString &songName);
    static void watchVideoOf(const OnlineMusicInfoModel &song);

    // An index outside the list keeps the addresses but loads nothing.
    void setMVList(const QStringList &addresses, int selected); // it begins to load
    void setSongName(const QString &name);

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    Orientations supportedOrientations() const override {
        return {Orientation::LandscapeLeft, Orientation::LandscapeRight};
    }

    bool fillsScreen() const override { return true; }

    void setupPlayerView(RaAVPlayer &player) override;
    void playerReadyToPlay() override;
    void playerDidPlay() override;
    void playerDidPause() override;
    void playerPlaybackProgress(double seconds) override;
    void playerLoadProgress(float seconds) override;
    void playerAssetLoading() override;
    // playerAssetLoading() has paused the video; this resumes it unless it waits for the user.
    void playerAssetLoadFinish() override { playUnlessUnseen(); }
    void playerDidFinish() override { backFromCurrentController(); }
    bool escapePressed() override;
    void playerDidFail(const VideoError &error) override;

    int numberOfMenuItems(ContextMenu &) override { return static_cast<int>(addresses_.size()); }
    std::optional<MenuItemDescription> descriptionAtIndex(ContextMenu &, int index) override;
    void handleCommand(ContextMenu &, int command) override;

private:
    void connectControls();
    void observeDevice();
    void setupMVPlayer();
    void playOrPause();
    void playUnlessUnseen();
    void waitForUser();
    void showToolBar(bool shows);
    void setupTimer();
    void showQualityMenu();
    void backFromCurrentController();

    QStringList addresses_;
    // A position in addresses_, and so also the marked row of the quality menu.
    int selected_ = 0;
    QString songName_;
    std::shared_ptr<MVPlayerView> playerView_;
    std::shared_ptr<MVControlsView> controls_;
    std::shared_ptr<RaMVLoadingView> loadingView_; // null once there are pictures
    // Filled in viewDidLoad() and emptied on leaving.
    std::vector<Observation> device_;
    // Hides the bars four seconds after they were last used.
    Timer hidingBars_;
    // Set only when the video fails before the screen has appeared.
    Timer leaving_;
    bool hasAppeared_ = false;
    // Set first on leaving, it blocks a second dismissal, a new countdown and a change of quality.
    bool hasLeft_ = false;
    // True from the start of a call that interrupted a playing video until its end.
    bool wasPlayingBeforeCall_ = false;
};
