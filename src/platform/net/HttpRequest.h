#pragma once

#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"
#include "platform/core/Timer.h"
#include "platform/net/HttpAnswerReader.h"

#include <QByteArray>
#include <QList>
#include <QMap>
#include <QUrl>
#include <QVariantMap>
#include <functional>

class HttpQueue;
class HttpRequest;

namespace Notices {
// The request was not started: there is no network.
inline constexpr Notice<std::shared_ptr<HttpRequest>> NotificationNetUnReachable{
    u"NotificationNetUnReachable"};
} // namespace Notices

enum class HttpError {
    None = 0,
    Connection = 1, // not reached, or cut off in the middle
    TimedOut = 2,
    AuthenticationNeeded = 3,
    InvalidUrl = 4,
    File = 5,          // the download can't be written
    NotDownloaded = 6, // the server answered a download with something else, see the status
    TooLarge = 7,      // more than mostBytes
    Refused = 1000,    // by the rules for all requests, see HttpRules
};

// One HTTP exchange: what to ask, whom to tell, and what came back. Callbacks run on the main thread. A
// request that has been started ends exactly once, with finished or failed, unless it is cancelled: then
// nobody hears of it any more. It keeps itself alive until then.
class HttpRequest : public std::enable_shared_from_this<HttpRequest> {
public:
    using Callback = Deferred<HttpRequest &>;

    static std::shared_ptr<HttpRequest> create(const QUrl &url);
    HttpRequest(const HttpRequest &) = delete;
    HttpRequest &operator=(const HttpRequest &) = delete;
    ~HttpRequest();

    // What to ask; it stays as it is once the request has been started. HttpForm.h fills in forms.
    QUrl url;
    QByteArray method; // empty: POST when there is a body, else GET
    QMap<QByteArray, QByteArray> headers;
    QByteArray body;
    Milliseconds timeOut = std::chrono::seconds(20); // idle time, without a byte in either direction
    qint64 mostBytes = 32 << 20; // of the answer's body, or of the whole file: a server may never end
    bool shouldIgnoreWIFIWarning = false; // read by HttpRules
    QVariantMap userInfo;                 // the maker's own, never sent

    // With a destination the answer goes to that file, which is in its place when the request finishes. It
    // grows in the temporary file, in the same folder, which outlasts a failure and the program: the next
    // request asks for the rest only. Its maker has to clear away what nobody asks for again.
    QString destination;
    QString temporaryFile;
    // Fewer bytes, or some that begin so, are no file but what a server, or a network, sends in its place.
    // The request fails then, before what the temporary file holds gives way to them. On the network's
    // thread.
    qint64 leastBytes = 0;
    std::function<bool(const QByteArray &beginning)> isErrorPage = [](const QByteArray &) { return false; };

    // Whom to tell; may change at any time on the main thread.
    Callback started;
    Callback headersReceived;
    Callback bytesReceived; // some more of them
    Callback finished;      // answered, whatever the status; a download only with the file
    Callback failed;

    // Runs it in the shared queue. Without a network it isn't started, no callback follows, and
    // NotificationNetUnReachable is posted.
    bool start();
    bool start(HttpQueue &queue); // in that one
    // Runs it at once and waits for its end, callbacks included. On the main thread the loop goes on
    // turning. True when it finished.
    bool startSynchronous();
    void cancel(); // what it has written stays; see DownloadedFiles.h

    // What has come back so far. Read it on the main thread, or after startSynchronous.
    struct Answer {
        int status = 0;
        HttpHeaders headers = {};
        QByteArray body = {};     // not of a download that finished
        QUrl url = {};            // after redirects
        qint64 partialSize = 0;   // what the temporary file held before
        qint64 contentLength = 0; // what this answer brings; 0 when unknown
        qint64 bytesRead = 0;
        qint64 fileSize = -1; // of the temporary file, once a download has ended
        HttpError error = HttpError::None;
        QString errorText = {};

        // By its status, the server has said no for good, and not somebody else, or for now.
        [[nodiscard]] bool isRefusal() const;
    };
    const Answer &answer() const;
    QByteArray header(const QByteArray &name) const; // of the answer, in any case; null when missing
    QString text() const; // the body by the character set that the answer names, else as UTF-8

private:
    friend class HttpQueue;
    friend class HttpTransfer;
    struct State;

    explicit HttpRequest(const QUrl &url);
    void forgetCallbacks();

    const std::unique_ptr<State> state_;
};
