/*
 * Chooses the skin's pictures for the top bar indicator and the repeat modes.
 */
#include "themes/ThemePanels.h"

#include <QStringList>

UIImage TopBarPanel::indicatorImage() const {
    constexpr double WideEnoughPixels = 160;
    const auto image = listImage("top_bar_indicator.png");
    const double width = image.size().width();
    if (width * image.scale() >= WideEnoughPixels)
        return image;
    // A width of 20 gives caps of 9. Below a width of 2 the cap would be negative, so it stops at
    // 0.
    const double cap = std::max(0.0, width / 2 - 1);
    return image.resizable({cap, 0, cap, 0});
}

UIImage PlayBarPanel::imageForRepeatMode(int mode) const {
    const auto name = QStringList{"play_bar_repeat_mode_all", "play_bar_repeat_mode_one",
                                  "play_bar_repeat_mode_normal", "play_bar_repeat_mode_shuffle"}
                          .value(mode);
    // value() gives a null string for a mode outside 0 to 3.
    return name.isNull() ? UIImage() : imageWithName(name);
}
