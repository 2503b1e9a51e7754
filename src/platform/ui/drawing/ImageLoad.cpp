#include "platform/ui/drawing/ImageLoad.h"

#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpRequest.h"

#include <QBuffer>
#include <QCache>
#include <QImageReader>
#include <QtMath>

namespace {

constexpr int CacheSize = 12 * 1024 * 1024; // bytes

struct RecentPicture {
    QByteArray file;
    UIImage image; // as it was needed last
};

// Only the main thread asks.
QCache<QUrl, RecentPicture> &recent() {
    static QCache<QUrl, RecentPicture> pictures(CacheSize);
    return pictures;
}

// The share of a picture's width that is enough to cover so many pixels.
double scaleToCover(QSizeF whole, QSize needed) {
    return needed.isEmpty()
               ? 1
               : std::min(1.0, std::max(needed.width() / whole.width(), needed.height() / whole.height()));
}

UIImage decodeToCover(QByteArray bytes, QSize needed) {
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    reader.setAutoTransform(true);
    const QImage whole = reader.read();
    const double scale = whole.isNull() ? 1 : scaleToCover(whole.size(), needed);
    if (scale == 1)
        return UIImage(whole);
    const QImage fewer = whole.scaledToWidth(qCeil(whole.width() * scale), Qt::SmoothTransformation);
    return UIImage(fewer, double(fewer.width()) / whole.width());
}

} // namespace

std::shared_ptr<ImageLoad> ImageLoad::start(const QUrl &url, Done done, PixelsToCover needed) {
    const auto load = std::make_shared<ImageLoad>(std::move(done), std::move(needed));
    auto *const self = load.get();
    if (const auto *known = recent().object(url)) {
        RunLoop::onMain({load, [self, url, known = *known] { self->decode(url, known.file, known.image); }});
        return load;
    }
    load->request_ = HttpRequest::create(url);
    load->request_->finished = {load,
                                [self, url](HttpRequest &request) {
                                    if (request.answer().status >= 400)
                                        return self->finish({});
                                    self->decode(url, request.answer().body, {});
                                }};
    load->request_->failed = {load, [self](HttpRequest &) { self->finish({}); }};
    if (!load->request_->start())
        RunLoop::onMain({load, [self] { self->finish({}); }});
    return load;
}

void ImageLoad::decode(const QUrl &url, const QByteArray &bytes, const UIImage &known) {
    constexpr double NearlyEnough = 0.9;
    const QSize needed = needed_ ? needed_() : QSize();
    if (!known.isNull() && known.scale() >= NearlyEnough * scaleToCover(known.size(), needed))
        return finish(known);
    const auto keep = [load = weak(this), url, bytes](const UIImage &image) {
        if (!image.isNull())
            recent().insert(url, new RecentPicture{bytes, image},
                            bytes.size() + image.pixels().sizeInBytes());
        if (const auto waiting = load.lock())
            waiting->finish(image);
    };
    DispatchQueue::global().async([bytes, needed] { return decodeToCover(bytes, needed); }, {Unowned, keep});
}

ImageLoad::~ImageLoad() {
    if (request_)
        request_->cancel();
}

void ImageLoad::finish(const UIImage &image) {
    const auto done = std::exchange(done_, {});
    if (done)
        done(image);
}
