/*
 * Prepares a screen, gathers the images of its visible image views with their places, and paints
 * them in the background on a bitmap that is thrown away. What remains is what each image keeps
 * from being painted.
 */
#include "platform/ui/drawing/PicturesAhead.h"

#include "platform/core/DispatchQueue.h"
#include "platform/ui/drawing/Composer.h"
#include "platform/ui/drawing/PicturePainter.h"
#include "platform/ui/drawing/PicturePlace.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/window/Application.h"

#include <vector>

namespace {

struct PlacedPicture {
    UIImage image;
    QRectF place;
};

void collect(const UIView &view, std::vector<PlacedPicture> &pictures) {
    // This leaves out the whole subtree, whatever its children say.
    if (view.hidden())
        return;
    if (const auto *one = dynamic_cast<const UIImageView *>(&view); one && !one->image().isNull())
        pictures.push_back(
            {one->image(), picturePlace(one->contentMode(), one->image().size(), one->bounds())});
    for (const auto &child : view.subviews())
        collect(*child, pictures);
}

} // namespace

void drawPicturesAhead(UIView &screen) {
    const double scale = Screen::scale();
    // Has to come before collect(), which reads the bounds that the layout sets.
    Composer::prepare(screen, scale);
    std::vector<PlacedPicture> pictures;
    collect(screen, pictures);
    // The task owns its list of images and places and touches no view, so the screen may change or
    // go meanwhile.
    DispatchQueue::global(QueuePriority::Background).async([pictures = std::move(pictures), scale] {
        // A picture keeps what was drawn for the size at which it is painted, wherever that is.
        QImage speck(1, 1, QImage::Format_ARGB32_Premultiplied);
        // The scale must be the screen's, or the images would be drawn for another size in pixels.
        speck.setDevicePixelRatio(scale);
        PicturePainter painter(speck);
        for (const auto &[image, place] : pictures)
            image.paint(painter, place);
    });
}
