#include "platform/ui/input/UIResponder.h"

#include "platform/core/RunLoop.h"

void UIResponder::touchesBegan(const UITouch &touch) {
    if (auto *next = nextResponder())
        next->touchesBegan(touch);
}

void UIResponder::touchesMoved(const UITouch &touch) {
    if (auto *next = nextResponder())
        next->touchesMoved(touch);
}

void UIResponder::touchesEnded(const UITouch &touch) {
    if (auto *next = nextResponder())
        next->touchesEnded(touch);
}

void UIResponder::touchesCancelled(const UITouch &touch) {
    if (auto *next = nextResponder())
        next->touchesCancelled(touch);
}

bool UIResponder::escapePressed() {
    auto *next = nextResponder();
    return next && next->escapePressed();
}

bool UIResponder::returnPressed() {
    auto *next = nextResponder();
    return next && next->returnPressed();
}

void keepForThisTurn(std::shared_ptr<void> object) {
    RunLoop::onMain({Unowned, [kept = std::move(object)] {}});
}
