/*
 * Combines a screen of the framework, the receiver of the player controls' events and the host of
 * the lyric commands in one object. The views get it as a weak reference and call the public event
 * methods, while lyricCommands_ works through the private host side. The lyric and the picture are
 * kept here rather than only in the views, because a change of skin or the start of the effect
 * needs to fill new views with them. What is done on screen depends on isThere_ and isActive_
 * together.
 */
#pragma once

#include "lyrics/screens/LyricCommands.h"
#include "player-screens/now-playing/MusicPlayerView.h"
#include "screen-framework/PlayerViews.h"

// References and smart pointers to these types are enough here; a source that uses their members
// includes their headers.
class MusicPlayerPortraitView;
class MusicPlayerShowEffect;
class UIButton;
struct LyricNotify;
struct PictureLoading;
struct PictureSearching;
struct UrlListAnswer;

// The one now-playing screen. It follows the player, the lyric, the picture, the favourites and the sleep
// timer, also while it is out of sight, and shows them in the skin's pages or, in their place, in the
// landscape view with the visual effects.
class MusicPlayerController : public NowPlayingScreen,
                              public PlayerEventResponder,
                              private LyricCommandsHost {
public:
    static std::shared_ptr<MusicPlayerController> sharedMusicPlayerController();
    ~MusicPlayerController() override;
    void init() override;

    // Valid only after viewDidLoad has made the view, which init sees to.
    MusicPlayerPortraitView &portraitView() const { return *musicPlayerView_; }
    bool bShowEffect() const { return musicPlayerEffect_ != nullptr; }
    void showVisualEffect();
    void stopVisualEffect() override;
    void reloadViewsForThemeChanged();

    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    bool canRotate() const override { return true; }
    bool shouldAutorotate() const override;
    Orientations supportedOrientations() const override;
    ViewPtr gestureTargetView() override;
    void gestureBegan() override;
    void gestureEnd() override;

    // MusicPlayerControllerActions.cpp
    void playPause() override;
    void playNextSong() override;
    void playPrevSong() override;
    void repeatChanged() override;
    void sliderThumbHoldBegin(Slider &gauge) override;
    void positionChanged(Slider &, double value) override;
    void valueChanged(Slider &, double value) override;
    void sliderThumbHoldEnd(Slider &) override;
    // Dragging the lyric gives a position in milliseconds, the unit that seekTo takes.
    void guageValueChangedByDragLyric(int milliseconds) override { seekTo(milliseconds); }
    void returnList() override { slideOut(); }
    void didTapOnMainView() override;
    void volumeAdjustRequested();
    void collectOnlineSong() override;
    void downloadSong(UIView &sender) override;
    void shareSong(UIView &sender) override;
    void equalizerAdjust(UIView &sender) override;
    void showPlayingList(UIView &sender) override;
    void sleepAdjust(UIView &sender) override;

private:
    // One or two borrowed pointers, the pages first. Don't keep them: stopVisualEffect lets go of
    // the effect view.
    std::vector<MusicPlayerView *> playerViews() const;
    MusicPlayerView &viewOnShow() const;
    // Judged by the view's shape, not by the device: wider than high is lying, and a square counts
    // as upright.
    bool isLying() const;
    void parseSkin();
    // Acts only on a change, so repeated calls with the same value do nothing.
    void setThere(bool there);
    // Reads the flags without changing them, so whoever changes one calls this afterwards.
    void applyShownState();
    void applyStatusBar();

    // Private in this class, but still reachable through the base that declares them.
    UIView &musicPlayerView() override;
    PlayerPage curViewName() const override;
    LyricDataPtr lyricData() const override { return lyricData_; }
    void redrawLyrics(int time) override;
    void applyLyricSettings(const LyricSettings &settings) override;
    void setTipsInfoText(const QString &text) override;

    // MusicPlayerControllerFollowing.cpp
    void addObservers();
    void reloadSubViews();
    void otherItemPlays();
    void updatePlayPauseButtonStatus();
    void updateRotations();
    void updateCollectButton();
    void updatePosition();
    void showPosition(int milliseconds, bool force);
    void updateTimer();
    void timerScheduled();
    void loadLyricAndPicture();
    void setLyric(const LyricDataPtr &lyric);
    void lyricNotify(const LyricNotify &notice);
    void pictureLoaded(const PictureLoading &notice);
    void showPicture(const UIImage &picture, const QString &path);
    void pictureSearchFinished(const PictureSearching &notice);
    void artworkSizeTooLarge(const MediaItemPtr &song);

    // MusicPlayerControllerActions.cpp
    void seekTo(int milliseconds);
    void downloadUrlReceived(const UrlListAnswer &answer, const MediaItemPtr &song, const UIView &anchor);
    void popController(const ScreenPtr &screen, const UIView &anchor);

    // Stays for as long as the screen does; the effect only hides it.
    std::shared_ptr<MusicPlayerPortraitView> musicPlayerView_;
    std::shared_ptr<MusicPlayerShowEffect> musicPlayerEffect_; // while the effect is on
    std::shared_ptr<UIButton> showVisualEffectButton_;
    // It receives this object while the members declared below don't exist yet, so its constructor
    // may keep the reference but not call back through it.
    LyricCommands lyricCommands_{*this};
    bool hasDarkStatusBar_ = false;
    bool isThere_ = false; // slid in, and not covered
    bool isActive_ = true; // the window can be seen

    LyricDataPtr lyricData_;
    UIImage picture_;
    QString lastLoadPictureFilePath_; // empty: the next one is loaded whatever its file
    PictureDirection pictureDirection_ = PictureDirection::None;
    Lifetime pictureLoad_;
    std::pair<int, int> shownSeconds_; // played, and in all
    // Held weakly, because a change of skin may remove the slider while a finger is on it.
    std::weak_ptr<Slider> heldGauge_;

    Timer timer_;
    Observation downloadAddresses_; // while they are awaited
    // Members are destroyed in reverse order, so these subscriptions end before the timer, the
    // data and the views that their handlers use.
    std::vector<Observation> observations_;
};
