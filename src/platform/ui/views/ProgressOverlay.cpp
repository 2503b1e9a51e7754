/*
 * Lays a dark box with a spinner and perhaps a text over another view, and fades it in and out.
 * The size of the box follows from the text, so a new text asks for a layout. hide() leaves the
 * fading to a timer in hiding_, and show() drops that timer first, so that an earlier hide()
 * cannot take away an overlay that is wanted again.
 */
#include "platform/ui/views/ProgressOverlay.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double Margin = 20;
constexpr double Smallest = 100;
constexpr double Widest = 260;
constexpr double FadeSeconds = 0.25;

} // namespace

void ProgressOverlay::init() {
    UIView::init();
    setAutoresizing(Flexible::Width | Flexible::Height);
    box_ = make<UIView>({0, 0, Smallest, Smallest});
    box_->setBackground(QColor(0, 0, 0, 200));
    box_->setCornerRadius(10);
    box_->setBorder(1, QColor(255, 255, 255, 40)); // or it would be lost on a dark ground
    spinner_ = make<UIActivityIndicatorView>({}, UIActivityIndicatorView::LargeWhite);
    label_ = make<UILabel>({});
    label_->setFont(systemFont(15, true));
    label_->setTextColor(Qt::white);
    label_->setAlignment(Alignment::Center);
    // Any number of lines, to match layoutSubviews(), which measures the text with a limit on its
    // width only.
    label_->setNumberOfLines(0);
    label_->setLineBreak(LineBreak::Word);
    box_->addSubview(spinner_);
    box_->addSubview(label_);
    addSubview(box_);
}

void ProgressOverlay::setText(const QString &text) {
    label_->setText(text);
    setNeedsLayout();
}

void ProgressOverlay::layoutSubviews() {
    UIView::layoutSubviews();
    const auto text = textSize(label_->text(), label_->font(), {Widest - 2 * Margin, 0});
    const auto spinner = spinner_->frame().size();
    // For a text of 150.4 x 18 and a spinner of 37 x 37, the box is 151 + 40 = 191 wide and 37 +
    // 28 + 40 = 105 high; the spinner starts at 20, the text at 67. Rounding the width up keeps
    // the label from being narrower than its text and wrapping it anew.
    const double width = std::max(Smallest, std::ceil(text.width()) + 2 * Margin);
    const double textHeight = text.height() > 0 ? text.height() + Margin / 2 : 0;
    const double height = std::max(Smallest, spinner.height() + textHeight + 2 * Margin);
    const auto middle = bounds().center();
    box_->setFrame({std::round(middle.x() - width / 2), std::round(middle.y() - height / 2), width, height});
    spinner_->setFrame(
        {QPointF((width - spinner.width()) / 2, (height - spinner.height() - textHeight) / 2), spinner});
    label_->setFrame({Margin, spinner_->frame().bottom() + Margin / 2, width - 2 * Margin, text.height()});
}

AccessibleElement ProgressOverlay::accessibleElement() {
    return {.role = QAccessible::Notification, .name = text().isEmpty() ? Bundle::text("loading") : text()};
}

void ProgressOverlay::show(UIView &over) {
    hiding_ = {};
    setFrame(over.bounds());
    spinner_->startAnimating();
    // An overlay caught while fading out goes on from its present alpha instead of blinking. This
    // must be asked before addSubview(), after which there is always a superview.
    setAlpha(superview() ? alpha() : 0);
    over.addSubview(std::static_pointer_cast<UIView>(shared_from_this()));
    animate(FadeSeconds, [this] { setAlpha(1); });
}

void ProgressOverlay::hide(double delay) {
    if (!superview())
        return;
    // self keeps the overlay alive until the timer fires. A second call replaces the timer, so the
    // delay starts afresh.
    hiding_ = RunLoop::after(Milliseconds(std::llround(delay * 1000)), [this, self = shared_from_this()] {
        animate(FadeSeconds, [this] { setAlpha(0); }, {weak(this), [this](bool finished) {
                                                           // A fade that was cut short, as by a new show(),
                                                           // must not remove the overlay.
                                                           if (finished)
                                                               removeFromSuperview();
                                                       }});
    });
}
