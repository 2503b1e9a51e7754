#include "platform/ui/accessibility/AccessibleTree.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace {

constexpr double Overlap = 2;        // views that touch each other may do so by a little more
constexpr double LabelDistance = 60; // a text that is further away names something else
constexpr int RowsAround = 100;      // the screen: a reader asks for each, so thousands would keep it busy

bool isSeen(const UIView &view) {
    return !view.hidden() && view.alpha() >= 0.01;
}

// Such as an empty one over the tip that says so.
bool isClearList(const UIView &view) {
    return dynamic_cast<const UIScrollView *>(&view) && view.background().style() == Qt::NoBrush;
}

QPointF fromWindow(QPointF point, const UIView &view) {
    const UIView *root = &view;
    while (root->superview())
        root = root->superview();
    return root->convertPoint(point, &view);
}

// Bars lie over the edges of a list.
QMarginsF insetOf(const UIView &view) {
    const auto *scroll = dynamic_cast<const UIScrollView *>(&view);
    return scroll ? scroll->contentInset() : QMarginsF();
}

QRectF inWindow(const UIView &view) {
    return view.convertRect(view.bounds(), nullptr);
}

bool holdsThings(QAccessible::Role role) {
    return role == QAccessible::List || role == QAccessible::Dialog || role == QAccessible::PopupMenu ||
           role == QAccessible::MenuBar;
}

// What is written in it is read for itself, and is no part of what it is called.
bool isRead(QAccessible::Role role) {
    return holdsThings(role) || role == QAccessible::WebDocument;
}

bool isWhole(QAccessible::Role role) { // whatever lies in it
    return role == QAccessible::StaticText || role == QAccessible::Graphic || role == QAccessible::Heading ||
           role == QAccessible::EditableText || role == QAccessible::WebDocument;
}

bool isAbove(const QRectF &one, const QRectF &other) {
    return one.bottom() <= other.top() + Overlap;
}

bool isLeftOf(const QRectF &one, const QRectF &other) {
    return one.right() <= other.left() + Overlap;
}

bool comesBefore(const QRectF &one, const QRectF &other) {
    if (isAbove(one, other) || isAbove(other, one))
        return isAbove(one, other);
    if (isLeftOf(one, other) || isLeftOf(other, one))
        return isLeftOf(one, other);
    return one.center().y() < other.center().y(); // such as a bar over the first rows of a list
}

// Line by line.
template <class Thing>
std::vector<Thing> inReadingOrder(std::vector<Thing> things) {
    std::vector<Thing> ordered;
    while (!things.empty()) {
        const auto isNext = [&](const Thing &thing) {
            return std::ranges::none_of(things, [&](const Thing &other) {
                return &other != &thing && comesBefore(other.frame, thing.frame);
            });
        };
        auto next = std::ranges::find_if(things, isNext);
        if (next == things.end())
            next = things.begin();
        ordered.push_back(std::move(*next));
        things.erase(next);
    }
    return ordered;
}

struct Text {
    QString text;
    QRectF frame;
};

QString joined(std::vector<Text> texts) {
    QStringList said;
    for (const auto &[text, frame] : inReadingOrder(std::move(texts)))
        if (const auto plain = text.simplified(); !plain.isEmpty() && !said.contains(plain))
            said << plain;
    return said.join(u"，");
}

std::vector<AccessibleRows::Part> partsNearScreen(std::vector<AccessibleRows::Part> parts) {
    std::optional<int> first;
    int last = 0;
    for (const auto &[view, row] : parts)
        if (view && row >= 0) {
            first = first.value_or(row);
            last = row;
        }
    std::erase_if(parts, [&](const AccessibleRows::Part &part) {
        return part.row >= 0 && (part.row < first.value_or(0) - RowsAround || part.row > last + RowsAround);
    });
    return parts;
}

} // namespace

class AccessibleTree::Walk {
public:
    Walk(AccessibleTree &tree, const QRectF &visible) : tree_(tree), around_{.visible = visible} {}

    void readInside(UIView &view) {
        const auto views = view.subviews();
        const auto fronts = fronts_.size();
        std::vector<Part> parts;
        const auto first = siblings().size();
        for (auto child = views.begin(); child != views.end(); ++child) {
            if (!isSeen(**child))
                continue;
            for (auto front = child + 1; front != views.end(); ++front)
                if (isSeen(**front) && (*front)->userInteractionEnabled() &&
                    !dynamic_cast<const UIControl *>(front->get()))
                    fronts_.push_back({front->get(), inWindow(**front)});
            read(**child);
            fronts_.resize(fronts);
            auto &all = siblings();
            const auto begin = all.begin() + static_cast<std::ptrdiff_t>(first);
            if (begin == all.end())
                continue;
            Part part{{begin, all.end()}, {}};
            all.erase(begin, all.end());
            for (const int node : part.nodes)
                if (node >= 0) // a list's heading may be far away
                    part.frame |= (tree_.at(node).frame - tree_.at(node).inset) & around_.visible;
            parts.push_back(std::move(part));
        }
        for (const auto &part : inReadingOrder(std::move(parts)))
            siblings().insert(siblings().end(), part.nodes.begin(), part.nodes.end());
    }

    void read(UIView &view) {
        view.layoutIfNeeded();
        const auto frame = inWindow(view);
        const auto seen = frame & around_.visible;
        const auto cover = coverOf(seen);
        if (cover == Cover::Solid)
            return;
        auto element = view.accessibleElement();
        if (element.isPressable && !view.userInteractionEnabled()) { // what it lies in hears the tap
            element.isPressable = false;
            element.role = QAccessible::StaticText;
        }
        const auto before = around_;
        around_.isRow = false;
        around_.isTouched &= cover == Cover::None && (view.userInteractionEnabled() || isText(element));
        if (element.role == QAccessible::NoRole) {
            readContent(view, frame, element.marks);
        } else if (!seen.isEmpty() && isText(element) && (around_.texts || element.name.isEmpty())) {
            if (around_.texts)
                around_.texts->push_back({element.name, frame});
            addMarks(view, element.marks);
        } else if (!seen.isEmpty()) {
            readElement(view, std::move(element), frame, before.isRow);
        }
        around_ = before;
    }

private:
    struct Part { // what one subview brings
        std::vector<int> nodes;
        QRectF frame;
    };
    struct Front { // lies before what is being read
        UIView *view;
        QRectF frame;
    };
    enum class Cover { None, Clear, Solid }; // through a clear one it can be seen, but not touched
    struct Around {
        int parent = None;
        const UIView *list = nullptr;
        int row = -1;
        bool isRow = false; // the view itself, and not something in it
        bool isTouched = true;
        QRectF visible;
        std::vector<Text> *texts = nullptr; // of the thing that this is a part of
    };

    Cover coverOf(const QRectF &seen) const {
        auto cover = Cover::None;
        for (const auto &[view, frame] : fronts_) {
            const bool mayCover = frame.adjusted(-Overlap, -Overlap, Overlap, Overlap).contains(seen);
            const auto *hit =
                mayCover && !seen.isEmpty() ? view->hitTest(fromWindow(seen.center(), *view)) : nullptr;
            if (hit && !(hit == view && isClearList(*hit)))
                return Cover::Solid;
            if (hit)
                cover = Cover::Clear;
        }
        return cover;
    }

    std::vector<int> &siblings() { return tree_.childrenOf(around_.parent); }

    Node &add(Node node) {
        const int number = static_cast<int>(tree_.nodes_.size());
        siblings().push_back(number);
        node.parent = around_.parent;
        node.element.isEnabled &= around_.isTouched || isText(node.element);
        node.element.name = node.element.name.simplified();
        tree_.places_[node.place] = number;
        return tree_.nodes_.emplace_back(std::move(node));
    }

    // In a row the views come and go while it stays. There, a thing is known by its number.
    Node nodeOf(UIView &view, int mark, bool isList = false) {
        const auto self = std::static_pointer_cast<UIView>(view.shared_from_this());
        if (around_.row < 0 || isList)
            return {.place = {&view, mark}, .owner = self, .touched = self};
        auto list = std::const_pointer_cast<UIView>(
            std::static_pointer_cast<const UIView>(around_.list->shared_from_this()));
        return {.place = {around_.list, thingsInRow_++, around_.list, around_.row},
                .owner = std::move(list),
                .touched = self};
    }

    void readElement(UIView &view, AccessibleElement element, const QRectF &frame, bool isRow) {
        const auto role = element.role;
        const auto marks = std::exchange(element.marks, {});
        auto node = nodeOf(view, Whole, role == QAccessible::List);
        if (isRow)
            node.place.mark = Whole;
        node.element = std::move(element);
        node.frame = frame;
        node.inset = insetOf(view);
        node.touchedArea = view.bounds();
        add(std::move(node));
        const int number = static_cast<int>(tree_.nodes_.size()) - 1;
        std::vector<Text> inside;
        around_.parent = number;
        around_.texts = isRead(role) ? nullptr : &inside;
        readContent(view, frame, marks, isWhole(role));
        auto &name = tree_.edit(number).element.name;
        if (name.isEmpty())
            name = joined(inside);
    }

    void addMarks(UIView &view, const std::vector<AccessibleElement::Mark> &marks) {
        for (int number = 0; number < std::ssize(marks); ++number) {
            const auto &mark = marks[static_cast<std::size_t>(number)];
            const auto frame = view.convertRect(mark.frame, nullptr);
            if (!frame.intersects(around_.visible))
                continue;
            if (mark.isText && around_.texts) {
                around_.texts->push_back({mark.name, frame});
                continue;
            }
            auto node = nodeOf(view, number);
            node.element = {.role = mark.isText ? QAccessible::StaticText : QAccessible::Button,
                            .name = mark.name,
                            .isPressable = !mark.isText,
                            .press = mark.press};
            node.frame = frame;
            node.touchedArea = mark.frame;
            node.isGround = mark.frame == view.bounds();
            add(std::move(node));
        }
    }

    void readContent(UIView &view, const QRectF &frame, const std::vector<AccessibleElement::Mark> &marks,
                     bool isWhole = false) {
        const auto *scroll = dynamic_cast<const UIScrollView *>(&view);
        std::vector<Front> outside;
        if (scroll && scroll->scrollEnabled() && !scroll->paging() && frame.intersects(around_.visible)) {
            // What lies under a bar, or beyond the edge, can be scrolled to.
            around_.visible = view.convertRect(QRectF({}, scroll->contentSize()) | view.bounds(), nullptr);
            outside = std::exchange(fronts_, {});
        } else if (view.clipsToBounds()) {
            around_.visible &= frame;
        }
        if (auto *rows = dynamic_cast<AccessibleRows *>(&view))
            readRows(view, *rows);
        else if (!isWhole)
            readInside(view);
        addMarks(view, marks);
        if (!outside.empty())
            fronts_ = std::move(outside);
    }

    // Readers count what is in a list, so that has nothing but rows. What lies before and after them stands
    // beside it, and those after a heading are a list of their own.
    void readRows(const UIView &list, AccessibleRows &rows) {
        const auto before = around_;
        const auto outside = tree_.at(before.parent).parent;
        int current = before.parent;
        int lists = 1;
        bool isEnded = false;
        const auto parts = rows.accessibleParts();
        const auto near = partsNearScreen(parts);
        auto &all = tree_.edit(current);
        all.rows =
            static_cast<int>(std::ranges::count_if(parts, [](const auto &part) { return part.row >= 0; }));
        all.isLong = near.size() < parts.size();
        for (const auto &[view, row] : near) {
            if (view && !isSeen(*view))
                continue;
            around_.parent = outside;
            if (row < 0) {
                auto &beside = siblings();
                const bool isFirst = tree_.at(current).children.empty();
                if (isFirst)
                    beside.pop_back();
                const auto count = beside.size();
                read(*view);
                isEnded = !isFirst && (isEnded || siblings().size() > count);
                if (isFirst)
                    siblings().push_back(current);
            } else {
                if (std::exchange(isEnded, false))
                    current = addList(current, NextList - lists++);
                around_.parent = current;
                readRow(list, view, row);
            }
            around_ = before;
        }
    }

    void readRow(const UIView &list, const ViewPtr &view, int row) {
        if (!view)
            return siblings().push_back(childOfRow(row));
        const int parent = around_.parent;
        const int thingsAround = std::exchange(thingsInRow_, 0);
        around_.list = &list;
        around_.row = row;
        around_.isRow = true;
        read(*view);
        thingsInRow_ = thingsAround;
        if (auto &node = tree_.edit(parent); node.place.mark <= NextList)
            node.frame |= inWindow(*view);
    }

    int addList(int former, int mark) {
        auto node = tree_.at(former);
        node.place.mark = mark;
        node.frame = {}; // grows with its rows
        node.inset = {};
        node.children.clear();
        add(std::move(node));
        return static_cast<int>(tree_.nodes_.size()) - 1;
    }

    AccessibleTree &tree_;
    Around around_;
    int thingsInRow_ = 0;
    std::vector<Front> fronts_;
};

std::vector<int> &AccessibleTree::childrenOf(int parent) {
    return parent == None ? top_ : edit(parent).children;
}

void AccessibleTree::drop(int node) {
    std::erase(childrenOf(at(node).parent), node);
    places_.erase(at(node).place);
}

bool AccessibleTree::isText(const AccessibleElement &element) {
    return !element.isPressable &&
           (element.role == QAccessible::StaticText || element.role == QAccessible::Graphic);
}

AccessibleTree::AccessibleTree(UIWindow &window) {
    Walk(*this, window.bounds()).readInside(window);
    nameByNeighbours();
    dropSecondWaysOut();
    addOwnTexts();
}

AccessibleElement AccessibleTree::elementOf(UIView &row) {
    constexpr double Far = 1e6;
    AccessibleTree alone;
    Walk(alone, QRectF(-Far, -Far, 2 * Far, 2 * Far)).read(row);
    alone.nameByNeighbours();
    return alone.nodes_.empty() ? AccessibleElement() : alone.nodes_.front().element;
}

const AccessibleTree::Node *AccessibleTree::find(const Place &place) const {
    const auto found = places_.find(place);
    return found == places_.end() ? nullptr : &nodes_[static_cast<std::size_t>(found->second)];
}

const AccessibleTree::Node *AccessibleTree::nodeOf(const UIView &touched) const {
    const auto found =
        std::ranges::find_if(nodes_, [&](const Node &node) { return node.touched.lock().get() == &touched; });
    return found == nodes_.end() ? nullptr : &*found;
}

const AccessibleTree::Node *AccessibleTree::listOf(const Place &row) const {
    const auto found = std::ranges::find_if(nodes_, [&](const Node &node) {
        return node.element.role == QAccessible::List && node.place.view == row.list &&
               std::ranges::count(node.children, childOfRow(row.row));
    });
    if (found != nodes_.end())
        return &*found;
    const auto *all = find({row.list});
    return all && row.row < all->rows ? all : nullptr;
}

// A row with a single thing in it is that thing.
bool AccessibleTree::becameItsOnlyThing(Node &row) {
    const auto *thing = row.children.size() == 1 ? &at(row.children.front()) : nullptr;
    if (!thing || !thing->children.empty())
        return false;
    row.element = thing->element;
    row.touched = thing->touched;
    row.touchedArea = thing->touchedArea;
    row.frame = thing->frame;
    row.children.clear();
    places_.erase(thing->place);
    return true;
}

QString AccessibleTree::joinedNamesIn(const Node &thing) const {
    std::vector<Text> inside;
    for (const int child : thing.children)
        if (child >= 0)
            inside.push_back({at(child).element.name, at(child).frame});
    return joined(std::move(inside));
}

QString AccessibleTree::titleIn(const Node &dialog) const {
    for (const auto role : {QAccessible::Heading, QAccessible::StaticText})
        for (const int child : dialog.children)
            if (child >= 0 && at(child).element.role == role)
                return at(child).element.name;
    return Bundle::text("Spoken Menu"); // it begins with what there is to choose
}

// The nearest in the smallest view that holds both. On a line that they have to themselves, it may be far
// away.
int AccessibleTree::textBeside(const Node &thing, const std::vector<int> &among) const {
    const auto view = thing.touched.lock();
    const auto *line = view ? view->superview() : nullptr;
    int nearest = None;
    for (const auto *around = line; around && nearest == None; around = around->superview()) {
        double least = std::numeric_limits<double>::infinity();
        for (const int other : among) {
            const auto text = other < 0 ? nullptr : at(other).touched.lock();
            if (!text || at(other).element.role != QAccessible::StaticText || !text->isDescendantOf(*around))
                continue;
            const auto &frame = at(other).frame;
            const double across =
                std::max({0.0, frame.left() - thing.frame.right(), thing.frame.left() - frame.right()});
            const double along =
                std::max({0.0, frame.top() - thing.frame.bottom(), thing.frame.top() - frame.bottom()});
            const double distance = std::hypot(across, along);
            const bool isBeside = along == 0 && around == line;
            if ((isBeside || (std::min(across, along) == 0 && distance < LabelDistance)) &&
                distance < least) {
                nearest = other;
                least = distance;
            }
        }
    }
    return nearest;
}

// A switch, a slider or a field says nothing itself: the text in its row or beside it does.
void AccessibleTree::nameByNeighbours() {
    std::vector<int> unneeded;
    for (int number = 0; number < std::ssize(nodes_); ++number) {
        auto &node = edit(number);
        if (node.element.name.isEmpty() && node.element.role == QAccessible::Dialog)
            node.element.name = titleIn(node);
        if (!node.element.name.isEmpty() || holdsThings(node.element.role))
            continue;
        if (node.element.role == QAccessible::ListItem && becameItsOnlyThing(node))
            continue;
        if (node.element.role == QAccessible::ListItem) { // of a grid
            node.element.name = joinedNamesIn(node);
            const bool isFiller = node.element.name.isEmpty() && !node.element.isPressable;
            if (isFiller && node.children.empty())
                unneeded.push_back(number);
            continue;
        }
        if (node.element.role == QAccessible::Button && !node.children.empty()) {
            // The ground on which others lie: a tap beside them is no more than a wave of the hand.
            const auto things = std::exchange(node.children, {});
            auto &siblings = childrenOf(node.parent);
            const auto place = siblings.erase(std::ranges::find(siblings, number));
            siblings.insert(place, things.begin(), things.end());
            for (const int thing : things)
                edit(thing).parent = node.parent;
            places_.erase(node.place);
            continue;
        }
        if (node.element.role != QAccessible::Button && node.parent != None &&
            at(node.parent).element.role == QAccessible::ListItem) {
            auto &row = edit(node.parent);
            node.element.name = row.element.name;
            if (!row.element.isPressable)
                becameItsOnlyThing(row);
            continue;
        }
        if (node.element.role == QAccessible::Button) // it would take the text of something else
            continue;
        const int nearest = textBeside(node, childrenOf(node.parent));
        if (nearest != None) {
            node.element.name = at(nearest).element.name;
            unneeded.push_back(nearest); // or it would be said twice
        }
    }
    for (const int one : unneeded)
        drop(one);
}

// What a tap beside a panel does, a button in it may do as well.
void AccessibleTree::dropSecondWaysOut() {
    const auto isIn = [this](const Node &thing, int parent) {
        int around = thing.parent;
        while (around != None && around != parent)
            around = at(around).parent;
        return around == parent;
    };
    for (const auto &ground : nodes_) {
        const bool isSecond = ground.isGround && std::ranges::any_of(nodes_, [&](const Node &thing) {
                                  return !thing.isGround && thing.element.isPressable &&
                                         thing.element.name == ground.element.name &&
                                         isIn(thing, ground.parent);
                              });
        if (isSecond)
            drop(numberOf(ground));
    }
}

// Who reads the screen line by line comes to the things in a row, and passes over the row. So what that says
// stands among them. The same goes for a field with something written in it, and for what is turned up and
// down, of which only the value would be heard.
void AccessibleTree::addOwnTexts() {
    const auto count = std::ssize(nodes_);
    for (int number = 0; number < count; ++number) {
        const auto thing = at(number);
        const auto text = ownTextOf(thing);
        if (text.isEmpty())
            continue;
        auto own = thing;
        own.place.isText = true;
        own.element = {.role = QAccessible::StaticText,
                       .name = text,
                       .isPressable = thing.element.isPressable,
                       .isEnabled = thing.element.isEnabled};
        own.frame = groundOf(thing);
        own.parent = number;
        own.children.clear();
        auto &node = edit(number);
        node.children.insert(node.children.begin(), static_cast<int>(std::ssize(nodes_)));
        if (node.element.role == QAccessible::Button)
            node.element.role = QAccessible::Grouping;
        places_[own.place] = static_cast<int>(std::ssize(nodes_));
        nodes_.push_back(std::move(own));
    }
}

QString AccessibleTree::ownTextOf(const Node &thing) const {
    const auto &element = thing.element;
    if (element.name.isEmpty() || holdsThings(element.role) || element.role == QAccessible::WebDocument)
        return {};
    if (element.isWorded())
        return element.name;
    const auto value = element.isSecret || element.scale ? QString() : element.value;
    const bool isWritten = element.role == QAccessible::EditableText && !value.isEmpty();
    const bool isSaidInside = std::ranges::any_of(thing.children, [&](int child) {
        return at(child).element.name == element.name && at(child).element.role != QAccessible::Button;
    });
    if (!isWritten && (thing.children.empty() || isSaidInside || joinedNamesIn(thing) == element.name))
        return {};
    return value.isEmpty() ? element.name : QStringList{element.name, value}.join(u"，");
}

// What the things in it leave of it, where a finger means itself. The value of what is turned up and down
// takes the right half.
QRectF AccessibleTree::groundOf(const Node &thing) const {
    auto ground = thing.frame;
    if (thing.element.isWorded())
        ground.setWidth(ground.width() / 2);
    for (const int child : thing.children) {
        const auto taken = child < 0 ? QRectF() : at(child).frame & ground;
        if (taken.isEmpty())
            continue;
        const std::array free{QRectF(ground.topLeft(), QPointF(taken.left(), ground.bottom())),
                              QRectF(QPointF(taken.right(), ground.top()), ground.bottomRight()),
                              QRectF(ground.topLeft(), QPointF(ground.right(), taken.top())),
                              QRectF(QPointF(ground.left(), taken.bottom()), ground.bottomRight())};
        ground = *std::ranges::max_element(free, {},
                                           [](const QRectF &part) { return part.width() * part.height(); });
    }
    return ground;
}
