#pragma once

#include "platform/ui/accessibility/AccessibleElement.h"

// For what another view says already, or what only the eye needs: add<Unheard<UILabel>>(frame, font).
template <class View>
class Unheard : public View {
public:
    using View::View;
    // A text that says nothing, and so is all that lies in it.
    AccessibleElement accessibleElement() override { return {.role = QAccessible::StaticText}; }
};
