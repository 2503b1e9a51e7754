/*
 * Shows one wait box over the key window. showWithText() reuses the view that is already there or
 * adds one, and layoutSubviews() then fits the box around spinner and text. The reference to it is
 * weak, so a view that its window has dropped is simply made anew.
 */
#include "ui-kit/alerts/RaActivityIndicator.h"

#include "platform/core/Singleton.h"
#include "platform/ui/window/UIWindow.h"

namespace {

constexpr double Margin = 8;

// The window owns it.
std::weak_ptr<RaActivityIndicator> &shown() {
    return Singleton<std::weak_ptr<RaActivityIndicator>>::get();
}

} // namespace

void RaActivityIndicator::showWithText(const QString &text) {
    auto *window = UIWindow::keyWindow();
    if (!window)
        return;
    auto view = shown().lock();
    if (!view || view->superview() != window)
        shown() = view = window->add<RaActivityIndicator>(window->bounds());
    view->label_->setText(text);
    // The box is as large as its text, so a new text needs a new layout.
    view->setNeedsLayout();
}

void RaActivityIndicator::dismiss() {
    if (const auto view = std::exchange(shown(), {}).lock())
        view->removeFromSuperview();
}

void RaActivityIndicator::init() {
    UIView::init();
    setAutoresizing(Flexible::Width | Flexible::Height);
    setUserInteractionEnabled(false); // the user goes on meanwhile
    frameView_ = add<UIView>({});
    frameView_->setBackground(QColor::fromRgbF(0.2f, 0.2f, 0.2f, 0.5f));
    frameView_->setCornerRadius(6);
    indicator_ = frameView_->add<UIActivityIndicatorView>({}, UIActivityIndicatorView::LargeWhite);
    indicator_->startAnimating();
    label_ = frameView_->add<UILabel>({}, systemFont(17), Qt::white, Alignment::Center);
}

void RaActivityIndicator::layoutSubviews() {
    UIView::layoutSubviews();
    // In a window 320 wide the text gets at most 288 and the box 304, which leaves 8 on each side.
    const auto text =
        textSize(label_->text(), label_->font()).boundedTo(bounds().size() - QSizeF(4 * Margin, 0));
    const auto spinner = indicator_->frame().size();
    const double width = std::max(text.width(), spinner.width()) + 2 * Margin;
    // Three margins: over the spinner, between the two and under the text. A spinner of 37 and a
    // text of 20 give 81.
    frameView_->setBounds({0, 0, width, text.height() + spinner.height() + 3 * Margin});
    frameView_->setCenter(bounds().center());
    indicator_->setFrame({QPointF((width - spinner.width()) / 2, Margin), spinner});
    label_->setFrame({QPointF((width - text.width()) / 2, spinner.height() + 2 * Margin), text});
}
