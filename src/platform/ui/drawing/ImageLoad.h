#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <functional>

class HttpRequest;
class QUrl;

// A picture on its way from the network. Destroying this handle cancels the load. Recent pictures are cached
// in memory.
class ImageLoad {
public:
    using Done = std::function<void(const UIImage &image)>; // null: there is none to be had

    // Reports once, on the main thread, never inside this call.
    static std::shared_ptr<ImageLoad> start(const QUrl &url, Done done);
    explicit ImageLoad(Done done) : done_(std::move(done)) {}
    ~ImageLoad();

private:
    void finish(const UIImage &image);

    Done done_;
    std::shared_ptr<HttpRequest> request_;
};
