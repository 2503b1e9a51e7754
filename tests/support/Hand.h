#pragma once

#include "platform/core/ManualClock.h"
#include "platform/ui/window/UIWindow.h"

#include <QImage>
#include <QWidget>

// Uses a window the way a hand does, and turns the clock while it moves.
class Hand {
public:
    explicit Hand(UIWindow &window) : window_(window) {}

    void wait(int milliseconds) { clock.advance(Milliseconds(milliseconds)); }

    void press(QPointF at) { window_.touches().began(at_ = at); }
    void moveTo(QPointF to, int milliseconds = 160) {
        constexpr int Step = 8;
        const auto from = at_;
        for (int time = Step; time <= milliseconds; time += Step) {
            wait(Step);
            window_.touches().moved(at_ = from + (to - from) * time / milliseconds);
        }
    }
    void lift() { window_.touches().ended(at_); }

    void tap(QPointF at) {
        press(at);
        wait(40);
        lift();
    }
    void drag(QPointF from, QPointF to, int milliseconds = 160) { // and rests before it lets go
        press(from);
        moveTo(to, milliseconds);
        wait(200);
        lift();
    }
    void fling(QPointF from, QPointF to, int milliseconds = 80) {
        press(from);
        moveTo(to, milliseconds);
        lift();
    }

    QImage picture() {
        window_.composer().makeFrame();
        return window_.surface().grab().toImage();
    }

    ManualClock clock;

private:
    UIWindow &window_;
    QPointF at_;
};
