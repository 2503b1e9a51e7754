/*
 * Turns one finger's touch into the mouse events that a Qt editor understands. began() sends
 * nothing yet: it remembers the finger and starts the timer for the menu. The press goes out once
 * the finger has moved by Slop or lifts, and from then on the menu is off. After ended(),
 * cancelled() or the opening of the menu, part_ is null, so follows() turns away whatever else
 * that finger does.
 */
#include "platform/ui/controls/EditorTouch.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/input/GestureArena.h"

#include <QCoreApplication>
#include <QLineEdit>
#include <QLineF>
#include <QMenu>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QProxyStyle>
#include <QStyleOption>

namespace {

constexpr double Slop = 10;
constexpr double TapReach = 40; // between the taps of a double one
constexpr Milliseconds TapPause{350};
constexpr Milliseconds HoldTime{500};

class MenuStyle : public QProxyStyle {
public:
    QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &contents,
                           const QWidget *widget) const override {
        constexpr int RowHeight = 40;
        const auto size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        const auto *row = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
        const bool isRow = type == CT_MenuItem && row && row->menuItemType != QStyleOptionMenuItem::Separator;
        // The width is left alone: a row 24 high becomes 40, one of 44 stays as it is.
        return isRow ? size.expandedTo({0, RowHeight}) : size;
    }
};

void send(QEvent::Type type, QWidget &part, QPointF inWindow) {
    const auto button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
    const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
    QMouseEvent event(type, part.mapFrom(part.window(), inWindow), inWindow,
                      part.window()->mapToGlobal(inWindow), button, buttons, {},
                      Qt::MouseEventSynthesizedByApplication);
    QCoreApplication::sendEvent(&part, &event);
}

} // namespace

bool EditorTouch::began(QPointF position, int finger) {
    QWidget *const part = surface_.childAt(position.toPoint());
    if (!part || part_) // a second finger there does nothing
        return part;
    part_ = part;
    finger_ = finger;
    start_ = position;
    isPressed_ = isDue_ = false;
    // While touches are crowded the menu only becomes due; the finger's next move opens it, if
    // that stays within Slop.
    hold_ = RunLoop::after(HoldTime, [this] {
        isDue_ = true;
        if (!touches_.isCrowded())
            openMenuIfDue();
    });
    return true;
}

void EditorTouch::openMenuIfDue() {
    if (!std::exchange(isDue_, false) || !part_) // the editor has gone meanwhile
        return;
    // The finger is let go first, so that lifting it over the open menu sends no release.
    part_ = nullptr;
    if (auto *editor = TextEditing::shownEditor())
        openMenu(*editor, editor->mapFrom(&surface_, start_));
}

bool EditorTouch::moved(QPointF position, int finger) {
    if (!follows(finger))
        return false;
    if (!isPressed_ && QLineF(start_, position).length() >= Slop)
        press();
    openMenuIfDue();
    if (part_ && isPressed_)
        send(QEvent::MouseMove, *part_, position);
    return true;
}

bool EditorTouch::ended(QPointF position, int finger) {
    if (!follows(finger))
        return false;
    // A finger that stayed within Slop has not pressed yet, so a tap sends press and release
    // together here.
    if (!isPressed_)
        press();
    if (part_)
        send(QEvent::MouseButtonRelease, *part_, position);
    part_ = nullptr;
    return true;
}

void EditorTouch::cancelled() {
    hold_ = {};
    isDue_ = false;
    if (part_ && isPressed_) // off the sign that clears the text, which takes a release on it for a tap
        send(QEvent::MouseButtonRelease, *part_, {start_.x(), -1});
    part_ = nullptr;
}

// Not when the finger lands: that would take back what is selected, before the menu can copy it.
void EditorTouch::press() {
    hold_ = {};
    isDue_ = false;
    isPressed_ = true;
    // Time runs from press to press, and a tap's press goes out as it lifts. Taps 300 ms and 30
    // apart make a double one; at 41 apart they are two single ones. A quick third tap counts as
    // double again, since each press becomes the last tap.
    const bool isSecond =
        RunLoop::now() - lastTap_ <= TapPause && QLineF(lastTapPosition_, start_).length() <= TapReach;
    lastTap_ = RunLoop::now();
    lastTapPosition_ = start_;
    send(isSecond ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, *part_, start_);
}

void EditorTouch::openMenu(QWidget &editor, QPointF position) {
    QWidget *const child = editor.childAt(position.toPoint());
    QWidget &part = child ? *child : editor;
    const auto inWindow = editor.mapTo(editor.window(), position);
    // Only without a selection: the click that moves the cursor would drop selected text before it
    // could be copied.
    if (editor.inputMethodQuery(Qt::ImCurrentSelection).toString().isEmpty())
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            send(type, part, inWindow); // what is pasted goes there
    auto *const line = qobject_cast<QLineEdit *>(&editor);
    auto *const lines = qobject_cast<QPlainTextEdit *>(&editor);
    auto *menu = line    ? line->createStandardContextMenu()
                 : lines ? lines->createStandardContextMenu()
                         : nullptr;
    if (menu)
        open(*menu, editor.mapToGlobal(position.toPoint()));
}

void EditorTouch::open(QMenu &menu, QPoint place) {
    // A widget does not own its style, so one lives on for all menus. popup() returns at once, and
    // the menu deletes itself when it closes.
    static MenuStyle style;
    menu.setStyle(&style);
    menu.setAttribute(Qt::WA_DeleteOnClose);
    menu.popup(place);
}
