#pragma once

#include "platform/core/Timer.h"

#include <QPointer>
#include <functional>
#include <optional>

class QWidget;

// How a window comes to the front of the desktop. Desktops let it only on behalf of somebody who was just
// clicked or typed in, and what tells them so may be missing or out of date. But what opens anew comes to the
// front by itself. So one way is tried after the other until the user has the window, or what it asks, before
// them.
class WayToFront {
public:
    // The variable with which a Wayland compositor lets a window come to the front.
    static constexpr char Token[] = "XDG_ACTIVATION_TOKEN";

    explicit WayToFront(QWidget &window) : window_(window) {}
    void take();

    // The window's, or those that it will have again when it has opened anew.
    Qt::WindowStates states() const;
    void setStates(Qt::WindowStates states);

private:
    void ask();
    void askInTime(bool isMinimized);
    void sendCompanion();
    void openAnew();
    void restoreLater();
    void when(std::function<bool()> isSo, std::function<void()> goOn);

    QWidget &window_;
    QPointer<QWidget> companion_;
    std::optional<Qt::WindowStates> states_; // while it opens anew
    Timer next_;
};
