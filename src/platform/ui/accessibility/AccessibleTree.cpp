/*
 * Turns the views of a window into a tree of things that a screen reader can name and touch. Walk
 * goes through the views, leaves out what is hidden or covered, and sorts the nodes it adds for
 * reading; AccessibleNames then names them and drops what would be said twice. Nodes refer to each
 * other by number, an index into nodes_, while a negative child is a list row without a view.
 * places_ leads from a Place to such a number, so that a row can be found again when its view has
 * changed.
 */
#include "platform/ui/accessibility/AccessibleTree.h"

#include "platform/ui/accessibility/AccessibleNames.h"
#include "platform/ui/accessibility/ReadingOrder.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

namespace {

constexpr int RowsAround = 100; // the screen: a reader asks for each, so thousands would keep it busy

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

// What is written in it is read for itself, and is no part of what it is called.
bool isRead(QAccessible::Role role) {
    return AccessibleTree::holdsThings(role) || role == QAccessible::WebDocument;
}

bool isWhole(QAccessible::Role role) { // whatever lies in it
    return role == QAccessible::StaticText || role == QAccessible::Graphic || role == QAccessible::Heading ||
           role == QAccessible::EditableText || role == QAccessible::WebDocument;
}

// Keeps the headings, and the rows up to 100 before the first and after the last one with a view:
// with 250 to 260 on screen, 150 to 360. If no row has a view, rows 0 to 100 stay.
std::vector<AccessibleRows::Part> partsNearScreen(std::vector<AccessibleRows::Part> parts) {
    std::optional<int> first;
    int last = 0;
    for (const auto &part : parts)
        if (part.view && part.row >= 0) {
            first = first.value_or(part.row);
            last = part.row;
        }
    std::erase_if(parts, [&](const AccessibleRows::Part &part) {
        return part.row >= 0 && (part.row < first.value_or(0) - RowsAround || part.row > last + RowsAround);
    });
    return parts;
}

} // namespace

// One pass over the views. around_ says where reading stands and is put back after each view or
// part; fronts_ is a stack that each level cuts back to its former length.
class AccessibleTree::Walk {
public:
    Walk(AccessibleTree &tree, const QRectF &visible) : tree_(tree), around_{.visible = visible} {}

    // What a subview brings to the parent is taken out again as one part, so that its nodes stay
    // together when the parts are sorted.
    void readInside(UIView &view) {
        const auto views = view.subviews();
        const auto fronts = fronts_.size();
        std::vector<Part> parts;
        const auto first = siblings().size();
        for (auto child = views.begin(); child != views.end(); ++child) {
            if (!isSeen(**child))
                continue;
            // With subviews A, B and C, A is read behind B and C, and C behind neither. Controls
            // don't count, so a button over a text doesn't hide it.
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
            // The inset is taken off and the rest cut to the visible area: a list from 0 to 800
            // with 64 under a bar counts from 64, below the bar instead of level with it.
            for (const int node : part.nodes)
                if (node >= 0) // a list's heading may be far away
                    part.frame |= (tree_.at(node).frame - tree_.at(node).inset) & around_.visible;
            parts.push_back(std::move(part));
        }
        for (const auto &part : ReadingOrder::sorted(std::move(parts)))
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
        // Once this is false, it stays so for all that lies inside, and add marks such things as
        // disabled, except for texts.
        around_.isTouched &= cover == Cover::None && (view.userInteractionEnabled() || isText(element));
        // A view without a role passes its content on to the same parent, even if it is out of
        // sight itself, for its subviews may reach further. A mere text inside a thing becomes
        // part of that thing's name instead of a node, and one without a name leaves only its
        // marks. Anything else becomes a node if some of it is visible.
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
        int edge = -1;
        bool isRow = false; // the view itself, and not something in it
        bool isTouched = true;
        QRectF visible;
        std::vector<AccessibleNames::Text> *texts = nullptr; // of the thing that this is a part of
    };

    // A view in front covers only what it contains whole, give or take Overlap, and only if its
    // hitTest finds something at the centre. So a thing that is half covered is still read.
    Cover coverOf(const QRectF &seen) const {
        auto cover = Cover::None;
        for (const auto &[view, frame] : fronts_) {
            constexpr auto Overlap = ReadingOrder::Overlap;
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

    int add(Node node) {
        node.parent = around_.parent;
        node.element.isEnabled &= around_.isTouched || isText(node.element);
        node.element.name = node.element.name.simplified();
        const int number = tree_.add(std::move(node));
        siblings().push_back(number);
        return number;
    }

    // In a row the views come and go while it stays, and in a heading. There, a thing is known by its number.
    Node nodeOf(UIView &view, int mark, bool isList = false) {
        const auto self = std::static_pointer_cast<UIView>(view.shared_from_this());
        if (!around_.list || isList)
            return {.place = {&view, mark}, .owner = self, .touched = self};
        auto list = std::const_pointer_cast<UIView>(
            std::static_pointer_cast<const UIView>(around_.list->shared_from_this()));
        constexpr int MostThings = 1000; // in a heading
        const int thing = thingsInRow_++;
        // Things in a row are numbered from 0 as they are read. In a heading the number also
        // carries the edge: the third thing of edge 2 gets 1000 * 3 + 2 = 3002. With more than
        // 1000 things it would run into the numbers of the next edge.
        return {.place = around_.row < 0 ? Place{around_.list, MostThings * (around_.edge + 1) + thing}
                                         : Place{around_.list, thing, around_.list, around_.row},
                .owner = std::move(list),
                .touched = self};
    }

    void readElement(UIView &view, AccessibleElement element, const QRectF &frame, bool isRow) {
        const auto role = element.role;
        const auto marks = std::exchange(element.marks, {});
        auto node = nodeOf(view, Whole, role == QAccessible::List);
        // The row itself is marked Whole, the same place that placeOf gives it while it has no
        // view, so it stays known when it scrolls in.
        if (isRow)
            node.place.mark = Whole;
        node.element = std::move(element);
        node.frame = frame;
        node.inset = insetOf(view);
        node.touchedArea = view.bounds();
        const int number = add(std::move(node));
        std::vector<AccessibleNames::Text> inside;
        around_.parent = number;
        // Lists, dialogs, menus and web pages get their texts as nodes; other things collect them
        // for their name. The vector lives only for this call, and read puts around_ back right
        // after it.
        around_.texts = isRead(role) ? nullptr : &inside;
        readContent(view, frame, marks, isWhole(role));
        auto &name = tree_.edit(number).element.name;
        if (name.isEmpty())
            name = AccessibleNames::joined(std::move(inside));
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
            // A mark over the whole view is the ground: nodeIn tries it after the others, and
            // dropSecondWaysOut may drop it.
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
        // Counted over all parts, since near may lack some of the rows; isLong tells that it does.
        all.rows =
            static_cast<int>(std::ranges::count_if(parts, [](const auto &part) { return part.row >= 0; }));
        all.isLong = near.size() < parts.size();
        // With one node to each heading, a heading, rows 0 to 2, a heading and rows 3 and 4 give
        // four siblings: heading, list, heading, and a second list that is added at row 3. A
        // heading that brings no node doesn't end a list.
        for (const auto &[view, row, edge] : near) {
            if (view && !isSeen(*view))
                continue;
            around_.parent = outside;
            if (row < 0) {
                auto &beside = siblings();
                // Until the list has a row, what comes belongs before it. So the list, which is
                // the last of its siblings, is taken off and put back behind the new nodes.
                const bool isFirst = tree_.at(current).children.empty();
                if (isFirst)
                    beside.pop_back();
                const auto count = beside.size();
                edge < 0 ? read(*view) : readPart(list, *view, row, edge);
                isEnded = !isFirst && (isEnded || siblings().size() > count);
                if (isFirst)
                    siblings().push_back(current);
            } else {
                // Marks go down from NextList - 1, so each further list has a place of its own and
                // readRow can tell it from the first.
                if (std::exchange(isEnded, false))
                    current = addList(current, NextList - lists++);
                around_.parent = current;
                readRow(list, view, row);
            }
            around_ = before;
        }
    }

    void readRow(const UIView &list, const ViewPtr &view, int row) {
        // Without a view, a row is only a negative number among the children, from which
        // rowOfChild gets the row back.
        if (!view)
            return siblings().push_back(childOfRow(row));
        const int parent = around_.parent;
        around_.isRow = true;
        readPart(list, *view, row);
        // Only lists made by addList grow with their rows; the first keeps the frame of the whole
        // view.
        if (auto &node = tree_.edit(parent); node.place.mark <= NextList)
            node.frame |= inWindow(*view);
    }

    void readPart(const UIView &list, UIView &view, int row, int edge = -1) {
        // A list inside a row counts its own things, and afterwards the outer row goes on from
        // where it was.
        const int thingsAround = std::exchange(thingsInRow_, 0);
        around_.list = &list;
        around_.row = row;
        around_.edge = edge;
        read(view);
        thingsInRow_ = thingsAround;
    }

    int addList(int former, int mark) {
        auto node = tree_.at(former);
        node.place.mark = mark;
        node.frame = {}; // grows with its rows
        node.inset = {};
        node.children.clear();
        return add(std::move(node));
    }

    AccessibleTree &tree_;
    Around around_;
    int thingsInRow_ = 0;
    std::vector<Front> fronts_;
};

// A Place that is already in use would lead to the new node from now on, so each node needs one of
// its own.
int AccessibleTree::add(Node node) {
    const int number = static_cast<int>(nodes_.size());
    places_[node.place] = number;
    nodes_.push_back(std::move(node));
    return number;
}

// The node leaves its parent and places_ but stays in nodes_, as otherwise the numbers after it
// would shift.
void AccessibleTree::drop(const Node &node) {
    std::erase(childrenOf(node.parent), numberOf(node));
    places_.erase(node.place);
}

// Starts from what is around the node, so a node doesn't lie in itself. With None as the parent,
// the answer is true.
bool AccessibleTree::liesIn(const Node &node, int parent) const {
    int around = node.parent;
    while (around != None && around != parent)
        around = at(around).parent;
    return around == parent;
}

bool AccessibleTree::holdsThings(QAccessible::Role role) {
    return role == QAccessible::List || role == QAccessible::Dialog || role == QAccessible::PopupMenu ||
           role == QAccessible::MenuBar;
}

bool AccessibleTree::isText(const AccessibleElement &element) {
    return !element.isPressable &&
           (element.role == QAccessible::StaticText || element.role == QAccessible::Graphic);
}

AccessibleTree::AccessibleTree(UIWindow &window) {
    Walk(*this, window.bounds()).readInside(window);
    AccessibleNames names(*this);
    names.nameAll();
    // Both this and the next step work on finished names, so nameAll has to come first.
    names.dropSecondWaysOut();
    names.addOwnTexts();
}

// Reads a row by itself, in an area so wide that no screen edge cuts it. The steps meant for a
// whole window are left out, and a row that brings no nodes gives an empty element.
AccessibleElement AccessibleTree::elementOf(UIView &row) {
    constexpr double Far = 1e6;
    AccessibleTree alone;
    Walk(alone, QRectF(-Far, -Far, 2 * Far, 2 * Far)).read(row);
    AccessibleNames(alone).nameAll();
    return alone.nodes_.empty() ? AccessibleElement() : alone.nodes_.front().element;
}

const AccessibleTree::Node *AccessibleTree::find(const Place &place) const {
    const auto found = places_.find(place);
    return found == places_.end() ? nullptr : &nodes_[static_cast<std::size_t>(found->second)];
}

// A thing and the text that addOwnTexts makes from it share a view; the thing has the lower number
// and is found first.
const AccessibleTree::Node *AccessibleTree::nodeOf(const UIView &touched) const {
    const auto found =
        std::ranges::find_if(nodes_, [&](const Node &node) { return node.touched.lock().get() == &touched; });
    return found == nodes_.end() ? nullptr : &*found;
}

// Lists hold a row's negative number only while it has no view and is near the screen. For others
// the list's default place is tried: of 1000 rows, row 700 still gets a list, but row 1000 gets
// none.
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

AccessibleTree::Place AccessibleTree::placeOf(const Node &parent, int child) const {
    const auto *list = parent.place.view;
    return child >= 0 ? at(child).place : Place{list, Whole, list, rowOfChild(child)};
}

std::vector<const AccessibleTree::Node *> AccessibleTree::inReadingOrder() const {
    std::vector<const Node *> all;
    const std::function<void(const std::vector<int> &)> add = [&](const std::vector<int> &nodes) {
        for (const int node : nodes)
            if (node >= 0) {
                all.push_back(&at(node));
                add(at(node).children);
            }
    };
    add(top_);
    return all;
}

// Of things that lie over each other, the one in front, which has been read last. Only through a list without
// a row there can others be seen.
const AccessibleTree::Node *AccessibleTree::nodeIn(QPointF point, const std::vector<int> &among) const {
    std::vector<int> here;
    std::ranges::copy_if(
        among, std::back_inserter(here),
        [&](int thing) { return thing >= 0 && !at(thing).place.isText && at(thing).frame.contains(point); });
    // Grounds go last, the others from the highest number down: 4, 7 and a ground 9 are tried as
    // 7, 4, 9.
    std::ranges::sort(here, std::greater(), [&](int thing) { return std::pair(!at(thing).isGround, thing); });
    const Node *found = nullptr;
    for (const int thing : here) {
        const auto &node = at(thing);
        if (const auto *inside = nodeIn(point, node.children))
            return inside;
        if (node.element.role != QAccessible::List)
            return &node;
        // The first list hit is kept as the answer in case nothing else is found behind it.
        found = found ? found : &node;
    }
    return found;
}
