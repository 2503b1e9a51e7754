#pragma once

#include "platform/ui/controllers/UIViewController.h"
#include "ui-kit/WidgetBench.h"

#include <QApplication>
#include <QKeyEvent>

// The bench at a phone's size, with a keyboard, and with a screen whose view is the page.
class ScreenBench : public WidgetBench {
protected:
    ScreenBench() : WidgetBench({320, 568}) {
        screen->setView(page);
        window->setRootViewController(screen);
        QApplication::setActiveWindow(&window->surface());
    }

    void key(int code, const QString &text = {}) {
        window->composer().makeFrame();
        QKeyEvent press(QEvent::KeyPress, code, Qt::NoModifier, text);
        ASSERT_TRUE(QApplication::focusWidget());
        QApplication::sendEvent(QApplication::focusWidget(), &press);
    }
    void type(const QString &text) {
        for (const auto letter : text)
            key(0, letter);
    }

    ControllerPtr screen = make<UIViewController>();
};
