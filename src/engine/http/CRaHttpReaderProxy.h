#pragma once

#include "engine/core/RRaMsgQueue.h"
#include "engine/http/CRaHttpCacheFile.h"
#include "engine/http/CRaHttpClient.h"

#include <condition_variable>
#include <deque>
#include <thread>

// A song that is read while it is still being downloaded, on a thread of its own, into the cache file. What
// the download has to tell comes as messages.
class CRaHttpReaderProxy {
public:
    explicit CRaHttpReaderProxy(RRaMsgQueue &playerEvents) : events_(playerEvents) {}
    ~CRaHttpReaderProxy() { Close(); }

    void SetHttpConnectionObserver(IRaHttpConnectionObserver *newObserver) { observer_ = newObserver; }
    [[nodiscard]] RaResult Open(const std::string &address); // returns when the song has begun to arrive
    void Close();
    void Cancel(); // any thread: Open and Read give up from now on, until it is closed

    // Waits for what isn't there yet while the song is being opened. Later it answers RaKErrBuffering, and
    // the observer hears of it.
    [[nodiscard]] std::int64_t Read(std::span<std::uint8_t> destination, std::int64_t offset);
    void EndOpenWaitMode() { waits_ = false; }

    [[nodiscard]] const std::string &Url() const { return url_; } // empty when closed
    [[nodiscard]] std::int64_t Size() const { return size_; }
    [[nodiscard]] std::int64_t BufferedSize() const { // any thread
        return size_ > 0 ? cacheFile_.WrittenSize() : 0;
    }
    [[nodiscard]] RaNetworkError NetworkError() const;

private:
    // The download's thread:
    void download();
    [[nodiscard]] RaResult fetch();
    [[nodiscard]] RaResult connect(int vain);
    [[nodiscard]] bool isRefused(int detail) const;
    [[nodiscard]] RaResult receive();
    [[nodiscard]] RaResult keep(std::span<const std::uint8_t> bytes, std::int64_t position);
    void noteArrival();
    RaResult noteError(RaResult error); // answers it

    // With the lock held:
    void waitFor(std::int64_t end, std::unique_lock<std::mutex> &guard);
    void tellSteps(std::unique_lock<std::mutex> &guard);
    [[nodiscard]] bool has(std::int64_t end) const {
        return size_ > 0 && BufferedSize() >= std::min<std::int64_t>(end, size_);
    }

    RRaMsgQueue &events_;
    IRaHttpConnectionObserver *observer_ = nullptr;
    std::string url_;
    bool waits_ = false;
    std::thread thread_;
    CRaHttpClient client_;
    CRaHttpCacheFile cacheFile_;
    std::atomic<std::int64_t> size_ = 0; // 0 until something new has come

    mutable std::mutex lock_; // guards what is below
    std::condition_variable news_;
    bool downloading_ = false;
    std::deque<CRaHttpClient::Step> steps_; // that the observer hasn't been told
    RaNetworkError error_;                  // since the last arrival
    std::chrono::steady_clock::time_point opened_;
    bool isTooLate_ = false; // for the song to begin
    bool startTold_ = false;
    bool buffering_ = false;
    std::int64_t readEnd_ = 0; // of what was missing last
};
