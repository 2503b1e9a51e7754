/*
 * Decides hits by the opacity of the pixel under the point, for a button and for a picture view
 * alike.
 */
#include "ui-kit/controls/IrregularButton.h"

#include "pictures/ImageProcessing.h"

namespace {

bool hitsPicture(const UIView &view, const UIImage &picture, QPointF point) {
    const auto area = view.bounds();
    if (!area.contains(point))
        return false;
    if (picture.isNull())
        return true;
    // The picture is taken as stretched over the whole view: at x 40 in a view 100 wide, a picture
    // 50 wide is read at 20.
    const auto color = colorAtPixel(picture, {point.x() * picture.size().width() / area.width(),
                                              point.y() * picture.size().height() / area.height()});
    // A point without a colour counts as a miss.
    return color && color->alphaF() >= 0.1f;
}

} // namespace

bool IrregularButton::pointInside(QPointF point) const {
    return hitsPicture(*this, image().isNull() ? backgroundImage() : image(), point);
}

void IrregularView::init() {
    UIImageView::init();
    setUserInteractionEnabled(true);
}

bool IrregularView::pointInside(QPointF point) const {
    return hitsPicture(*this, image(), point);
}
