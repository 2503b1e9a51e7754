#pragma once

#include "platform/ui/views/UILabel.h"

// The dark plate that flashes a short text a little above the middle of a screen, such as the letter under
// the finger on an index. Unseen until it is faded out.
[[nodiscard]] std::shared_ptr<UILabel> makeTipTextField(const QRectF &container, QSizeF size = {200, 40});
void fadeOutTipView(UIView &tip, double seconds); // from full strength, whatever it has now

// The page for an address that the service refuses.
[[nodiscard]] ViewPtr makeNetworklessView(const QRectF &frame);
