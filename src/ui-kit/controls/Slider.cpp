/*
 * Places four pictures from two fractions: value_ sets the thumb and the end of the played part,
 * value2_ the end of the buffered one. A new frame, style, thumb picture or value_ leads to
 * refreshThumbRect, which works out the layout afresh from bounds(). A touch runs through
 * beginTouch, drag and endTouch, and thumbOffset_ is set only while the thumb is held. A change
 * made through accessibility runs the same three, so the delegate hears it like a finger.
 */
#include "ui-kit/controls/Slider.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/views/UIImageView.h"

#include <cmath>

namespace {

constexpr double ThumbGlideSeconds = 0.2;

void setSliderPicture(UIImageView &view, const UIImage &image, ControlState state) {
    // States other than Normal share the one highlighted picture, so the last such call wins.
    if (state == ControlState::Normal)
        view.setImage(image);
    else
        view.setHighlightedImage(image);
}

bool isFraction(double value) {
    return value >= 0 && value <= 1;
}

} // namespace

void Slider::init() {
    UIControl::init();
    setClipsToBounds(true);
    track_ = add<UIImageView>({});
    buffered_ = addPart();
    played_ = addPart();
    thumb_ = add<UIImageView>({});
}

Slider::Part Slider::addPart() {
    const auto clipped = add<UIView>({});
    clipped->setClipsToBounds(true);
    clipped->setUserInteractionEnabled(false);
    return {clipped, clipped->add<UIImageView>({})};
}

void Slider::setFrame(const QRectF &frame) {
    UIControl::setFrame(frame);
    refreshThumbRect();
}

void Slider::setStyle(Style style) {
    style_ = style;
    refreshThumbRect();
}

UIImage Slider::stretchable(const UIImage &image) const {
    // The caps leave one column and one row to stretch: a 20 by 10 picture has cap 5 and rest 14
    // by 4, and 20 - 5 - 14 = 1, as 10 - 5 - 4 = 1.
    const double cap = std::floor(std::min(image.size().width(), image.size().height()) / 2);
    const auto rest = image.size() - QSizeF(cap + 1, cap + 1);
    return useStrenchedImage_ ? image.resizable({cap, cap, rest.width(), rest.height()}) : image;
}

void Slider::setTrackImage(const UIImage &image, ControlState state) {
    setSliderPicture(*track_, stretchable(image), state);
}

void Slider::setTrackStreamImage(const UIImage &image, ControlState state) {
    setSliderPicture(*played_.picture, stretchable(image), state);
}

void Slider::setTrackStreamImage2(const UIImage &image, ControlState state) {
    setSliderPicture(*buffered_.picture, image, state);
}

void Slider::setThumbImage(const UIImage &image, ControlState state) {
    setSliderPicture(*thumb_, image, state);
    refreshThumbRect();
}

void Slider::setValue(double value) {
    if (!isFraction(value) || value == value_)
        return;
    // A step of a point or so needs no glide, and a song's gauge makes one every second.
    const bool isFar = std::abs(value - value_) * length() > 3;
    // isFar needs the old value_, so it is worked out first. On a length of 200, 0.50 to 0.51 is 2
    // points and jumps; 0.50 to 0.52 is 4 and glides.
    value_ = value;
    if (isFar && window())
        UIView::animate(ThumbGlideSeconds, [this] { refreshThumbRect(); });
    else
        refreshThumbRect();
}

void Slider::setValue2(double value) {
    if (!isFraction(value))
        return;
    value2_ = value;
    reveal(buffered_, value2_ * length());
}

double Slider::length() const {
    return style_ == Style::Horizontal ? bounds().width() : bounds().height();
}

double Slider::thickness() const {
    return style_ == Style::Horizontal ? bounds().height() : bounds().width();
}

double Slider::along(QPointF point) const {
    return style_ == Style::Horizontal ? point.x() : length() - point.y();
}

// The middle of the thumb keeps half a thumb from either end. With length 200 and thickness 20,
// value 0 gives 10, 0.25 gives 55 and 1 gives 190; without a thumb picture 0.25 gives 50.
double Slider::thumbCenter() const {
    const double side = thumb_->image().isNull() ? 0 : thickness();
    return side / 2 + value_ * std::max(0.0, length() - side);
}

QRectF Slider::thumbRect() const {
    const double side = thickness();
    return style_ == Style::Horizontal ? QRectF(thumbCenter() - side / 2, 0, side, side)
                                       : QRectF(0, length() - thumbCenter() - side / 2, side, side);
}

void Slider::refreshThumbRect() {
    track_->setFrame(bounds());
    reveal(buffered_, value2_ * length());
    reveal(played_, thumbCenter());
    thumb_->setFrame(thumbRect());
}

void Slider::reveal(const Part &part, double extent) const {
    // The picture is shifted back by as much as its window is moved, so it stays still while the
    // window grows. In a vertical slider of length 200, an extent of 50 puts the window at y = 150
    // and the picture at -150.
    const auto shown = style_ == Style::Horizontal ? QRectF(0, 0, extent, thickness())
                                                   : QRectF(0, length() - extent, thickness(), extent);
    part.window->setFrame(shown);
    part.picture->setFrame(bounds().translated(-shown.topLeft()));
}

void Slider::hold(std::optional<double> thumbOffset) {
    thumbOffset_ = thumbOffset;
    for (const auto &picture : {track_, buffered_.picture, played_.picture, thumb_})
        picture->setHighlighted(isDragingThumb());
}

void Slider::beginTouch(std::optional<double> thumbOffset) {
    isTouched_ = true;
    const auto delegate = delegate_.lock();
    if (const auto watcher = touchDelegate_.lock())
        watcher->touchBegan();
    if (delegate)
        delegate->sliderTouchBegin(*this);
    if (!thumbOffset)
        return;
    hold(thumbOffset);
    if (delegate)
        delegate->sliderThumbHoldBegin(*this);
}

void Slider::drag(double value) {
    value_ = std::clamp(value, 0.0, 1.0);
    refreshThumbRect();
    if (const auto delegate = delegate_.lock())
        delegate->positionChanged(*this, value_);
}

void Slider::touchesBegan(const UITouch &touch) {
    const auto point = touch.locationIn(*this);
    if (enabled())
        beginTouch(thumbRect().contains(point) ? std::optional(along(point) - thumbCenter()) : std::nullopt);
}

void Slider::touchesMoved(const UITouch &touch) {
    const double side = thumb_->image().isNull() ? 0 : thickness();
    // Undoes thumbCenter: with length 200, thickness 20 and a finger at 104 that took the thumb 4
    // past its middle, (104 - 4 - 10) / 180 = 0.5. A slider no longer than its thumb would divide
    // by zero or less.
    if (thumbOffset_ && length() > side)
        drag((along(touch.locationIn(*this)) - *thumbOffset_ - side / 2) / (length() - side));
}

AccessibleElement Slider::accessibleElement() {
    constexpr double Percent = 100;
    const auto dragTo = [this](double percent) {
        // 0 is an offset, the middle of the thumb, and not the lack of one, so this counts as a
        // hold and ends in valueChanged.
        beginTouch(0);
        drag(percent / Percent);
        endTouch(true);
    };
    return {.role = QAccessible::Slider,
            .name = thumb_->image().text(),
            .value = QString::number(std::lround(value_ * Percent)) + u'%',
            .isEnabled = enabled(),
            .scale = {{value_ * Percent, 0, Percent, 5, {weak(this), dragTo}}}};
}

void Slider::endTouch(bool lifted) {
    // A touch that began while the slider was disabled was never announced, so its end is not
    // either.
    if (!std::exchange(isTouched_, false))
        return;
    // Read before hold clears it.
    const bool wasHeld = isDragingThumb();
    hold({});
    if (const auto watcher = touchDelegate_.lock())
        watcher->touchEnd();
    const auto delegate = delegate_.lock();
    if (!delegate)
        return;
    // A lift after a hold brings sliderTouchEnd, valueChanged and sliderThumbHoldEnd, in this
    // order. A lift beside the thumb, or after letGoOfThumb, brings the first alone; a cancel
    // brings the first and the last, held or not.
    delegate->sliderTouchEnd(*this);
    if (wasHeld && lifted)
        delegate->valueChanged(*this, value_);
    if (wasHeld || !lifted)
        delegate->sliderThumbHoldEnd(*this);
}
