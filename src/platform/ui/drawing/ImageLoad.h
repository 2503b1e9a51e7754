#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <functional>

class PictureFetch;
class QUrl;

// A picture on its way from the network. Destroying this handle cancels the load. Recent pictures are cached
// in memory, and who asks for one that is on its way gets the same.
class ImageLoad : public std::enable_shared_from_this<ImageLoad> {
public:
    // Null: there is none to be had, now or, if the server has refused it, at all.
    using Done = std::function<void(const UIImage &image, bool isRefused)>;

    using PixelsToCover = std::function<QSize()>; // asked when the picture is there; empty: all

    // Reports once, on the main thread, never inside this call. A picture with more pixels than are needed
    // comes with fewer, and keeps its size in points.
    static std::shared_ptr<ImageLoad> start(const QUrl &url, Done done, PixelsToCover needed = {});
    ImageLoad(Done done, PixelsToCover needed) : done_(std::move(done)), needed_(std::move(needed)) {}

private:
    void decode(const QUrl &url, const QByteArray &file, const UIImage &known);
    void finish(const UIImage &image, bool isRefused = false);

    Done done_;
    PixelsToCover needed_;
    std::shared_ptr<PictureFetch> fetch_;
};
