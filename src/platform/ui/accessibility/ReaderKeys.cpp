#include "platform/ui/accessibility/ReaderKeys.h"

#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

#include <QKeyEvent>
#include <private/qguiapplication_p.h>
#include <qpa/qplatforminputcontext.h>
#include <qpa/qplatformintegration.h>

namespace {

using Place = AccessibleTree::Place;
using Node = AccessibleTree::Node;
using Steps = std::vector<Place>;

bool isRow(const Node &node) {
    return node.place.list && node.place == node.place.ofRow();
}

// Of some things, all is said by what lies in them.
bool isStep(const AccessibleTree &tree, const Node &node) {
    const auto isOwnText = [&](int child) { return child >= 0 && tree.at(child).place.isText; };
    return !node.place.isText && !AccessibleTree::holdsThings(node.element.role) &&
           (node.element.isPressable || node.children.empty() || isOwnText(node.children.front()));
}

// A row is one step, or each song would take several: what else lies in it is beside it. What one is at is a
// step in any case, such as a web page to which one was sent.
void addSteps(const AccessibleTree &tree, const Node &node, const Place &at, Steps &steps,
              bool isRowOpen = false) {
    const bool hasStep = isStep(tree, node) || node.place == at;
    if (hasStep)
        steps.push_back(node.place);
    if (hasStep && isRow(node) && !isRowOpen)
        return;
    for (const int child : node.children)
        if (child >= 0)
            addSteps(tree, tree.at(child), at, steps, isRowOpen);
        else
            steps.push_back(tree.placeOf(node, child)); // a row without a view
}

Steps allSteps(const AccessibleTree &tree, const Place &at = {}) {
    Steps steps;
    for (const int node : tree.top())
        addSteps(tree, tree.at(node), at, steps);
    return steps;
}

// At the end it stays there.
const Place &stepFrom(const Steps &steps, Steps::const_iterator here, int way) {
    const auto last = way > 0 ? steps.end() - 1 : steps.begin();
    return *(here == last ? here : here + way);
}

QRectF pageOf(const UIScrollView &view) { // what the bars leave of it
    return view.bounds() - view.contentInset();
}

// All that one can be led to: what there is in the window, or in a panel that lies over it.
QRectF groundOf(const AccessibleTree &tree, const UIWindow &window) {
    QRectF ground;
    for (const auto &node : tree.nodes())
        if (node.children.empty() && !node.isGround)
            ground |= node.frame & window.bounds();
    return ground;
}

// A list may be one though all of it is seen.
UIScrollView *scrollAround(UIView *view, bool isShortListMeant) {
    for (; view; view = view->superview())
        if (auto *scroll = dynamic_cast<UIScrollView *>(view);
            scroll && scroll->scrollEnabled() && !scroll->paging() &&
            (scroll->contentSize().height() > pageOf(*scroll).height() ||
             (isShortListMeant && dynamic_cast<AccessibleRows *>(scroll))))
            return scroll;
    return nullptr;
}

} // namespace

bool ReaderKeys::pressed(const QKeyEvent &press, Place at) {
    heard_.refresh();
    if (write(press, at))
        return true;
    using Asked = QAccessibleActionInterface;
    const int key = press.key();
    const bool isForMenu =
        key == Qt::Key_Menu || (key == Qt::Key_F10 && press.modifiers() == Qt::ShiftModifier);
    // The keypad is the readers' own, though its keys come here as well when they are slow.
    if (press.modifiers() && !isForMenu)
        return press.modifiers().testFlag(Qt::KeypadModifier);
    const bool isBack = key == Qt::Key_Up || key == Qt::Key_PageUp || key == Qt::Key_Left;
    const int way = isBack ? -1 : 1;
    if (HeardWindow::editor()) {
        if (key != Qt::Key_Up && key != Qt::Key_Down && key != Qt::Key_PageUp && key != Qt::Key_PageDown)
            return false;
        at = leaveField(at);
    }
    switch (key) {
    case Qt::Key_Up:
    case Qt::Key_Down:
        goOn(at, way);
        return true;
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        goOnByPage(at, way);
        return true;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (!act(at, isBack ? Asked::decreaseAction() : Asked::increaseAction()))
            goBeside(at, way);
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        return !press.isAutoRepeat() && act(at, Asked::pressAction());
    default:
        return isForMenu && act(at, Asked::showMenuAction());
    }
}

// Who hears of a field expects to write there at once. An input method may want the letter first.
bool ReaderKeys::write(const QKeyEvent &press, const Place &at) {
    const auto *field = heard_.tree().find(at);
    const bool isLetter = !press.text().isEmpty() && press.text().front().isPrint() &&
                          press.key() != Qt::Key_Space &&
                          !(press.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    if (!isLetter || !field || field->element.role != QAccessible::EditableText ||
        !act(at, QAccessibleActionInterface::pressAction()))
        return false;
    const auto pass = [letter = std::shared_ptr<QKeyEvent>(press.clone())] {
        auto *editor = TextEditing::shownEditor();
        auto *method = QGuiApplicationPrivate::platformIntegration()->inputContext();
        if (editor && !(method && method->filterEvent(letter.get())))
            QCoreApplication::sendEvent(editor, letter.get());
    };
    RunLoop::onMain({lifetime_, pass});
    return true;
}

// What comes here while somebody writes, the field has no use for.
Place ReaderKeys::leaveField(const Place &at) {
    const auto field = TextEditing::field();
    TextEditing::endCurrent();
    heard_.outdate();
    heard_.refresh();
    const auto *node = field ? heard_.tree().nodeOf(*field) : nullptr;
    return node ? node->place : at;
}

bool ReaderKeys::act(const Place &at, const QString &action) {
    auto *thing = objects_.of(at);
    if (!thing || !thing->actionInterface()->actionNames().contains(action))
        return false;
    thing->actionInterface()->doAction(action);
    return true;
}

void ReaderKeys::goTo(const Place &place) {
    if (!touch_.bringIntoView(place))
        return;
    follower_.reached(place);
    const auto *list = heard_.tree().find({place.list});
    const auto view = list ? std::dynamic_pointer_cast<UIScrollView>(list->owner.lock()) : nullptr;
    if (view && place.row == list->rows - 1)
        view->wishPastBottom(); // so that there is more by the time that one goes on
}

// Only when a row is on the screen is it known what there is in it.
void ReaderKeys::goOn(const Place &at, int way) {
    const auto next = [&] {
        const auto steps = allSteps(heard_.tree(), at);
        auto here = std::ranges::find(steps, at);
        if (here == steps.end())
            here = std::ranges::find(steps, at.ofRow());
        return steps.empty()         ? at
               : here != steps.end() ? stepFrom(steps, here, way)
               : way > 0             ? steps.front()
                                     : steps.back();
    };
    if (!heard_.tree().find(at))
        touch_.bringIntoView(at);
    auto place = next();
    for (auto former = at; place != former && !heard_.tree().find(place); place = next()) {
        former = place;
        touch_.bringIntoView(place);
    }
    goTo(place);
}

// Into the list or page in the middle from beside it, such as from a menu that is seen whole. Then to what
// lies there once all that is seen of it has made way, or to its end.
void ReaderKeys::goOnByPage(const Place &at, int way) {
    auto &window = heard_.window();
    const auto *node = touch_.bringIntoView(at);
    const auto view = node ? node->touched.lock() : nullptr;
    const auto ground = groundOf(heard_.tree(), window);
    auto *around = scrollAround(view.get(), false);
    auto *scroll = around ? around : scrollAround(window.hitTest(ground.center()), true);
    const bool isThere = !scroll || (view && view->isDescendantOf(*scroll));
    const auto seen = scroll ? scroll->convertRect(pageOf(*scroll), nullptr) : ground;
    const double height = !node ? 0 : isThere ? node->frame.center().y() : node->frame.top();
    QPointF point(seen.center().x(), std::clamp(height, seen.top(), std::max(seen.top(), seen.bottom())));
    double rest = isThere ? seen.height() : 0;
    if (isThere && scroll) {
        const double former = scroll->contentOffset().y();
        scroll->bringIntoView(scroll->bounds().translated(0, way * rest));
        rest -= std::abs(scroll->contentOffset().y() - former);
    }
    point.ry() += way * rest;
    heard_.outdate();
    heard_.refresh();
    std::optional<std::pair<double, Place>> nearest;
    for (const auto &place : allSteps(heard_.tree())) {
        const auto *step = heard_.tree().find(place);
        const auto one = step ? step->touched.lock() : nullptr;
        if (!one || (scroll && !one->isDescendantOf(*scroll)))
            continue;
        const std::pair found(QLineF(step->frame.center(), point).length(), place);
        nearest = nearest ? std::min(*nearest, found) : found;
    }
    goTo(nearest ? nearest->second : at);
}

void ReaderKeys::goBeside(const Place &at, int way) {
    const auto *row = heard_.tree().find(at.ofRow());
    Steps steps;
    if (row)
        addSteps(heard_.tree(), *row, at, steps, true);
    const auto here = std::ranges::find(steps, at);
    goTo(here == steps.end() ? at : stepFrom(steps, here, way));
}
