#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QString>

enum class MenuItemState { Normal = 0, Marked = 1, Disabled = 2 };

// One row or cell of a menu.
struct MenuItemDescription {
    QString title = {};
    int command = 0; // reported when it is chosen
    UIImage leftIcon = {};
    UIImage rightIcon = {}; // in a list, a button of its own
    MenuItemState state = MenuItemState::Normal;

    bool operator==(const MenuItemDescription &) const = default;
};
