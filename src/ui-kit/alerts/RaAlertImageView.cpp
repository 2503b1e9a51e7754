/*
 * Fills a window or a part of a page with a picture, texts above it and a button below. The
 * setters that change a text or the button's picture ask for a new layout, and layoutSubviews()
 * shares out the height by what is there. show() puts the view in the key window; the button
 * removes it, and so does Escape when the view lies directly in the window.
 */
#include "ui-kit/alerts/RaAlertImageView.h"

#include "platform/core/Bundle.h"
#include "platform/ui/window/UIWindow.h"
#include "themes/SkinColors.h"

namespace {
constexpr double Margin = 20;
constexpr double EdgeDistance = 40; // of the title from the top, and of the button from the bottom
constexpr QSizeF PlainButtonSize(140, 40);
} // namespace

std::shared_ptr<RaAlertImageView> RaAlertImageView::createWithImage(const UIImage &image,
                                                                    const UIImage &buttonImage) {
    auto view = make<RaAlertImageView>({0, 0, 320, 480});
    view->setImage(image);
    view->setButtonImage(buttonImage);
    return view;
}

void RaAlertImageView::init() {
    UIView::init();
    const auto colors = SkinColors::light();
    setBackground(QColor(Qt::white));
    imageView_ = add<UIImageView>({});
    imageView_->setContentMode(ContentMode::Fit);
    titleLabel_ = add<UILabel>({}, systemFont(20, true), colors.text, Alignment::Center);
    messageLabel_ = add<UILabel>({}, systemFont(15), colors.secondaryText, Alignment::Center);
    for (const auto &label : {titleLabel_, messageLabel_}) {
        label->setNumberOfLines(0);
        label->setLineBreak(LineBreak::Word);
    }
    sureButton_ = add<UIButton>({QPointF(), PlainButtonSize});
    sureButton_->setTitle(Bundle::text("Sure"));
    sureButton_->setTitleColor(colors.onAccent);
    sureButton_->setBackground(colors.accent);
    // Half of the height, 20, makes the ends round.
    sureButton_->setCornerRadius(PlainButtonSize.height() / 2);
    sureButton_->addTarget(weak(this), [this](UIControl &) { removeFromSuperview(); });
}

void RaAlertImageView::setTitle(const QString &title) {
    titleLabel_->setText(title);
    setNeedsLayout();
}

void RaAlertImageView::setMessage(const QString &message) {
    messageLabel_->setText(message);
    setNeedsLayout();
}

void RaAlertImageView::setButtonImage(const UIImage &image) {
    if (image.isNull())
        return;
    // The word goes before sizeToFit(), so that the button takes the size of the picture alone.
    sureButton_->setTitle({});
    sureButton_->setBackground({});
    sureButton_->setImage(image);
    sureButton_->sizeToFit();
    setNeedsLayout();
}

void RaAlertImageView::show() {
    auto *window = UIWindow::keyWindow();
    if (!window)
        return;
    setFrame(window->bounds());
    setAutoresizing(Flexible::Width | Flexible::Height);
    window->addSubview(weak(this).lock());
    layoutIfNeeded();
}

bool RaAlertImageView::escapePressed() {
    // show() makes the window itself the superview; under any other superview the key is passed
    // on.
    if (superview() != window()) // a part of its owner's page
        return UIView::escapePressed();
    removeFromSuperview();
    return true;
}

void RaAlertImageView::layoutSubviews() {
    UIView::layoutSubviews();
    const auto size = bounds().size();
    const double width = size.width() - 2 * Margin;
    double bottom = 0; // of the texts
    for (const auto &label : {titleLabel_, messageLabel_}) {
        if (label->text().isEmpty())
            continue;
        // A title 24 high lies from 40 to 64; a message then starts at 74, or at 40 if there is no
        // title.
        label->setFrame({Margin, std::max(bottom, EdgeDistance), width,
                         textSize(label->text(), label->font(), {width, 0}).height()});
        bottom = label->frame().bottom() + Margin / 2;
    }
    // The same strip is kept free above and below, so the picture stays centred: 80 for the plain
    // button without texts, more if the texts reach further down.
    const double clear = std::max(bottom, EdgeDistance + sureButton_->frame().height());
    imageView_->setFrame(bounds().adjusted(0, clear, 0, -clear));
    sureButton_->setCenter(
        {size.width() / 2, size.height() - EdgeDistance - sureButton_->frame().height() / 2});
}
