#include "engine/http/CRaHttpReaderProxy.h"

#include "engine/core/EngineSettings.h"
#include "engine/core/Trace.h"

#include <algorithm>
#include <netdb.h>
#include <utility>

namespace {

constexpr std::size_t BlockBytes = 32768;
// What is asked for once more after an interruption, to see that it is still the same song.
constexpr std::int64_t OverlapBytes = 16384;
constexpr std::int64_t BytesPlayedInMillisecond = 16; // at 128 kbit/s
constexpr int RangeNotSatisfiable = 416;
constexpr CRaHttpClient::Step ServerMissed = &IRaHttpConnectionObserver::OnServerMissed;

// How far ahead of its listener a song is kept, in bytes.
struct Lead {
    std::int64_t atStart;      // before it is looked into
    std::int64_t whileOpening; // beyond what is asked for
    std::int64_t afterStall;
};

Lead leadFor(int networkType) {
    switch (networkType) {
    case 7:
        return {20480, 40960, 81920};
    case 6:
        return {10240, 30720, 61440};
    default:
        return {10240, 20480, 30720};
    }
}

// Before so much is there, a song stutters rather than pausing to buffer.
std::int64_t startThreshold(std::int64_t size, int networkType) {
    const std::int64_t threshold = size < 2'621'440 ? 40960 : size < 4'718'592 ? 61440 : 81920;
    return std::min(size, networkType == 7   ? threshold + threshold / 2 + 20480
                          : networkType == 6 ? threshold + 20480
                                             : threshold);
}

} // namespace

RaResult CRaHttpReaderProxy::Open(const std::string &address) {
    if (!url_.empty())
        Close();
    url_ = address;
    waits_ = true;
    downloading_ = true;
    startTold_ = false;
    isTooLate_ = false;
    opened_ = std::chrono::steady_clock::now();
    thread_ = std::thread([this] { download(); });

    std::unique_lock guard(lock_);
    waitFor(leadFor(ActiveNetworkType).atStart, guard);
    if (client_.IsInterrupted())
        return RaKErrCancelled;
    if (isTooLate_)
        return RaKErrConnectionTimedOut;
    return size_ > 0 ? RaKErrNone : error_.result;
}

void CRaHttpReaderProxy::Close() {
    Cancel();
    if (thread_.joinable())
        thread_.join();
    cacheFile_.Close();
    url_.clear();
    size_ = 0;
    error_ = {};
    steps_.clear();
    buffering_ = false;
    client_.AllowAgain();
}

void CRaHttpReaderProxy::Cancel() {
    client_.Interrupt();
    const std::lock_guard guard(lock_);
    news_.notify_all();
}

std::int64_t CRaHttpReaderProxy::Read(std::span<std::uint8_t> destination, std::int64_t offset) {
    if (offset < 0 || offset >= size_)
        return static_cast<std::int64_t>(RaKErrOverflow);
    const auto length = std::min<std::int64_t>(std::ssize(destination), size_ - offset);
    const auto end = offset + length;
    std::unique_lock guard(lock_);
    if (waits_ && !has(end))
        waitFor(end, guard);
    if (client_.IsInterrupted())
        return static_cast<std::int64_t>(RaKErrCancelled);
    if (has(end)) {
        guard.unlock();
        return cacheFile_.Read(destination.first(static_cast<std::size_t>(length)), offset)
                   ? length
                   : static_cast<std::int64_t>(RaKErrNoData);
    }
    tellSteps(guard);
    readEnd_ = end;
    buffering_ =
        downloading_ && !waits_ && (buffering_ || BufferedSize() > startThreshold(size_, ActiveNetworkType));
    if (buffering_) {
        guard.unlock();
        if (observer_)
            observer_->OnBufferingStart();
    }
    return static_cast<std::int64_t>(RaKErrBuffering);
}

// Until there is a bit more than this, nothing more will come, or the song takes too long to begin. A server
// may give a byte a second: only what comes as fast as it plays prolongs the waiting.
void CRaHttpReaderProxy::waitFor(std::int64_t end, std::unique_lock<std::mutex> &guard) {
    const auto enough = end + leadFor(ActiveNetworkType).whileOpening;
    for (;;) {
        tellSteps(guard);
        if (!downloading_ || client_.IsInterrupted() || has(enough))
            return;
        const std::chrono::milliseconds played(BufferedSize() / BytesPlayedInMillisecond);
        const auto deadline = opened_ + httpPatience.listener + played;
        if (std::chrono::steady_clock::now() >= deadline) {
            isTooLate_ = !has(end);
            return;
        }
        news_.wait_until(guard, deadline);
    }
}

void CRaHttpReaderProxy::tellSteps(std::unique_lock<std::mutex> &guard) {
    while (!steps_.empty()) {
        const auto step = steps_.front();
        steps_.pop_front();
        guard.unlock();
        if (observer_)
            (observer_->*step)();
        guard.lock();
    }
}

RaNetworkError CRaHttpReaderProxy::NetworkError() const {
    const std::lock_guard guard(lock_);
    if (!isTooLate_ || error_.result != RaKErrNone)
        return error_;
    return {.result = RaKErrConnectionTimedOut};
}

void CRaHttpReaderProxy::download() {
    const RaResult result = fetch();
    engine::trace("The download ended with %d after %lld bytes", static_cast<int>(result),
                  static_cast<long long>(BufferedSize()));
    if (result == RaKErrNone)
        events_.PostMsg({.code = RaMsgCode::CacheCompleted, .text = url_});
    client_.Disconnect();
    const std::lock_guard guard(lock_);
    error_.isFinal = result != RaKErrNone && !client_.IsInterrupted();
    downloading_ = false;
    if (std::exchange(buffering_, false)) // there is nothing to wait for
        events_.PostMsg({RaMsgCode::BufferingDone});
    news_.notify_all();
}

// A broken connection is no end: it goes on from what is there, for as long as somebody wants the song. That
// may have come the last time.
RaResult CRaHttpReaderProxy::fetch() {
    RaResult result = cacheFile_.Open(CacheFilePath.get());
    if (result != RaKErrNone)
        return noteError(result);
    for (int vain = 0; result == RaKErrNone && (size_ == 0 || BufferedSize() < size_);) {
        const auto before = cacheFile_.WrittenSize();
        result = connect(vain);
        if (result == RaKErrNone)
            result = receive();
        vain = cacheFile_.WrittenSize() == before ? vain + 1 : 0;
    }
    return result;
}

// To a server that gives the song. So many connections in a row have brought nothing new.
RaResult CRaHttpReaderProxy::connect(int vain) {
    for (int failed = 0;; ++failed) {
        // A connection that breaks at the same place again may cost a whole download each time.
        const int pauses = std::min(failed, 2) + (1 << std::min(vain, 4)) - 1;
        {
            std::unique_lock guard(lock_);
            news_.wait_for(guard, httpPatience.retry * pauses, [this] { return client_.IsInterrupted(); });
        }
        const auto from = std::max<std::int64_t>(cacheFile_.WrittenSize() - OverlapBytes, 0);
        const RaResult result = client_.Connect(url_, from, [this](CRaHttpClient::Step step) {
            const std::lock_guard guard(lock_);
            if (size_ == 0)
                steps_.push_back(step);
            news_.notify_all();
        });
        if (result == RaKErrNone && size_ > 0 && client_.ContentLength() != size_)
            return noteError(RaKErrReceiveFailed);
        if (result == RaKErrNone && size_ == 0 && client_.Position() == 0)
            cacheFile_.Clear(); // all of it comes anyway
        if (result == RaKErrNone || client_.IsInterrupted())
            return result;
        noteError(result);
        if (client_.NetworkErrorDetail() == RangeNotSatisfiable && size_ == 0 && from > 0) {
            cacheFile_.Clear(); // another song, which is shorter
            return connect(0);
        }
        if (isRefused(client_.NetworkErrorDetail()))
            return result;
        const std::lock_guard guard(lock_);
        std::erase(steps_, ServerMissed);
        steps_.push_back(ServerMissed);
        news_.notify_all();
    }
}

// Whether it is no use to ask again. A server that says so itself, or has given some of the song, is only out
// of order, and one that is asked too often only wants some time.
bool CRaHttpReaderProxy::isRefused(int detail) const {
    constexpr int TooManyRequests = 429, ServerError = 500;
    return (detail < ServerError && detail != TooManyRequests) ||
           (size_ == 0 && (detail == BadAnswer || detail == BadContentLength || detail == NotSecure ||
                           detail == HostNotNumeric || detail == HostErrorOfSystem + EAI_NONAME));
}

// Until the connection breaks, which is no failure.
RaResult CRaHttpReaderProxy::receive() {
    std::vector<std::uint8_t> block(BlockBytes);
    while (client_.Position() < client_.ContentLength()) {
        const auto position = client_.Position();
        const auto count = client_.ReadBlock(block);
        if (count <= 0) {
            noteError(count == static_cast<std::int64_t>(RaKErrConnectionClosed) ? RaKErrConnectionClosed
                                                                                 : RaKErrReceiveFailed);
            return client_.IsInterrupted() ? RaKErrCancelled : RaKErrNone;
        }
        const auto result = keep(std::span(block).first(static_cast<std::size_t>(count)), position);
        if (result == RaKErrReceiveFailed && size_ == 0)
            break;
        if (result != RaKErrNone)
            return noteError(result);
    }
    if (size_ == 0) // what came the last time doesn't begin this song
        cacheFile_.Clear();
    return RaKErrNone;
}

// What is there already must be the same again: two versions of a song never get into one file.
RaResult CRaHttpReaderProxy::keep(std::span<const std::uint8_t> bytes, std::int64_t position) {
    const auto known = std::clamp<std::int64_t>(cacheFile_.WrittenSize() - position, 0, std::ssize(bytes));
    if (known > 0) {
        std::vector<std::uint8_t> kept(static_cast<std::size_t>(known));
        if (!cacheFile_.Read(kept, position) || !std::ranges::equal(kept, bytes.first(kept.size())))
            return RaKErrReceiveFailed;
    }
    if (known == std::ssize(bytes))
        return RaKErrNone;
    if (!cacheFile_.Write(bytes.subspan(static_cast<std::size_t>(known))))
        return RaKErrCacheRefused;
    if (size_ == 0) {
        size_ = client_.ContentLength();
        events_.PostMsg({RaMsgCode::DownloadStarted});
    }
    noteArrival();
    return RaKErrNone;
}

RaResult CRaHttpReaderProxy::noteError(RaResult error) {
    const std::lock_guard guard(lock_);
    error_ = {error, client_.NetworkErrorDetail(), client_.ServerAddress()};
    return error;
}

void CRaHttpReaderProxy::noteArrival() {
    const std::lock_guard guard(lock_);
    error_ = {};
    std::erase(steps_, ServerMissed);
    const auto lead = leadFor(ActiveNetworkType);
    if (!startTold_ && has(lead.atStart)) {
        startTold_ = true;
        events_.PostMsg({RaMsgCode::StartDataCached});
    }
    if (buffering_ && has(readEnd_ + lead.afterStall)) {
        buffering_ = false;
        events_.PostMsg({RaMsgCode::BufferingDone});
    }
    news_.notify_all();
}
