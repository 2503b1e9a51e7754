#include "platform/ui/accessibility/ScreenReader.h"

#include "platform/desktop/ReaderStatus.h"
#include "platform/ui/accessibility/ShortText.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

#include <QAccessibleWidget>
#include <QMouseEvent>
#include <QtMath>
#include <algorithm>
#include <functional>

namespace {

constexpr Milliseconds BetweenTellings{100};
constexpr Milliseconds FrameTime{16};
constexpr Milliseconds SlideTime{50};
constexpr Milliseconds ClickTime{500};      // a reader says nothing of what has changed before it looks
constexpr Milliseconds SecondClickTime{50}; // no hand is as quick
constexpr Milliseconds PressTime{3000};     // until then, what changes is its doing
constexpr Milliseconds NoticeTime{5000};
constexpr Milliseconds ResultsTime{20000};
constexpr int NoticeMark = -2;
constexpr std::size_t MostLeft = 1000; // objects of what is gone
constexpr double ClickSlip = 8;        // more is a drag

std::function<void(QAccessibleEvent &)> listenerInTests;

void tell(QAccessibleEvent &event) {
    if (listenerInTests)
        listenerInTests(event);
    else
        QAccessible::updateAccessibility(&event);
}

std::map<const QObject *, ScreenReader *> &readers() {
    static std::map<const QObject *, ScreenReader *> all;
    return all;
}

QAccessibleInterface *editor() {
    auto *widget = TextEditing::shownEditor();
    auto *writing = widget ? QAccessible::queryAccessibleInterface(widget) : nullptr;
    return writing && writing->textInterface() ? writing : nullptr; // and no web page's keyboard
}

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

bool isSliding(const UIView &view) {
    for (const auto *one = &view; one; one = one->superview())
        if (one->isTravelling())
            return true;
    return false;
}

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

bool isField(const AccessibleTree::Node &node) {
    return node.element.role == QAccessible::EditableText;
}

// Nothing else can be reached until it closes.
bool isQuestion(QAccessible::Role role) {
    return role == QAccessible::AlertMessage || role == QAccessible::PopupMenu || role == QAccessible::Dialog;
}

} // namespace

// A reader may hold the object of a thing for longer than that is there.
class ScreenReader::Thing : public QAccessibleInterface,
                            public QAccessibleActionInterface,
                            public QAccessibleValueInterface,
                            public ShortText {
public:
    Thing(ScreenReader &reader, const Place &place, std::weak_ptr<UIView> owner)
        : reader_(reader), place_(place), owner_(std::move(owner)) {}

    // It is gone, or another has taken its place: it says what it was, and lies nowhere.
    void leave(const Told &told) {
        left_ = Node{.place = place_, .element = {.role = told.role, .name = told.name}, .owner = owner_};
    }

    bool isValid() const override { return node().has_value(); }
    QObject *object() const override { return nullptr; }
    QWindow *window() const override { return reader_.window_.surface().windowHandle(); }
    QAccessibleInterface *childAt(int x, int y) const override {
        const auto self = node();
        return self ? reader_.thingAt({x, y}, self->children) : nullptr;
    }
    QAccessibleInterface *parent() const override {
        const auto self = node();
        if (!self)
            return nullptr;
        return self->parent == AccessibleTree::None
                   ? QAccessible::queryAccessibleInterface(&reader_.window_.surface())
                   : reader_.objectOf(reader_.tree_.at(self->parent).place);
    }
    QAccessibleInterface *child(int index) const override {
        const auto self = node();
        return self && index >= 0 && index < std::ssize(self->children)
                   ? reader_.objectOf(reader_.placeOf(*self, self->children[static_cast<std::size_t>(index)]))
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
        const auto found = std::ranges::find(self->children, thing->place_,
                                             [&](int one) { return reader_.placeOf(*self, one); });
        return found == self->children.end() ? -1 : static_cast<int>(found - self->children.begin());
    }

    QString text(QAccessible::Text kind) const override {
        const auto self = node();
        if (!self)
            return {};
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
        const auto part = isClicked ? reader_.touchablePart(*self) : std::nullopt;
        return reader_.onScreen(part.value_or(self->frame));
    }
    QAccessible::Role role() const override {
        const auto self = node();
        if (!self)
            return QAccessible::NoRole;
        const auto role = self->element.role;
        if (role == QAccessible::Slider && self->element.isWorded())
            return QAccessible::SpinBox; // of a slider, readers say the number
        if (role == QAccessible::List && (self->children.empty() || self->isLong))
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
        state.focused = !left_ && place_ == reader_.visit_.told && !editor();
        state.offscreen = !self->frame.intersects(reader_.window_.bounds()) || reader_.isUnderBar(*self);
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
        if (self->element.isPressable && view && opensMenu(*view))
            names << showMenuAction();
        if (self->element.scale)
            names << increaseAction() << decreaseAction();
        return names << setFocusAction();
    }
    void doAction(const QString &name) override {
        if (!reader_.nodeAt(place_, owner_))
            return;
        if (name == setFocusAction())
            reader_.goTo(place_);
        else if (name == pressAction() || name == showMenuAction())
            reader_.press(place_, name == showMenuAction());
        else if (name == increaseAction())
            reader_.set(place_, scale().value + scale().step);
        else if (name == decreaseAction())
            reader_.set(place_, scale().value - scale().step);
    }
    QStringList keyBindingsForAction(const QString &) const override { return {}; }

    QVariant currentValue() const override { return std::round(scale().value * 100) / 100; }
    QVariant minimumValue() const override { return scale().lowest; }
    QVariant maximumValue() const override { return scale().highest; }
    QVariant minimumStepSize() const override { return scale().step; }
    void setCurrentValue(const QVariant &value) override { reader_.set(place_, value.toDouble()); }

private:
    bool isHeading() const { return role() == QAccessible::Heading; }
    std::optional<Node> node() const {
        auto node = reader_.nodeAt(place_, owner_);
        if (!left_)
            return node;
        auto left = *left_;
        left.parent = node ? node->parent : AccessibleTree::None;
        return left;
    }
    AccessibleElement::Scale scale() const {
        const auto self = node();
        return self && self->element.scale ? *self->element.scale : AccessibleElement::Scale();
    }

    ScreenReader &reader_;
    const Place place_;
    const std::weak_ptr<UIView> owner_;
    std::optional<Node> left_;
};

// The desktop's window. In place of widgets it has the things, and the editor that lies over a field.
class ScreenReader::Surface : public QAccessibleWidget {
public:
    explicit Surface(QWidget *widget) : QAccessibleWidget(widget, QAccessible::Window) {}

    int childCount() const override { return static_cast<int>(children().size()); }
    QAccessibleInterface *child(int index) const override { return children().value(index); }
    int indexOfChild(const QAccessibleInterface *child) const override {
        return static_cast<int>(children().indexOf(child));
    }
    QAccessibleInterface *childAt(int x, int y) const override {
        if (auto *writing = editor(); writing && writing->rect().contains(x, y))
            return writing;
        if (!reader())
            return nullptr;
        reader()->refresh();
        return reader()->thingAt({x, y}, reader()->tree_.top());
    }
    QAccessibleInterface *focusChild() const override {
        auto *writing = editor();
        return writing || !reader() ? writing : reader()->objectOf(reader()->visit_.told);
    }

private:
    ScreenReader *reader() const {
        const auto found = readers().find(widget());
        return found == readers().end() ? nullptr : found->second;
    }
    QList<QAccessibleInterface *> children() const {
        QList<QAccessibleInterface *> all;
        if (reader())
            for (const auto &place : reader()->top())
                all.append(reader()->objectOf(place));
        if (auto *writing = editor())
            all.append(writing);
        return all;
    }
};

// Some readers click with the mouse's pointer.
class ScreenReader::Clicks : public QObject {
public:
    explicit Clicks(ScreenReader &reader) : reader_(reader) {
        reader.window_.surface().installEventFilter(this);
    }
    bool eventFilter(QObject *, QEvent *event) override {
        const auto type = event->type();
        if (type == QEvent::KeyPress) // it may lead back
            reader_.visit_.pressed = RunLoop::now();
        const bool isPress = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
        if (!reader_.isHeard() || !(isPress || type == QEvent::MouseButtonRelease))
            return false;
        const auto point = static_cast<QMouseEvent *>(event)->position();
        if (isPress) {
            pressed_ = point;
            isLeftOut_ = reader_.isSecondTry(point / reader_.window_.zoom(), true);
        } else if (!isLeftOut_ && QLineF(pressed_, point).length() < ClickSlip) {
            reader_.clicked(point / reader_.window_.zoom());
        }
        return isLeftOut_;
    }

private:
    ScreenReader &reader_;
    QPointF pressed_;
    bool isLeftOut_ = false;
};

QAccessibleInterface *ScreenReader::makeSurface(const QString &className, QObject *object) {
    const bool isOurs = className == u"QWidget" && readers().contains(object);
    return isOurs ? new Surface(static_cast<QWidget *>(object)) : nullptr;
}

ScreenReader::ScreenReader(UIWindow &window) : window_(window) {
    [[maybe_unused]] static const bool isInstalled = [] {
        QAccessible::installFactory(makeSurface);
        return true;
    }();
    readers()[&window.surface()] = this;
    clicks_ = std::make_unique<Clicks>(*this);
    status_ = ReaderStatus::watch(std::bind_front(&ScreenReader::switched, this));
}

ScreenReader::~ScreenReader() {
    readers().erase(&window_.surface());
    forgetAll();
}

// What there is

void ScreenReader::refresh() {
    const bool isOld = window_.composer().isDue() && RunLoop::now() - read_ > FrameTime;
    if (!std::exchange(isStale_, false) && !isOld)
        return;
    read_ = RunLoop::now();
    tree_ = AccessibleTree(window_);
    if (!isHeard()) // who only asks is told of no changes
        leaveWhatIsGone();
}

const ScreenReader::Node *ScreenReader::find(const Place &place) {
    isStale_ = true;
    refresh();
    return tree_.find(place);
}

std::vector<ScreenReader::Place> ScreenReader::top() {
    refresh();
    std::vector<Place> places;
    for (const int node : tree_.top())
        places.push_back(tree_.at(node).place);
    if (!notice_.isEmpty())
        places.push_back(noticePlace());
    return places;
}

std::optional<ScreenReader::Node> ScreenReader::nodeAt(const Place &place,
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
                                        .frame = window_.bounds()});
    if (const auto *node = tree_.find(place))
        return node->owner.lock() == view ? std::optional(*node) : std::nullopt;
    // A row that isn't on the screen?
    const auto *list = place == place.ofRow() ? tree_.listOf(place) : nullptr;
    auto *rows = dynamic_cast<AccessibleRows *>(view.get());
    if (!list || !rows)
        return {};
    Node row{.place = place, .element = {}, .frame = {}, .parent = tree_.numberOf(*list), .touched = view};
    rows->readRow(place.row, [&](UIView &cell) { row.element = AccessibleTree::elementOf(cell); });
    if (row.element.role == QAccessible::NoRole)
        row.element.role = QAccessible::ListItem;
    return row;
}

ScreenReader::Place ScreenReader::placeOf(const Node &parent, int child) const {
    const auto *list = parent.place.view;
    return child >= 0 ? tree_.at(child).place
                      : Place{list, AccessibleTree::Whole, list, AccessibleTree::rowOfChild(child)};
}

ScreenReader::Place ScreenReader::noticePlace() const {
    return {.view = &window_, .mark = NoticeMark};
}

QAccessibleInterface *ScreenReader::objectOf(const Place &place) {
    const auto *node = tree_.find(place);
    const auto *list = node ? nullptr : tree_.find({place.list});
    const auto owner = place == noticePlace() ? std::static_pointer_cast<UIView>(window_.shared_from_this())
                       : node                 ? node->owner.lock()
                       : list                 ? list->owner.lock()
                                              : nullptr;
    if (!owner)
        return nullptr;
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

ScreenReader::Told ScreenReader::toldOf(const Node &node) {
    const auto &element = node.element;
    return {element.role, element.name, element.value, element.isOn, element.isSelected, element.isEnabled};
}

QRect ScreenReader::onScreen(const QRectF &inWindow) const {
    constexpr double Nothing = 0.01; // what sums are wrong by
    const double zoom = window_.zoom();
    const auto place = QTransform::fromScale(zoom, zoom).mapRect(inWindow);
    // Readers click on the edge, too. So no pixel may lie outside.
    const QPoint first(qCeil(place.left() - Nothing), qCeil(place.top() - Nothing));
    const QPoint end(qFloor(place.right() + Nothing), qFloor(place.bottom() + Nothing));
    return {window_.surface().mapToGlobal(first),
            QSize(end.x() - first.x(), end.y() - first.y()).expandedTo({0, 0})};
}

// The desktop goes on to ask what is found for its own children, until there is none.
QAccessibleInterface *ScreenReader::thingAt(QPoint onScreen, const std::vector<int> &among) {
    const auto *node = nodeIn(QPointF(window_.surface().mapFromGlobal(onScreen)) / window_.zoom(), among);
    return node ? objectOf(node->place) : nullptr;
}

// Of things that lie over each other, the one in front, which has been read last. Only through a list without
// a row there can others be seen.
const ScreenReader::Node *ScreenReader::nodeIn(QPointF point, const std::vector<int> &among) const {
    std::vector<int> here;
    std::ranges::copy_if(
        among, std::back_inserter(here),
        [&](int thing) {
            return thing >= 0 && !tree_.at(thing).place.isText && tree_.at(thing).frame.contains(point);
        });
    std::ranges::sort(here, std::greater(),
                      [&](int thing) { return std::pair(!tree_.at(thing).isGround, thing); });
    const Node *found = nullptr;
    for (const int thing : here) {
        const auto &node = tree_.at(thing);
        if (const auto *inside = nodeIn(point, node.children))
            return inside;
        if (node.element.role != QAccessible::List)
            return &node;
        found = found ? found : &node;
    }
    return found;
}

// What a reader does. It is done in a later turn, since the desktop's bridge still holds the object.

// As high as all of it, or what is seen of it beside a bar.
std::optional<QRectF> ScreenReader::lineOfRow(const Node &thing) const {
    constexpr int Parts = 9;
    const auto *row = thing.place.list ? tree_.find(thing.place.ofRow()) : nullptr;
    const auto view = row ? row->touched.lock() : nullptr;
    if (!view)
        return {};
    const auto isSeen = [&](const QRectF &line) {
        const auto *hit = window_.hitTest(line.center());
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

// Where a finger means the thing itself and none of those in and over it: all of it, if its middle does.
// Readers take for one line what has one middle, so what lies in a row is as high as that.
std::optional<QRectF> ScreenReader::touchablePart(const Node &node) const {
    constexpr int Parts = 9;
    const auto view = node.touched.lock();
    const auto area = node.touchedArea;
    const auto meansIt = [&](const QRectF &part) {
        const auto point = part.center();
        if (std::ranges::any_of(node.children, [&](int child) {
                const auto *thing = child >= 0 ? &tree_.at(child) : nullptr;
                return thing && !thing->place.isText && thing->element.isPressable &&
                       thing->frame.contains(point);
            }))
            return false;
        auto *hit = window_.hitTest(point);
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

// A row may lie there until the list is scrolled.
bool ScreenReader::isUnderBar(const Node &node) const {
    const auto middle = node.frame.center();
    const bool isCovered = !window_.bounds().contains(middle) || window_.hitTest(middle); // and not sliding
    return node.element.isPressable && node.element.isEnabled && isCovered && !touchablePart(node);
}

const ScreenReader::Node *ScreenReader::bringIntoView(const Place &place) {
    const auto *node = find(place);
    if (const auto *list = node ? nullptr : tree_.find({place.list}))
        if (const auto rows = std::dynamic_pointer_cast<AccessibleRows>(list->owner.lock())) {
            rows->bringRowIntoView(place.row);
            node = find(place);
        }
    const auto view = node ? node->touched.lock() : nullptr;
    if (!view || touchablePart(*node))
        return node;
    for (auto *around = view.get(); around; around = around->superview())
        if (auto *scroll = dynamic_cast<UIScrollView *>(around))
            scroll->bringIntoView(view->convertRect(node->touchedArea, scroll));
    return find(place);
}

void ScreenReader::press(const Place &place, bool isLong) {
    visit_.at = place;
    visit_.hasPressed = true;
    visit_.pressed = RunLoop::now();
    visit_.results.reset();
    const auto touch = [this, place, isLong] {
        if (const auto *known = find(place)) {
            if (isSecondTry(known->frame.center(), false))
                return;
            visit_.touch = {known->frame, RunLoop::now()};
            if (known->element.press && !isLong)
                return known->element.press();
        }
        const auto *node = bringIntoView(place);
        const auto view = node ? node->touched.lock() : nullptr;
        const auto part = view ? touchablePart(*node) : std::nullopt;
        const auto point = part ? std::optional(part->center()) : std::nullopt;
        visit_.point = point.value_or(visit_.point);
        isStale_ = true;
        if (view && isSliding(*view)) // until then it takes no touches
            visit_.waiting = RunLoop::after(SlideTime, [this, place, isLong] { press(place, isLong); });
        else if (point && isLong)
            window_.touches().pressedLong(*point);
        else if (point)
            window_.touches().tapped(*point);
    };
    RunLoop::onMain({lifetime_, touch});
}

void ScreenReader::set(const Place &place, double value) {
    visit_.at = place;
    const auto turn = [this, place, value] {
        const auto *node = find(place);
        const auto view = node && node->element.isEnabled ? node->touched.lock() : nullptr;
        const auto scale = view ? view->accessibleElement().scale : std::nullopt;
        if (!scale)
            return;
        scale->set(std::clamp(value, scale->lowest, scale->highest));
        if (const auto *now = find(place); now && now->element.scale) {
            QAccessibleValueChangeEvent changed(objectOf(place), now->element.scale->value);
            tell(changed);
        }
    };
    RunLoop::onMain({lifetime_, turn});
}

void ScreenReader::goTo(const Place &place) {
    const auto go = [this, place] {
        const auto *node = bringIntoView(place);
        if (node && node->element.role == QAccessible::EditableText)
            press(place, false);
        else if (node)
            moveTo(place);
    };
    RunLoop::onMain({lifetime_, go});
}

// One that isn't sure whether its click has arrived clicks once more, and then presses. The desktop may bring
// all of that at once, and in another order.
bool ScreenReader::isSecondTry(QPointF point, bool isClick) const {
    const auto &[area, time, wasClick] = visit_.touch;
    const auto longest = isClick != wasClick ? ClickTime : isClick ? SecondClickTime : Milliseconds(0);
    return area.contains(point) && RunLoop::now() - time < longest;
}

void ScreenReader::clicked(QPointF point) {
    refresh();
    const auto *node = nodeIn(point, tree_.top());
    visit_.touch = {node ? node->frame : QRectF(), RunLoop::now(), true};
    const bool isPressed = node && (node->element.isPressable || node->element.scale);
    if (isPressed) {
        visit_.at = node->place;
        visit_.pressed = RunLoop::now();
        visit_.results.reset();
    }
    visit_.telling.cancel();
    visit_.clicked = RunLoop::after(ClickTime, [this, isPressed] {
        visit_.hasPressed = isPressed;
        tellChanges();
    });
}

// What it hears

bool ScreenReader::isHeard() const {
    return listenerInTests || isOn_;
}

// Who comes later knows nothing of what is there, whatever another one was told before.
void ScreenReader::switched(bool isOn) {
    isOn_ = isOn;
    visit_ = {};
    if (!isOn)
        forgetAll();
    frameMade();
}

void ScreenReader::announce(const QString &text) {
    for (const auto &[surface, reader] : readers())
        if (reader->isHeard())
            reader->say(text);
}

void ScreenReader::say(const QString &text) {
#if QT_VERSION >= QT_VERSION_CHECK(6, 8, 0)
    QAccessibleAnnouncementEvent said(&window_.surface(), text);
#else
    // A text that turns up and is gone after a while.
    notice_ = text;
    noticeEnds_ = RunLoop::after(NoticeTime, [this] { notice_.clear(); });
    QAccessibleEvent said(objectOf(noticePlace()), QAccessible::ObjectShow);
#endif
    tell(said);
}

void ScreenReader::goOnIn(UIView &results) {
    auto *reader = results.window() ? readers().at(&results.window()->surface()) : nullptr;
    if (!reader || !reader->isHeard())
        return;
    reader->visit_.results = weak(&results);
    reader->visit_.patience = RunLoop::after(
        ResultsTime, [reader] { reader->visit_.results.reset(); });
    reader->visit_.telling = RunLoop::after(BetweenTellings, [reader] { reader->tellChanges(); });
}

// The first row, a page, or the text that there is nothing.
const ScreenReader::Node *ScreenReader::firstResult() {
    const auto results = visit_.results.lock();
    const Node *text = nullptr;
    for (const auto &node : tree_.nodes()) {
        const auto view = results ? node.touched.lock() : nullptr;
        const bool isThere = view && view->isDescendantOf(*results) && tree_.find(node.place) == &node;
        if (!isThere) // or it has only named another
            continue;
        if (node.element.role == QAccessible::WebDocument)
            return &node;
        if (node.element.role == QAccessible::List && !node.children.empty())
            return tree_.find(placeOf(node, node.children.front()));
        if (node.element.role == QAccessible::Graphic) // it is still being looked for
            return nullptr;
        const bool isTip = node.element.role == QAccessible::Button && !dynamic_cast<UIControl *>(view.get());
        if ((node.element.role == QAccessible::StaticText || isTip) && !text) // a tap may try again
            text = &node;
    }
    return text;
}

void ScreenReader::moveTo(const Place &place) {
    if (place == visit_.told) // there is something else now
        renew(place);
    visit_.at = place;
    visit_.told = {};
    if (editor()) // it has the focus
        return;
    visit_.told = place;
    if (auto *thing = objectOf(place)) {
        QAccessibleEvent focus(thing, QAccessible::Focus);
        tell(focus);
    }
    forgetFormer();
}

// What comes next: a button or a row, on a line without a field. The ground on which all lies is read last,
// too.
std::optional<ScreenReader::Place> ScreenReader::afterField(const Node &field) const {
    const auto &beside = field.parent == AccessibleTree::None ? tree_.top() : tree_.at(field.parent).children;
    const auto isInLineOfField = [&](const Node &node) {
        return std::ranges::any_of(beside, [&](int other) {
            const auto *one = other < 0 ? nullptr : &tree_.at(other);
            const double middle = node.frame.center().y();
            return one && isField(*one) && one->frame.top() < middle && middle < one->frame.bottom();
        });
    };
    for (auto next = std::ranges::find(beside, tree_.numberOf(field)); next != beside.end(); ++next) {
        const auto *node = *next < 0 ? nullptr : &tree_.at(*next);
        if (node && node->element.role == QAccessible::List && !node->children.empty())
            return placeOf(*node, node->children.front());
        if (node && node->element.isPressable && !node->isGround && !isInLineOfField(*node))
            return node->place;
    }
    return {};
}

// Who hears of a field expects to write there at once, and of a list alone one knows nothing. Better what
// comes after the field, the title, or the tab that is open.
void ScreenReader::moveNear(const Place &place) {
    const auto isVague = [](const Node &node) {
        return isField(node) || node.element.role == QAccessible::List;
    };
    const auto isTitle = [](const Node &node) {
        const auto role = node.element.role;
        return role == QAccessible::Heading ||
               (role == QAccessible::RadioButton && node.element.isOn == true);
    };
    const auto *node = tree_.find(place);
    if (!node || !isVague(*node))
        return moveTo(place);
    if (const auto next = isField(*node) ? afterField(*node) : std::nullopt)
        return moveTo(*next);
    const auto &all = tree_.nodes();
    auto there = std::ranges::find_if(all, isTitle);
    if (there == all.end())
        there = std::ranges::find_if_not(all, isVague);
    if (there != all.end())
        moveTo(there->place);
}

// Qt tells of the editor when it comes up, but not when it is back after a slide.
void ScreenReader::tellOfEditor() {
    QAccessibleEvent focus(editor(), QAccessible::Focus);
    tell(focus);
}

void ScreenReader::setListener(std::function<void(QAccessibleEvent &)> listener) {
    listenerInTests = std::move(listener);
}

void ScreenReader::frameMade() {
    isStale_ = true;
    if (isHeard() && !visit_.telling.isActive() && !visit_.clicked.isActive())
        visit_.telling = RunLoop::after(BetweenTellings, [this] { tellChanges(); });
}

// Who goes through the screen line by line does so in a copy, until there is something new to be at. It may
// be the button that has been pressed, when that is called otherwise now, or another page in the same view.
// What lies in it goes along: readers remember in what they have found a thing, and ask for that later.
void ScreenReader::renew(const Place &place) {
    const auto liesThere = [&](const Place &other) {
        const auto *node = tree_.find(other);
        while (node && node->place != place)
            node = node->parent == AccessibleTree::None ? nullptr : &tree_.at(node->parent);
        return node || other == place;
    };
    for (auto next = known_.begin(); next != known_.end();)
        if (const auto one = next++; liesThere(one->first))
            leave(known_.extract(one).mapped());
    visit_.told = {};
}

// A reader that is sent on looks back to where it was, and to all that this lay in.
void ScreenReader::leave(const Known &known) {
    static_cast<Thing *>(QAccessible::accessibleInterface(known.id))->leave(known.told);
    left_.push_back(known.id);
    if (left_.size() == MostLeft) // while nobody is sent anywhere
        RunLoop::onMain({lifetime_, [this] { forgetFormer(); }});
}

void ScreenReader::leaveWhatIsGone() {
    for (auto next = known_.begin(); next != known_.end();) {
        const auto one = next++;
        const auto &[place, known] = *one;
        const auto *node = tree_.find(place);
        const auto owner = known.owner.lock();
        const bool isElsewhere =
            place == noticePlace() || (place == place.ofRow() && tree_.find({place.list}));
        if (!owner || (node ? node->owner.lock() != owner : !isElsewhere))
            leave(known_.extract(one).mapped());
    }
}

void ScreenReader::forgetFormer() {
    std::ranges::for_each(std::exchange(former_, std::exchange(left_, {})),
                          QAccessible::deleteAccessibleInterface);
}

void ScreenReader::forgetAll() {
    for (const auto &[place, known] : std::exchange(known_, {}))
        left_.push_back(known.id);
    forgetFormer();
    forgetFormer();
}

void ScreenReader::tellChanges() {
    refresh();
    const bool isPressed = visit_.told == visit_.at && RunLoop::now() - visit_.pressed < PressTime;
    const auto *pressed = isPressed ? tree_.find(visit_.at) : nullptr;
    const auto former = known_.find(visit_.at);
    if (pressed && former != known_.end() && former->second.told.name != pressed->element.name) {
        renew(visit_.at);
        visit_.hasPressed = true;
    }
    leaveWhatIsGone();
    std::vector<std::pair<Known, Told>> changed;
    for (auto &[place, known] : known_) {
        const auto *node = tree_.find(place);
        if (!node)
            continue;
        auto now = toldOf(*node);
        if (place == visit_.at) // a song's time would be said in every second
            now.value = known.told.value;
        if (const auto before = std::exchange(known.told, now); before != now)
            changed.emplace_back(known, before);
    }
    for (const auto &[known, before] : changed) {
        auto *thing = QAccessible::accessibleInterface(known.id);
        QAccessibleEvent named(thing, QAccessible::NameChanged);
        if (before.name != known.told.name)
            tell(named);
        QAccessibleEvent described(thing, QAccessible::DescriptionChanged);
        if (before.value != known.told.value)
            tell(described);
        QAccessible::State state;
        state.checked = before.isOn != known.told.isOn;
        state.selected = before.isSelected != known.told.isSelected;
        state.disabled = before.isEnabled != known.told.isEnabled;
        QAccessibleStateChangeEvent stated(thing, state);
        if (!(state == QAccessible::State()))
            tell(stated);
    }
    tellOfScreens();
}

// A screen that the reader has opened still slides, or the field in which he is to write.
bool ScreenReader::isComing() const {
    if (RunLoop::now() - visit_.pressed >= PressTime)
        return false;
    return TextEditing::isIn(window_) || std::ranges::any_of(tree_.nodes(), [](const Node &node) {
               const auto view = node.touched.lock();
               return view && isSliding(*view);
           });
}

// A reader is sent to what has opened, and back to where it was when that has closed. The title of what lies
// beside it is only said.
void ScreenReader::tellOfScreens() {
    refresh();
    std::vector<std::pair<Place, QString>> open;
    const Node *newest = nullptr;
    QStringList notices;
    for (const auto &node : tree_.nodes()) {
        const auto role = node.element.role;
        if (role != QAccessible::Heading && role != QAccessible::Notification && !isQuestion(role))
            continue;
        // One dialog may show screen after screen.
        open.emplace_back(node.place, role == QAccessible::Dialog ? QString() : node.element.name);
        if (std::ranges::count(visit_.opened, open.back()) || std::ranges::count(visit_.covered, open.back()))
            continue;
        if (role == QAccessible::Notification)
            notices << node.element.name;
        else
            newest = &node;
    }
    if (newest && isQuestion(newest->element.role))
        visit_.covered.insert(visit_.covered.end(), visit_.opened.begin(), visit_.opened.end());
    else if (std::ranges::none_of(tree_.nodes(),
                                  [](const Node &node) { return isQuestion(node.element.role); }))
        visit_.covered.clear();
    visit_.opened = std::move(open);
    const bool wasWriting = std::exchange(visit_.isWriting, editor() != nullptr);
    const bool hasWritten = wasWriting && !visit_.isWriting;
    if (visit_.isWriting && !wasWriting)
        tellOfEditor();
    const auto *here = tree_.find(visit_.at);
    if (visit_.isWriting) {
        visit_.field = TextEditing::field();
    } else if (const auto field = visit_.field.lock(); field && hasWritten && (!here || isField(*here))) {
        here = tree_.nodeOf(*field); // he may have gone from field to field
        visit_.at = here ? here->place : visit_.at;
    }
    if (here)
        visit_.point = here->frame.center();
    const bool hasPressed = std::exchange(visit_.hasPressed, false) && !(here && isField(*here));
    const bool isLost = !editor() && !here && !tree_.listOf(visit_.at.ofRow());
    const auto known =
        std::find_if(visit_.formerly.rbegin(), visit_.formerly.rend(), [this](const Place &place) {
            return tree_.find(place) && !isField(*tree_.find(place));
        });
    if (isLost && known != visit_.formerly.rend()) {
        const auto back = known->ofRow(); // "Delete" alone says little
        visit_.formerly.erase(known.base() - 1, visit_.formerly.end());
        moveTo(back);
    } else if (newest && isQuestion(newest->element.role)) {
        visit_.formerly.push_back(visit_.at);
        // A menu has no name; what it begins with says what it is about.
        while (newest->element.name.isEmpty() && !newest->children.empty() && newest->children[0] >= 0)
            newest = &tree_.at(newest->children[0]);
        moveTo(newest->place);
    } else if (isLost && newest) {
        visit_.formerly.push_back(visit_.at);
        moveTo(newest->place);
    } else if (isLost && isComing()) { // what that begins with may be the last to be seen
        visit_.telling = RunLoop::after(
            SlideTime, [this] { tellChanges(); });
    } else {
        if (newest)
            notices << newest->element.name;
        if (const auto *result = firstResult()) {
            visit_.results.reset();
            moveTo(result->place);
        } else if (isLost && !tree_.top().empty()) { // such as a button that has made way for others
            const auto *there = nodeIn(visit_.point, tree_.top());
            moveNear(there ? there->place : tree_.at(tree_.top().front()).place);
        } else if (!isLost && visit_.results.expired() &&
                   (hasWritten || (hasPressed && visit_.told != visit_.at))) {
            moveNear(visit_.at);
        }
    }
    if (isLost && !visit_.results.expired()) // those come next
        visit_.telling = RunLoop::after(BetweenTellings, [this] { tellChanges(); });
    for (const auto &notice : notices)
        say(notice);
}
