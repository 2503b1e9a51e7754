#pragma once

#include "platform/net/HttpRequest.h"

#include <QFile>

// A file on the network, read while it loads. It loads from where it is wanted to its end, and begins anew
// elsewhere when that is wanted. What has come lies in the caches until this ends. Main thread.
class VideoFile {
public:
    VideoFile(const QUrl &url, Deferred<> grown, Deferred<const QString &> failed);
    ~VideoFile();
    static void removeLeftovers(); // of an earlier run, which ends without tidying up

    void want(qint64 position);
    // Somebody watches already, and keeps the place: a network or server that has gone is waited for.
    void bePatient() { isPatient_ = true; }

    [[nodiscard]] std::optional<qint64> size() const { return size_; }
    [[nodiscard]] qint64 firstMissing(qint64 from) const;
    [[nodiscard]] bool has(qint64 position, qint64 count) const {
        return firstMissing(position) >= position + count;
    }
    [[nodiscard]] std::vector<std::uint8_t> read(qint64 position, qint64 count); // empty unless it has all

private:
    // What one request has brought, in a file of its own with a hole before it.
    struct Stretch {
        qint64 begin;
        qint64 end;
        std::unique_ptr<QFile> file;
    };

    void ask(qint64 position);
    void headersCame(const HttpRequest &request);
    void measure();
    void requestFailed(const HttpRequest &request);
    void tryAgain();
    void fail(const QString &reason);

    const QUrl url_;
    const Deferred<> grown_;
    const Deferred<const QString &> failed_;
    const QString folder_;
    std::vector<Stretch> stretches_;
    std::shared_ptr<HttpRequest> request_; // fills the last stretch
    std::optional<qint64> size_;
    QByteArray type_;
    bool takesRanges_ = true;
    int requests_ = 0;
    int failures_ = 0; // since it last got further
    qint64 failedAt_ = 0;
    bool hasFailed_ = false;
    bool isPatient_ = false;
    Timer retry_;
    Lifetime lifetime_;
};
