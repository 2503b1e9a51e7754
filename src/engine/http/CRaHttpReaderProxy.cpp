#include "engine/http/CRaHttpReaderProxy.h"

#include "engine/core/EngineSettings.h"
#include "engine/core/Trace.h"

#include <algorithm>

namespace {

constexpr std::size_t BlockBytes = 32768;
constexpr int MostAttempts = 3; // without a new byte
// What is asked for once more after an interruption, to see that it is still the same song.
constexpr std::int64_t OverlapBytes = 16384;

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

// Before so much is there, a song stumbles along rather than stopping to wait.
std::int64_t startThreshold(std::int64_t size, int networkType) {
    const std::int64_t threshold = size < 2'621'440 ? 40960 : size < 4'718'592 ? 61440 : 81920;
    return std::min(size, networkType == 7   ? threshold + threshold / 2 + 20480
                          : networkType == 6 ? threshold + 20480
                                             : threshold);
}

} // namespace

RaResult CRaHttpReaderProxy::Open(const std::string &address) {
    if (!url.empty())
        Close();
    url = address;
    waits = true;
    downloading = true;
    startTold = false;
    thread = std::thread([this] { download(); });

    std::unique_lock guard(lock);
    waitFor(leadFor(ActiveNetworkType).atStart, guard);
    return iHttpClient.IsInterrupted() ? RaKErrCancelled : size == 0 ? error.result : RaKErrNone;
}

void CRaHttpReaderProxy::Close() {
    Cancel();
    if (thread.joinable())
        thread.join();
    iHttpCacheFile.Close();
    url.clear();
    size = 0;
    error = {};
    steps.clear();
    buffering = false;
    iHttpClient.AllowAgain();
}

void CRaHttpReaderProxy::Cancel() {
    iHttpClient.Interrupt();
    const std::lock_guard guard(lock);
    news.notify_all();
}

std::int64_t CRaHttpReaderProxy::Read(std::span<std::uint8_t> destination, std::int64_t offset) {
    if (offset < 0 || offset >= size)
        return static_cast<std::int64_t>(RaKErrOverflow);
    const auto length = std::min<std::int64_t>(std::ssize(destination), size - offset);
    const auto end = offset + length;
    std::unique_lock guard(lock);
    if (waits && !has(end))
        waitFor(end, guard);
    if (iHttpClient.IsInterrupted())
        return static_cast<std::int64_t>(RaKErrCancelled);
    if (has(end)) {
        guard.unlock();
        return iHttpCacheFile.Read(destination.first(static_cast<std::size_t>(length)), offset)
                   ? length
                   : static_cast<std::int64_t>(RaKErrNoData);
    }
    readEnd = end;
    buffering = !waits && (buffering || BufferedSize() > startThreshold(size, ActiveNetworkType));
    if (buffering) {
        guard.unlock();
        if (observer)
            observer->OnBufferingStart();
    }
    return static_cast<std::int64_t>(RaKErrBuffering);
}

// Until there is a bit more than this, or nothing more will come.
void CRaHttpReaderProxy::waitFor(std::int64_t end, std::unique_lock<std::mutex> &guard) {
    const auto enough = end + leadFor(ActiveNetworkType).whileOpening;
    for (;;) {
        news.wait(guard, [&] {
            return !steps.empty() || !downloading || iHttpClient.IsInterrupted() || (size > 0 && has(enough));
        });
        if (steps.empty())
            return;
        const auto step = steps.front();
        steps.pop_front();
        guard.unlock();
        if (observer)
            (observer->*step)();
        guard.lock();
    }
}

RaNetworkError CRaHttpReaderProxy::NetworkError() const {
    const std::lock_guard guard(lock);
    return error;
}

void CRaHttpReaderProxy::download() {
    auto result = iHttpClient.Connect(url, 0, [this](CRaHttpClient::Step step) {
        const std::lock_guard guard(lock);
        steps.push_back(step);
        news.notify_all();
    });
    if (result == RaKErrNone)
        result = iHttpCacheFile.Open(CacheFilePath::get());
    if (result == RaKErrNone) {
        size = iHttpClient.ContentLength();
        events.PostMsg({RaMsgCode::DownloadStarted});
        result = receive();
    }
    engine::trace("The download ended with %d after %lld bytes", static_cast<int>(result),
                  static_cast<long long>(BufferedSize()));
    RaNetworkError ended;
    if (result == RaKErrNone) {
        events.PostMsg({.code = RaMsgCode::CacheCompleted, .text = url});
    } else if (!iHttpClient.IsInterrupted()) {
        ended = {result, iHttpClient.NetworkErrorDetail(), iHttpClient.ServerAddress()};
        events.PostMsg(
            {RaMsgCode::DownloadFailed, static_cast<std::int64_t>(result), ended.detail, ended.server});
    }
    iHttpClient.Disconnect();
    const std::lock_guard guard(lock);
    error = ended;
    downloading = false;
    news.notify_all();
}

RaResult CRaHttpReaderProxy::receive() {
    std::vector<std::uint8_t> block(BlockBytes);
    int attempts = 0;
    while (BufferedSize() < size) {
        const auto position = iHttpClient.Position();
        const auto count = iHttpClient.ReadBlock(block);
        if (count > 0) {
            const auto before = BufferedSize();
            const auto result = keep(std::span(block).first(static_cast<std::size_t>(count)), position);
            if (result != RaKErrNone)
                return result;
            attempts = BufferedSize() > before ? 0 : attempts;
        } else if (count == static_cast<std::int64_t>(RaKErrConnectionTimedOut) || !reconnect(attempts)) {
            return count == static_cast<std::int64_t>(RaKErrConnectionClosed) ? RaKErrConnectionClosed
                                                                              : RaKErrReceiveFailed;
        }
    }
    return RaKErrNone;
}

// What is there already must be the same again: two versions of a song never get into one file.
RaResult CRaHttpReaderProxy::keep(std::span<const std::uint8_t> bytes, std::int64_t position) {
    const auto known = std::clamp<std::int64_t>(BufferedSize() - position, 0, std::ssize(bytes));
    if (known > 0) {
        std::vector<std::uint8_t> kept(static_cast<std::size_t>(known));
        if (!iHttpCacheFile.Read(kept, position) || !std::ranges::equal(kept, bytes.first(kept.size())))
            return RaKErrReceiveFailed;
    }
    if (!iHttpCacheFile.Write(bytes.subspan(static_cast<std::size_t>(known))))
        return RaKErrCacheRefused;
    noteArrival();
    return RaKErrNone;
}

bool CRaHttpReaderProxy::reconnect(int &attempts) {
    while (attempts < MostAttempts) {
        {
            std::unique_lock guard(lock);
            news.wait_for(guard, httpPatience.retry * attempts,
                          [this] { return iHttpClient.IsInterrupted(); });
        }
        if (iHttpClient.IsInterrupted())
            return false;
        ++attempts;
        const auto from = std::max<std::int64_t>(BufferedSize() - OverlapBytes, 0);
        if (iHttpClient.Connect(url, from, [](CRaHttpClient::Step) {}) == RaKErrNone)
            return iHttpClient.ContentLength() == size;
    }
    return false;
}

void CRaHttpReaderProxy::noteArrival() {
    const std::lock_guard guard(lock);
    const auto lead = leadFor(ActiveNetworkType);
    if (!startTold && has(lead.atStart)) {
        startTold = true;
        events.PostMsg({RaMsgCode::StartDataCached});
    }
    if (buffering && has(readEnd + lead.afterStall)) {
        buffering = false;
        events.PostMsg({RaMsgCode::BufferingDone});
    }
    news.notify_all();
}
