/*
 * Runs requests in order, at most a set number at a time. add() appends to waiting, beginNext()
 * moves requests to running and starts their transfers, and leave() takes one out and makes room
 * for the next. Results come back through tell() to the owner's callbacks. The lists are guarded
 * by a lock, which is never held while a transfer begins or a callback runs.
 */
#include "platform/net/HttpQueue.h"

#include "platform/net/HttpTransfer.h"

using Request = std::shared_ptr<HttpRequest>;

// Shared, since transfers that still run can outlast the queue and report here.
struct HttpQueue::State : std::enable_shared_from_this<State> {
    HttpQueue *owner; // for the main thread; null when the queue has gone

    std::mutex lock; // guards what follows
    QList<Request> running;
    QList<Request> waiting;
    int most;
    bool suspended = true;

    State(HttpQueue *queue, int count) : owner(queue), most(count) {}

    void leave(const HttpRequest *request) {
        // Declared outside the lock, so a request that dies here does so after it is released.
        Request left; // may be the last one who holds it
        {
            const std::lock_guard guard(lock);
            for (auto *list : {&running, &waiting})
                for (qsizetype i = 0; i < list->size(); ++i)
                    if (list->at(i).get() == request)
                        left = list->takeAt(i--);
        }
        beginNext();
    }

    void beginNext() {
        while (true) {
            Request next;
            {
                const std::lock_guard guard(lock);
                if (suspended || waiting.isEmpty() || running.size() >= most)
                    return;
                next = waiting.takeFirst();
                running.append(next);
            }
            // Outside the lock, which isn't recursive: leave() may be called from inside. With
            // room for 2 and 1 running, one more starts and the next round returns.
            HttpTransfer::begin(next,
                                [self = shared_from_this()](HttpRequest &request) { self->tell(request); });
        }
    }

    void tell(HttpRequest &request) {
        // The callback is taken as a copy, so it survives if the queue is deleted or the callback
        // replaced during the call.
        const auto call = [](const auto callback, auto &...arguments) {
            if (callback)
                callback(arguments...);
        };
        if (owner)
            call(request.answer().error == HttpError::None ? owner->requestFinished : owner->requestFailed,
                 request);
        const bool empty = [this] {
            const std::lock_guard guard(lock);
            return running.isEmpty() && waiting.isEmpty();
        }();
        // Asked again, because the callback above may have deleted the queue.
        if (owner && empty)
            call(owner->queueFinished);
    }
};

HttpQueue &HttpQueue::shared() {
    static HttpQueue &queue = lasting();
    return queue;
}

HttpQueue &HttpQueue::pictures() {
    static HttpQueue &queue = lasting();
    return queue;
}

// Outlives whatever still asks while the program ends.
HttpQueue &HttpQueue::lasting() {
    auto *made = new HttpQueue;
    // A new queue is suspended until told otherwise.
    made->setSuspended(false);
    return *made;
}

HttpQueue::HttpQueue(int maxConcurrentOperationCount)
    : state_(std::make_shared<State>(this, maxConcurrentOperationCount)) {}

HttpQueue::~HttpQueue() {
    // First, so that requests cancelled below find no owner to call; suspended, they start no
    // others.
    state_->owner = nullptr;
    setSuspended(true);
    cancelAll();
}

void HttpQueue::add(const Request &request) {
    // Set before the request is in the list, where another thread could begin it at once. A shared
    // pointer to the request would make it hold itself; the weak one to the state lets it outlive
    // the queue.
    request->state_->leaveQueue = [state = std::weak_ptr(state_), request = request.get()] {
        if (const auto queue = state.lock())
            queue->leave(request);
    };
    {
        const std::lock_guard guard(state_->lock);
        state_->waiting.append(request);
    }
    state_->beginNext();
}

void HttpQueue::setSuspended(bool suspended) {
    {
        const std::lock_guard guard(state_->lock);
        state_->suspended = suspended;
    }
    state_->beginNext();
}

bool HttpQueue::isSuspended() const {
    const std::lock_guard guard(state_->lock);
    return state_->suspended;
}

void HttpQueue::setMaxConcurrentOperationCount(int count) {
    {
        const std::lock_guard guard(state_->lock);
        // A lower count stops nothing that runs; new ones wait until enough have left.
        state_->most = count;
    }
    state_->beginNext();
}

void HttpQueue::cancelAll() {
    // From the last, or each one's end would begin the next.
    const auto all = requests();
    for (auto request = all.rbegin(); request != all.rend(); ++request)
        (*request)->cancel();
}

QList<Request> HttpQueue::requests() const {
    const std::lock_guard guard(state_->lock);
    // cancelAll() relies on this order: backwards, those waiting go before those running.
    return state_->running + state_->waiting;
}
