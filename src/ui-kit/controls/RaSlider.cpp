/*
 * Builds a slider from picture views and turns a drag of the thumb into a value. Setters and drags
 * both store a share from 0 to 1 in a layer and then run layoutSubviews, which derives the frames
 * from those shares. dragPoint_ holds the finger's last place and is set only while a drag lasts;
 * meanwhile setProgress1Value is ignored, so playback cannot pull the thumb from under the finger.
 * Touch handlers are called directly, while receivers get their values through the run loop.
 */
#include "ui-kit/controls/RaSlider.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/views/UIImageView.h"

#include <algorithm>
#include <cmath>

namespace {

void setImageOf(UIImageView &view, const UIImage &image, ControlState state) {
    // Other states have no picture here and are ignored.
    if (state == ControlState::Normal)
        view.setImage(image);
    else if (state == ControlState::Highlighted)
        view.setHighlightedImage(image);
}

} // namespace

void RaSlider::init() {
    UIControl::init();
    track_ = add<UIImageView>({});
    for (auto &layer : layers_)
        layer.view = add<UIImageView>({});
    thumb_ = add<UIImageView>({});
}

void RaSlider::setSliderStyle(Style style) {
    style_ = style;
    layoutSubviews();
}

void RaSlider::setBackgroundImage(const UIImage &image, ControlState state) {
    setImageOf(*track_, image, state);
}

void RaSlider::setProgress1Image(const UIImage &image, ControlState state) {
    setImageOf(*layers_[0].view, image, state);
}

void RaSlider::setProgress2Image(const UIImage &image, ControlState state) {
    setImageOf(*layers_[1].view, image, state);
}

void RaSlider::setProgress3Image(const UIImage &image, ControlState state) {
    setImageOf(*layers_[2].view, image, state);
}

void RaSlider::setThumbImage(const UIImage &image, ControlState state) {
    setImageOf(*thumb_, image, state);
    layoutSubviews();
}

void RaSlider::setProgress1Value(double value) {
    if (!isMovingPosition())
        setValue(layers_[0], value);
}

void RaSlider::setValue(Layer &layer, double value) {
    // The value is dropped, not kept for later, so a layer needs its picture first. NaN is refused
    // because clamp would let it through.
    if (layer.view->image().isNull() || std::isnan(value))
        return;
    layer.value = std::clamp(value, 0.0, 1.0);
    layoutSubviews();
}

void RaSlider::addTarget(const Owner &owner, ValueHandler ongoing, ValueHandler finished) {
    receivers_.push_back({{owner, std::move(ongoing)}, {owner, std::move(finished)}});
}

void RaSlider::setTouchTarget(const Owner &owner, std::function<void()> began, std::function<void()> moved,
                              std::function<void()> ended) {
    touchBegan_ = {owner, std::move(began)};
    touchMoved_ = {owner, std::move(moved)};
    touchEnded_ = {owner, std::move(ended)};
}

// Where things are

QSizeF RaSlider::thumbSize() const {
    // Transposing turns the length into the extent across the slider: 30 for a horizontal one of
    // 200 x 30.
    const double thickness = along(bounds().size().transposed());
    const auto picture = thumb_->image().size();
    // The picture sets the size only if its area is at least that of the square. At thickness 30,
    // one of 20 x 20 gets a thumb of 30 x 30.
    const bool large = !picture.isEmpty() && picture.width() * picture.height() >= thickness * thickness;
    return large ? picture : QSizeF(thickness, thickness);
}

double RaSlider::thumbLength() const {
    // Without a picture the thumb takes nothing from the travel, though thumbSize still gives it a
    // square to be touched.
    return thumb_->image().isNull() ? 0 : along(thumbSize());
}

double RaSlider::travel() const {
    return std::max(0.0, along(bounds().size()) - thumbLength());
}

void RaSlider::layoutSubviews() {
    const auto size = bounds().size();
    const auto fill = [&](const Layer &layer, double length) {
        // Tests whether a value was ever set; a value of 0 passes.
        length = layer.value ? std::clamp(length, 0.0, along(size)) : 0;
        layer.view->setFrame(horizontal() ? QRectF(0, 0, length, size.height())
                                          : QRectF(0, size.height() - length, size.width(), length));
    };
    track_->setFrame(bounds());
    const double reached = progress1Value() * travel();
    // The first layer ends under the middle of the thumb: with 200 of length and a thumb of 30, a
    // half gives 85 + 15 = 100.
    fill(layers_[0], reached + thumbLength() / 2);
    for (const auto &layer : {layers_[1], layers_[2]})
        fill(layer, layer.value.value_or(0) * along(size) - (horizontal() ? 0 : thumbLength()));

    const auto thumb = thumbSize();
    // A thumb thicker than the slider sticks out equally on both sides: 40 on 30 gives 5 each.
    const auto overhang = (thumb - size).expandedTo({0, 0}) / 2;
    thumb_->setFrame(
        {horizontal() ? QPointF(reached, -overhang.height()) : QPointF(-overhang.width(), travel() - reached),
         thumb});
}

bool RaSlider::pointInside(QPointF point) const {
    // Takes in the parts of the thumb that stick out, which plain bounds would leave untouchable.
    QRectF grown({}, bounds().size().expandedTo(thumbSize()));
    grown.moveCenter(bounds().center());
    return grown.contains(point);
}

// The finger. The views around the slider hear of it too, as they do over any plain view.

bool RaSlider::followsDrags() const {
    // One that nobody listens to is a bar, and lets a list scroll.
    return !receivers_.empty() || touchBegan_ || touchMoved_ || touchEnded_;
}

AccessibleElement RaSlider::accessibleElement() {
    constexpr double Percent = 100;
    const double value = std::round(progress1Value() * Percent);
    if (!followsDrags())
        return {.role = QAccessible::StaticText, .name = QString::number(value) + u'%'};
    // Plays a whole drag in one go, in the order a finger would cause, but without an ongoing
    // report. dragPoint_ stays unset, as the setter would otherwise refuse the value.
    const auto dragTo = [this](double percent) {
        touchBegan_();
        setProgress1Value(percent / Percent);
        touchMoved_();
        report(&Receiver::finished);
        touchEnded_();
    };
    return {.role = QAccessible::Slider,
            .name = thumb_->image().text(),
            .value = QString::number(value) + u'%',
            .isEnabled = enabled(),
            .scale = {{value, 0, Percent, 5, {weak(this), dragTo}}}};
}

void RaSlider::touchesBegan(const UITouch &touch) {
    UIView::touchesBegan(touch);
    const auto point = touch.locationIn(*this);
    // A touch beside the thumb leaves dragPoint_ unset, so its moves change nothing.
    if (!enabled() || !thumb_->frame().contains(point))
        return;
    dragPoint_ = point;
    touchBegan_();
}

void RaSlider::touchesMoved(const UITouch &touch) {
    UIView::touchesMoved(touch);
    if (!isMovingPosition())
        return;
    positionChanged(touch.locationIn(*this));
    if (continuous_)
        report(&Receiver::ongoing);
    touchMoved_();
}

void RaSlider::touchesEnded(const UITouch &touch) {
    UIView::touchesEnded(touch);
    if (isMovingPosition()) {
        positionChanged(touch.locationIn(*this));
        report(&Receiver::finished);
    }
    // Cleared after the last step, which needs it, and before the handler, which may then set the
    // first value itself.
    dragPoint_.reset();
    touchEnded_();
}

// The value stays where the drag left it.
void RaSlider::touchesCancelled(const UITouch &touch) {
    UIView::touchesCancelled(touch);
    dragPoint_.reset();
}

void RaSlider::positionChanged(QPointF point) {
    // Needs a drag under way, since the old point is read unchecked.
    const auto step = point - *std::exchange(dragPoint_, point);
    if (travel() <= 0)
        return;
    // Moves by the finger's step and not to its place, so the thumb does not jump when caught off
    // centre. With a travel of 170, a step of 17 adds 0.1; upwards counts as more on a vertical
    // slider, where y grows downwards.
    layers_[0].value =
        std::clamp(progress1Value() + (horizontal() ? step.x() : -step.y()) / travel(), 0.0, 1.0);
    layoutSubviews();
}

void RaSlider::report(Deferred<double> Receiver::*event) {
    // Handler and value are copied now, so a later change of either does not alter this report.
    for (const auto &receiver : receivers_)
        RunLoop::onMain({Unowned, [handler = receiver.*event, value = progress1Value()] { handler(value); }});
}
