/*
 * Paints a picture, its highlighted variant or a sequence of frames, and brings pictures in from
 * an address or a background task. shownImage chooses among them for painting, extent and
 * accessibility. load_ stands for the running load, waiting retry or background task; setImage
 * resets it first, so a picture set by hand is not overwritten later.
 */
#include "platform/ui/views/UIImageView.h"

#include "platform/core/DispatchQueue.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/drawing/ImageLoad.h"
#include "platform/ui/drawing/PicturePlace.h"
#include "platform/ui/window/Application.h"

#include <QPainter>
#include <QUrl>
#include <algorithm>
#include <cmath>

namespace {
// Attached to the view to remember which address its picture came from. It counts only while
// image_ is still that picture.
struct Arrived { // from an address
    QUrl url;
    UIImage image;
};
} // namespace

void UIImageView::init() {
    UIView::init();
    setUserInteractionEnabled(false);
    if (bounds().isEmpty() && !image_.isNull())
        setFrame({frame().topLeft(), image_.size()});
}

void UIImageView::setImage(const UIImage &image) {
    cancelImageLoad();
    // exchange returns the old picture, so an equal one causes no repaint.
    if (std::exchange(image_, image) != image)
        contentChanged();
}

void UIImageView::setHighlightedImage(const UIImage &image) {
    if (std::exchange(highlightedImage_, image) != image)
        contentChanged();
}

void UIImageView::setContentMode(ContentMode mode) {
    if (std::exchange(contentMode_, mode) != mode)
        contentChanged();
}

void UIImageView::setHighlighted(bool highlighted) {
    if (highlighted == this->highlighted())
        return;
    UIView::setHighlighted(highlighted);
    contentChanged();
}

AccessibleElement UIImageView::accessibleElement() {
    auto element = UIView::accessibleElement();
    element.name = shownImage().text();
    if (element.role == QAccessible::NoRole && !element.name.isEmpty())
        element.role = QAccessible::Graphic;
    return element;
}

const UIImage &UIImageView::shownImage() const {
    // Running frames go before the highlighted picture. With 3 frames and a count of 4, frame 1
    // shows.
    if (nextFrame_.isActive())
        return frames_[framesShown_ % frames_.size()];
    return highlighted() && !highlightedImage_.isNull() ? highlightedImage_ : image_;
}

void UIImageView::paintContent(QPainter &painter) {
    const auto &image = shownImage();
    if (image.isNull())
        return;
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    image.paint(painter, picturePlace(contentMode_, image.size(), bounds()));
}

QRectF UIImageView::contentExtent() const {
    const auto &image = shownImage();
    // Some modes place the picture beyond the bounds, so the extent is the union of both.
    return image.isNull() ? bounds() : bounds() | picturePlace(contentMode_, image.size(), bounds());
}

void UIImageView::setFrames(const std::vector<UIImage> &frames, double seconds, int repeat) {
    stopAnimating();
    frames_ = frames;
    // One second for 4 frames gives 250 ms each; the lower limit of 1 avoids dividing by zero for
    // an empty list.
    frameTime_ =
        Milliseconds(std::llround(seconds * 1000 / std::max<double>(1, static_cast<double>(frames.size()))));
    repeat_ = repeat;
}

void UIImageView::startAnimating() {
    if (frames_.empty())
        return;
    framesShown_ = 0;
    nextFrame_ = RunLoop::every(std::max(frameTime_, Milliseconds(1)), [this] { showNextFrame(); });
    contentChanged();
}

void UIImageView::stopAnimating() {
    nextFrame_ = {};
    contentChanged();
}

void UIImageView::showNextFrame() {
    ++framesShown_;
    // With 3 frames and 2 rounds it stops at the sixth tick. The timer is gone then, and
    // shownImage falls back to the still picture.
    if (repeat_ > 0 && framesShown_ >= frames_.size() * static_cast<std::size_t>(repeat_))
        stopAnimating();
    contentChanged();
}

void UIImageView::setImageUrl(const QUrl &url, const UIImage &placeholder,
                              const std::function<void(bool)> &done) {
    const auto &arrived = attached<Arrived>();
    if (url.isEmpty() || arrived.url != url || arrived.image != image_) // else it is there already
        setImage(placeholder);
    // Loads even if the picture is there already, so a newer one can take its place.
    if (!url.isEmpty())
        load(url, done, 1);
}

void UIImageView::load(const QUrl &url, const std::function<void(bool)> &done, int attempts) {
    constexpr int MostAttempts = 10;
    const auto show = [this, url, done, attempts](const UIImage &image, bool isRefused) {
        const auto self = shared_from_this();
        // Takes the load out of load_ before setImage resets it; otherwise the load could end in
        // the midst of its own callback.
        const auto finished = std::exchange(load_, nullptr);
        if (!image.isNull()) {
            setImage(image);
            attached<Arrived>() = {url, image_};
        }
        if (done)
            return done(!image.isNull());
        // Pauses run 5, 10, 20, 40 and then 60 seconds. Nine of them make 375 seconds for ten
        // attempts.
        const std::chrono::seconds pause(std::min(5 << (attempts - 1), 60));
        if (image.isNull() && !isRefused && attempts < MostAttempts)
            load_ = std::make_shared<Timer>(
                RunLoop::after(pause, [this, url, attempts] { load(url, {}, attempts + 1); }));
    };
    const auto needed = [this] {
        constexpr double RoomToGrow = 1.5; // with the window
        // Relies on the scaling modes coming first in the enum, up to Fill.
        const bool isScaled = contentMode_ <= ContentMode::Fill;
        return isScaled ? (bounds().size() * Screen::scale() * RoomToGrow).toSize() : QSize();
    };
    load_ = ImageLoad::start(url, show, needed);
}

void UIImageView::setImageLater(std::function<UIImage()> makeImage) {
    setImage({});
    // A mere token for the task to hang on. It must come after setImage, which clears load_.
    load_ = std::make_shared<char>();
    DispatchQueue::global().async(std::move(makeImage),
                                  {load_, [this](const UIImage &image) { setImage(image); }});
}
