/*
 * Declares the phone's player bar so that a wider bar can build on it. Making the controls and
 * showing a song are virtual and protected, together with the shared controls; following the
 * player and updating the progress stay private and reach a derived bar through those virtual
 * methods.
 */
#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/Observation.h"
#include "screen-framework/PlayerViews.h"

class AlbumCover;
class BlurredBackgroundView;
class RaCircleProgressView;
class TVAutoScrollLabel;
class UIButton;
class UILabel;
struct PictureLoading;

// The strip at the foot of the phone's screens: the player's song with its cover and progress, and buttons to
// pause, to skip and to see the queue.
class MusicPlayerBarView : public PlayerBar {
public:
    explicit MusicPlayerBarView(Deferred<> showPlaylist = {}) : showPlaylist_(std::move(showPlaylist)) {}
    void init() override;

    void startPlayerBarProgressTimer() override;
    void stopPlayerBarProgressTimer() override;
    void loadThemElements() override;
    bool opensPlayerAt(QPointF point) const override;
    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;

protected:
    // Called once by init, before the theme is loaded. An override calls this first, because it
    // goes on to change the controls made here.
    virtual void initControlls();
    // Also reached from the private observers, so an override sees each change of song, including
    // the emptying.
    virtual void showSong(const MediaItemPtr &song); // null: nothing
    std::shared_ptr<UIButton> addButton(std::function<void()> action);

    std::shared_ptr<BlurredBackgroundView> backgroundView_;
    std::shared_ptr<TVAutoScrollLabel> title_;
    std::shared_ptr<TVAutoScrollLabel> artist_;
    std::shared_ptr<UILabel> playedText_;
    std::shared_ptr<UIButton> playPauseButton_;
    std::shared_ptr<UIButton> nextSongButton_;
    std::shared_ptr<UIButton> sideBarButton_;
    // A derived bar adds its own after the base's init.
    std::vector<Observation> observations_;

private:
    void observePlayer();
    void initStatus();
    void playItemChanged(const MediaItemPtr &song);
    void playStatusChanged();
    void pictureLoaded(const PictureLoading &picture);
    void updateTimer();
    void updateProgress();
    void updateCacheValue();
    void updatePlaybackTime();

    Deferred<> showPlaylist_;
    std::shared_ptr<RaCircleProgressView> progressView_;
    std::shared_ptr<AlbumCover> miniCover_;
    // Started and cancelled in updateTimer alone.
    Timer progressUpdateTimer_;
    // Set and cleared by the two timer methods above; while false, the timer stays off whatever
    // the player does.
    bool isShown_ = false;
};
