#pragma once

#include "screen-framework/PlayerViews.h"

// Brings the now-playing screen in over its host and takes it away again: a tap or a drag on the host's
// player bar, a drag on the screen itself. Both are told when they appear and disappear.
class MusicPlayerSlide : public UIResponder, public UIGestureRecognizerDelegate {
public:
    MusicPlayerSlide(std::weak_ptr<UIViewController> host, std::weak_ptr<PlayerBar> bar)
        : host_(std::move(host)), bar_(std::move(bar)) {}
    ~MusicPlayerSlide() override;
    void init() override;

    void showMusicPlayer() { slideIn({}); }
    void hideMusicPlayer() { slideOut({}); }
    // Null unless it lies over the host.
    std::shared_ptr<NowPlayingScreen> shownPlayer() const;
    void hostDidLayout();

    const GesturePtr &drag() const { return drag_; }
    const GesturePtr &tap() const { return tap_; }

    bool shouldBegin(UIGestureRecognizer &gesture) override;
    bool shouldReceiveTouch(UIGestureRecognizer &gesture, const UITouch &touch) override;

private:
    friend class NowPlayingScreen;

    enum class Place { Out, Dragged, Sliding, In };

    std::shared_ptr<NowPlayingScreen> attachPlayer();
    void dragged(UIGestureRecognizer &drag);
    // With a velocity the slide goes on from a drag.
    void slideIn(std::optional<double> velocity);
    void slideOut(std::optional<double> velocity);
    void slideTo(double y, std::optional<double> velocity, std::function<void()> arrive);
    void movePlayerTo(double y);
    bool isDraggedFromBar() const { return drag_->view() == bar_.lock().get(); }

    std::weak_ptr<UIViewController> host_;
    std::weak_ptr<PlayerBar> bar_;
    std::shared_ptr<NowPlayingScreen> player_; // while its view is in the host's
    GesturePtr drag_;
    GesturePtr tap_;
    Place place_ = Place::Out;
    bool isIn_ = false; // or on its way in
    Lifetime sliding_;
};
