#pragma once

#include <QCoreApplication>
#include <QWidget>

// As when the user turns to it: its fields can have the focus.
inline void activate(QWidget &window) {
    window.activateWindow();
    while (!window.isActiveWindow())
        QCoreApplication::processEvents();
}
