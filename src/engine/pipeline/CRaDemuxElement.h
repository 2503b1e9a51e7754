#pragma once

#include "engine/parsers/CRaMediaInfoProxy.h"
#include "engine/pipeline/CRaPorts.h"
#include "engine/pipeline/IRaElementObserver.h"

#include <atomic>
#include <mutex>
#include <string>

// The source end of the pipeline: opens an address and delivers its compressed frames one by one.
class CRaDemuxElement final : public CRaActive,
                              private IRaFrameIndexBuildingObserver,
                              private IRaHttpConnectionObserver {
public:
    CRaDemuxElement(IRaElementObserver &elementObserver, RRaMsgQueue &playerEvents, CRaInputPort &next);

    [[nodiscard]] RaResult AddDataSource(const std::string &source);
    [[nodiscard]] RaNetworkError NetworkError() const; // why that failed, if it was the network
    void DropDataSource();                             // after a failure too
    [[nodiscard]] const RaAudioInfo &MediaType() const { return proxy_.MediaInfo().streams.front(); }
    // Goes on with the frame that plays at this time. Beyond the end, nothing more comes.
    void Seek(engine::MediaTime time);
    void GiveUp(); // waiting for more of a network song
    [[nodiscard]] bool IsFrameIndexDone() const { return proxy_.IsFrameIndexDone(); }
    [[nodiscard]] engine::MediaTime StatedDuration() const { return proxy_.StatedDuration(); } // 0: none

    // Any thread:
    [[nodiscard]] engine::MediaTime Duration() const { return engine::MediaTime(duration_); } // 0: unknown
    [[nodiscard]] std::int64_t Size() const { return size_; }
    [[nodiscard]] std::int64_t BufferedSize() const;
    [[nodiscard]] bool IsNetworkSource() const;
    void Abort() { proxy_.Abort(); } // gives up waiting for data, and adds no source until AllowAgain
    void AllowAgain() { proxy_.AllowAgain(); }

private:
    void Run() override;
    void deliverFrame(const RaFrameInfo &frame, bool last);
    void readFailed(RaResult error);
    void waitForData();
    [[nodiscard]] bool isStillCopied();
    [[nodiscard]] RaResult open(const std::string &source);
    void skipFrame();
    void end(RaResult reason);

    void OnFrameIndexDone() override;
    void OnDnsResolved() override { observer_.ElementNotify(IRaElementObserver::Notice::DnsResolved); }
    void OnConnected() override { observer_.ElementNotify(IRaElementObserver::Notice::ServerConnected); }
    void OnResponseReceived() override {
        observer_.ElementNotify(IRaElementObserver::Notice::HeaderReceived);
    }
    void OnBufferingStart() override {
        observer_.ElementNotify(IRaElementObserver::Notice::BufferingStarted);
    }
    void OnServerMissed() override { observer_.ElementNotify(IRaElementObserver::Notice::ServerMissed); }

    IRaElementObserver &observer_;
    RRaMsgQueue &events_;
    CRaMediaInfoProxy proxy_;
    mutable std::mutex readerLock_; // guards the pointer against the questions of other threads
    Ref<IRaDataReader> reader_;
    std::atomic<engine::MediaTime::rep> duration_{0};
    std::atomic<std::int64_t> size_{0};

    std::string source_;
    CRaOutputPort output_;
    std::int64_t nextFrame_ = 0;
    int unusableFrames_ = 0; // in a row
    bool ended_ = true;
};
