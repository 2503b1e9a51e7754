/*
 * Shows a short text in a box that fades in and out, and apart from it a wait overlay. The static
 * calls set text and time on the one shared toast through prepared(); all ways of showing meet in
 * show(), which measures the text, places the box and starts the timer. The timer or a tap leads
 * to hideAnimation(), whose end calls dismissToast(). alpha() tells the end of a fade whether the
 * toast has been shown again meanwhile.
 */
#include "ui-kit/alerts/RaToast.h"

#include "platform/core/RunLoop.h"
#include "platform/core/Singleton.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "platform/ui/window/UIWindow.h"

#include <cmath>

namespace {

constexpr double TextWidth = 180;
constexpr double OneLineWidth = 260; // rather than a second line with a word or two
constexpr QSizeF LargePadding(30, 20);
constexpr QSizeF LargeAtLeast(150, 83);
constexpr QSizeF SmallPadding(10, 5);
constexpr double FadeSeconds = 0.3;
constexpr double FlashAlpha = 0.7; // from which a replaced text comes up again

struct SharedToast {
    ~SharedToast() {
        // The toast's superview holds it too, so dropping the pointer alone would leave it on
        // screen.
        toast->dismissToast();
        toast->hideWaitAnim();
    }
    const std::shared_ptr<RaToast> toast = make<RaToast>({0, 0, 150, 80});
};

} // namespace

RaToast &RaToast::sharedInstance() {
    return *Singleton<SharedToast>::get().toast;
}

RaToast &RaToast::prepared(const QString &text, double seconds) {
    auto &toast = sharedInstance();
    // Both come before the showing, as show() measures the text and starts the timer from
    // seconds_.
    toast.setText(text);
    toast.setDuration(seconds);
    return toast;
}

RaToast &RaToast::showWithText(const QString &text, double seconds) {
    prepared(text, seconds).showToast();
    return sharedInstance();
}

RaToast &RaToast::showWithText(const QString &text, UIView &in, double seconds) {
    prepared(text, seconds).showInView(in);
    return sharedInstance();
}

RaToast &RaToast::showWithTextTopOffset(const QString &text, double offset, double seconds) {
    prepared(text, seconds).showFromTopOffset(offset);
    return sharedInstance();
}

RaToast &RaToast::showWithTextBottomOffset(const QString &text, double offset, double seconds) {
    prepared(text, seconds).showFromBottomOffset(offset);
    return sharedInstance();
}

void RaToast::init() {
    UIButton::init();
    setBackground(QColor::fromRgbF(0, 0, 0, 0.7f));
    setCornerRadius(8);
    setBorder(1, QColor(255, 255, 255, 40)); // or it would be lost on a dark skin
    setAlpha(0);
    text_ = add<UILabel>(bounds(), systemFont(17, true), Qt::white, Alignment::Center);
    text_->setNumberOfLines(0);
    text_->setLineBreak(LineBreak::Word);
    addTarget(weak(this), [this](UIControl &) { hideAnimation(); });
}

void RaToast::showToast() {
    show(UIWindow::keyWindow(), Place::Middle);
}

void RaToast::showInView(UIView &view) {
    show(&view, Place::Middle);
}

void RaToast::showFromTopOffset(double offset) {
    show(UIWindow::keyWindow(), Place::Top, offset);
}

void RaToast::showFromBottomOffset(double offset) {
    show(UIWindow::keyWindow(), Place::Bottom, offset);
}

void RaToast::show(UIView *in, Place place, double offset) {
    if (!in)
        return;
    // A text 230 wide stays on one line; one of 300 is wrapped at 180 instead.
    const bool isOneLine = textSize(text_->text(), text_->font()).width() <= OneLineWidth;
    const auto measured = textSize(text_->text(), text_->font(), {isOneLine ? OneLineWidth : TextWidth, 0});
    const QSizeF text(std::ceil(measured.width()), std::ceil(measured.height()));
    // A text of 100 by 21 makes a box of 150 by 83 in the middle, but of 110 by 26 near an edge.
    const auto size =
        place == Place::Middle ? (text + LargePadding).expandedTo(LargeAtLeast) : text + SmallPadding;
    const auto area = in->bounds();
    const double y = place == Place::Top      ? area.top() + offset
                     : place == Place::Bottom ? area.bottom() - offset
                                              : area.center().y();
    setFrame(
        {QPointF(std::round(area.center().x() - size.width() / 2), std::round(y - size.height() / 2)), size});
    text_->setFrame({QPointF(size.width() - text.width(), size.height() - text.height()) / 2, text});
    // The margin on the side that the toast hangs from stays fixed when the parent is resized; in
    // the middle all four give way.
    setAutoresizing((Flexible::LeftMargin | Flexible::RightMargin)
                        .setFlag(Flexible::TopMargin, place != Place::Top)
                        .setFlag(Flexible::BottomMargin, place != Place::Bottom));
    in->addSubview(weak(this).lock());

    // A toast in full view drops to 0.7 and comes up again, so that a new text is noticed; one at
    // 0.2 rises from there.
    setAlpha(std::min(alpha(), FlashAlpha));
    animate(FadeSeconds, [this] { setAlpha(1); });
    // The old timer goes first, or it would cut the new text short.
    hiding_ = {};
    if (seconds_ > 0)
        hiding_ = RunLoop::after(Milliseconds(std::llround(seconds_ * 1000)), [this] { hideAnimation(); });
}

void RaToast::hideAnimation() {
    hiding_ = {};
    const auto faded = [this](bool) {
        if (alpha() == 0) // else it has been shown again
            dismissToast();
    };
    animate(FadeSeconds, [this] { setAlpha(0); }, {weak(this), faded});
}

void RaToast::dismissToast() {
    hiding_ = {};
    setAlpha(0);
    // Last, as the superview may hold the only reference to the toast.
    removeFromSuperview();
}

AccessibleElement RaToast::accessibleElement() {
    return {.role = QAccessible::Notification, .name = text_->text()};
}

bool RaToast::pointInside(QPointF point) const {
    if (!UIButton::pointInside(point))
        return false;
    const auto siblings = superview() ? superview()->subviews() : std::vector<ViewPtr>();
    const auto self = std::ranges::find(siblings, this, &ViewPtr::get);
    // Goes down from the view right beneath: the first one hit decides. A control there gets the
    // tap, anything else leaves it to the toast.
    for (auto below = std::make_reverse_iterator(self); below != siblings.rend(); ++below)
        if (const auto *hit = (*below)->hitTest(convertPoint(point, below->get())))
            return !dynamic_cast<const UIControl *>(hit);
    return true;
}

void RaToast::showWaitAnim(const QString &text) {
    auto *window = UIWindow::keyWindow();
    if (!window)
        return;
    // An overlay in the key window is kept and only changes its words.
    if (!wait_ || wait_->window() != window) {
        wait_ = make<ProgressOverlay>({});
        wait_->show(*window);
    }
    wait_->setText(text);
}

void RaToast::hideWaitAnim() {
    if (const auto wait = std::exchange(wait_, nullptr))
        wait->hide();
}
