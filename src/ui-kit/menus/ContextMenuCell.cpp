/*
 * Fills and lays out the row of a list menu and the cell of a grid menu from one
 * MenuItemDescription. A row gets its label in init, so setItem must come later; setItem keeps a
 * copy of the item, which layoutSubviews and accessibleElement read. A grid cell keeps no item and
 * hands everything on to its base class.
 */
#include "ui-kit/menus/ContextMenuCell.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIButton.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

namespace {

constexpr double FontSize = 16;
constexpr double CaptionSize = 14; // in a grid, where five letters must not touch the next five
constexpr double IconSize = 24;
constexpr double ButtonSize = 48;
constexpr double RightMargin = 8;

} // namespace

void ContextMenuCell::init() {
    UITableViewCell::init();
    setSelectedBackgroundView(make<UIView>({}));
    selectedBackgroundView()->setBackground(colors_.pressed);
    label_ = contentView()->add<TVAutoScrollLabel>({}, systemFont(FontSize));
}

// Sets each part anew, absent ones included, so a row that showed another item keeps nothing of
// it: without a right icon the accessory view is taken away. The state only picks the colour of
// the title.
void ContextMenuCell::setItem(const MenuItemDescription &item, const Deferred<> &rightIconClicked) {
    item_ = item;
    const auto color = item.state == MenuItemState::Disabled ? colors_.disabledText
                       : item.state == MenuItemState::Marked ? colors_.markedText
                                                             : colors_.text;
    label_->setText(item.title);
    label_->setTextColor(color);
    imageView().setImage(colors_.icon(item.leftIcon));
    if (item.rightIcon.isNull())
        return setAccessoryView(nullptr);
    const auto button = make<UIButton>({0, 0, ButtonSize, ButtonSize});
    button->setImage(colors_.icon(item.rightIcon));
    button->addTarget(weak(this), [rightIconClicked](UIControl &) { rightIconClicked(); });
    setAccessoryView(button);
}

// With a margin of 16 and a space of 12, a row of 320 by 48 has its icon at x 16, y 12 and its
// title from 52 to 312, or to 264 beside a button. Without an icon the title starts at 16.
void ContextMenuCell::layoutSubviews() {
    UITableViewCell::layoutSubviews();
    const auto size = bounds().size();
    double left = imageMarginLeft_;
    double right = size.width() - RightMargin;
    if (!item_.leftIcon.isNull()) {
        imageView().setFrame({left, (size.height() - IconSize) / 2, IconSize, IconSize});
        left += IconSize + imageTextSpace_;
    }
    if (const auto button = accessoryView()) {
        right -= ButtonSize;
        button->setFrame({right, (size.height() - ButtonSize) / 2, ButtonSize, ButtonSize});
    }
    label_->setFrame({left, 0, right - left, size.height()});
}

// The eye knows it by its colour.
AccessibleElement ContextMenuCell::accessibleElement() {
    auto element = UITableViewCell::accessibleElement();
    if (item_.state == MenuItemState::Marked)
        element.marks.push_back({Bundle::text("Picture_Chosen"), bounds(), true});
    return element;
}

// The item's state and right icon play no part in a grid.
void GridContextMenuCell::setItem(const MenuItemDescription &item, const MenuColors &colors) {
    auto &title = titleLabel();
    title.setText(item.title);
    title.setTextColor(colors.text);
    title.setFont(systemFont(CaptionSize));
    title.setMinimumFontSize(11);
    title.setAlignment(Alignment::Center);
    setImageNormal(colors.icon(item.leftIcon));
    setNormalBackground(Qt::transparent);
    setHighlightBackground(colors.pressed);
}
