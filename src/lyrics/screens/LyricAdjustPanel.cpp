/*
 * Puts three buttons on the sheet and reports each tap through stepped, without touching the lyric
 * itself. The buttons are made in init() and placed at each layout, where a missing one would make
 * at() throw.
 */
#include "lyrics/screens/LyricAdjustPanel.h"

#include "platform/ui/controls/UIButton.h"

#include <cmath>

namespace {

using Step = LyricAdjustPanel::Step;

constexpr std::pair<Step, const char *> Pictures[] = {
    {Step::SpeedUp, "lyric_speed_up"}, {Step::SpeedDown, "lyric_speed_down"}, {Step::Cancel, "lyric_cancel"}};

} // namespace

LyricAdjustPanel::LyricAdjustPanel() : BottomPanel(UIImage::named("panel_background.png"), stripHeight()) {}

void LyricAdjustPanel::init() {
    // This comes first, as it creates the view that sheet() returns.
    BottomPanel::init();
    for (const auto &[step, picture] : Pictures) {
        const auto button = sheet().add<UIButton>({});
        button->setBackgroundImage(UIImage::named(picture));
        button->setShowsTouch(true);
        button->addTarget(weak(this), [this, step = step](UIControl &) { stepped(step); });
        buttons_[step] = button;
    }
    closeWithTheSong();
}

void LyricAdjustPanel::layOutSheet(QSizeF size) {
    constexpr double Side = 75;
    constexpr double Edge = 24;
    // In a sheet of 568 by 90 the buttons stand at 24, 246.5 and 469, with their top at 8.
    const double top = std::ceil((size.height() - Side) / 2);
    button(Step::SpeedDown).setFrame({Edge, top, Side, Side});
    button(Step::Cancel).setFrame({(size.width() - Side) / 2, top, Side, Side});
    button(Step::SpeedUp).setFrame({size.width() - Edge - Side, top, Side, Side});
}
