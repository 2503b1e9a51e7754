#pragma once

#include "platform/core/Timer.h"

#include <QEvent>
#include <QPointF>
#include <QPointer>

class GestureArena;
class QMenu;
class QWidget;

// A finger on the desktop's own editor, which knows the mouse alone. It taps and drags as the mouse does;
// when it rests, it opens the menu with which text is copied and pasted.
class EditorTouch {
public:
    EditorTouch(QWidget &surface, const GestureArena &touches) : surface_(surface), touches_(touches) {}

    // False when it isn't on an editor, but touches the views.
    bool began(QPointF position, int finger);
    bool moved(QPointF position, int finger);
    bool ended(QPointF position, int finger);
    void lost(int finger) {
        if (follows(finger))
            cancelled();
    }
    void cancelled();

    static void openMenu(QWidget &editor, QPointF position);
    static void open(QMenu &menu, QPoint place); // on the desktop, with rows that a finger can hit

private:
    bool follows(int finger) const { return part_ && finger == finger_; }
    void press();
    void openMenuIfDue();

    QWidget &surface_;
    const GestureArena &touches_;
    QPointer<QWidget> part_; // of the editor, such as the sign that clears it
    int finger_ = 0;
    QPointF start_;
    bool isPressed_ = false;
    bool isDue_ = false; // the menu
    Timer hold_;
    Milliseconds lastTap_{-10000};
    QPointF lastTapPosition_;
};
