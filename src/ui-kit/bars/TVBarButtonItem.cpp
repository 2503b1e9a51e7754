/*
 * Keeps a bar button's title and pictures and pushes them into the button that shows it now. The
 * link to that button is weak, so once it has gone the setters only store.
 */
#include "ui-kit/bars/TVBarButtonItem.h"

#include "platform/ui/controls/UIButton.h"

void TVBarButtonItem::setTitle(const QString &title) {
    title_ = title;
    dressButton();
}

void TVBarButtonItem::setImage(const UIImage &image) {
    image_ = image;
    dressButton();
}

void TVBarButtonItem::setHighlightImage(const UIImage &image) {
    highlightImage_ = image;
    dressButton();
}

void TVBarButtonItem::setBarButton(const std::shared_ptr<UIButton> &button) {
    barButton_ = button;
    dressButton();
}

void TVBarButtonItem::dressButton() const {
    const auto button = barButton();
    if (!button)
        return;
    // Empty values are passed on too, so a reused button keeps nothing of its former item.
    button->setTitle(title_);
    button->setBackgroundImage(image_);
    button->setBackgroundImage(highlightImage_, ControlState::Highlighted);
}
