#include "platform/ui/drawing/ImageLoad.h"

#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpRequest.h"

#include <QBuffer>
#include <QCache>
#include <QImageReader>

namespace {

constexpr int CacheSize = 16 * 1024 * 1024; // bytes of pixels

// Only the main thread asks.
QCache<QUrl, UIImage> &recent() {
    static QCache<QUrl, UIImage> images(CacheSize);
    return images;
}

UIImage decode(QByteArray bytes) {
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    reader.setAutoTransform(true);
    return UIImage(reader.read());
}

} // namespace

std::shared_ptr<ImageLoad> ImageLoad::start(const QUrl &url, Done done) {
    auto load = std::make_shared<ImageLoad>(std::move(done));
    const std::weak_ptr weak = load;
    const auto report = [weak](const UIImage &image) {
        if (const auto waiting = weak.lock())
            waiting->finish(image);
    };
    if (const auto *known = recent().object(url)) {
        RunLoop::onMain({Unowned, [report, image = *known] { report(image); }});
        return load;
    }
    load->request_ = HttpRequest::create(url);
    const auto decoded = [report, url](const UIImage &image) {
        if (!image.isNull())
            recent().insert(url, new UIImage(image), static_cast<int>(image.pixels().sizeInBytes()));
        report(image);
    };
    load->request_->finished = {load,
                                [report, decoded](HttpRequest &request) {
                                    if (request.answer().status >= 400)
                                        return report({});
                                    DispatchQueue::global().async(
                                        [bytes = request.answer().body] { return decode(bytes); },
                                        {Unowned, decoded});
                                }};
    load->request_->failed = {load, [report](HttpRequest &) { report({}); }};
    if (!load->request_->start())
        RunLoop::onMain({Unowned, [report] { report({}); }});
    return load;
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
