#include "ui-kit/controls/VolumeView.h"

#include "platform/audio/AudioSession.h"
#include "platform/core/Bundle.h"

#include <QPainter>

namespace {

constexpr double Height = 28;
constexpr double LineWidth = 4;

UIImage line(const QColor &color) {
    return UIImage::scalable(
        {Height, Height},
        [color](QPainter &painter, QSizeF size) {
            const double y = size.height() / 2;
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(QPen(color, LineWidth, Qt::SolidLine, Qt::RoundCap));
            painter.drawLine(QLineF(1.5 * LineWidth, y, size.width() - 1.5 * LineWidth, y));
        });
}

UIImage thumb() {
    return UIImage::scalable(
               {Height, Height},
               [](QPainter &painter, QSizeF size) {
                   painter.setRenderHint(QPainter::Antialiasing);
                   painter.setPen(QColor(0, 0, 0, 70));
                   painter.setBrush(Qt::white);
                   painter.drawEllipse(QRectF({}, size).adjusted(2.5, 2.5, -2.5, -2.5));
               })
        .saying(Bundle::text("Picture_Volume"));
}

} // namespace

void VolumeView::init() {
    UIView::init();
    slider_ = add<RaSlider>({});
    slider_->setSliderStyle(RaSlider::Style::Horizontal);
    slider_->setContinuous(true);
    slider_->setBackgroundImage(line({128, 128, 128, 110}));
    slider_->setProgress1Image(line({76, 201, 224}));
    slider_->setThumbImage(thumb());

    auto &session = AudioSession::sharedInstance();
    const auto setVolume = [&session](double value) { session.setOutputVolume(static_cast<float>(value)); };
    slider_->addTarget(weak(this), setVolume, setVolume);
    slider_->setProgress1Value(session.outputVolume());
    volume_ = session.observeVolume([this](float volume) { slider_->setProgress1Value(volume); });
}

void VolumeView::sizeToFit() {
    setFrame({frame().topLeft(), QSizeF(bounds().width(), Height)});
}

void VolumeView::layoutSubviews() {
    slider_->setFrame({0, (bounds().height() - Height) / 2, bounds().width(), Height});
}
