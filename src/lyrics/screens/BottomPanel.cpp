/*
 * Slides a sheet up over the view it is added to, and down again before the panel removes itself.
 * up_ and closing_ hold its state: placeSheet() derives the frame from up_, so a layout during or
 * after the slide agrees with it. Subclasses must call init() before they use sheet(), and place
 * their controls in layOutSheet().
 */
#include "lyrics/screens/BottomPanel.h"

#include "foundation/device/DeviceFacts.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/views/UIImageView.h"
#include "playback/player/PlayerNotices.h"

#include <cmath>

namespace {

constexpr double SlideTime = 0.3;
constexpr double WidestSheetContent = 568;

} // namespace

double BottomPanel::stripHeight() {
    return deviceFacts().isPad ? 136 : 90;
}

void BottomPanel::init() {
    UIView::init();
    setAutoresizing(Flexible::Width | Flexible::Height);
    setClipsToBounds(true);
    sheet_ = add<UIImageView>({}, background_);
    sheet_->setUserInteractionEnabled(true);
    content_ = sheet_->add<UIView>({});
    placeSheet();
    // By then it has been added to its view.
    RunLoop::onMain({weak(this), [this] {
                         // The layout comes first, with up_ still false, so that the slide starts
                         // at the foot of the final size. If close() has been called meanwhile,
                         // the sheet stays down.
                         layoutIfNeeded();
                         up_ = !closing_;
                         animate(SlideTime, [this] { placeSheet(); });
                     }});
}

void BottomPanel::close() {
    if (std::exchange(closing_, true))
        return;
    up_ = false;
    sheet_->setUserInteractionEnabled(false);
    animate(SlideTime, [this] { placeSheet(); }, {weak(this), [this](bool) { removeFromSuperview(); }});
    // Called at once, while the sheet is still sliding; the removal comes only after the
    // animation.
    willClose();
}

bool BottomPanel::escapePressed() {
    close();
    return true;
}

AccessibleElement BottomPanel::accessibleElement() {
    return {.role = QAccessible::PopupMenu};
}

void BottomPanel::closeWithTheSong() {
    songChange_ = Notices::OtherItemPlays.observe([this] { close(); });
}

void BottomPanel::layoutSubviews() {
    placeSheet();
    const double width = std::min(bounds().width(), WidestSheetContent);
    // In a window 1024 wide the content is 568 wide and starts at 228.
    content_->setFrame({std::round((bounds().width() - width) / 2), 0, width, sheet_->bounds().height()});
    layOutSheet(content_->bounds().size());
}

void BottomPanel::placeSheet() {
    constexpr double RoomAbove = 64; // for the tap that closes it, also in a low window
    // A sheet of 90 in a window 140 high shrinks to 140 - 64 = 76.
    const double height = std::clamp(bounds().height() - RoomAbove, 0.0, height_);
    sheet_->setFrame({0, bounds().height() - (up_ ? height : 0), bounds().width(), height});
}

void BottomPanel::touchesEnded(const UITouch &touch) {
    // The second half of a double tap on the button that opened it comes while it is still sliding.
    if (!sheet_->isTravelling() && !sheet_->frame().contains(touch.locationIn(*this)))
        close();
}
