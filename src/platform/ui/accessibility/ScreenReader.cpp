#include "platform/ui/accessibility/ScreenReader.h"

#include "platform/desktop/ReaderStatus.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/controls/UIControl.h"
#include "platform/ui/window/UIWindow.h"

namespace {

std::vector<ScreenReader *> readers; // one for each window

constexpr Milliseconds BetweenTellings{100};
constexpr Milliseconds WhileSliding{50};
constexpr Milliseconds QuickStep{150};  // no finger is as quick, but a key that is held
constexpr Milliseconds AfterClick{500}; // a reader says nothing of what has changed before it looks

bool isField(const AccessibleTree::Node &node) {
    return node.element.role == QAccessible::EditableText;
}

// Of a screen, or a question, a menu and the like.
bool isTitle(const AccessibleTree::Node &node) {
    const auto role = node.element.role;
    return role == QAccessible::Heading || role == QAccessible::AlertMessage ||
           role == QAccessible::PopupMenu || role == QAccessible::Dialog;
}

} // namespace

ScreenReader::ScreenReader(UIWindow &window) : heard_(window) {
    readers.push_back(this);
    status_ = ReaderStatus::watch(std::bind_front(&ScreenReader::switched, this));
}

ScreenReader::~ScreenReader() {
    std::erase(readers, this);
}

// Who comes later knows nothing of what is there, whatever another one was told before.
void ScreenReader::switched(bool isOn) {
    heard_.setHeard(isOn);
    visit_ = {};
    if (!isOn)
        objects_.forgetAll();
    frameMade();
}

void ScreenReader::setListener(std::function<void(QAccessibleEvent &)> listener) {
    HeardWindow::listenerInTests = std::move(listener);
}

// What it hears

void ScreenReader::announce(const QString &text) {
    for (auto *reader : readers)
        if (reader->heard_.isHeard())
            reader->say(text);
}

void ScreenReader::say(const QString &text) {
#if QT_VERSION >= QT_VERSION_CHECK(6, 8, 0)
    QAccessibleAnnouncementEvent said(&heard_.window().surface(), text);
#else
    QAccessibleEvent said(objects_.showNotice(text), QAccessible::ObjectShow);
#endif
    HeardWindow::tell(said);
}

void ScreenReader::frameMade() {
    heard_.outdate();
    if (heard_.isHeard() && !visit_.telling.isActive())
        tellAfter(BetweenTellings);
}

void ScreenReader::tellAfter(Milliseconds time) {
    visit_.telling = RunLoop::after(time, std::bind_front(&ScreenReader::tellChanges, this));
}

void ScreenReader::tellChanges() {
    if (visit_.arrival.isActive())
        return tellAfter(QuickStep);
    heard_.refresh();
    objects_.leaveWhatIsGone();
    const auto *here = heard_.tree().find(visit_.at);
    const auto former = objects_.known().find(visit_.at);
    if (here && former != objects_.known().end() && former->second.told.isSeen() &&
        former->second.told.name != here->element.name && visit_.at == objects_.focus() && touch_.isRecent())
        objects_.renew(visit_.at); // such as a heart that it has pressed
    std::vector<std::pair<ReaderObjects::Known, ReaderObjects::Told>> changed;
    for (auto &[place, known] : objects_.known()) {
        const auto *node = heard_.tree().find(place);
        if (!node)
            continue;
        auto now = ReaderObjects::toldOf(*node);
        if (place == visit_.at) // a song's time would be said in every second
            now.value = known.told.value;
        if (const auto before = std::exchange(known.told, now); before.isSeen() && before != now)
            changed.emplace_back(known, before);
    }
    for (const auto &[known, before] : changed) {
        auto *thing = QAccessible::accessibleInterface(known.id);
        QAccessibleEvent named(thing, QAccessible::NameChanged);
        if (before.name != known.told.name)
            HeardWindow::tell(named);
        QAccessibleEvent described(thing, QAccessible::DescriptionChanged);
        if (before.value != known.told.value)
            HeardWindow::tell(described);
        QAccessible::State state;
        state.checked = before.isOn != known.told.isOn;
        state.selected = before.isSelected != known.told.isSelected;
        state.disabled = before.isEnabled != known.told.isEnabled;
        QAccessibleStateChangeEvent stated(thing, state);
        if (!(state == QAccessible::State()))
            HeardWindow::tell(stated);
    }
    sendOn();
}

void ScreenReader::turned(const Place &place, double value) {
    QAccessibleValueChangeEvent changed(objects_.of(place), value);
    HeardWindow::tell(changed);
}

// Where it is sent

void ScreenReader::touched(const Node &thing, bool isClick) {
    if (!isClick || thing.element.isPressable || thing.element.scale) {
        visit_.at = thing.place;
        visit_.at.isText = false; // what a thing says stands for it
        lookAround();
        visit_.results.reset();
        const auto isThere = std::bind_front(&ScreenReader::isThere, this);
        visit_.left.erase(std::ranges::find_if(visit_.left, isThere), visit_.left.end()); // it is back there
    }
    tellAfter(isClick ? AfterClick : BetweenTellings);
}

void ScreenReader::goOnIn(UIView &results) {
    for (auto *reader : readers)
        if (reader->heard_.isHeard() && results.window() == &reader->heard_.window()) {
            reader->visit_.results = weak(&results);
            reader->tellAfter(BetweenTellings);
        }
}

bool ScreenReader::followRows(const UIView &list, const std::function<std::optional<int>(int row)> &now) {
    const auto follow = [&](Place place) {
        if (place.list == &list && place.row >= 0)
            place.row = now(place.row).value_or(place.row);
        return place;
    };
    bool isRead = false;
    for (auto *reader : readers) {
        auto &visit = reader->visit_;
        isRead |= visit.at.list == &list && reader->heard_.isRead();
        for (auto &left : visit.left)
            left.first = follow(left.first);
        visit.at = follow(visit.at);
        reader->objects_.followRows(follow);
    }
    return isRead;
}

bool ScreenReader::isOn() {
    return std::ranges::any_of(readers, [](const ScreenReader *reader) { return reader->heard_.isRead(); });
}

bool ScreenReader::keyPressed(const QKeyEvent &press, const UIView &in) {
    return std::ranges::any_of(
        readers,
        [&](ScreenReader *reader) {
            return reader->heard_.isRead() && in.window() == &reader->heard_.window() &&
                   reader->keys_.pressed(press, reader->visit_.at);
        });
}

void ScreenReader::sendOn() {
    QStringList notices;
    const auto *title = newTitle(notices);
    // A bar keeps its heading, and calls it by the screen that has come under it.
    const bool isLost = !stillThere(visit_.at) || (title && title->place == visit_.at);
    const auto place = isWriting() ? std::nullopt : next(title, isLost);
    // It has come up beside that. A menu's row may be called like the screen that it shows.
    const auto *here = place ? heard_.tree().find(*place) : nullptr;
    if (title && !isLost && !(here && here->element.name == title->element.name))
        notices << title->element.name;
    if (place)
        moveTo(sayable(*place));
    for (const auto &notice : notices)
        say(notice);
}

// A reader stays where it is until that is gone or under something else, or there is what it has looked for.
std::optional<ScreenReader::Place> ScreenReader::next(const Node *title, bool isLost) {
    const auto &tree = heard_.tree();
    auto &left = visit_.left;
    if (isLost) // back to where it was
        for (auto place = left.rbegin(); place != left.rend(); ++place)
            if (isThere(*place)) {
                const auto back = stillThere(place->first);
                left.erase(place.base() - 1, left.end());
                return back;
            }
    if (title && isLost) {
        left.emplace_back(visit_.at, visit_.owner);
        return title->place;
    }
    if (const auto results = visit_.results.lock(); results && results->window()) {
        const auto *first = firstIn(*results);
        if (!first)
            return {}; // yet
        visit_.results.reset();
        left.emplace_back(visit_.at, visit_.owner);
        return first->place;
    }
    if (isLost && !tree.top().empty()) { // such as a button that has made way for others
        const auto *there = tree.nodeIn(visit_.point, tree.top());
        there = there ? there : &tree.at(tree.top().front());
        if (!isComing(*there))
            return there->place;
        tellAfter(WhileSliding);
    }
    // It copies the screen when it is told where it is. So it is told again when that has changed since.
    const bool isNews = title || visit_.at != objects_.focus();
    return !isLost && isNews ? std::optional(visit_.at) : std::nullopt;
}

// While somebody writes, the editor has the focus by itself. But Qt doesn't tell when it is back after a
// slide.
bool ScreenReader::isWriting() {
    auto *editor = HeardWindow::editor();
    const bool wasWriting = std::exchange(visit_.isWriting, editor != nullptr);
    if (!editor)
        return false;
    objects_.moveFocus({});
    QAccessibleEvent focus(editor, QAccessible::Focus);
    if (!wasWriting)
        HeardWindow::tell(focus);
    return true;
}

// The last that has come up. Other news are only said.
const ScreenReader::Node *ScreenReader::newTitle(QStringList &notices) {
    std::vector<std::pair<Place, QString>> titles;
    const Node *newest = nullptr;
    for (const auto &node : heard_.tree().nodes()) {
        const bool isNotice = node.element.role == QAccessible::Notification;
        if (!isNotice && !isTitle(node))
            continue;
        titles.emplace_back(node.place, node.element.name);
        if (std::ranges::count(visit_.titles, titles.back()))
            continue;
        if (isNotice)
            notices << node.element.name;
        else
            newest = &node;
    }
    visit_.titles = std::move(titles);
    return newest;
}

// The first row, a page, or the text that there is nothing.
const ScreenReader::Node *ScreenReader::firstIn(const UIView &results) const {
    const auto &tree = heard_.tree();
    const Node *text = nullptr;
    for (const auto *node : tree.inReadingOrder()) {
        const auto view = node->touched.lock();
        if (!view || !view->isDescendantOf(results))
            continue;
        const auto role = node->element.role;
        if (role == QAccessible::WebDocument)
            return node;
        if (role == QAccessible::List && !node->children.empty())
            return tree.find(tree.placeOf(*node, node->children.front()));
        if (role == QAccessible::Graphic) // it is still being looked for
            return nullptr;
        const bool isTip = role == QAccessible::Button && !dynamic_cast<UIControl *>(view.get());
        if ((role == QAccessible::StaticText || isTip) && !text) // a tap may try again
            text = node;
    }
    return text;
}

// A menu has no name; what it begins with says what it is about. Who hears of a field expects to write there
// at once, and of a list alone one knows nothing: better what comes next.
ScreenReader::Place ScreenReader::sayable(const Place &place) const {
    const auto isVague = [](const Node &node) {
        return isField(node) || node.element.role == QAccessible::List ||
               (node.element.name.isEmpty() && !node.children.empty());
    };
    const auto &tree = heard_.tree();
    const auto *thing = tree.find(place);
    if (!thing || !isVague(*thing))
        return place;
    const auto all = tree.inReadingOrder();
    const auto isBesideField = [&](const Node &one) {
        const auto isOnLine = [middle = one.frame.center().y()](const Node *other) {
            return isField(*other) && other->frame.top() < middle && middle < other->frame.bottom();
        };
        return std::ranges::any_of(all, isOnLine);
    };
    const auto isClear = [&](const Node *one) { return !isVague(*one) && !one->isGround; };
    const auto isNext = [&](const Node *one) { // after a field, a button or a row
        return isClear(one) && (!isField(*thing) || (one->element.isPressable && !isBesideField(*one)));
    };
    auto next = std::find_if(std::ranges::find(all, thing), all.end(), isNext);
    if (next == all.end())
        next = std::ranges::find_if(all, isClear);
    return next == all.end() ? place : (*next)->place;
}

// What the reader has opened or left still slides, or the field in which it is to write.
bool ScreenReader::isComing(const Node &thing) const {
    const auto isSliding = [](const std::weak_ptr<UIView> &one) {
        const auto view = one.lock();
        return view && ReaderTouch::isSliding(*view);
    };
    return touch_.isRecent() &&
           (TextEditing::isIn(heard_.window()) || isSliding(thing.touched) || isSliding(visit_.owner));
}

// For when that is gone.
void ScreenReader::lookAround() {
    if (const auto *here = heard_.tree().find(visit_.at)) {
        visit_.point = here->frame.center();
        visit_.owner = here->owner;
    }
}

// A row that isn't on the screen is there all the same, though what lies in it is not.
std::optional<ScreenReader::Place> ScreenReader::stillThere(const Place &place) const {
    const auto &tree = heard_.tree();
    if (tree.find(place))
        return place;
    const auto row = place.ofRow();
    return tree.find(row) || tree.listOf(row) ? std::optional(row) : std::nullopt;
}

// Another view may lie in memory where the former did.
bool ScreenReader::isThere(const Left &left) const {
    return !left.second.expired() && stillThere(left.first);
}

// It would fall far behind a key that is held, and hears where that has led it.
void ScreenReader::reached(const Place &place) {
    const auto former = std::exchange(visit_.step, RunLoop::now());
    moveTo(place, visit_.step - former < QuickStep);
}

void ScreenReader::moveTo(const Place &place, bool isPassing) {
    visit_.at = place;
    lookAround();
    objects_.moveFocus(place);
    const auto arrived = std::bind_front(&ScreenReader::tellWhereItIs, this);
    visit_.arrival = isPassing ? RunLoop::after(QuickStep, arrived) : Timer();
    if (!isPassing)
        arrived();
}

void ScreenReader::tellWhereItIs() {
    if (auto *thing = objects_.of(visit_.at)) {
        QAccessibleEvent focus(thing, QAccessible::Focus);
        HeardWindow::tell(focus);
    }
    objects_.forgetFormer();
}
