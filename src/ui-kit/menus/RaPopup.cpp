/*
 * Shows a popover with a list or a grid built from data_, and reports choices and closing to a
 * delegate. showFromRect sizes the content, remembers the anchor and calls showOnScreen, which
 * presents the popup and enters it in the PopoverControllerQueue. Keyboard notices, and a turn of
 * the interface in AnyScreenMode, call showOnScreen again with that anchor. After a change of
 * items, the size and a grid's buttons follow only at the next layout.
 */
#include "ui-kit/menus/RaPopup.h"

#include "platform/ui/accessibility/Unheard.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/window/KeyboardNotices.h"
#include "ui-kit/UiKitServices.h"
#include "ui-kit/menus/PopoverControllerQueue.h"

#include <QPainter>
#include <cmath>

namespace {

constexpr double RowHeight = 44;
constexpr double IconSize = 24;
constexpr double RowFontSize = 15;
constexpr double BesideTitle = 108; // both icons, and air
constexpr double NarrowestList = 200, WidestList = 480;
constexpr int MostUnlimitedItems = 11;
constexpr QSizeF LimitedSize(240, 480);
constexpr double KeyboardShift = -100;

constexpr int GridColumns = 3;
constexpr double GridWidth = 340;
constexpr QSizeF GridStep(100, 87);
constexpr QPointF GridMargin(40, 10);
constexpr double GridButtonSize = 60;
constexpr double CaptionLift = 10; // nearer to its own icon than to the one below

class RaPopupTableCell : public UITableViewCell {
public:
    explicit RaPopupTableCell(const MenuColors &colors) : colors_(colors) {}
    void init() override {
        UITableViewCell::init();
        setShowsSelection(false);
        setBackground({});
        icon_ = add<UIImageView>({});
        icon_->setContentMode(ContentMode::Fill);
        title_ = add<UILabel>({}, systemFont(RowFontSize), colors_.text);
        detailIcon_ = add<UIImageView>({});
    }
    void setElement(const RaPopupDescription &item) {
        icon_->setImage(colors_.icon(item.leftIcon));
        title_->setText(item.title);
        detailIcon_->setImage(colors_.icon(item.rightIcon));
        detailIcon_->setHidden(item.rightIcon.isNull());
        // The title's width depends on whether the right icon is hidden, and a reused cell may
        // keep its size, so a layout has to be asked for.
        setNeedsLayout();
    }
    // In a row 300 wide the title runs from 44 to 290, or to 256 when there is a right icon, which
    // then stands at 266.
    void layoutSubviews() override {
        UITableViewCell::layoutSubviews();
        constexpr double Margin = (RowHeight - IconSize) / 2;
        const auto size = bounds().size();
        const double right = size.width() - (detailIcon_->hidden() ? Margin : RowHeight);
        icon_->setFrame({Margin, Margin, IconSize, IconSize});
        title_->setFrame({RowHeight, 0, right - RowHeight, size.height()});
        detailIcon_->setFrame({size.width() - Margin - IconSize, Margin, IconSize, IconSize});
    }

private:
    MenuColors colors_;
    std::shared_ptr<UIImageView> icon_;
    std::shared_ptr<UILabel> title_;
    std::shared_ptr<UIImageView> detailIcon_;
};

} // namespace

// The command stays 0, so items made here are told apart by index or userInfo.
RaPopupDescription RaPopupDescription::descriptionWithTitle(const QString &title, const UIImage &icon,
                                                            const QVariant &userInfo) {
    RaPopupDescription item(MenuItemDescription{.title = title, .leftIcon = icon});
    item.userInfo = userInfo;
    return item;
}

RaPopup::RaPopup(Style style) : UIPopoverController(make<UIViewController>()), style_(style) {}

void RaPopup::init() {
    UIPopoverController::init();
    if (style_ == Style::List) {
        table_ = make<UITableView>({});
        table_->setDelegate(weak(this));
        table_->setRowHeight(RowHeight);
        table_->setSeparatorColor(colors_.separator);
        table_->setSeparatorInset({});
        content()->setView(table_);
    }
    // Comes after setView, so that in a list the colour goes to the table. The view of a custom
    // popup is left to its subclass.
    if (style_ != Style::Custom)
        content()->view()->setBackground(colors_.ground);
    orientation_ =
        Notices::NotificationOrientationStateChanged.observe([this] { orientationStateChanged(); });
}

// Items

void RaPopup::clear() {
    data_.clear();
    if (table_)
        table_->reloadData();
}

void RaPopup::modifyItemAtIndex(int index, const RaPopupDescription &item) {
    if (index < 0 || index >= count())
        return;
    data_[static_cast<std::size_t>(index)] = item;
    if (table_)
        table_->reloadData();
}

void RaPopup::modifyItem(const RaPopupDescription &old, const RaPopupDescription &item) {
    // When no item is equal, find ends at data_.end(), the index equals count() and
    // modifyItemAtIndex changes nothing. Equality covers userInfo too.
    modifyItemAtIndex(static_cast<int>(std::ranges::find(data_, old) - data_.begin()), item);
}

// The popup holds itself while the delegate runs, as the delegate may let go of the last other
// pointer to it. An index past the end, as from a grid button that outlived clear(), is ignored.
void RaPopup::choose(int index) {
    const auto self = shared_from_this();
    if (const auto delegate = delegate_.lock();
        delegate && index < count()) // a copy: it may change the items
        delegate->didSelectAtIndex(*this, index, RaPopupDescription(data_[static_cast<std::size_t>(index)]));
}

// Showing

void RaPopup::showFromRectWithView(const UIView &anchor, UIView &in, Arrows direction) {
    // An anchor without a superview is taken as it is, so its frame must already be in the
    // coordinates of the view it is shown in.
    showFromRect(anchor.superview() ? anchor.convertRect(anchor.bounds(), &in) : anchor.frame(), in,
                 direction);
}

void RaPopup::showFromRect(const QRectF &anchor, UIView &in, Arrows direction) {
    // The limit must follow layout(), which sets the size from the items: twelve rows would be 528
    // high and get 480. showOnScreen does not lay out again, so the limit holds.
    layout();
    if (needLimitSize_ && count() > MostUnlimitedItems)
        setContentSize(LimitedSize);
    popRect_ = anchor;
    popView_ = weak(&in);
    popDirection_ = direction;
    showOnScreen();
}

void RaPopup::showOnScreen() {
    const auto in = popView_.lock();
    if (!in)
        return;
    present(popRect_.translated(0, offsetY_), *in, popDirection_, true);
    const auto dismissed = [this] {
        if (const auto delegate = delegate_.lock())
            delegate->popupShouldDismiss(*this);
    };
    // Comes after present, because the queue refuses a popover that is not visible. One that is
    // shown again while still listed is not entered twice.
    PopoverControllerQueue::shared().appendPopoverController(weak(this).lock(), {weak(this), dismissed});
}

void RaPopup::orientationStateChanged() {
    if (!isVisible())
        return;
    if (supportScreenMode_ == AnyScreenMode)
        return showOnScreen();
    // The delegate is taken out before it is told, so the dismissal that follows finds none and
    // does not tell it twice. It must be set again before the popup can report anything more.
    const auto self = shared_from_this();
    if (const auto delegate = std::exchange(delegate_, {}).lock())
        delegate->popupShouldDismiss(*this);
    dismiss(true);
}

void RaPopup::registerKeyboardObservers() {
    const auto shiftBy = [this](double offset) {
        return [this, offset] {
            // Kept even while the popup is hidden, so one shown with the keyboard up starts 100
            // higher. popRect_ itself never shifts, so 0 brings it back.
            offsetY_ = offset;
            if (isVisible())
                showOnScreen();
        };
    };
    keyboard_.clear();
    keyboard_.push_back(Notices::KeyboardWillShow.observe(shiftBy(KeyboardShift)));
    keyboard_.push_back(Notices::KeyboardWillHide.observe(shiftBy(0)));
}

// Layout

void RaPopup::layout() {
    switch (style_) {
    case Style::List:
        return layoutListview();
    case Style::Grid:
        return layoutGridview();
    case Style::Custom:
        return layoutCustom();
    }
}

double RaPopup::headerHeight() const {
    return title_.isEmpty() ? 0 : RowHeight;
}

void RaPopup::layoutListview() {
    // With no items, -1 + 108 is clamped to 200. A widest title of 150 gives 258.
    double widest = -1;
    for (const auto &item : data_)
        widest = std::max(widest, std::ceil(textSize(item.title, systemFont(RowFontSize)).width()));
    setContentSize(
        {std::clamp(widest + BesideTitle, NarrowestList, WidestList), RowHeight * count() + headerHeight()});
    if (table_)
        table_->reloadData();
}

// Builds all anew in place of what an earlier layout left. Each button keeps its index, so a new
// order in data_ needs another layout.
void RaPopup::layoutGridview() {
    const auto view = content()->view();
    for (const auto &old : view->subviews())
        old->removeFromSuperview();
    const auto tint =
        UIImage::draw({1, 1}, [this](QPainter &painter) { painter.fillRect(0, 0, 1, 1, colors_.pressed); });
    for (int index = 0; index < count(); ++index) {
        const auto &item = data_[static_cast<std::size_t>(index)];
        const int line = index / GridColumns;
        const auto origin = GridMargin + QPointF(index % GridColumns * GridStep.width(),
                                                 headerHeight() + line * GridStep.height());
        const auto button = view->add<UIButton>({origin, QSizeF(GridButtonSize, GridButtonSize)});
        button->setImage(colors_.icon(item.leftIcon).saying(item.title));
        button->setBackgroundImage(tint, ControlState::Highlighted);
        button->addTarget(weak(this), [this, index](UIControl &) { choose(index); });
        // A caption may be wider than its button, up to its neighbours'.
        const QRectF caption(button->center().x() - GridStep.width() / 2,
                             button->frame().bottom() - CaptionLift, GridStep.width(),
                             GridStep.height() - GridButtonSize);
        view->add<Unheard<UILabel>>(caption, systemFont(14), colors_.text, Alignment::Center, item.title);
    }
    if (const auto header = titleViewWithWidth(GridWidth))
        view->addSubview(header);
    // Seven items give 6 / 3 + 1 = 3 lines, which without a title are 3 * 87 + 20 = 281 high. No
    // items still give one line, since -1 / 3 is 0.
    const int lines = (count() - 1) / GridColumns + 1;
    setContentSize({GridWidth, headerHeight() + lines * GridStep.height() + 2 * GridMargin.y()});
}

ViewPtr RaPopup::titleViewWithWidth(double width) const {
    if (title_.isEmpty())
        return nullptr;
    auto header = make<UIView>({0, 0, width, RowHeight});
    header->setBackground(colors_.ground);
    header
        ->add<UILabel>(header->bounds().adjusted(6, 0, -6, 0), systemFont(16, true), colors_.text,
                       Alignment::Center, title_)
        ->setMinimumFontSize(12);
    header->add<UIView>({0, RowHeight - 1, width, 1})->setBackground(colors_.separator);
    // The label and the line stretch with the header if it is given another width later.
    for (const auto &part : header->subviews())
        part->setAutoresizing(Flexible::Width);
    return header;
}

ViewPtr RaPopup::viewForHeader(UITableView &table, int) {
    return titleViewWithWidth(table.bounds().width());
}

// Rows index data_ directly, so whatever shortens it must reload the table, as clear does.
CellPtr RaPopup::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<RaPopupTableCell>(colors_);
    cell->setElement(data_[static_cast<std::size_t>(path.row)]);
    return cell;
}
