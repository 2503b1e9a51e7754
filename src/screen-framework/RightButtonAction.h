#pragma once

#include "screen-framework/NBaseFrameController.h"
#include "ui-kit/bars/TVBarButtonItem.h"

// For a button of the navigation bar whose taps go to the screen's rightButtonClicked.
[[nodiscard]] inline TVBarButtonItem::Action rightButtonAction(NBaseFrameController &screen) {
    return {weak(&screen), [&screen](UIButton &button) { screen.rightButtonClicked(button); }};
}
