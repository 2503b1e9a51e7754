/*
 * Lays out and paints one row of a table and follows the touches on it. Setters store their value,
 * then ask for a layout or a repaint, or go through showState(), which turns selection and
 * highlight into one lit look. A touch lights the row when it begins and is handed to the table
 * when it ends, by way of the weak table_; a cell without a table cannot be pressed. Arrow, tick
 * and separator are painted and are no views, so the layout only keeps room for the first two.
 */
#include "platform/ui/scrolling/UITableViewCell.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/drawing/Tint.h"
#include "platform/ui/drawing/ViewPainter.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/scrolling/UITableView.h"

#include <QPainter>
#include <algorithm>

namespace {

constexpr double Margin = 15;
constexpr double AccessoryWidth = 33;
constexpr QColor SelectionColor(217, 217, 217);
constexpr QColor DetailColor(142, 142, 147);
constexpr QColor ChevronColor(199, 199, 204);

} // namespace

// The four inner views exist from here on. The accessors in the header dereference them unchecked,
// so none may be called before init().
void UITableViewCell::init() {
    UIView::init();
    content_ = make<UIView>(bounds());
    image_ = make<UIImageView>({});
    image_->setContentMode(ContentMode::Fit);
    text_ = make<UILabel>({});
    detail_ = make<UILabel>({});
    detail_->setFont(systemFont(style_ == Subtitle ? 12 : 17));
    detail_->setTextColor(style_ == Subtitle ? QColor(Qt::black) : DetailColor);
    for (const ViewPtr &view : {ViewPtr(image_), ViewPtr(text_), ViewPtr(detail_)})
        content_->addSubview(view);
    addSubview(content_);
}

// Null empties the slot, and index counts among the subviews from the back. The state is shown
// again at the end because a new selectedBack_ must get the right alpha, and because emptying that
// slot on a lit row has the grey default made at once.
void UITableViewCell::replace(ViewPtr &slot, ViewPtr view, int index) {
    if (slot == view)
        return;
    if (slot)
        slot->removeFromSuperview();
    slot = std::move(view);
    if (slot)
        insertSubview(slot, index);
    setNeedsLayout();
    showState();
}

void UITableViewCell::setAccessoryView(ViewPtr view) {
    replace(accessory_, std::move(view), static_cast<int>(subviews().size()));
}

void UITableViewCell::setAccessoryType(Accessory type) {
    if (std::exchange(accessoryType_, type) == type)
        return;
    // The content becomes wider or narrower, and the mark itself is painted, so both a layout and
    // a repaint are due.
    setNeedsLayout();
    contentChanged();
}

void UITableViewCell::setBackgroundView(ViewPtr view) {
    // At the very back, so a selectedBack_ that is already there moves up to 1 and still covers
    // it.
    replace(back_, std::move(view), 0);
}

void UITableViewCell::setSelectedBackgroundView(ViewPtr view) {
    replace(selectedBack_, std::move(view), back_ ? 1 : 0);
}

void UITableViewCell::setShowsSelection(bool shows) {
    showsSelection_ = shows;
    showState();
}

void UITableViewCell::setSelected(bool selected) {
    selected_ = selected;
    showState();
}

void UITableViewCell::setHighlighted(bool highlighted) {
    UIView::setHighlighted(highlighted);
    showState();
}

void UITableViewCell::showState() {
    // Either flag is enough: a row that is deselected while a finger holds it stays lit. The grey
    // view is made at the first lighting only; after that just its alpha changes here.
    const bool lit = showsSelection_ && (selected_ || highlighted());
    if (lit && !selectedBack_) {
        selectedBack_ = make<UIView>(bounds());
        selectedBack_->setBackground(SelectionColor);
        insertSubview(selectedBack_, back_ ? 1 : 0);
    }
    if (selectedBack_)
        selectedBack_->setAlpha(lit ? 1 : 0);
    highlightInside(*this, lit);
}

AccessibleElement UITableViewCell::accessibleElement() {
    const auto table = table_.lock();
    AccessibleElement element{.role = QAccessible::ListItem,
                              .isPressable = table && table->maySelect(*this),
                              .isSelected = selected_ || accessoryType_ == Checkmark};
    // The tick is painted, so no subview stands for it. The mark names the strip that
    // layoutSubviews() keeps free for it.
    if (accessoryType_ == Checkmark)
        element.marks.push_back({Bundle::text("Picture_Chosen"),
                                 {rightEdge() - AccessoryWidth, 0, AccessoryWidth, bounds().height()},
                                 true});
    return element;
}

double UITableViewCell::rightEdge() const {
    const auto table = table_.lock();
    return bounds().width() - (table ? table->indexWidth() : 0);
}

void UITableViewCell::layoutSubviews() {
    UIView::layoutSubviews();
    const auto size = bounds().size();
    for (const auto &view : {back_, selectedBack_})
        if (view)
            view->setFrame(bounds());
    // In a row 320 wide without an index, a disclosure arrow leaves the content 320 - 33 = 287,
    // and the text runs from 15 to 287. With nothing at the right the text ends at 305. An
    // accessory view goes before the type and keeps its own size, 15 from the edge.
    double right = rightEdge();
    if (accessory_) {
        const auto own = accessory_->frame().size();
        right -= own.width() + Margin;
        accessory_->setFrame({QPointF(right, (size.height() - own.height()) / 2), own});
    } else if (accessoryType_ != NoAccessory) {
        right -= AccessoryWidth;
    }
    content_->setFrame({0, 0, right, size.height()});

    double left = Margin;
    if (!image_->image().isNull()) {
        auto own = image_->image().size();
        // Only shrunk, never enlarged: 60 x 88 in a row of 44 becomes 30 x 44, and the text then
        // starts at 15 + 30 + 15 = 60.
        if (own.height() > size.height())
            own *= size.height() / own.height();
        image_->setFrame({QPointF(left, (size.height() - own.height()) / 2), own});
        left += own.width() + Margin;
    }
    // An accessory has already taken its room from right, so the margin is subtracted only without
    // one. A row too narrow for its parts gets width 0 instead of a negative one.
    const double width = std::max(0.0, right - left - (right < rightEdge() ? 0 : Margin));
    const double height = lineHeight(text_->font());
    const double detailHeight = detail_->text().isEmpty() ? 0 : lineHeight(detail_->font());
    if (style_ == Subtitle && detailHeight > 0) {
        // Both lines are centred as one block: with line heights of 20 and 14 in a row of 44, the
        // text starts at 5 and the detail at 25. A Subtitle without detail falls through to the
        // last branch and centres its text alone.
        const double top = (size.height() - height - detailHeight) / 2;
        text_->setFrame({left, top, width, height});
        detail_->setFrame({left, top + height, width, detailHeight});
    } else if (style_ == Value1) {
        // The detail gets the width it needs, but at most half: of 290, a detail of 60 leaves the
        // text 230, and one of 200 is cut to 145.
        const double detailWidth = std::min(width / 2, textSize(detail_->text(), detail_->font()).width());
        text_->setFrame({left, 0, width - detailWidth, size.height()});
        detail_->setFrame({left + width - detailWidth, 0, detailWidth, size.height()});
    } else {
        text_->setFrame({left, 0, width, size.height()});
    }
}

void UITableViewCell::setSeparator(const QColor &color, const QMarginsF &inset) {
    if (color == separatorColor_ && inset == separatorInset_)
        return;
    separatorColor_ = color;
    separatorInset_ = inset;
    contentChanged();
}

void UITableViewCell::paintOverChildren(QPainter &painter) {
    const auto area = bounds();
    if (!accessory_ && accessoryType_ != NoAccessory) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(Qt::NoBrush);
        // In a row 320 wide this is x = 301: the arrow reaches from 298 to 303, the tick from 293
        // to 305, both inside the 33 points kept free.
        const QPointF middle(rightEdge() - Margin - 4, area.center().y());
        if (accessoryType_ == Disclosure) {
            painter.setPen(QPen(ChevronColor, 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
            painter.drawPolyline(
                QPolygonF({middle + QPointF(-3, -5), middle + QPointF(2, 0), middle + QPointF(-3, 5)}));
        } else {
            painter.setPen(QPen(DefaultTint, 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
            painter.drawPolyline(
                QPolygonF({middle + QPointF(-8, 0), middle + QPointF(-4, 5), middle + QPointF(4, -5)}));
        }
        // Off again, or the thin line below could be smeared over two rows of pixels.
        painter.setRenderHint(QPainter::Antialiasing, false);
    }
    if (separatorColor_.alpha() > 0) {
        // One pixel of the device, so 0.5 points at scale 2. A fully transparent colour leaves the
        // line out.
        const double thin = 1 / pixelsPerPoint(painter);
        painter.fillRect(QRectF(separatorInset_.left(), area.bottom() - thin,
                                area.width() - separatorInset_.left() - separatorInset_.right(), thin),
                         separatorColor_);
    }
}

void UITableViewCell::touchesBegan(const UITouch &touch) {
    Q_UNUSED(touch)
    const auto table = table_.lock();
    // The answer is kept in pressed_ for the whole touch. A refused row is not lit, and the end of
    // its touch does nothing.
    pressed_ = table && table->maySelect(*this);
    if (pressed_)
        setHighlighted(true);
}

void UITableViewCell::touchesMoved(const UITouch &touch) {
    // A finger that has moved away is scrolling, not choosing. This clears pressed_, so the later
    // touchesEnded() returns at once.
    if (touch.travelled)
        touchesCancelled(touch);
}

void UITableViewCell::touchesEnded(const UITouch &touch) {
    if (!std::exchange(pressed_, false))
        return;
    if (const auto table = table_.lock(); table && touch.chooses(*this))
        table->tapped(*this);
    // Only after tapped(): if that selects the row, it stays lit throughout instead of going dark
    // in between.
    setHighlighted(false);
}

void UITableViewCell::touchesCancelled(const UITouch &touch) {
    Q_UNUSED(touch)
    if (std::exchange(pressed_, false))
        setHighlighted(false);
}
