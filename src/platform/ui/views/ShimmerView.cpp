#include "platform/ui/views/ShimmerView.h"

#include <QLinearGradient>
#include <QPainter>
#include <cmath>

namespace {

constexpr Milliseconds StepTime{40}; // a soft edge needs no more frames
constexpr QColor Dim(0, 0, 0, 140);

} // namespace

void ShimmerView::setContent(ViewPtr view) {
    if (content_)
        content_->removeFromSuperview();
    content_ = std::move(view);
    addSubview(content_);
}

void ShimmerView::layoutSubviews() {
    if (content_)
        content_->setFrame(bounds());
}

void ShimmerView::setShimmering(bool shimmering) {
    shimmering_ = shimmering;
    if (!shimmering || !window()) {
        step_ = {};
        setMask({});
    } else if (!step_.isActive()) {
        start_ = RunLoop::now();
        step_ = RunLoop::every(StepTime, [this] { moveLight(); });
    }
}

void ShimmerView::moveLight() {
    const double width = bounds().width();
    if (width < 1)
        return;
    // The band is as wide as the view; it comes from beyond one edge and leaves beyond the other.
    const double seconds = std::chrono::duration<double>(RunLoop::now() - start_).count();
    const double right = std::fmod(seconds * speed_, 2 * width);
    QLinearGradient light(right - width, 0, right, 0);
    light.setStops({{0, Dim}, {0.5, Qt::black}, {1, Dim}});
    setMask(UIImage::draw({width, 1},
                          [&](QPainter &painter) { painter.fillRect(QRectF(0, 0, width + 1, 1), light); }));
}
