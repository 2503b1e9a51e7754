/*
 * Lets the base class lay out the row, then fixes the picture and the accessory and stretches both
 * texts between them. The labels keep the top and height that the base layout gave them, so it has
 * to run first.
 */
#include "ui-kit/cells/TableCell.h"

#include "foundation/device/DeviceDescription.h"

namespace {
constexpr QRectF PictureFrame(10, 4, 57, 57);
constexpr double PictureCorner = 6;
constexpr double TextLeft = 77;
constexpr double RightMargin = 4;
} // namespace

void TableCell::layoutSubviews() {
    UITableViewCell::layoutSubviews();
    imageView().setFrame(PictureFrame);
    imageView().setClipsToBounds(true);
    imageView().setCornerRadius(PictureCorner);
    double right = std::min(contentView()->frame().right(), bounds().width() - PictureFrame.x());
    if (const auto accessory = accessoryView()) {
        const double side = DeviceDescription::sharedDeviceDescription().isPad() ? 100 : 50;
        // In a row 320 wide, an accessory of 50 starts at 266, which leaves the texts 189.
        right = bounds().width() - side - RightMargin;
        accessory->setFrame({right, (bounds().height() - side) / 2, side, side});
    }
    for (auto *label : {&textLabel(), &detailTextLabel()})
        label->setFrame(
            {TextLeft, label->frame().y(), std::max(0.0, right - TextLeft), label->frame().height()});
}
