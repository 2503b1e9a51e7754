/*
 * Lays a panel of rows or grid cells over a canvas, moves it in and reports a choice to the
 * delegate. init builds the views and puts them on the canvas; the setters then shape the panel,
 * and show places it from their values, so frame, inset and style must be set before it. Rows and
 * Cells fetch the items from the delegate through the menu. Selections, Escape, touches outside
 * and a change of size all end in choose, which starts the closing and then tells the delegate,
 * while hiding_ keeps a second choice out.
 */
#include "ui-kit/menus/ContextMenu.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"
#include "ui-kit/menus/ContextMenuCell.h"
#include "ui-kit/scrolling/GridView.h"

namespace {
constexpr double MoveSeconds = 0.3;
constexpr double FadeSeconds = 0.25;
constexpr double CardCorner = 12;
constexpr double PlateCorner = 6;
} // namespace

// Feeds the list shape. It holds the menu by plain reference, so it must not be used after the
// menu is gone.
class ContextMenu::Rows : public UITableViewDelegate {
public:
    explicit Rows(ContextMenu &menu) : menu_(menu) {}

    int numberOfRows(UITableView &, int) override { return menu_.numberOfItems(); }
    double heightForRow(UITableView &, IndexPath) override { return menu_.rowHeight_; }
    CellPtr cellForRow(UITableView &table, IndexPath path) override {
        const auto cell = menu_.animationStyle_ == AnimationStyle::Drop
                              ? table.dequeue<ContextMenuCell>(menu_.colors_, 15, 9)
                              : table.dequeue<ContextMenuCell>(menu_.colors_, 20, 15);
        // A row for which the delegate has no item is shown as a disabled one, which shouldSelect
        // then refuses.
        const auto item =
            menu_.itemAt(path.row).value_or(MenuItemDescription{.state = MenuItemState::Disabled});
        // The command is copied into the callback, so a tap on the right icon reports the item
        // that the cell was filled with. The weak pointer ties the callback to the menu's life.
        cell->setItem(item, {weak(&menu_), [this, command = item.command] {
                                 menu_.choose(command, &ContextMenuDelegate::rightIconClicked);
                             }});
        return cell;
    }
    bool shouldSelect(UITableView &table, IndexPath path) override {
        // While the menu moves away its rows are still on screen, so hiding_ is asked as well.
        return !menu_.hiding_ && shownAt(table, path).state != MenuItemState::Disabled;
    }
    void didSelect(UITableView &table, IndexPath path) override {
        table.deselectRow(path, true);
        menu_.choose(shownAt(table, path).command);
    }

private:
    // Reads the item from the cell and not from the delegate, so what is chosen is what the user
    // sees, even if the delegate's list has changed since. The cast holds because cellForRow makes
    // no other kind of cell.
    static const MenuItemDescription &shownAt(UITableView &table, IndexPath path) {
        return static_cast<ContextMenuCell &>(*table.cellAt(path)).item();
    }

    ContextMenu &menu_;
};

// Feeds the grid shape, turning the grid's row and column into the flat index that the delegate
// knows.
class ContextMenu::Cells : public GridViewDelegate {
public:
    explicit Cells(ContextMenu &menu) : menu_(menu) {}

    int numberOfColumns(GridView &) override { return menu_.columnsPerRow_; }
    int numberOfCells(GridView &, int) override { return menu_.numberOfItems(); }
    double widthOfCell() override { return menu_.columnWidth_; }
    double heightOfCellInSection(int) override { return menu_.rowHeight_; }
    GridCellPtr gridCellAt(GridViewCellIndex index) override {
        const auto cell =
            make<GridContextMenuCell>({}, menu_.gridCellIconInsets_, menu_.gridCellTitleInsets_);
        cell->setItem(itemAt(index).value_or(MenuItemDescription()), menu_.colors_);
        return cell;
    }
    void didCellSelected(GridView &, GridViewCellIndex index) override {
        // A place without an item, such as the rest of a last row, does nothing when tapped.
        if (const auto item = itemAt(index))
            menu_.choose(item->command);
    }

private:
    std::optional<MenuItemDescription> itemAt(GridViewCellIndex index) {
        // With 3 columns, row 2 and column 1 give item 7.
        return menu_.itemAt(index.row * menu_.columnsPerRow_ + index.column);
    }

    ContextMenu &menu_;
};

void ContextMenu::init() {
    UIView::init();
    setClipsToBounds(true);
    setAutoresizing(Flexible::Width | Flexible::Height);
    frameView_ = add<UIView>({});
    frameView_->setClipsToBounds(true);
    // With the anchor in the top left corner, a change of height moves the lower edge and leaves
    // the upper one in place, as the unrolling of a drop-down needs.
    frameView_->setAnchorPoint({0, 0});
    backgroundView_ = frameView_->add<UIImageView>({});
    backgroundView_->setBackground(colors_.ground);

    if (style_ == Style::List) {
        const auto table = frameView_->add<UITableView>({});
        const auto rows = std::make_shared<Rows>(*this);
        table->setDelegate(rows);
        table->setSeparatorColor(colors_.separator);
        table->setSeparatorInset({});
        contentView_ = table;
        table_ = table.get();
        source_ = rows;
    } else {
        const auto grid = frameView_->add<GridView>({});
        const auto cells = std::make_shared<Cells>(*this);
        grid->setDelegate(cells);
        grid->setLineSpace(12);
        contentView_ = grid;
        // The grid's inner table goes into the same field as the list's, so the title and the
        // settings below work for both shapes.
        table_ = &grid->tableView();
        source_ = cells;
    }
    table_->setBounces(false);
    table_->setShowsIndicators(false, style_ == Style::List);
    contentView_->setBackground(colors_.ground);

    // The canvas size is taken here and not in show, because callers work out the visible frame
    // from bounds() beforehand.
    if (const auto canvas = canvas_.lock()) {
        setFrame(canvas->bounds());
        canvas->addSubview(weak(this).lock());
    }
}

void ContextMenu::setRowHeight(double height) {
    rowHeight_ = height;
    updateGridCellInsets();
}

void ContextMenu::setColumnWidth(double width) {
    columnWidth_ = width;
    updateGridCellInsets();
}

void ContextMenu::updateGridCellInsets() {
    // Both sizes are needed, so the insets are worked out once the second of the two setters has
    // run, in whichever order they come.
    if (rowHeight_ < 1 || columnWidth_ <= 0)
        return;
    // The order is left, top, right, bottom. A cell of 80 by 80 leaves the icon 32 by 32 points,
    // starting at (24, 7.44), and the title the strip from 46.88 to about 72.78.
    gridCellIconInsets_ = {0.3 * columnWidth_, 0.093 * rowHeight_, 0.3 * columnWidth_, 0.507 * rowHeight_};
    gridCellTitleInsets_ = {0, 0.586 * rowHeight_, 0, 0.0903 * rowHeight_};
}

void ContextMenu::setGridLineSpace(double space) {
    // A list has no such space, so the call does nothing there.
    if (const auto grid = std::dynamic_pointer_cast<GridView>(contentView_))
        grid->setLineSpace(space);
}

void ContextMenu::setMenuTitle(const QString &title, double height) {
    if (title.isEmpty())
        return;
    const double width = bounds().width();
    const auto header = make<UIView>({0, 0, width, height});
    header->add<UIView>({0, height - 1, width, 1})->setBackground(colors_.separator);
    header->add<TVAutoScrollLabel>({16, 0, width - 32, height - 1}, systemFont(17, true), colors_.text,
                                   Alignment::Center, title);
    for (const auto &part : header->subviews())
        part->setAutoresizing(Flexible::Width);
    table_->setHeaderView(header);
}

void ContextMenu::setBackgroundImage(const UIImage &image) {
    if (image.isNull())
        return;
    // Both ground colours have to go, or they would cover the picture or show around it.
    backgroundView_->setBackground({});
    contentView_->setBackground({}); // the plate keeps its shape
    contentView_->setCornerRadius(PlateCorner);
    contentView_->setClipsToBounds(true);
    backgroundView_->setImage(colors_.isDark ? image.tinted(colors_.ground) : image);
}

// Its place was chosen for a canvas of another size.
void ContextMenu::layoutSubviews() {
    // The size is null until show has run, so the layouts before that don't close the menu.
    if (!shownSize_.isNull() && shownSize_ != bounds().size())
        choose(NoCommand);
}

void ContextMenu::show() {
    // Comes before the frame is set, which is fine because fadeShade takes no more than the
    // duration from movement.
    fadeShade({}, background());
    shownSize_ = bounds().size();
    // The frame must be in place before movement is called below, as the distance to travel is the
    // height of this view.
    frameView_->setFrame(visbleFrame_);
    backgroundView_->setFrame(frameView_->bounds());
    contentView_->setFrame(frameView_->bounds().marginsRemoved(contentInset_));
    if (animationStyle_ == AnimationStyle::Fade) {
        frameView_->setAutoresizing(Flexible::LeftMargin | Flexible::RightMargin | Flexible::TopMargin |
                                    Flexible::BottomMargin);
        frameView_->setCornerRadius(CardCorner);
        frameView_->addAnimation("move", movement(true));
        // A card keeps its size and floats between flexible margins, so the edge rules and the
        // shadow below are not for it.
        return;
    }
    // While it closes in a window that changes its size, a rising menu stays on the bottom edge, a dropping
    // one at the right.
    frameView_->setAutoresizing(animationStyle_ == AnimationStyle::Push
                                    ? Flexible::Width | Flexible::TopMargin
                                    : Flexible::LeftMargin | Flexible::BottomMargin);
    backgroundView_->setAutoresizing(Flexible::Width);
    contentView_->setAutoresizing(Flexible::Width);
    if (backgroundView_->image().isNull()) // it would lie on the plate as a smudge
        contentView_->setShadow(QColor::fromRgbF(0, 0, 0, 0.6f), 3);
    frameView_->addAnimation("move", movement(true));
}

void ContextMenu::dismiss() {
    // The flag is set and tested in one step, so a second call neither restarts the movement nor
    // posts the notice twice.
    if (std::exchange(hiding_, true))
        return;
    auto away = movement(false);
    // Holds the panel in its hidden state until the callback removes the menu; otherwise it could
    // flash up again in between.
    away.holdEnd = true;
    away.stopped = {weak(this), [this](bool) {
                        removeFromSuperview();
                        Notices::NotificationConextMenuDismissed.post(userInfo_);
                    }};
    frameView_->addAnimation("move", std::move(away));
    fadeShade(background(), {});
}

// As an alert's does: where one follows the menu, the canvas stays as dark as it is.
void ContextMenu::fadeShade(const QBrush &from, const QBrush &to) {
    // The starting shade is set outside the animation, so that the change to the other one is what
    // gets animated.
    setBackground(from);
    UIView::animate(
        movement(true).duration, [&] { setBackground(to); }, {}, Curve::EaseOut);
}

LayerAnimation ContextMenu::movement(bool showing) const {
    if (animationStyle_ == AnimationStyle::Fade)
        return {.kind = LayerAnimation::Alpha,
                .values = {showing ? 0.0 : 1.0, showing ? 1.0 : 0.0},
                .duration = FadeSeconds};
    const double height = frameView_->bounds().height();
    const bool pushes = animationStyle_ == AnimationStyle::Push;
    // For a panel 300 high, a rising menu moves from an offset of 300 to 0, and a dropping one
    // grows from a height of 0 to 300. Closing swaps the two values.
    const double shown = pushes ? 0 : height;
    const double hidden = height - shown;
    return {.kind = pushes ? LayerAnimation::MoveY : LayerAnimation::Height,
            .values = {showing ? hidden : shown, showing ? shown : hidden},
            .duration = MoveSeconds,
            .curve = Curve::EaseInOut};
}

int ContextMenu::numberOfItems() {
    const auto delegate = delegate_.lock();
    // Once the delegate is gone the menu counts as empty.
    return delegate ? delegate->numberOfMenuItems(*this) : 0;
}

std::optional<MenuItemDescription> ContextMenu::itemAt(int index) {
    const auto delegate = delegate_.lock();
    return delegate ? delegate->descriptionAtIndex(*this, index) : std::nullopt;
}

void ContextMenu::choose(int command, Report report) {
    if (hiding_) // the second of a double tap
        return;
    // Keeps the menu alive to the end of this call, even if the delegate lets go of it in its
    // answer.
    const auto self = shared_from_this();
    // Closing comes first, so hiding_ is already set when the delegate answers, and anything it
    // opens comes after this menu has begun to leave.
    dismiss();
    if (const auto delegate = delegate_.lock())
        std::invoke(report, *delegate, *this, command);
}

AccessibleElement ContextMenu::accessibleElement() {
    return {.role = QAccessible::PopupMenu, .marks = {{Bundle::text("Spoken Close"), bounds()}}};
}

bool ContextMenu::escapePressed() {
    // The delegate hears of this as NoCommand, just as for a touch outside, so it can clear its
    // rows.
    choose(NoCommand);
    return true;
}

void ContextMenu::touchesEnded(const UITouch &touch) {
    // Both sides are in the coordinates of frameView_. The strip that the content inset leaves
    // free counts as outside, so a touch on it closes the menu.
    if (!contentView_->frame().contains(touch.locationIn(*frameView_)))
        choose(NoCommand);
}
