#pragma once

#include "platform/net/HttpDownload.h"
#include "platform/net/HttpExchange.h"
#include "platform/net/HttpRequest.h"
#include "platform/net/IncomingFile.h"

#include <atomic>

class HttpTransfer;

// The progress of a request.
struct HttpRequest::State {
    Answer answer;                 // changed on the main thread
    std::atomic<bool> live = true; // false once it has ended or was cancelled
    std::atomic<bool> finished = false;
    std::atomic<Milliseconds> lastByte{}; // when one moved, by the run loop's time
    std::atomic<qint64> bytesRead = 0;
    std::atomic<bool> tellsBytes = false; // the main thread will hear of them
    Milliseconds begun{};
    Timer timeOut;                          // main thread
    std::shared_ptr<IncomingFile> incoming; // main thread, in place of a transfer
    HttpTransfer *transfer = nullptr;       // network's thread
    std::function<void()> leaveQueue;
};

// One request on the network's thread, from its first byte to its end.
class HttpTransfer : public QObject, private HttpExchange::Listener {
public:
    using Request = std::shared_ptr<HttpRequest>;
    using Ended = std::function<void(HttpRequest &)>;

    // Sends the request, unless the rules refuse. Ended is called on the main thread after the request's own
    // callbacks, and dropped when the request is cancelled. Any thread.
    static void begin(const Request &request, const Ended &ended);
    static void receive(const Request &request, const std::shared_ptr<IncomingFile> &file); // main thread
    static void abort(const Request &request);

private:
    HttpTransfer(HttpConnections &connections, Request request, Ended ended);
    ~HttpTransfer() override;

    void send();
    void leaveExchange();

    void bodyMoves() override;
    void answerComes(const QByteArray &body) override;
    void exchangeEnds(const QString &problem) override;
    bool isShorterThanAFile() const; // as far as is known yet
    bool take();                     // what has arrived; false when the request has ended or is sent again
    bool readHead();                 // the same
    bool unpackBody();

    static void watch(const Request &request);
    void timeOut();

    void fail(HttpError error, const QString &text);
    void end();
    static void tell(const Request &request, const HttpRequest::Answer &answer, const Ended &ended);

    HttpConnections &connections_;
    const Request request_;
    HttpRequest::State &state_;
    const Ended ended_;
    std::optional<HttpDownload> download_;

    HttpExchange *exchange_ = nullptr;
    HttpRequest::Answer answer_;
    QByteArray arrived_; // of the body, and not taken yet
    bool headIsRead_ = false;
    bool bringsFile_ = false;
};
