#pragma once

#include "platform/ui/Types.h"

struct UITouch;

// A link of the responder chain: whatever can handle touches or keys, or pass them on.
class UIResponder : public std::enable_shared_from_this<UIResponder> {
public:
    UIResponder() = default;
    UIResponder(const UIResponder &) = delete;
    UIResponder &operator=(const UIResponder &) = delete;
    virtual ~UIResponder() = default;

    // The second half of construction: here weak(this) works and overrides are in force.
    virtual void init() {}

    virtual UIResponder *nextResponder() const { return nullptr; }

    // Unanswered touches go on to the next responder.
    virtual void touchesBegan(const UITouch &touch);
    virtual void touchesMoved(const UITouch &touch);
    virtual void touchesEnded(const UITouch &touch);
    virtual void touchesCancelled(const UITouch &touch);

    // Escape and Return, which no text field wanted. They come from the view in the middle of the window, so
    // they reach an alert, a menu or a popover before the page behind it. Unanswered, they go on like
    // touches.
    virtual bool escapePressed(); // closes what lies over others
    virtual bool returnPressed(); // answers a question

    virtual bool becomeFirstResponder() { return false; }
    virtual bool resignFirstResponder() { return true; }
};

// Keeps what has just left the screen alive until this turn of the loop is over, so that a handler may remove
// its own view or close its own screen.
void keepForThisTurn(std::shared_ptr<void> object);
