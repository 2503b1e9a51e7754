/*
 * Lets an item of a collection react to a finger and show its state. A touch that begins on a cell
 * marks it as pressed, and one that ends there goes to the collection's tapped(), which selects
 * it. Headers and footers have no path in pathFor(), so their touches take the ordinary way
 * through UIView.
 */
#include "platform/ui/scrolling/UICollectionReusableView.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/scrolling/UICollectionView.h"

void UICollectionReusableView::init() {
    UIView::init();
    content_ = make<UIView>(bounds());
    addSubview(content_);
}

void UICollectionReusableView::setSelected(bool selected) {
    selected_ = selected;
    showState();
}

void UICollectionReusableView::setHighlighted(bool highlighted) {
    UIView::setHighlighted(highlighted);
    showState();
}

// Selection and highlight share one look, so either of them keeps it on while the other goes.
void UICollectionReusableView::showState() {
    highlightInside(*this, selected_ || highlighted());
}

void UICollectionReusableView::layoutSubviews() {
    UIView::layoutSubviews();
    content_->setFrame(bounds());
}

AccessibleElement UICollectionReusableView::accessibleElement() {
    const auto collection = collection_.lock();
    if (!collection || !collection->pathFor(*this))
        return UIView::accessibleElement();
    return {.role = QAccessible::ListItem, .isPressable = true, .isSelected = selected_};
}

void UICollectionReusableView::touchesBegan(const UITouch &touch) {
    const auto collection = collection_.lock();
    pressed_ = collection && collection->pathFor(*this);
    if (pressed_)
        setHighlighted(true);
    else
        UIView::touchesBegan(touch);
}

void UICollectionReusableView::touchesEnded(const UITouch &touch) {
    // A touch that began while this was no cell was passed on in touchesBegan, so its end is
    // passed on as well.
    if (!std::exchange(pressed_, false))
        return UIView::touchesEnded(touch);
    if (const auto collection = collection_.lock(); collection && touch.chooses(*this))
        collection->tapped(*this);
    // Comes after tapped(), which has selected the item by now: the look stays on instead of going
    // off and on again.
    setHighlighted(false);
}

void UICollectionReusableView::touchesCancelled(const UITouch &touch) {
    if (std::exchange(pressed_, false))
        setHighlighted(false);
    else
        UIView::touchesCancelled(touch);
}
