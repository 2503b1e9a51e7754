/*
 * Plays a user who does one random thing after another in the window, and answers questions about
 * the state this leaves. move() draws a kind of move by weight; most kinds get their place from
 * aim(), which prefers what has been touched least. Counts of touched targets and seen screens,
 * and weak references to the views and screens met, last from move to move, as do a held finger,
 * thumb or mouse button. The checks for pressed views and misinformed screens stay silent while
 * something is held. goHome() lets go of everything and tries ways out until the first screen is
 * reached.
 */
#include "shell/random/RandomHand.h"

#include "platform/ui/controls/MenuButton.h"
#include "platform/ui/controls/UITextView.h"
#include "platform/ui/scrolling/UICollectionReusableView.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseListController.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/PlayerViews.h"
#include "shell/frames/MasterTableViewCell.h"
#include "shell/frames/NMainFrameController.h"
#include "shell/frames/SideBarViewController.h"
#include "support/PressedViews.h"
#include "support/Reader.h"
#include "ui-kit/bars/TVNavigationBar.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <cxxabi.h>

namespace {

// useFingers() numbers its fingers from 0 to 2, so this one is among them and is lifted at its
// end.
constexpr int Thumb = 1;

// Each class is demangled once. The reference stays valid because a map doesn't move its entries,
// and the demangled text comes from malloc, hence std::free.
QString classOf(const UIResponder &responder) {
    static std::map<std::type_index, QString> names;
    QString &name = names[typeid(responder)];
    if (name.isNull()) {
        const std::unique_ptr<char, decltype(&std::free)> plain(
            abi::__cxa_demangle(typeid(responder).name(), nullptr, nullptr, nullptr), std::free);
        name = QString::fromLatin1(plain.get()).remove("(anonymous namespace)::");
    }
    return name;
}

// The nearest controller up the responder chain gives the name.
QString screenOf(const UIView &view) {
    for (const UIResponder *link = &view; link; link = link->nextResponder())
        if (dynamic_cast<const UIViewController *>(link))
            return classOf(*link);
    return "window";
}

// Depth first: a view's own text comes before that of its children, and hidden children are passed
// over.
QString firstTextIn(const UIView &view) {
    QString text = view.readableText();
    for (const auto &child : view.subviews())
        if (text.isEmpty() && !child->hidden())
            text = firstTextIn(*child);
    return text;
}

// A disabled control answers nothing, even if it has gestures. A view with no more than a pan is
// left out too, as a tap would do nothing there.
bool answersTouches(const UIView &view) {
    if (const auto *control = dynamic_cast<const UIControl *>(&view))
        return control->enabled();
    return dynamic_cast<const UITableViewCell *>(&view) || dynamic_cast<const UITextView *>(&view) ||
           dynamic_cast<const UICollectionReusableView *>(&view) ||
           std::ranges::any_of(view.gestureRecognizers(), [](const GesturePtr &gesture) {
               return gesture->kind() != UIGestureRecognizer::Pan;
           });
}

// The menu of a text field is the desktop's own, and takes all touches until one beside it closes it.
void closeFieldMenu() {
    while (auto *menu = QApplication::activePopupWidget())
        menu->close();
}

// The point is in the window's coordinates. A view that lies under another there, or in no window,
// can't be reached.
bool isReachable(const UIView &view, QPointF point) {
    const UIView *hit = view.window() ? view.window()->hitTest(point) : nullptr;
    return hit && hit->isDescendantOf(view);
}

QString described(QPointF point) {
    return QString("%1,%2").arg(qRound(point.x())).arg(qRound(point.y()));
}

} // namespace

QString RandomHand::move() {
    struct Move {
        QString (RandomHand::*make)();
        double weight;
    };
    // Focus on a widget other than the surface itself means that text is being edited.
    const auto *focus = window_.surface().focusWidget();
    const bool isEditing = focus && focus != &window_.surface();
    // Out of editing, and with no well known screen in front, the weights add up to 120, so a tap
    // comes in 55 of 120 moves. compose() needs a focused widget for its event, and its weight of
    // 0 keeps it from being drawn without one.
    const Move moves[] = {{&RandomHand::tap, 55},
                          {&RandomHand::tapTwice, 3},
                          {&RandomHand::tapAnywhere, 5},
                          {&RandomHand::pressLong, 4},
                          {&RandomHand::drag, 12},
                          {&RandomHand::holdOn, 3},
                          {&RandomHand::cancelTouch, 2},
                          {&RandomHand::restThumb, 3},
                          {&RandomHand::useFingers, 5},
                          {&RandomHand::turnWheel, 5},
                          {&RandomHand::type, isEditing ? 70. : 1},
                          {&RandomHand::compose, isEditing ? 20. : 0},
                          {&RandomHand::resize, 2},
                          {&RandomHand::minimise, 1},
                          {&RandomHand::tapAtOnce, 6},
                          {&RandomHand::useMouse, 4},
                          {&RandomHand::pressKeys, 3},
                          {&RandomHand::useReader, 4},
                          {&RandomHand::goBack, isWellKnown() ? 25. : 2}};
    ++moves_;
    closeFieldMenu();
    const auto make = dice_.pickWeighted(moves).make;
    // These kinds may happen while the finger from holdOn() is still down. Any other kind drawn
    // then is dropped, and the finger is lifted instead, half of the time after moving. A resting
    // thumb doesn't count here.
    const bool mayHold = make == &RandomHand::resize || make == &RandomHand::type ||
                         make == &RandomHand::turnWheel || make == &RandomHand::minimise ||
                         make == &RandomHand::useMouse || make == &RandomHand::pressKeys ||
                         make == &RandomHand::compose;
    if (hand_.isDown() && !mayHold) {
        const QPointF to = anywhere();
        if (dice_.oneIn(2))
            hand_.moveTo(to, 32);
        hand_.lift();
        return "lets go";
    }
    return (this->*make)();
}

// Looking

void RandomHand::meet(const std::shared_ptr<UIResponder> &responder) {
    // The key is weak and keeps nothing alive, or stillAlive() would count what this map itself
    // holds.
    met_.try_emplace(responder, classOf(*responder));
}

// Gathers the reachable views that answer touches, and on the way meets every view found, with its
// controller, for the later checks.
std::vector<RandomHand::Target> RandomHand::targets() {
    std::vector<Target> found;
    for (const auto &view : hand_.findAll()) {
        meet(view);
        if (auto *screen = dynamic_cast<UIViewController *>(view->nextResponder()))
            meet(screen->shared_from_this());
        if (!answersTouches(*view))
            continue;
        const QRectF place = view->convertRect(view->bounds(), nullptr) & window_.bounds();
        const QPointF somewhere(dice_.between(place.left(), place.right()),
                                dice_.between(place.top(), place.bottom()));
        // A random point may lie under something else, so the centre is the second try. If that is
        // covered too, the view is no target.
        const QPointF point = isReachable(*view, somewhere) ? somewhere : place.center();
        if (!isReachable(*view, point))
            continue;
        // The player's bar is no new thing with each song.
        const QString text = dynamic_cast<PlayerBar *>(view.get()) ? QString() : firstTextIn(*view).left(12);
        // The name is the key for counting touches. A view without text is told from its like by
        // its x.
        found.push_back({view, point,
                         screenOf(*view) + ' ' + classOf(*view) + ' ' +
                             (text.isEmpty() ? QString::number(qRound(view->frame().x())) : text),
                         0});
    }
    // A long list of songs shall not outweigh the few buttons around it.
    QMap<QString, int> alike;
    for (const Target &target : found)
        ++alike[classOf(*target.view)];
    // Of 100 untouched rows each weighs 1 / 10, together 10; of 4 untouched buttons each weighs 1
    // / 2, together 2. By number alone it would be 100 to 4. A first touch halves a target's
    // weight.
    for (Target &target : found)
        target.weight = 1 / (1.0 + touched_.value(target.name)) / std::sqrt(alike[classOf(*target.view)]);
    return found;
}

// Chooses a target and counts it as touched, along with the screens in front, so calling it has an
// effect even if the target isn't used.
RandomHand::Target RandomHand::aim() {
    const auto all = targets();
    for (const QString &screen : screensInFront().split(u' ', Qt::SkipEmptyParts))
        ++screensSeen_[screen];
    if (all.empty())
        return {nullptr, anywhere(), "nothing", 0};
    Target target = dice_.pickWeighted(all);
    // Counted before the point is added to the name, or each touch of the same button would look
    // like a new target.
    ++touched_[target.name];
    target.view = nullptr; // it must be free to end under the finger
    target.name += " at " + described(target.point);
    return target;
}

// Nine points are probed, and from each the responder chain is followed to its end, so containers
// are named as well as the screens inside them.
QString RandomHand::screensInFront() {
    QStringList names;
    const QSizeF size = window_.bounds().size();
    for (const double x : {0.05, 0.5, 0.9})
        for (const double y : {0.2, 0.5, 0.8})
            for (UIResponder *link = window_.hitTest({x * size.width(), y * size.height()}); link;
                 link = link->nextResponder())
                if (dynamic_cast<UIViewController *>(link))
                    names.append(classOf(*link));
    names.removeDuplicates();
    return names.join(u' ');
}

// Even the least seen of the screens in front has had much more than its share.
bool RandomHand::isWellKnown() {
    // After 1000 moves the least seen screen must have been counted more than 20 + 40 = 60 times.
    // With no screen in front the split gives one empty name, which aim() never counts, so the
    // answer is no.
    int least = INT_MAX;
    for (const QString &screen : screensInFront().split(u' '))
        least = std::min(least, screensSeen_.value(screen));
    return least > 20 + moves_ / 25;
}

// Forgets what has ended and counts the rest by class.
QMap<QString, int> RandomHand::stillAlive() {
    std::erase_if(met_, [](const auto &entry) { return entry.first.expired(); });
    QMap<QString, int> counts;
    for (const auto &entry : met_)
        ++counts[entry.second];
    return counts;
}

// Under a finger or a mouse button a view may rightly look pressed, so nothing is reported until
// all are up.
QStringList RandomHand::stillPressed() {
    QStringList pressed;
    if (!isTouched())
        for (const auto &view : pressedViews(hand_))
            pressed.append(classOf(*view) + ' ' + firstTextIn(*view).left(12));
    return pressed;
}

// Compares what each living screen believes about itself with what the window shows, and names
// those that disagree. While something is touched a screen may be halfway in or out, so the list
// stays empty.
QStringList RandomHand::misinformed() {
    QStringList screens;
    if (isTouched())
        return screens;
    const auto player = ControllerUtility::musicPlayerController();
    // With the player in front, whatever shares its superview counts as covered.
    const auto *covered = player && player->isFront() ? player->view()->superview() : nullptr;
    for (const auto &entry : met_) {
        const auto screen = std::dynamic_pointer_cast<NRaBaseViewController>(entry.first.lock());
        if (!screen || screen == player || dynamic_cast<SideBarViewController *>(screen.get()))
            continue; // those two stand in no stack
        const auto &view = *screen->view();
        // To be seen, a screen must be in the window and in front, present nothing itself and not
        // lie under the player.
        const bool isSeen = view.window() && screen->isFront() && !screen->presentedViewController() &&
                            !(covered && view.isDescendantOf(*covered));
        if (screen->isShown() != isSeen)
            screens.append(entry.second + (isSeen ? " is seen" : " is not seen"));
        // A tap on the clock leads to the top of the list in front.
        const auto *list = dynamic_cast<NBaseListController *>(screen.get());
        // Exactly the lists that are seen may answer the tap; one that still does after leaving is
        // reported as well.
        if (list && list->tableView()->scrollsToTop() != isSeen)
            screens.append(entry.second + (isSeen ? " hasn't arrived" : " hasn't left"));
        const auto *framed = dynamic_cast<NBaseFrameController *>(screen.get());
        // Screens inside a tab bar controller are left out of the comparison of titles.
        const auto bar = isSeen && framed ? framed->navigationBar() : nullptr;
        if (bar && !screen->tabBarController() && bar->navigationItem() != framed->navigationItem())
            screens.append(entry.second + " is under the title " + bar->navigationItem()->title());
    }
    return screens;
}

bool RandomHand::isTouched() const {
    return isMouseDown_ || hand_.isDown() || hand_.isDown(Thumb);
}

QPointF RandomHand::anywhere() {
    const double x = dice_.between(0, window_.bounds().width());
    return {x, dice_.between(0, window_.bounds().height())};
}

// Upwards stands twice in the list and so comes twice as often. From (100, 300), up by 200 leads
// to (100, 100); the longer ways may end outside the window.
QPointF RandomHand::awayFrom(QPointF point) {
    const QPointF direction = dice_.pick<QPointF>({{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {0, -1}, {0.7, -0.7}});
    return point + direction * dice_.pick({15, 80, 200, 450, 1500});
}

// Moves

QString RandomHand::tap() {
    const Target target = aim();
    hand_.tap(target.point);
    return "taps " + target.name;
}

QString RandomHand::tapTwice() {
    const Target target = aim();
    hand_.tap(target.point);
    // A painting between the two taps may meet a state that no regular frame would show.
    glance();
    hand_.wait(dice_.pick({0, 60}));
    hand_.tap(target.point);
    return "taps twice " + target.name;
}

QString RandomHand::tapAnywhere() {
    const QPointF point = anywhere();
    hand_.tap(point);
    return "taps " + described(point);
}

QString RandomHand::pressLong() {
    const Target target = aim();
    if (dice_.oneIn(2)) {
        // Told to the window's touches directly, without a finger going down.
        window_.touches().pressedLong(target.point);
        return "right-clicks " + target.name;
    }
    hand_.press(target.point);
    hand_.wait(700);
    if (dice_.oneIn(2))
        hand_.moveTo(awayFrom(target.point), 48);
    hand_.lift();
    return "presses " + target.name;
}

QString RandomHand::drag() {
    const QPointF from = dice_.oneIn(2) ? aim().point : anywhere();
    const QPointF to = awayFrom(from);
    dice_.oneIn(2) ? hand_.fling(from, to, 48) : hand_.drag(from, to, 64);
    return "drags from " + described(from) + " to " + described(to);
}

// Whatever happens next happens under the finger.
QString RandomHand::holdOn() {
    // The finger stays down when this returns; a later move() lifts it or goes on around it.
    const Target target = aim();
    hand_.press(target.point);
    if (dice_.oneIn(2))
        hand_.moveTo(awayFrom(target.point), 48);
    return "holds " + target.name;
}

QString RandomHand::cancelTouch() {
    // The touch ends by being taken away, not by being lifted.
    const QString held = holdOn();
    hand_.loseFingers();
    return held + ", cancelled";
}

// As it lies where the tablet is held, while other fingers go on.
QString RandomHand::restThumb() {
    // Every second call undoes the one before, so the thumb may rest through many other moves.
    if (hand_.isDown(Thumb)) {
        hand_.lift(Thumb);
        return "lifts the thumb";
    }
    const QPointF point = anywhere();
    hand_.press(point, Thumb);
    hand_.wait(dice_.pick({0, 100, 700}));
    return "rests the thumb on " + described(point);
}

// They land, go and leave in any order, or the desktop takes them all.
QString RandomHand::useFingers() {
    constexpr int Fingers = 3;
    QStringList told;
    // From 4 to 27 events. A finger that is up can only land; one that is down moves twice as
    // often as it is lifted.
    for (int events = 4 + dice_.below(24); events > 0; --events) {
        const int finger = dice_.below(Fingers);
        const QString name = QString("finger %1 ").arg(finger);
        if (dice_.oneIn(20)) {
            hand_.loseFingers();
            told.append("all are lost");
        } else if (!hand_.isDown(finger)) {
            const Target target = aim();
            hand_.press(target.point, finger);
            told.append(name + "on " + target.name);
        } else if (dice_.oneIn(3)) {
            hand_.lift(finger);
            told.append(name + "up");
        } else {
            const QPointF to = awayFrom(anywhere());
            hand_.moveTo(to, dice_.pick({16, 48, 160}), finger);
            told.append(name + "to " + described(to));
        }
        glance();
        hand_.wait(dice_.pick({0, 0, 16, 100, 400, 700}));
    }
    // No finger outlasts this move, and a lift is also sent for those already up or lost.
    for (int finger = 0; finger < Fingers; ++finger)
        hand_.lift(finger);
    return "uses fingers: " + told.join(", ");
}

QString RandomHand::turnWheel() {
    // The point serves only to get a direction and a length from awayFrom(). The wheel turns
    // against the distance that is reported.
    const QPointF point = anywhere();
    const QPointF distance = awayFrom(point) - point;
    const bool smooth = dice_.oneIn(2);
    for (int notches = 1 + dice_.below(4); notches > 0; --notches) {
        window_.wheelTurned(point, -distance, smooth);
        hand_.wait(16);
    }
    return "wheels at " + described(point) + " by " + described(distance);
}

QString RandomHand::type() {
    // Ordinary words stand beside texts that are easily mishandled: a path, quotes, markup,
    // placeholders, joining and direction marks, a number beyond the range of a double and a very
    // long line.
    static const QStringList texts = {"a",
                                      "林",
                                      "夜",
                                      "Morning",
                                      "anna@example.org",
                                      "secret-anna",
                                      " ",
                                      "../../x/",
                                      "'; --%_\\",
                                      "%1 %s <b>&amp;",
                                      "🎵\u200d\u202e",
                                      "-1",
                                      "0",
                                      "1e999",
                                      QString(300, u'长')};
    // Without a text, just the key below is pressed, perhaps on a selection.
    const QString text = dice_.oneIn(4) ? QString() : dice_.pick(texts);
    // Selecting all first lets the text replace what is there instead of adding to it.
    if (dice_.oneIn(2))
        hand_.key(Qt::Key_A, {}, Qt::ControlModifier);
    if (!text.isEmpty())
        hand_.key(Qt::Key_unknown, text);
    const int key =
        dice_.pick({Qt::Key_Return, Qt::Key_Return, Qt::Key_Return, Qt::Key_Tab, Qt::Key_Backtab,
                    Qt::Key_Escape, Qt::Key_Backspace, Qt::Key_Space, Qt::Key_Home, Qt::Key_Down});
    hand_.key(key);
    return "types \"" + text.left(20) + "\" and " + QKeySequence(key).toString();
}

// As an input method does, which may leave it unfinished.
QString RandomHand::compose() {
    const QString unfinished = dice_.pick<QString>({"yue", "ni hao", ""});
    QInputMethodEvent event(unfinished, {});
    // An empty composition always commits, so the event is never without content. Otherwise three
    // in four leave the text unfinished in the field.
    if (unfinished.isEmpty() || dice_.oneIn(4))
        event.setCommitString("月");
    QCoreApplication::sendEvent(window_.surface().focusWidget(), &event);
    return "composes \"" + unfinished + '"';
}

QString RandomHand::resize() {
    QWidget &surface = window_.surface();
    // Drawn in a statement of its own: the order in which a constructor's arguments are evaluated
    // is open, and one seed must give one size.
    const int width = 300 + dice_.below(1000);
    const QSize any(width, 300 + dice_.below(800));
    surface.resize(
        dice_.pick<QSize>({surface.size().transposed(), any, {600, 600}, {1024, 768}, {400, 710}}));
    // Reads the size back, as the surface may not take the one asked for.
    return QString("resizes to %1 x %2").arg(surface.width()).arg(surface.height());
}

QString RandomHand::minimise() {
    window_.surface().setWindowState(Qt::WindowMinimized);
    // The waits range from none to more than a minute, so timers may run out while the window is
    // minimised.
    hand_.wait(dice_.pick({0, 300, 5000, 70000}));
    window_.surface().setWindowState(Qt::WindowNoState);
    return "minimises";
}

// The desktop may want the window painted at any time, also between a change and the next frame.
void RandomHand::glance() {
    if (dice_.oneIn(3))
        (void)window_.surface().grab();
}

// Faster than any frame: what the first tap has closed or opened may still lie under the next.
QString RandomHand::tapAtOnce() {
    // All three are chosen before the first tap, so the later ones may hit what has since moved,
    // closed or been covered.
    const std::vector wanted{aim(), aim(), aim()};
    const int pause = dice_.pick({0, 0, 8, 30});
    QStringList names;
    for (const Target &target : wanted) {
        hand_.press(target.point);
        glance();
        hand_.lift();
        glance();
        hand_.wait(pause);
        names.append(target.name);
    }
    return "taps at once " + names.join(" and ");
}

// Both buttons in any order, also outside the window. What was pressed may stay so.
QString RandomHand::useMouse() {
    QStringList told;
    for (int events = 2 + dice_.below(6); events > 0; --events) {
        const auto type = dice_.pick({QEvent::MouseButtonPress, QEvent::MouseButtonPress, QEvent::MouseMove,
                                      QEvent::MouseButtonRelease, QEvent::MouseButtonDblClick});
        const auto button = dice_.pick({Qt::LeftButton, Qt::LeftButton, Qt::RightButton});
        // Targets are in points but mouse events in the surface's pixels, hence the zoom. One in
        // six goes to a place left of the window.
        const QPointF point = dice_.oneIn(6) ? QPointF(-50, 4000) : aim().point * window_.zoom();
        // Only the left button is remembered; a double click counts as a press. It may still be
        // down when this returns, which silences the checks until a release or goHome().
        if (button == Qt::LeftButton && type != QEvent::MouseMove)
            isMouseDown_ = type != QEvent::MouseButtonRelease;
        // A move is caused by no button but carries the one held, while a release leaves none
        // held.
        QMouseEvent event(type, point, point, type == QEvent::MouseMove ? Qt::NoButton : button,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : button, Qt::NoModifier);
        QCoreApplication::sendEvent(&window_.surface(), &event);
        told.append(QString("%1 of %2 at %3").arg(type).arg(button).arg(described(point)));
        glance();
        hand_.wait(dice_.pick({0, 0, 20, 100, 400}));
    }
    return "mouse events " + told.join(", ");
}

QString RandomHand::pressKeys() {
    QStringList pressed;
    for (int keys = 1 + dice_.below(4); keys > 0; --keys) {
        const int key = dice_.pick({Qt::Key_Escape, Qt::Key_Escape, Qt::Key_Return, Qt::Key_Space,
                                    Qt::Key_Tab, Qt::Key_Up, Qt::Key_Down, Qt::Key_Delete, Qt::Key_Z});
        hand_.key(key, {}, dice_.pick({Qt::NoModifier, Qt::NoModifier, Qt::ControlModifier}));
        pressed.append(QKeySequence(key).toString());
        glance();
        hand_.wait(dice_.pick({0, 0, 30, 400}));
    }
    return "presses " + pressed.join(' ');
}

// It looks at points, walks about and does what it finds to do, sometimes with what is gone by then.
QString RandomHand::useReader() {
    // Each look starts at a random point, takes up to three steps through the tree of accessible
    // things and then does one of the actions offered there.
    Reader reader(window_, hand_);
    QStringList told;
    for (int looks = 1 + dice_.below(4); looks > 0; --looks) {
        auto *thing = reader.at(anywhere());
        for (int steps = dice_.below(4); steps > 0; --steps) {
            const int children = thing->childCount();
            // Leads to the parent from a thing without children, otherwise in one of three cases.
            // A step to nothing or to the application's own object isn't taken.
            auto *next =
                children == 0 || dice_.oneIn(3) ? thing->parent() : thing->child(dice_.below(children));
            thing = next && next->object() != qApp ? next : thing;
        }
        const auto id = QAccessible::uniqueId(thing); // as the desktop keeps it
        hand_.wait(dice_.pick({0, 0, 100}));
        // The thing may end during the wait, and the old pointer with it. Looking it up by its id
        // gives null then, and the look is passed over.
        thing = QAccessible::accessibleInterface(id);
        auto *does = thing && thing->isValid() ? thing->actionInterface() : nullptr;
        const auto actions = does ? does->actionNames() : QStringList();
        if (actions.isEmpty())
            continue;
        const auto action = actions[dice_.below(static_cast<int>(actions.size()))];
        // The name is read before the action, which may end the thing.
        told.append(action + " \"" + Reader::nameOf(*thing).left(20) + '"');
        does->doAction(action);
        hand_.wait(dice_.pick({0, 100, 400}));
    }
    return "lets a reader do " + told.join(", ");
}

// The way out

QString RandomHand::goBack() {
    // Ways 4 and above are left to goHome().
    const int way = dice_.below(4);
    tryToLeave(way);
    return QString("goes back, way %1").arg(way);
}

// Tries one way out without telling whether it worked; goHome() finds that out with isHome().
void RandomHand::tryToLeave(int way) {
    const double width = window_.bounds().width();
    const double height = window_.bounds().height();
    std::vector<std::pair<QPointF, QString>> buttons;
    for (const Target &target : targets())
        if (dynamic_cast<UIButton *>(target.view.get()))
            buttons.emplace_back(target.point, firstTextIn(*target.view));
    auto saying = buttons.end();
    // The words are tried in this order, so a button that cancels is taken before one that
    // confirms, wherever they stand.
    for (const char *word :
         {"取消", "完成", "关闭", "确定", "知道了"}) // a name that is taken is asked for anew
        if (saying == buttons.end())
            saying = std::ranges::find(buttons, word, &std::pair<QPointF, QString>::second);
    // By x + 2y a button at (20, 30) has 80, one at (350, 30) has 410 and one at (200, 600) has
    // 1400: the first is the top left, the last the bottom right. Without buttons both are the
    // end, so the cases below ask first.
    const auto [topLeft, bottomRight] = std::ranges::minmax_element(
        buttons, {}, [](const auto &button) { return button.first.x() + 2 * button.first.y(); });
    switch (way) {
    case 0:
        if (!buttons.empty())
            hand_.tap((saying != buttons.end() ? saying : topLeft)->first);
        break;
    case 1:
        hand_.fling({width * 0.3, height * 0.4}, {width * 0.95, height * 0.4});
        break;
    case 2:
        hand_.fling({width * 0.5, height * 0.15}, {width * 0.5, height * 0.9});
        break;
    case 3: // beside a popover or a menu
        // Close to the left edge, at one of three heights, as something may lie at any one of
        // them.
        hand_.tap({2, dice_.pick({0.1, 0.5, 0.98}) * height});
        break;
    case 4: // through a guide
        hand_.fling({width * 0.9, height * 0.5}, {width * 0.1, height * 0.5});
        break;
    case 5: // under a sheet, or in an alert with other words
        if (!buttons.empty())
            hand_.tap(bottomRight->first);
        break;
    default:
        hand_.tap(aim().point);
    }
}

// An empty stack isn't enough: the main frame's button, or a row of the master table, must be
// reachable too, so anything lying over them means not being home.
bool RandomHand::isHome() {
    const auto stack = ControllerUtility::currentActiveNavigationController();
    if (!stack || stack->canPopViewControllers())
        return false;
    if (const auto frame = std::dynamic_pointer_cast<NMainFrameController>(stack->rootViewController()))
        return isReachable(*frame->livelyButton(), Hand::middleOf(*frame->livelyButton()));
    return std::ranges::any_of(hand_.findAll<MasterTableViewCell>(),
                               [](const auto &row) { return isReachable(*row, Hand::middleOf(*row)); });
}

bool RandomHand::goHome() {
    constexpr int MostTries = 400;
    // The 19 ways repeat, so 400 tries go round 21 times. Buttons come most often, the four flings
    // in a row page through a guide, and 6 falls to the default, a random target, which can break
    // a circle the others run in.
    constexpr int Ways[] = {0, 0, 1, 0, 3, 2, 0, 5, 0, 1, 3, 0, 4, 4, 4, 4, 1, 0, 6};
    // Held fingers and the mouse button go first, as they would disturb every tap and fling that
    // follows.
    hand_.loseFingers();
    if (std::exchange(isMouseDown_, false))
        window_.touches().ended({});
    for (int tried = 0; tried < MostTries; ++tried) {
        // Events, pending work and running slides get time to finish before isHome() judges, or a
        // screen still on its way out would count.
        QCoreApplication::processEvents();
        EXPECT_TRUE(RunLoop::settle());
        hand_.wait(600);
        closeFieldMenu();
        if (isHome())
            return true;
        tryToLeave(Ways[tried % std::ssize(Ways)]);
    }
    return false;
}
