/*
 * Answers a desktop screen reader's questions about a window through Qt's accessibility
 * interfaces. The window's widget gets a Surface, which finds its ReaderObjects in a shared map
 * and hands out Things, made on demand by of() and kept in known_ by place. A Thing stores little
 * but its place and owner: a question goes through nodeAt(), which first refreshes the tree, and
 * actions go on to ReaderTouch. When what it stood for is gone, the Thing is frozen by leave()
 * with what the reader was last told. Its id then passes from left_ to former_ and is deleted on
 * the second forgetFormer(), so a reader can still look back.
 */
#include "platform/ui/accessibility/ReaderObjects.h"

#include "platform/ui/accessibility/LineEditor.h"
#include "platform/ui/accessibility/ShortText.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

#include <QAccessibleWidget>
#include <QWidget>
#include <QtMath>

namespace {

constexpr Milliseconds NoticeTime{5000};
// With the window as its view, this makes up the place of the notice. It must differ from the
// marks that the tree gives, since nodeAt() takes such a place for the notice before it looks in
// the tree.
constexpr int NoticeMark = -2;
constexpr std::size_t MostLeft = 1000; // objects of what is gone

// The constructor of ReaderObjects enters its window's surface here and the destructor takes it
// out. Objects are only compared by address, so makeWidget() can ask for one that it knows nothing
// about.
std::map<const QObject *, ReaderObjects *> &allObjects() { // by their windows
    static std::map<const QObject *, ReaderObjects *> all;
    return all;
}

// Looks for an enabled long press on the view and on what it lies in, up to and including the
// nearest scroll view. One further out isn't counted, or everything in the scroll view would seem
// to have a menu.
bool opensMenu(const UIView &view) {
    const auto isLongPress = [](const GesturePtr &gesture) {
        return gesture->enabled() && gesture->kind() == UIGestureRecognizer::LongPress;
    };
    for (const auto *one = &view; one; one = one->superview()) {
        if (std::ranges::any_of(one->gestureRecognizers(), isLongPress))
            return true;
        if (dynamic_cast<const UIScrollView *>(one))
            break;
    }
    return false;
}

} // namespace

// A reader may hold the object of a thing for longer than that is there.
class ReaderObjects::Thing : public QAccessibleInterface,
                             public QAccessibleActionInterface,
                             public QAccessibleValueInterface,
                             public ShortText {
public:
    Thing(ReaderObjects &all, const Place &place, std::weak_ptr<UIView> owner)
        : all_(all), place_(place), owner_(std::move(owner)) {}

    // It is gone, or another has taken its place: it says what it was, and lies nowhere.
    void leave(const Told &told) {
        // No frame and no touched view are set, so rect() comes out empty and no press or menu is
        // offered. The parent is filled in by node() at the time of asking.
        left_ = Node{.place = place_, .element = {.role = told.role, .name = told.name}, .owner = owner_};
    }
    // Only followRows() calls this, and it must move the entry in known_ to the same row, or the
    // object would answer for another place than the one it is found by.
    void setRow(int row) { place_.row = row; }

    bool isValid() const override { return node().has_value(); }
    QObject *object() const override { return nullptr; }
    QWindow *window() const override { return all_.heard_.window().surface().windowHandle(); }
    QAccessibleInterface *childAt(int x, int y) const override {
        const auto self = node();
        return self ? all_.thingAt({x, y}, self->children) : nullptr;
    }
    QAccessibleInterface *parent() const override {
        const auto self = node();
        if (!self)
            return nullptr;
        // What lies in nothing else has the window as its parent, so that a reader going up ends
        // at the Surface.
        return self->parent == AccessibleTree::None
                   ? QAccessible::queryAccessibleInterface(&all_.heard_.window().surface())
                   : all_.of(all_.heard_.tree().at(self->parent).place);
    }
    QAccessibleInterface *child(int index) const override {
        const auto self = node();
        // Children may be negative numbers, which have no node in the tree, so tree().at() can't
        // be asked for them. placeOf() gives a place for either kind, and of() makes the object.
        return self && index >= 0 && index < std::ssize(self->children)
                   ? all_.of(
                         all_.heard_.tree().placeOf(*self, self->children[static_cast<std::size_t>(index)]))
                   : nullptr;
    }
    int childCount() const override {
        const auto self = node();
        return self ? static_cast<int>(self->children.size()) : 0;
    }
    int indexOfChild(const QAccessibleInterface *child) const override {
        const auto self = node();
        const auto *thing = dynamic_cast<const Thing *>(child);
        if (!self || !thing)
            return -1;
        // Compares places, not objects, so a renewed object of the same place is found at the same
        // index.
        const auto found = std::ranges::find(self->children, thing->place_,
                                             [&](int one) { return all_.heard_.tree().placeOf(*self, one); });
        return found == self->children.end() ? -1 : static_cast<int>(found - self->children.begin());
    }

    QString text(QAccessible::Text kind) const override {
        const auto self = node();
        if (!self)
            return {};
        // A value that isn't worded is given as the description, too, for readers that don't ask
        // for it as a value.
        const bool isValue =
            kind == QAccessible::Value || (kind == QAccessible::Description && !self->element.isWorded());
        return kind == QAccessible::Name ? self->element.name : isValue ? self->element.value : QString();
    }
    using ShortText::text;
    void setText(QAccessible::Text, const QString &) override {}
    QRect rect() const override {
        const auto self = node();
        if (!self)
            return {};
        // Some readers click on its middle.
        const bool isClicked = self->element.isPressable && self->children.empty();
        // The middle of the whole frame may be covered or belong to something else, so the part
        // that a touch would hit is given instead. If there is none, the frame has to do.
        const auto part = isClicked ? all_.touch_.touchablePart(*self) : std::nullopt;
        return all_.onScreen(part.value_or(self->frame));
    }
    QAccessible::Role role() const override {
        const auto self = node();
        if (!self)
            return QAccessible::NoRole;
        const auto role = self->element.role;
        if (role == QAccessible::Slider && self->element.isWorded())
            return QAccessible::SpinBox;               // of a slider, readers say the number
        const auto isOfOtherKind = [this](int child) { // such as a switch, which they don't count
            return child >= 0 && all_.heard_.tree().at(child).element.role != QAccessible::ListItem;
        };
        // It stays a list only if it has children, isn't long and has nothing but list items on
        // the screen. With four rows and one switch it is a grouping. Rows with negative numbers
        // aren't looked at.
        if (role == QAccessible::List &&
            (self->children.empty() || self->isLong || std::ranges::any_of(self->children, isOfOtherKind)))
            return QAccessible::Grouping; // and of this, "list", with a number of rows
        return role;
    }
    QAccessible::State state() const override {
        QAccessible::State state;
        const auto self = node();
        if (!self) {
            state.invalid = true;
            return state;
        }
        const auto &element = self->element;
        state.disabled = !element.isEnabled;
        state.focusable = true;
        // An object that was left may have the same place as its successor, which moveFocus() made
        // for the reader. Only the successor may say that it has the focus.
        state.focused = !left_ && place_ == all_.focus_;
        // A row off the screen comes from nodeAt() with an empty frame, which intersects nothing,
        // so it counts as offscreen here as well.
        state.offscreen =
            !self->frame.intersects(all_.heard_.window().bounds()) || all_.touch_.isUnderBar(*self);
        state.selected = element.isSelected;
        state.selectable = element.isSelected || element.role == QAccessible::ListItem;
        state.checkable = element.isOn.has_value();
        state.checked = element.isOn.value_or(false);
        state.editable = element.role == QAccessible::EditableText;
        state.passwordEdit = element.isSecret;
        return state;
    }
    void *interface_cast(QAccessible::InterfaceType type) override {
        if (type == QAccessible::ActionInterface)
            return static_cast<QAccessibleActionInterface *>(this);
        const auto self = node();
        // Offered only where there is a scale. Otherwise a reader would read out the numbers of an
        // empty one.
        if (type == QAccessible::ValueInterface && self && self->element.scale)
            return static_cast<QAccessibleValueInterface *>(this);
        if (type == QAccessible::TextInterface && self &&
            (self->element.isWorded() || self->element.role == QAccessible::Heading))
            return static_cast<QAccessibleTextInterface *>(this);
        return nullptr;
    }

    QString shortText() const override { return text(isHeading() ? QAccessible::Name : QAccessible::Value); }
    QRect shortTextRect() const override { // of a value beside the name
        const auto all = rect();
        // Takes the right half: of a thing 200 wide, the value is said to lie in the last 100.
        return isHeading() ? all : all.adjusted(all.width() / 2, 0, 0, 0);
    }

    QStringList actionNames() const override {
        const auto self = node();
        if (!self)
            return {};
        QStringList names;
        const auto view = self->touched.lock();
        if (self->element.isPressable)
            names << pressAction();
        // Asked of the touched view and not of the owner, as it is the one that gets the touch. If
        // it is gone, no menu is offered.
        if (self->element.isPressable && view && opensMenu(*view))
            names << showMenuAction();
        if (self->element.scale)
            names << increaseAction() << decreaseAction();
        return names << setFocusAction();
    }
    void doAction(const QString &name) override {
        // Asks nodeAt() and not node(), since a frozen node would always be there. So an object
        // that was left still acts as long as its place has the same owner, and does nothing once
        // that has changed.
        if (!all_.nodeAt(place_, owner_))
            return;
        if (name == setFocusAction())
            all_.touch_.goTo(place_);
        else if (name == pressAction() || name == showMenuAction())
            all_.touch_.press(place_, name == showMenuAction());
        else if (name == increaseAction())
            all_.touch_.set(place_, scale().value + scale().step);
        else if (name == decreaseAction())
            all_.touch_.set(place_, scale().value - scale().step);
    }
    QStringList keyBindingsForAction(const QString &) const override { return {}; }

    // Rounded to hundredths, so that a reader doesn't read out a long fraction: 0.3333 becomes
    // 0.33.
    QVariant currentValue() const override { return std::round(scale().value * 100) / 100; }
    QVariant minimumValue() const override { return scale().lowest; }
    QVariant maximumValue() const override { return scale().highest; }
    QVariant minimumStepSize() const override { return scale().step; }
    void setCurrentValue(const QVariant &value) override { all_.touch_.set(place_, value.toDouble()); }

private:
    bool isHeading() const { return role() == QAccessible::Heading; }
    std::optional<Node> node() const {
        // This must come before the look at left_: nodeAt() refreshes, and that may find that this
        // very thing is gone and call leave() on it.
        auto node = all_.nodeAt(place_, owner_);
        if (!left_)
            return node;
        auto left = *left_;
        // If the same owner is still at the place, as after renew(), the old object keeps its real
        // parent. Otherwise it hangs on the window.
        left.parent = node ? node->parent : AccessibleTree::None;
        return left;
    }
    AccessibleElement::Scale scale() const {
        const auto self = node();
        return self && self->element.scale ? *self->element.scale : AccessibleElement::Scale();
    }

    ReaderObjects &all_;
    Place place_;
    const std::weak_ptr<UIView> owner_;
    std::optional<Node> left_;
};

// The desktop's window. In place of widgets it has the things, and the editor that lies over a field.
class ReaderObjects::Surface : public QAccessibleWidget {
public:
    explicit Surface(QWidget *widget) : QAccessibleWidget(widget, QAccessible::Window) {}

    int childCount() const override { return static_cast<int>(children().size()); }
    QAccessibleInterface *child(int index) const override { return children().value(index); }
    int indexOfChild(const QAccessibleInterface *child) const override {
        // Comparing pointers is enough, since of() returns the same object for a place until that
        // is left or renewed.
        return static_cast<int>(children().indexOf(child));
    }
    QAccessibleInterface *childAt(int x, int y) const override {
        // The editor lies over the field it writes in, so it is asked first. Otherwise the field
        // beneath would be found.
        if (auto *writing = HeardWindow::editor(); writing && writing->rect().contains(x, y))
            return writing;
        if (!things())
            return nullptr;
        things()->refresh();
        return things()->thingAt({x, y}, things()->heard_.tree().top());
    }
    QAccessibleInterface *focusChild() const override {
        auto *writing = HeardWindow::editor();
        return writing || !things() ? writing : things()->of(things()->focus_);
    }

private:
    // Looked up anew for each question, as Qt may keep this object for longer than the
    // ReaderObjects of the window is there. Then it is null, and only the editor is left to
    // report.
    ReaderObjects *things() const {
        const auto found = allObjects().find(widget());
        return found == allObjects().end() ? nullptr : found->second;
    }
    QList<QAccessibleInterface *> children() const {
        QList<QAccessibleInterface *> all;
        if (things())
            for (const auto &place : things()->top())
                all.append(things()->of(place));
        if (auto *writing = HeardWindow::editor())
            all.append(writing);
        return all;
    }
};

// Qt asks this for widgets of the whole program. Null leaves a widget to Qt's own objects, so
// plain widgets that aren't the surface of a heard window must get that.
QAccessibleInterface *ReaderObjects::makeWidget(const QString &className, QObject *object) {
    if (className == u"QLineEdit")
        return new LineEditor(static_cast<QLineEdit &>(*object));
    const bool isOurs = className == u"QWidget" && allObjects().contains(object);
    return isOurs ? new Surface(static_cast<QWidget *>(object)) : nullptr;
}

ReaderObjects::ReaderObjects(HeardWindow &heard, ReaderTouch &touch) : heard_(heard), touch_(touch) {
    // Runs once for the program, however many windows there are, or the factory would be installed
    // again with each.
    [[maybe_unused]] static const bool isInstalled = [] {
        QAccessible::installFactory(makeWidget);
        return true;
    }();
    allObjects()[&heard.window().surface()] = this;
}

ReaderObjects::~ReaderObjects() {
    // Taken out first, so that a Surface finds nothing here while the objects are being deleted.
    // The HeardWindow must still be there at this point.
    allObjects().erase(&heard_.window().surface());
    forgetAll();
}

void ReaderObjects::refresh() {
    if (heard_.refresh() && !heard_.isHeard()) // who only asks is told of no changes
        leaveWhatIsGone();
}

std::vector<ReaderObjects::Place> ReaderObjects::top() {
    refresh();
    std::vector<Place> places;
    for (const int node : heard_.tree().top())
        places.push_back(heard_.tree().at(node).place);
    if (!notice_.isEmpty())
        places.push_back(noticePlace());
    return places;
}

// Gives a copy, since the next question may refresh the tree and a pointer into it wouldn't last.
// Empty means that the owner is gone, that another has the place, or that nothing is there.
std::optional<ReaderObjects::Node> ReaderObjects::nodeAt(const Place &place,
                                                         const std::weak_ptr<UIView> &owner) {
    refresh();
    const auto view = owner.lock();
    if (!view)
        return {};
    if (place == noticePlace())
        return notice_.isEmpty()
                   ? std::nullopt
                   : std::optional(Node{.place = place,
                                        .element = {.role = QAccessible::Notification, .name = notice_},
                                        .frame = heard_.window().bounds()});
    const auto &tree = heard_.tree();
    if (const auto *node = tree.find(place))
        return node->owner.lock() == view ? std::optional(*node) : std::nullopt;
    // A row that isn't on the screen?
    const auto *list = place == place.ofRow() ? tree.listOf(place) : nullptr;
    auto *rows = dynamic_cast<AccessibleRows *>(view.get());
    if (!list || !rows)
        return {};
    Node row{.place = place, .element = {}, .frame = {}, .parent = tree.numberOf(*list), .touched = view};
    // The cell is used only within the call, and what it says is copied into the row. The frame
    // stays empty, so the row lies nowhere until it is scrolled in.
    rows->readRow(place.row, [&](UIView &cell) { row.element = AccessibleTree::elementOf(cell); });
    if (row.element.role == QAccessible::NoRole)
        row.element.role = QAccessible::ListItem;
    return row;
}

// Doesn't refresh, so it goes by the tree as last read. The owner is that of the node, or of the
// list for a row off the screen, or the window for the notice.
QAccessibleInterface *ReaderObjects::of(const Place &place) {
    const auto *node = heard_.tree().find(place);
    const auto *list = node ? nullptr : heard_.tree().find({place.list});
    const auto owner = place == noticePlace() ? weak(static_cast<UIView *>(&heard_.window())).lock()
                       : node                 ? node->owner.lock()
                       : list                 ? list->owner.lock()
                                              : nullptr;
    if (!owner)
        return nullptr;
    // Makes an empty entry if there is none, which is why a missing owner has to return before
    // this.
    auto &known = known_[place];
    if (known.id && known.owner.lock() != owner) {
        leave(known); // another view lies in memory where the former did
        known = {};
    }
    if (!known.id)
        known = {QAccessible::registerAccessibleInterface(new Thing(*this, place, owner)), owner,
                 node ? toldOf(*node) : Told()};
    return QAccessible::accessibleInterface(known.id);
}

ReaderObjects::Told ReaderObjects::toldOf(const Node &node) {
    const auto &element = node.element;
    return {element.role, element.name, element.value, element.isOn, element.isSelected, element.isEnabled};
}

QRect ReaderObjects::onScreen(const QRectF &inWindow) const {
    constexpr double Nothing = 0.01; // what sums are wrong by
    const double zoom = heard_.window().zoom();
    const auto place = QTransform::fromScale(zoom, zoom).mapRect(inWindow);
    // Readers click on the edge, too. So no pixel may lie outside.
    const QPoint first(qCeil(place.left() - Nothing), qCeil(place.top() - Nothing));
    const QPoint end(qFloor(place.right() + Nothing), qFloor(place.bottom() + Nothing));
    return {heard_.window().surface().mapToGlobal(first),
            QSize(end.x() - first.x(), end.y() - first.y()).expandedTo({0, 0})};
}

// The desktop goes on to ask what is found for its own children, until there is none.
QAccessibleInterface *ReaderObjects::thingAt(QPoint onScreen, const std::vector<int> &among) {
    auto &window = heard_.window();
    // From the desktop's pixels to the window's own measure, the reverse of onScreen(): at a zoom
    // of 2, 300 pixels from the left edge is 150.
    const QPointF point = QPointF(window.surface().mapFromGlobal(onScreen)) / window.zoom();
    const auto *node = heard_.tree().nodeIn(point, among);
    return node ? of(node->place) : nullptr;
}

QAccessibleInterface *ReaderObjects::moveFocus(const Place &place) {
    if (place == focus_)
        renew(place);
    // Must follow renew(), which empties focus_.
    focus_ = place;
    return of(place);
}

void ReaderObjects::renew(const Place &place) {
    const auto &tree = heard_.tree();
    const auto *thing = tree.find(place);
    for (auto next = known_.begin(); next != known_.end();) {
        // Steps on before the entry may be extracted, since that would leave the loop with an
        // iterator no longer in the map.
        const auto one = next++;
        const auto *node = tree.find(one->first);
        if (one->first == place || (thing && node && tree.liesIn(*node, tree.numberOf(*thing))))
            leave(known_.extract(one).mapped());
    }
    focus_ = {};
}

// Takes the whole map out and enters it again under the new places, as a key can't be changed
// within it. Only places in the focused row or in the tree are followed; others keep their number,
// so two may meet: row 3 moves to 4 while a far row 4 stays.
void ReaderObjects::followRows(const std::function<Place(Place)> &follow) {
    for (auto &[place, known] : std::exchange(known_, {})) {
        const bool isNear =
            place.row == focus_.row || heard_.tree().find(place); // it may have read thousands
        const auto there = isNear ? follow(place) : place;
        if (there != place && place.mark == AccessibleTree::Whole)
            known.told = {}; // of a row, only the number has changed
        static_cast<Thing *>(QAccessible::accessibleInterface(known.id))->setRow(there.row);
        if (const auto [taken, isFree] = known_.emplace(there, known); !isFree) { // by what is gone
            // Whichever came first holds the place. If the one in hand is in the focused row, they
            // are swapped, so that the other is retired and the reader's object stays.
            if (place.row == focus_.row) // the reader stays in its own
                std::swap(taken->second, known);
            retire(known.id); // until then it shows what is there now
        }
    }
    // Comes last, because the loop compares the old row numbers with the focus.
    focus_ = follow(focus_);
}

ReaderObjects::Place ReaderObjects::noticePlace() const {
    return {.view = &heard_.window(), .mark = NoticeMark};
}

// Each has an object of its own, since readers ask for its text later.
QAccessibleInterface *ReaderObjects::showNotice(const QString &text) {
    // The former notice is left with the text it was told, before notice_ changes, or its object
    // would answer with the new text.
    if (const auto former = known_.extract(noticePlace()))
        leave(former.mapped());
    notice_ = text;
    noticeEnds_ = RunLoop::after(NoticeTime, [this] { notice_.clear(); });
    auto *notice = of(noticePlace());
    // The notice has no node in the tree, so of() noted nothing as told. Without this, leave()
    // would later freeze it without a role or text.
    auto &told = known_[noticePlace()].told;
    told.role = QAccessible::Notification;
    told.name = text;
    return notice;
}

// What is gone

void ReaderObjects::leave(const Known &known) {
    static_cast<Thing *>(QAccessible::accessibleInterface(known.id))->leave(known.told);
    retire(known.id);
}

void ReaderObjects::retire(QAccessible::Id id) {
    left_.push_back(id);
    // Equal, not more, so that going past the limit asks for this once and not with each further
    // object. The deletion is left to the run loop, as a reader's question to one of these objects
    // may be what led here.
    if (left_.size() == MostLeft) // while nobody is sent anywhere
        RunLoop::onMain({lifetime_, [this] { forgetFormer(); }});
}

void ReaderObjects::leaveWhatIsGone() {
    for (auto next = known_.begin(); next != known_.end();) {
        const auto one = next++;
        const auto &[place, known] = *one;
        const auto *node = heard_.tree().find(place);
        const auto owner = known.owner.lock();
        // Having no node doesn't mean that these are gone: the notice is never in the tree, and a
        // whole row may just be scrolled away while its list is still there. A part of such a row
        // is left.
        const bool isElsewhere =
            place == noticePlace() || (place == place.ofRow() && heard_.tree().find({place.list}));
        if (!owner || (node ? node->owner.lock() != owner : !isElsewhere))
            leave(known_.extract(one).mapped());
    }
}

void ReaderObjects::forgetFormer() {
    // The inner exchange comes first: with 7 and 8 in left_ and 3 in former_, it empties left_,
    // former_ becomes 7 and 8, and 3 is deleted.
    std::ranges::for_each(std::exchange(former_, std::exchange(left_, {})),
                          QAccessible::deleteAccessibleInterface);
}

void ReaderObjects::forgetAll() {
    for (const auto &[place, known] : std::exchange(known_, {}))
        left_.push_back(known.id);
    // The first call deletes the former ones and moves the rest up, and the second deletes those,
    // so none stays that refers to this object.
    forgetFormer();
    forgetFormer();
}
