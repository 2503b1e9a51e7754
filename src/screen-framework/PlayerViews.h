#pragma once

#include "platform/ui/views/UIView.h"
#include "screen-framework/NRaBaseViewController.h"

// What the frames of screens need of the player's views, which stand on a higher floor.

// The phone's mini bar, or the pad's bar.
class PlayerBar : public UIView {
public:
    virtual void startPlayerBarProgressTimer() = 0;
    virtual void stopPlayerBarProgressTimer() = 0;
    virtual void loadThemElements() = 0;
    // A tap there opens the now-playing screen: it is none of the bar's buttons.
    virtual bool opensPlayerAt(QPointF point) const = 0;
};

class MusicPlayerSlide;

// The one now-playing screen. It stands in no stack: a MusicPlayerSlide brings it in over another screen.
class NowPlayingScreen : public NRaBaseViewController {
public:
    bool isFront() const override;      // it is slid in, or on its way in
    GesturePtr gestureForSuper() const; // the drag that pushes it away; null while it is out
    void slideOut();
    bool escapePressed() override;

private:
    friend class MusicPlayerSlide;

    std::weak_ptr<MusicPlayerSlide> slide_; // the one that brought it in last
};
