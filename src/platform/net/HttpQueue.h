#pragma once

#include "platform/net/HttpRequest.h"

// Runs requests in the order in which they were added, so many at a time. Any thread may use it; it tells on
// the main thread, after the request's own callbacks.
class HttpQueue {
public:
    using Callback = HttpRequest::Callback;

    // The queue of all requests that need none of their own; it runs from the beginning.
    static HttpQueue &shared();
    // The same for pictures: while their server doesn't answer, what the user waits for still goes through.
    static HttpQueue &pictures();

    // Suspended at first.
    explicit HttpQueue(int maxConcurrentOperationCount = 4);
    ~HttpQueue(); // cancels what is left
    HttpQueue(const HttpQueue &) = delete;
    HttpQueue &operator=(const HttpQueue &) = delete;

    Callback requestFinished;
    Callback requestFailed;
    Deferred<> queueFinished; // the last request has ended; not after a cancellation

    void add(const std::shared_ptr<HttpRequest> &request);

    // A suspended queue begins nothing new; what runs goes on.
    void setSuspended(bool suspended);
    bool isSuspended() const;
    void setMaxConcurrentOperationCount(int count);

    void cancelAll(); // one alone is cancelled by itself

    QList<std::shared_ptr<HttpRequest>> requests() const; // those that run, then those that wait

private:
    static HttpQueue &lasting();

    struct State;
    const std::shared_ptr<State> state_;
};
