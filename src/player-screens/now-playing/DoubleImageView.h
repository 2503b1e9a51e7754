/*
 * Changes pictures with two image views that are kept for good and only trade contents. The old
 * picture moves from the next view into the previous one, both are set to their starting places,
 * and one animation shifts them together by the width of the view.
 */
#pragma once

#include "platform/ui/views/UIImageView.h"
#include "player-screens/now-playing/MusicPlayerView.h"

// A picture that fills the view, and that the next one pushes out to the side.
class DoubleImageView : public UIView {
public:
    void init() override {
        UIView::init();
        setClipsToBounds(true);
        for (auto *view : {&previous_, &next_}) {
            *view = add<UIImageView>(bounds());
            (*view)->setContentMode(ContentMode::Fill);
            (*view)->setClipsToBounds(true);
            (*view)->setAutoresizing(Flexible::Width | Flexible::Height);
        }
    }

    const UIImageView &previousImageView() const { return *previous_; }
    const UIImageView &nextImageView() const { return *next_; }

    void appear(const UIImage &picture, PictureDirection direction) {
        // The direction's number gives the sign. With the value 1 and a width of 320, the new
        // picture starts at -320 and ends at 0 while the old one ends at 320; with 0 nothing moves
        // and the old picture is dropped at once.
        const double way = static_cast<int>(direction) * bounds().width();
        // A fresh lifetime cuts off the completion of a slide still under way, which would
        // otherwise clear the previous picture in the middle of this one.
        sliding_ = {};
        previous_->setImage(way == 0 ? UIImage() : next_->image());
        previous_->setFrame(bounds());
        next_->setImage(picture);
        next_->setFrame(bounds().translated(-way, 0));
        const auto slide = [&] {
            previous_->setFrame(bounds().translated(way, 0));
            next_->setFrame(bounds());
        };
        UIView::animate(0.5, slide, {sliding_, [this](bool) { previous_->setImage({}); }}, Curve::Linear);
    }

private:
    std::shared_ptr<UIImageView> previous_;
    std::shared_ptr<UIImageView> next_;
    Lifetime sliding_;
};
