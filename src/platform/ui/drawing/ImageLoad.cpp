/*
 * Gets a picture from a memory cache of file bytes and decoded images, or else from an HTTP
 * exchange that several loads can share. Both ways lead to decode(), which reuses the cached image
 * if it is sharp enough and otherwise has a queue decode the bytes for the size now needed. The
 * result goes into the cache and, if the load still exists, to its callback. Neither the cache nor
 * the table of exchanges has a lock, so both have to stay on one thread.
 */
#include "platform/ui/drawing/ImageLoad.h"

#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpQueue.h"
#include "platform/ui/drawing/ImageDecoding.h"

#include <QCache>
#include <QHash>
#include <QUrl>

namespace {

// An entry costs its file's bytes plus, once decoded, those of its pixels. QCache drops the least
// recently used ones beyond this total, and doesn't keep one that alone costs more.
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

// A whole picture of 1000 x 500 that must cover 200 x 200 is needed at 400 x 200, so 360 pixels
// across are enough.
bool isSharpEnough(const UIImage &image, QSize needed) {
    constexpr double NearlyEnough = 0.9;
    const auto whole = image.size();
    const auto enough =
        needed.isEmpty() ? whole : whole.scaled(needed, Qt::KeepAspectRatioByExpanding).boundedTo(whole);
    return image.pixels().width() >= NearlyEnough * enough.width();
}

} // namespace

// One exchange for all who want the same picture. It is called off when the last of them is gone.
class PictureFetch : public std::enable_shared_from_this<PictureFetch> {
public:
    using Done = Deferred<const QByteArray &, bool>; // as ImageLoad's

    static std::shared_ptr<PictureFetch> of(const QUrl &url) {
        auto fetch = underWay().value(url).lock();
        if (!fetch) {
            fetch = std::make_shared<PictureFetch>(url);
            // The table holds weak pointers, so it keeps no exchange alive: that is up to the
            // loads.
            underWay().insert(url, fetch);
            fetch->begin();
        }
        return fetch;
    }
    explicit PictureFetch(const QUrl &url) : url_(url), request_(HttpRequest::create(url)) {}
    ~PictureFetch() {
        request_->cancel();
        leave();
    }

    void whenDone(Done done) { waiting_.push_back(std::move(done)); }

private:
    static QHash<QUrl, std::weak_ptr<PictureFetch>> &underWay() {
        static QHash<QUrl, std::weak_ptr<PictureFetch>> fetches;
        return fetches;
    }

    void begin() {
        request_->finished = {weak(this),
                              [this](HttpRequest &request) {
                                  const auto &answer = request.answer();
                                  end(answer.status < 400 ? answer.body : QByteArray(), answer.isRefusal());
                              }};
        request_->failed = {weak(this), [this](HttpRequest &) { end({}); }};
        // Nobody waits yet while begin() runs, since whenDone() comes after of(). Reporting a
        // failed start at once would reach no one.
        if (!request_->start(HttpQueue::pictures()))
            RunLoop::onMain({weak(this), [this] { end({}); }});
    }
    void end(const QByteArray &file, bool isRefused = false) {
        // Out of the table first, so that a callback that asks for the same URL doesn't join an
        // exchange that is over.
        leave();
        if (!file.isEmpty())
            recent().insert(url_, new RecentPicture{file, {}}, file.size());
        for (const Done &done : std::exchange(waiting_, {}))
            done(file, isRefused);
    }
    // The place may be a later one's by now.
    void leave() {
        // From the destructor the pointer is already dead, which also clears the place.
        if (const auto held = underWay().value(url_).lock(); !held || held.get() == this)
            underWay().remove(url_);
    }

    const QUrl url_;
    const std::shared_ptr<HttpRequest> request_;
    std::vector<Done> waiting_;
};

std::shared_ptr<ImageLoad> ImageLoad::start(const QUrl &url, Done done, PixelsToCover needed) {
    const auto load = std::make_shared<ImageLoad>(std::move(done), std::move(needed));
    auto *const self = load.get();
    if (const auto *known = recent().object(url)) {
        // The entry is copied, as the cache may delete it before this runs.
        RunLoop::onMain({load, [self, url, known = *known] { self->decode(url, known.file, known.image); }});
        return load;
    }
    load->fetch_ = PictureFetch::of(url);
    load->fetch_->whenDone({load, [self, url](const QByteArray &file, bool isRefused) {
                                if (isRefused)
                                    self->finish({}, true);
                                else
                                    self->decode(url, file, {});
                            }});
    return load;
}

void ImageLoad::decode(const QUrl &url, const QByteArray &file, const UIImage &known) {
    const QSize needed = needed_ ? needed_() : QSize();
    if (file.isEmpty() || (!known.isNull() && isSharpEnough(known, needed)))
        return finish(known);
    const auto keep = [load = weak(this), url, file](const UIImage &image) {
        // Bytes that can't be decoded leave the cache, so the next load fetches them again.
        if (image.isNull())
            recent().remove(url);
        else
            recent().insert(url, new RecentPicture{file, image}, file.size() + image.pixels().sizeInBytes());
        if (const auto waiting = load.lock())
            waiting->finish(image);
    };
    DispatchQueue::global().async([file, needed] { return decodeImage(file, needed); }, {Unowned, keep});
}

void ImageLoad::finish(const UIImage &image, bool isRefused) {
    // Emptying done_ first makes a second call do nothing, and keeps the callback alive while it
    // runs.
    const auto done = std::exchange(done_, {});
    if (done)
        done(image, isRefused);
}
