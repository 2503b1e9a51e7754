/*
 * Collects menu rows and presents them over a canvas as a rising list, a rising grid or a
 * drop-down list. The menu asks this object for its rows by index through the delegate methods,
 * while the menu's height is worked out from their count before it is shown. So the rows must be
 * added before a menu is opened, and stay in the list until handleCommand empties it for the next
 * one.
 */
#include "ui-kit/menus/BaseAccessoryOperation.h"

#include "foundation/device/DeviceFacts.h"
#include "ui-kit/UiKitServices.h"

#include <cmath>

namespace {

constexpr int MostRows = 6; // more of them scroll
constexpr double RowHeight = 50;
constexpr double CellSize = 80;
constexpr double LineSpace = 12;
constexpr double RoomBeside = 44; // for the tap that sends a menu away, when it would cover all
constexpr double PadCardWidth = 360;
constexpr double DropDownWidth = 190;
constexpr double DropDownMargin = 10; // to the edge of the canvas, and above the rows for the tip

} // namespace

void BaseAccessoryOperation::addMenuItemDescWithTitle(const QString &title, int command, const UIImage &image,
                                                      const UIImage &rightImage, MenuItemState state) {
    items_.push_back({title, command, image, rightImage, state});
}

std::optional<MenuItemDescription> BaseAccessoryOperation::descriptionAtIndex(ContextMenu &, int index) {
    if (index < 0 || index >= count())
        return std::nullopt;
    return items_[static_cast<std::size_t>(index)];
}

ContextMenuPtr BaseAccessoryOperation::makeMenu(ContextMenu::Style style, double rowHeight) {
    auto menu = make<ContextMenu>({}, canvas_, style);
    menu->setBackground(QColor::fromRgbF(0, 0, 0, 0.4f));
    // The menu gets a weak pointer, so it doesn't keep this object alive; whoever made the object
    // has to hold it while the menu is open.
    menu->setDelegate(weak(this));
    menu->setRowHeight(rowHeight);
    return menu;
}

void BaseAccessoryOperation::raise(ContextMenu &menu, double height) {
    const auto canvas = menu.bounds().size();
    // On a canvas 568 high, a menu that wants 600 gets 524.
    if (height >= canvas.height())
        height = canvas.height() - RoomBeside;
    if (deviceFacts().isPad && canvas.width() > 2 * PadCardWidth) { // a few words would be lost in such rows
        // A menu 300 high on a canvas of 1024 by 768 becomes a card at (332, 234). The frame and
        // the style have to be set before show, which reads both.
        menu.setVisbleFrame({std::round((canvas.width() - PadCardWidth) / 2),
                             std::round((canvas.height() - height) / 2), PadCardWidth, height});
        menu.setAnimationStyle(ContextMenu::AnimationStyle::Fade);
    } else {
        menu.setVisbleFrame({0, canvas.height() - height, canvas.width(), height});
        menu.setAnimationStyle(ContextMenu::AnimationStyle::Push);
    }
    menu.show();
}

ContextMenuPtr BaseAccessoryOperation::popupRowContextMenu(const QString &title, int tag) {
    auto menu = makeMenu(ContextMenu::Style::List, RowHeight);
    menu->setTag(tag);
    menu->setMenuTitle(title, 55);
    // Four rows with a title make 206 + 50 = 256; from seven rows on the list keeps a height of
    // 303, plus the 50 for a title, and scrolls.
    raise(*menu, (count() <= MostRows ? RowHeight * count() + 6 : 303) + (title.isEmpty() ? 0 : 50));
    return menu;
}

ContextMenuPtr BaseAccessoryOperation::popGridContextMenu(const QString &title, int tag, int columns) {
    constexpr double TitleHeight = 52;
    // At least one column, since the count is divided by it below.
    columns = std::max(columns, 1);
    // Rounds up, so that a last row that is partly filled counts: 7 items in 3 columns make 3
    // rows.
    const int rows = (count() + columns - 1) / columns;
    auto menu = makeMenu(ContextMenu::Style::Grid, CellSize);
    menu->setTag(tag);
    menu->setGridLineSpace(LineSpace);
    menu->setColumnWidth(CellSize);
    menu->setColumnsPerRow(columns);
    menu->setMenuTitle(title, TitleHeight);
    // Three rows with a title make 36 + 252 + 52 = 340.
    raise(*menu, LineSpace * rows + (rows <= MostRows ? CellSize * rows + LineSpace : 483) +
                     (title.isEmpty() ? 0 : TitleHeight));
    return menu;
}

ContextMenuPtr BaseAccessoryOperation::dropDownListContextMenuAt(QPointF point) {
    auto menu = makeMenu(ContextMenu::Style::List, RowHeight);
    const auto canvas = menu->bounds().size();
    // On a canvas 320 wide the menu starts at x = 120. Three rows make it 160 high, less where the
    // canvas ends sooner.
    menu->setVisbleFrame({canvas.width() - DropDownWidth - DropDownMargin, point.y(), DropDownWidth,
                          std::min(RowHeight * count() + DropDownMargin, canvas.height() - point.y())});
    // Moves the rows down by the 10 points that were added to the height, which leaves that strip
    // to the background picture.
    menu->setContentInset({0, DropDownMargin, 0, 0});
    menu->setBackgroundImage(UIImage::named("bkg_menu_drop_down.png").resizable({0, 22, 0, 0}));
    menu->show();
    return menu;
}

ControllerPtr BaseAccessoryOperation::sharedNavigationController() {
    return uiKitServices().navigationController();
}

ControllerPtr BaseAccessoryOperation::sharedSplitViewController() {
    return uiKitServices().splitViewController();
}
