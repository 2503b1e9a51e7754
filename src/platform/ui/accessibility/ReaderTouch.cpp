#include "platform/ui/accessibility/ReaderTouch.h"

#include "platform/ui/controls/UIControl.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

#include <QMouseEvent>
#include <QWidget>

namespace {

constexpr Milliseconds SlideTime{50};
constexpr Milliseconds ClickTime{500};      // until then, a press may only make sure of a click
constexpr Milliseconds SecondClickTime{50}; // no hand is as quick
constexpr Milliseconds PressTime{3000};     // until then, what changes is its doing
constexpr double ClickSlip = 8;             // more is a drag
constexpr int Parts = 9;                    // in which a thing is searched for one that a finger hits

// A finger on it means what it lies in.
bool isPartOfAnother(UIView &view) {
    const auto element = view.accessibleElement();
    return element.role == QAccessible::NoRole || AccessibleTree::isText(element);
}

// It takes the taps for what is seen there, such as a field that only leads to the real one.
bool isUnseenButtonOn(const QRectF &thing, const UIView &view) {
    const auto button = view.convertRect(view.bounds(), nullptr);
    return dynamic_cast<const UIControl *>(&view) && button.contains(thing.center()) &&
           std::abs(button.height() - thing.height()) < 2;
}

} // namespace

ReaderTouch::ReaderTouch(HeardWindow &heard, Follower &follower) : heard_(heard), follower_(follower) {
    heard.window().surface().installEventFilter(this);
}

bool ReaderTouch::isRecent() const {
    return RunLoop::now() - last_.time < PressTime;
}

bool ReaderTouch::isSliding(const UIView &view) {
    for (const auto *one = &view; one; one = one->superview())
        if (one->isTravelling())
            return true;
    return false;
}

// Where it touches

// As high as all of it, or what is seen of it beside a bar.
std::optional<QRectF> ReaderTouch::lineOfRow(const Node &thing) const {
    const auto *row = thing.place.list ? heard_.tree().find(thing.place.ofRow()) : nullptr;
    const auto view = row ? row->touched.lock() : nullptr;
    if (!view)
        return {};
    const auto isSeen = [&](const QRectF &line) {
        const auto *hit = heard_.window().hitTest(line.center());
        return hit && hit->isDescendantOf(*view);
    };
    if (isSeen(row->frame))
        return row->frame;
    auto line = row->frame;
    line.setHeight(row->frame.height() / Parts);
    for (int part = 0; part < Parts; ++part, line.translate(0, line.height()))
        if (isSeen(line))
            return line;
    return {};
}

// All of it, if its middle means it. Readers take for one line what has one middle, so what lies in a row is
// as high as that.
std::optional<QRectF> ReaderTouch::touchablePart(const Node &node) const {
    const auto view = node.touched.lock();
    const auto area = node.touchedArea;
    const auto meansIt = [&](const QRectF &part) {
        const auto point = part.center();
        if (std::ranges::any_of(node.children, [&](int child) {
                const auto *thing = child >= 0 ? &heard_.tree().at(child) : nullptr;
                return thing && !thing->place.isText && thing->element.isPressable &&
                       thing->frame.contains(point);
            }))
            return false;
        auto *hit = heard_.window().hitTest(point);
        if (node.isGround && hit != view.get())
            return false;
        while (hit && hit != view.get() && isPartOfAnother(*hit)) {
            if (isUnseenButtonOn(node.frame, *hit))
                return true;
            hit = hit->superview();
        }
        return hit && hit == view.get();
    };
    if (!view)
        return {};
    if (const auto line = lineOfRow(node)) {
        const QRectF part(node.frame.left(), line->top(), node.frame.width(), line->height());
        if (meansIt(part))
            return part;
    }
    if (meansIt(node.frame))
        return node.frame;
    if (const auto all = view->convertRect(area, nullptr); meansIt(all))
        return all;
    const QSizeF size = area.size() / Parts;
    for (int place = 0; place < Parts * Parts; ++place) {
        const QPointF corner(place % Parts * size.width(), place / Parts * size.height());
        if (const auto part = view->convertRect({area.topLeft() + corner, size}, nullptr); meansIt(part))
            return part;
    }
    return {};
}

bool ReaderTouch::isUnderBar(const Node &node) const {
    auto &window = heard_.window();
    const auto middle = node.frame.center();
    const bool isCovered = !window.bounds().contains(middle) || window.hitTest(middle); // and not sliding
    return node.element.isPressable && node.element.isEnabled && isCovered && !touchablePart(node);
}

const ReaderTouch::Node *ReaderTouch::bringIntoView(const Place &place) {
    const auto *node = heard_.find(place);
    if (const auto *list = node ? nullptr : heard_.tree().find({place.list}))
        if (const auto rows = std::dynamic_pointer_cast<AccessibleRows>(list->owner.lock())) {
            rows->bringRowIntoView(place.row);
            node = heard_.find(place);
        }
    const auto view = node ? node->touched.lock() : nullptr;
    if (!view || touchablePart(*node))
        return node;
    for (auto *around = view.get(); around; around = around->superview())
        if (auto *scroll = dynamic_cast<UIScrollView *>(around))
            scroll->bringIntoView(view->convertRect(node->touchedArea, scroll));
    return heard_.find(place);
}

// What it does

void ReaderTouch::press(const Place &place, bool isLong) {
    const auto touch = [this, place, isLong] {
        const auto *node = heard_.find(place);
        if (node && isSecondTry(node->frame.center(), false))
            return;
        const auto ownWay = node && !isLong ? node->element.press : Deferred<>();
        if (!ownWay)
            node = bringIntoView(place);
        const auto view = node ? node->touched.lock() : nullptr;
        if (!view)
            return;
        if (!ownWay && isSliding(*view)) { // until then it takes no touches
            waiting_ = RunLoop::after(SlideTime, [this, place, isLong] { press(place, isLong); });
            return;
        }
        const auto part = touchablePart(*node);
        last_ = {node->frame, RunLoop::now()};
        follower_.touched(*node, false);
        heard_.outdate();
        if (ownWay)
            ownWay();
        else if (part && isLong)
            heard_.window().touches().pressedLong(part->center());
        else if (part)
            heard_.window().touches().tapped(part->center());
    };
    RunLoop::onMain({lifetime_, touch});
}

void ReaderTouch::set(const Place &place, double value) {
    const auto turn = [this, place, value] {
        const auto *node = heard_.find(place);
        const auto view = node && node->element.isEnabled ? node->touched.lock() : nullptr;
        const auto scale = view ? view->accessibleElement().scale : std::nullopt;
        if (!scale)
            return;
        follower_.touched(*node, false);
        scale->set(std::clamp(value, scale->lowest, scale->highest));
        if (const auto *now = heard_.find(place); now && now->element.scale)
            follower_.turned(place, now->element.scale->value);
    };
    RunLoop::onMain({lifetime_, turn});
}

void ReaderTouch::goTo(const Place &place) {
    const auto go = [this, place] {
        const auto *node = bringIntoView(place);
        if (node && node->element.role == QAccessible::EditableText)
            press(place, false);
        else if (node)
            follower_.reached(place);
    };
    RunLoop::onMain({lifetime_, go});
}

// Clicks

bool ReaderTouch::eventFilter(QObject *, QEvent *event) {
    const auto type = event->type();
    if (type == QEvent::KeyPress) // it may lead back
        last_ = {QRectF(), RunLoop::now()};
    const bool isPress = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    if (!heard_.isHeard() || !(isPress || type == QEvent::MouseButtonRelease))
        return false;
    const auto point = static_cast<QMouseEvent *>(event)->position() / heard_.window().zoom();
    if (isPress) {
        clickBegan_ = point;
        isClickLeftOut_ = isSecondTry(point, true);
    } else if (!isClickLeftOut_ && QLineF(clickBegan_, point).length() < ClickSlip) {
        heard_.refresh();
        const auto *node = heard_.tree().nodeIn(point, heard_.tree().top());
        last_ = {node ? node->frame : QRectF(), RunLoop::now(), true};
        if (node)
            follower_.touched(*node, true);
    }
    return isClickLeftOut_;
}

// One that isn't sure whether its click has arrived clicks once more, and then presses. The desktop may bring
// all of that at once, and in another order.
bool ReaderTouch::isSecondTry(QPointF point, bool isClick) const {
    const auto longest = isClick != last_.isClick ? ClickTime : isClick ? SecondClickTime : Milliseconds(0);
    return last_.area.contains(point) && RunLoop::now() - last_.time < longest;
}
