#pragma once

#include <string>
#include <webkit2/webkit2.h>

// Stands in for an input method. The real one types into the player, which hands on what comes of it.
namespace PageInput {

class Listener {
public:
    virtual ~Listener() = default;
    // In the field that is edited. What is written there may be a password.
    virtual void cursorMoved(const GdkRectangle &place, bool isSecret) = 0;
    virtual void editingEnded() = 0;
};

[[nodiscard]] WebKitInputMethodContext *create(Listener &listener);

// What an input method has made of the keys.
struct Text {
    std::string committed; // goes into the field for good
    std::string composed;  // stands there until it is finished
    unsigned cursor = 0;   // in that, in letters
};
// The next press of this key brings it to the field that is edited.
inline constexpr unsigned Key = GDK_KEY_VoidSymbol;
void prepare(WebKitInputMethodContext *input, Text text);

} // namespace PageInput
