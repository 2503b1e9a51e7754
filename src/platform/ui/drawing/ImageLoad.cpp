#include "platform/ui/drawing/ImageLoad.h"

#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpRequest.h"
#include "platform/ui/drawing/ImageDecoding.h"

#include <QCache>
#include <QUrl>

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

bool isSharpEnough(const UIImage &image, QSize needed) {
    constexpr double NearlyEnough = 0.9;
    const auto whole = image.size();
    const auto enough =
        needed.isEmpty() ? whole : whole.scaled(needed, Qt::KeepAspectRatioByExpanding).boundedTo(whole);
    return image.pixels().width() >= NearlyEnough * enough.width();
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
    const QSize needed = needed_ ? needed_() : QSize();
    if (!known.isNull() && isSharpEnough(known, needed))
        return finish(known);
    const auto keep = [load = weak(this), url, bytes](const UIImage &image) {
        if (!image.isNull())
            recent().insert(url, new RecentPicture{bytes, image},
                            bytes.size() + image.pixels().sizeInBytes());
        if (const auto waiting = load.lock())
            waiting->finish(image);
    };
    DispatchQueue::global().async([bytes, needed] { return decodeImage(bytes, needed); }, {Unowned, keep});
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
