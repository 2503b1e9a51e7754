/*
 * Shows a controller's view in a bubble beside an anchor. present() lays a Cover over the whole
 * window, and place() turns the anchor into window coordinates, lets bestPlace() choose side and
 * position, and hands the result to the Cover, which draws it with bubble(). place() runs again on
 * each layout of the Cover and when size or colour change. cover_ is the mark of being open: it is
 * set by present() and taken away by dismiss() or when the window goes, and place() may run only
 * while it is set.
 */
#include "platform/ui/controllers/UIPopoverController.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/window/StatusBar.h"
#include "platform/ui/window/UIWindow.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <array>
#include <optional>

namespace {

constexpr double ArrowLength = 12;
constexpr double ArrowHalfWidth = 13;
constexpr double Corner = 8;
constexpr double ScreenMargin = 10;
constexpr double FadeSeconds = 0.2;
constexpr QColor Paper(248, 248, 248);

struct Place {
    std::optional<Arrow> arrow;
    QRectF box;  // of the content, in the window
    QPointF tip; // of the arrow
};

// On the allowed side with the most room, as near to the anchor's middle as the screen lets it; on that
// middle when no side is allowed.
Place bestPlace(const QRectF &anchor, QSizeF size, Arrows arrows, const QRectF &screen) {
    const auto middle = anchor.center();
    // Centred on the anchor and not pushed back into the screen; without an arrow the tip isn't
    // used.
    if (!arrows)
        return {{}, {middle - QPointF(size.width(), size.height()) / 2, size}, middle};
    // What each side has left beside the content. With the screen from 20 to 758, an anchor from
    // 100 to 140 and a height of 480, Up leaves 758 - 140 - 480 = 138 and Down 100 - 20 - 480 =
    // -400. The arrow's length is left out, being the same for all four.
    const std::array<std::pair<Arrow, double>, 4> sides = {{
        {Arrow::Up, screen.bottom() - anchor.bottom() - size.height()},
        {Arrow::Down, anchor.top() - screen.top() - size.height()},
        {Arrow::Left, screen.right() - anchor.right() - size.width()},
        {Arrow::Right, anchor.left() - screen.left() - size.width()},
    }};
    const auto *best = &sides[0];
    // Below what a side can have: where the content fits nowhere the room is negative, and the
    // least bad allowed side must still win. Equal sides go to the first in the list.
    double room = -1e9;
    for (const auto &side : sides)
        if (arrows.testFlag(side.first) && side.second > room) {
            best = &side;
            room = side.second;
        }
    Place place{best->first, {}, {}};
    QPointF corner;
    switch (best->first) {
    case Arrow::Up:
        place.tip = {middle.x(), anchor.bottom()};
        corner = {middle.x() - size.width() / 2, anchor.bottom() + ArrowLength};
        break;
    case Arrow::Down:
        place.tip = {middle.x(), anchor.top()};
        corner = {middle.x() - size.width() / 2, anchor.top() - ArrowLength - size.height()};
        break;
    case Arrow::Left:
        place.tip = {anchor.right(), middle.y()};
        corner = {anchor.right() + ArrowLength, middle.y() - size.height() / 2};
        break;
    case Arrow::Right:
        place.tip = {anchor.left(), middle.y()};
        corner = {anchor.left() - ArrowLength - size.width(), middle.y() - size.height() / 2};
        break;
    }
    // When high is less than low, low wins; std::clamp would be undefined there.
    const auto within = [](double value, double low, double high) {
        return std::max(low, std::min(value, high));
    };
    // Only the box is pushed back into the screen; the tip stays at the anchor. Where room is
    // short the box may therefore cover the anchor.
    place.box = {QPointF(within(corner.x(), screen.left(), screen.right() - size.width()),
                         within(corner.y(), screen.top(), screen.bottom() - size.height())),
                 size};
    return place;
}

QPainterPath bubble(const Place &place) {
    const auto &box = place.box;
    QPainterPath path;
    path.addRoundedRect(box, Corner, Corner);
    if (!place.arrow)
        return path;
    QPainterPath arrow;
    if (place.arrow == Arrow::Up || place.arrow == Arrow::Down) {
        const double edge = place.arrow == Arrow::Up ? box.top() : box.bottom();
        // Keeps the arrow's foot off the rounded corners, which needs a box at least 2 * (8 + 13)
        // = 42 wide. A box from 694 to 1014 with its tip at 1000 gets the arrow at 1014 - 8 - 13 =
        // 993, a little beside the anchor's middle.
        const double x = std::clamp(place.tip.x(), box.left() + Corner + ArrowHalfWidth,
                                    box.right() - Corner - ArrowHalfWidth);
        arrow.addPolygon(QPolygonF({{x - ArrowHalfWidth, edge},
                                    {x, edge + (place.arrow == Arrow::Up ? -1 : 1) * ArrowLength},
                                    {x + ArrowHalfWidth, edge}}));
    } else {
        const double edge = place.arrow == Arrow::Left ? box.left() : box.right();
        const double y = std::clamp(place.tip.y(), box.top() + Corner + ArrowHalfWidth,
                                    box.bottom() - Corner - ArrowHalfWidth);
        arrow.addPolygon(QPolygonF({{edge, y - ArrowHalfWidth},
                                    {edge + (place.arrow == Arrow::Left ? -1 : 1) * ArrowLength, y},
                                    {edge, y + ArrowHalfWidth}}));
    }
    arrow.closeSubpath();
    // One outline, so that no seam shows where the arrow meets the box.
    return path.united(arrow);
}

// The smallest view that holds the anchor: when the window changes its size, the bubble follows that.
UIView &viewAround(const QRectF &anchor, UIView &in) {
    auto *view = in.hitTest(anchor.center());
    // The hit view may be a small part of the anchor, such as a label in a row, so this climbs
    // until one holds the whole rectangle. It stops at the given view even if the anchor sticks
    // out of that.
    while (view && view != &in && !view->bounds().contains(in.convertRect(anchor, view)))
        view = view->superview();
    return view ? *view : in;
}

} // namespace

// Lies over the window: paints the bubble, and closes it when it is touched itself.
class UIPopoverController::Cover : public UIView {
public:
    explicit Cover(std::shared_ptr<UIPopoverController> popover) : popover_(std::move(popover)) {}

    void init() override {
        UIView::init();
        setAutoresizing(Flexible::Width | Flexible::Height);
        content = popover_->content_->view();
        content->setAutoresizing({});
        content->setClipsToBounds(true);
        content->setCornerRadius(Corner);
        content->setBorder(0.5, QColor(128, 128, 128, 140)); // the shadow is lost on a dark ground
        addSubview(content);
    }
    void layoutSubviews() override {
        // dismiss() has emptied cover_ by then, and place() would reach through a null pointer.
        if (popover_->cover_.get() == this) // not while it fades away
            popover_->place();
    }
    void didMoveToWindow() override {
        // During dismiss() cover_ is already empty, so this acts only when the window takes the
        // cover away. It also breaks the ring in which popover and cover hold each other.
        if (!window() && popover_->cover_.get() == this)
            popover_->cover_.reset(); // closed together with the window
    }
    void touchesEnded(const UITouch &touch) override {
        if (touch.view == this) // not one that nobody in the bubble wanted
            popover_->dismiss(true);
    }
    AccessibleElement accessibleElement() override {
        return {.role = QAccessible::Dialog, .marks = {{Bundle::text("Spoken Close"), bounds()}}};
    }
    bool escapePressed() override {
        // The first Escape only ends typing in the bubble; the next one closes it.
        if (TextEditing::isIn(*this))
            TextEditing::endCurrent();
        else
            popover_->dismiss(true);
        return true;
    }
    void touchesBegan(const UITouch &) override {}
    void touchesMoved(const UITouch &) override {}
    void touchesCancelled(const UITouch &) override {}

    // Takes window coordinates as its own, since the cover starts at the window's origin and fills
    // it.
    void point(const Place &place) {
        shape_ = bubble(place);
        content->setFrame(place.box);
        contentChanged();
    }

    ViewPtr content;

protected:
    void paintContent(QPainter &painter) override {
        painter.setRenderHint(QPainter::Antialiasing);
        // Painted first, so that the bubble hides the part of the shadow beneath it.
        Shadow{QColor(0, 0, 0, 90), 8}.paint(painter, content->frame(), Corner, true);
        const auto ground = popover_->ground();
        // A gradient, a texture or a translucent colour would let the shadow show through or not
        // match the arrow, so those get the plain paper.
        painter.fillPath(shape_,
                         ground.style() == Qt::SolidPattern && ground.isOpaque() ? ground : QBrush(Paper));
    }

private:
    std::shared_ptr<UIPopoverController> popover_; // open ones stay alive
    QPainterPath shape_;
};

QBrush UIPopoverController::ground() const {
    return content_->view()->background();
}

void UIPopoverController::onDismiss(Owner owner, std::function<void()> action) {
    owner_ = std::move(owner);
    dismissed_ = std::move(action);
}

void UIPopoverController::setContentSize(const QSizeF &size) {
    size_ = size;
    // Before it is presented the size is only kept; present() lays the bubble out with it.
    if (cover_)
        UIView::animate(FadeSeconds, [this] { place(); });
}

void UIPopoverController::setColor(const QColor &ground) {
    content_->view()->setBackground(ground);
    if (cover_)
        place();
}

void UIPopoverController::place() {
    // Converted anew each time, since the view may have scrolled or moved with the window since
    // the last layout. pointedAt_ keeps the last position for when the view is gone.
    if (const auto view = anchorView_.lock(); view && view->window())
        pointedAt_ = view->convertRect(anchor_, nullptr); // else its row has gone, and the bubble stays
    const auto screen =
        cover_->bounds().adjusted(ScreenMargin, StatusBar::Height, -ScreenMargin, -ScreenMargin);
    // Content larger than the screen is cut to it: 320 wide in a window of 300 becomes 300 - 10 -
    // 10 = 280.
    const QSizeF size(std::min(size_.width(), screen.width()), std::min(size_.height(), screen.height()));
    cover_->point(bestPlace(pointedAt_, size, arrows_, screen));
}

void UIPopoverController::present(const QRectF &anchor, UIView &in, Arrows arrows, bool animated) {
    auto *window = in.window();
    if (!window)
        return;
    // While the bubble is open the hit test would find the cover on top, so the given view serves
    // as the holder.
    auto &holder = cover_ ? in : viewAround(anchor, in); // not the bubble itself
    anchor_ = in.convertRect(anchor, &holder);
    anchorView_ = std::static_pointer_cast<UIView>(holder.shared_from_this());
    arrows_ = arrows;
    // Already open: the bubble only moves, and the content isn't told again that it appears.
    if (cover_) {
        UIView::animate(animated ? FadeSeconds : 0, [this] { place(); });
        return;
    }
    content_->view(); // a screen learns of its appearance with its view at hand
    content_->setShown(true, animated);
    cover_ = make<Cover>(window->bounds(), std::static_pointer_cast<UIPopoverController>(shared_from_this()));
    window->addSubview(cover_);
    // Places the bubble before the fade begins, so that it appears where it belongs and doesn't
    // travel there.
    cover_->layoutIfNeeded();
    // Holds the content rather than the popover, which may be gone when the fade ends.
    const auto shown = [content = content_, animated](bool) { content->arrive(animated); };
    if (!animated)
        return shown(true);
    cover_->setAlpha(0);
    UIView::animate(FadeSeconds, [this] { cover_->setAlpha(1); }, {Unowned, shown});
}

void UIPopoverController::dismiss(bool animated) {
    if (!cover_)
        return;
    const auto self = shared_from_this();
    // Taken out before anything else runs: isVisible() is false from here, a second dismiss()
    // returns at once, and the action below may present the popover again with a new cover while
    // this one fades.
    const auto cover = std::exchange(cover_, nullptr);
    // The fading bubble must not take touches meant for what lies under it.
    cover->setUserInteractionEnabled(false);
    content_->setShown(false, animated);
    const auto gone = [cover, content = content_, animated](bool) {
        cover->removeFromSuperview();
        content->arrive(animated);
    };
    if (animated)
        UIView::animate(FadeSeconds, [&] { cover->setAlpha(0); }, {Unowned, gone});
    else
        gone(true);
    // A copy, since the action may call onDismiss() and replace the function that is running. It
    // runs when the fade starts, not when it ends, and not at all if the owner is gone.
    const auto action = dismissed_;
    if (const auto owner = owner_.lock(); owner && action)
        action();
}
