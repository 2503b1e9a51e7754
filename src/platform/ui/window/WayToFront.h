#pragma once

#include "platform/core/Timer.h"
#include "platform/ui/window/ActivationToken.h"

#include <functional>
#include <memory>
#include <optional>

class QWidget;

// How a window comes to the front of the desktop, minimised or not. Desktops let it only on behalf of
// somebody who was just clicked or typed in, and what tells them so may be missing or out of date.
class WayToFront {
public:
    explicit WayToFront(QWidget &window);
    ~WayToFront();
    void take();

private:
    void ask();
    void askInTime();
    void sendCompanion();
    void whenRefused(std::function<void()> goOn);

    QWidget &window_;
    std::unique_ptr<QWidget> companion_;
    std::optional<ActivationToken> token_;
    Timer next_;
};
