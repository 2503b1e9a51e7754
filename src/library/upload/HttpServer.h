#pragma once

#include "library/upload/HttpConnection.h"
#include "platform/core/Timer.h"

#include <memory>

// Lets browsers on the same network put files into a folder: it shows them a page and takes what the page
// sends. It works on a thread of its own, for which nobody waits: a slow disk may hold it up for long. The
// address is Reachability::localAddress() with the port.
class HttpServer {
public:
    HttpServer();
    ~HttpServer();

    // To be set before the start.
    void setDocumentRoot(const QString &folder) { folders_.documentRoot = folder; } // what it shows
    void setUploadFileSavePath(const QString &folder) { folders_.uploads = folder; }

    // False when another program has the port. 0 takes a free one.
    bool start(quint16 port);
    void stop(); // uploads that still run are dropped

    [[nodiscard]] quint16 port() const noexcept { return port_; }
    [[nodiscard]] int uploadCount() const noexcept; // files begun so far

private:
    struct OnThread;

    library::UploadFolders folders_;
    quint16 port_ = 0;
    int listening_ = -1;
    const std::shared_ptr<OnThread> onThread_;
    Timer stuckTimer_;
};
