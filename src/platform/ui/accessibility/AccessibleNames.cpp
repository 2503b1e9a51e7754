#include "platform/ui/accessibility/AccessibleNames.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/ReadingOrder.h"
#include "platform/ui/views/UIView.h"

#include <array>
#include <cmath>
#include <limits>

namespace {

constexpr double LabelDistance = 60; // a text that is further away names something else

} // namespace

QString AccessibleNames::joined(std::vector<Text> texts) {
    QStringList said;
    for (const auto &[text, frame] : ReadingOrder::sorted(std::move(texts)))
        if (const auto plain = text.simplified(); !plain.isEmpty() && !said.contains(plain))
            said << plain;
    return said.join(u"，");
}

// A switch, a slider or a field says nothing itself: the text in its row or beside it does.
void AccessibleNames::nameAll() {
    std::vector<const Node *> unneeded;
    for (auto &node : tree_.nodes_) {
        auto &name = node.element.name;
        const auto role = node.element.role;
        if (name.isEmpty() && role == QAccessible::Dialog)
            name = titleIn(node);
        if (!name.isEmpty() || AccessibleTree::holdsThings(role))
            continue;
        auto *parent = node.parent == AccessibleTree::None ? nullptr : &tree_.edit(node.parent);
        if (role == QAccessible::ListItem) {
            if (!becameItsOnlyThing(node) && isFiller(node))
                unneeded.push_back(&node);
        } else if (role == QAccessible::Button) { // it would take the text of something else
            dissolve(node);
        } else if (parent && parent->element.role == QAccessible::ListItem) {
            name = parent->element.name;
            if (!parent->element.isPressable)
                becameItsOnlyThing(*parent);
        } else if (const auto *text = textBeside(node)) {
            name = text->element.name;
            unneeded.push_back(text); // or it would be said twice
        }
    }
    for (const auto *one : unneeded)
        tree_.drop(*one);
}

// A row with a single thing in it is that thing.
bool AccessibleNames::becameItsOnlyThing(Node &row) {
    const auto *thing = row.children.size() == 1 ? &tree_.at(row.children.front()) : nullptr;
    if (!thing || !thing->children.empty())
        return false;
    row.element = thing->element;
    row.touched = thing->touched;
    row.touchedArea = thing->touchedArea;
    row.frame = thing->frame;
    row.children.clear();
    tree_.places_.erase(thing->place);
    return true;
}

// The last row of a grid has places without anything.
bool AccessibleNames::isFiller(Node &row) {
    row.element.name = joinedNamesIn(row);
    return row.element.name.isEmpty() && !row.element.isPressable && row.children.empty();
}

// Of the ground on which others lie, only those are left: a tap beside them is no more than a wave of the
// hand.
void AccessibleNames::dissolve(Node &ground) {
    if (ground.children.empty())
        return;
    const auto things = std::exchange(ground.children, {});
    auto &siblings = tree_.childrenOf(ground.parent);
    const auto place = siblings.erase(std::ranges::find(siblings, tree_.numberOf(ground)));
    siblings.insert(place, things.begin(), things.end());
    for (const int thing : things)
        tree_.edit(thing).parent = ground.parent;
    tree_.places_.erase(ground.place);
}

QString AccessibleNames::joinedNamesIn(const Node &thing) const {
    std::vector<Text> inside;
    for (const int child : thing.children)
        if (child >= 0)
            inside.push_back({tree_.at(child).element.name, tree_.at(child).frame});
    return joined(std::move(inside));
}

QString AccessibleNames::titleIn(const Node &dialog) const {
    for (const auto role : {QAccessible::Heading, QAccessible::StaticText})
        for (const int child : dialog.children)
            if (child >= 0 && tree_.at(child).element.role == role)
                return tree_.at(child).element.name;
    return Bundle::text("Spoken Menu"); // it begins with what there is to choose
}

// The nearest in the smallest view that holds both. On a line that they have to themselves, it may be far
// away.
const AccessibleNames::Node *AccessibleNames::textBeside(const Node &thing) const {
    const auto view = thing.touched.lock();
    const auto *line = view ? view->superview() : nullptr;
    const Node *nearest = nullptr;
    for (const auto *around = line; around && !nearest; around = around->superview()) {
        double least = std::numeric_limits<double>::infinity();
        for (const int number : tree_.childrenOf(thing.parent)) {
            const auto *other = number < 0 ? nullptr : &tree_.at(number);
            const auto text = other ? other->touched.lock() : nullptr;
            if (!text || other->element.role != QAccessible::StaticText || !text->isDescendantOf(*around))
                continue;
            const auto &frame = other->frame;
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

// What a tap beside a panel does, a button in it may do as well.
void AccessibleNames::dropSecondWaysOut() {
    for (const auto &ground : tree_.nodes_)
        if (ground.isGround && std::ranges::any_of(tree_.nodes_, [&](const Node &thing) {
                return !thing.isGround && thing.element.isPressable &&
                       thing.element.name == ground.element.name && tree_.liesIn(thing, ground.parent);
            }))
            tree_.drop(ground);
}

// Who reads the screen line by line comes to the things in a row, and passes over the row. So what that says
// stands among them. The same goes for a field with something written in it, and for what is turned up and
// down, of which only the value would be heard. Of a group, readers say all mere texts by themselves.
void AccessibleNames::addOwnTexts() {
    const auto count = std::ssize(tree_.nodes_);
    for (int number = 0; number < count; ++number) {
        auto own = tree_.at(number);
        const auto text = ownTextOf(own);
        if (text.isEmpty())
            continue;
        own.frame = groundOf(own);
        own.place.isText = true;
        const bool isOfGroup = own.element.role == QAccessible::Button;
        own.element = {.role = isOfGroup ? QAccessible::Button : QAccessible::StaticText,
                       .name = text,
                       .isPressable = own.element.isPressable,
                       .isEnabled = own.element.isEnabled};
        own.parent = number;
        own.children.clear();
        auto &thing = tree_.edit(number);
        thing.children.insert(thing.children.begin(), static_cast<int>(std::ssize(tree_.nodes_)));
        if (isOfGroup)
            thing.element.role = QAccessible::Grouping;
        tree_.add(std::move(own));
    }
}

QString AccessibleNames::ownTextOf(const Node &thing) const {
    const auto &element = thing.element;
    if (element.name.isEmpty() || AccessibleTree::holdsThings(element.role) ||
        element.role == QAccessible::WebDocument)
        return {};
    if (element.isWorded())
        return element.name;
    const auto value = element.isSecret || element.scale ? QString() : element.value;
    const bool isWritten = element.role == QAccessible::EditableText && !value.isEmpty();
    const bool isSaidInside = std::ranges::any_of(thing.children, [&](int child) {
        const auto &inside = tree_.at(child).element;
        return inside.name == element.name && inside.role != QAccessible::Button;
    });
    if (!isWritten && (thing.children.empty() || isSaidInside || joinedNamesIn(thing) == element.name))
        return {};
    return value.isEmpty() ? element.name : QStringList{element.name, value}.join(u"，");
}

// What the things in it leave of it, where a finger means itself. The value of what is turned up and down
// takes the right half.
QRectF AccessibleNames::groundOf(const Node &thing) const {
    auto ground = thing.frame;
    if (thing.element.isWorded())
        ground.setWidth(ground.width() / 2);
    for (const int child : thing.children) {
        const auto taken = child < 0 ? QRectF() : tree_.at(child).frame & ground;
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
