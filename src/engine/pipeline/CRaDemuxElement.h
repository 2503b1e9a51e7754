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
    [[nodiscard]] const RaAudioInfo &MediaType() const { return proxy.MediaInfo().streams.front(); }
    // Goes on with the frame that plays at this time. Beyond the end, nothing more comes.
    void Seek(engine::MediaTime time);
    [[nodiscard]] bool IsFrameIndexDone() const { return proxy.IsFrameIndexDone(); }

    // Any thread:
    [[nodiscard]] engine::MediaTime Duration() const { return engine::MediaTime(duration); } // 0: unknown
    [[nodiscard]] std::int64_t Size() const { return size; }
    [[nodiscard]] std::int64_t BufferedSize() const;
    [[nodiscard]] bool IsNetworkSource() const;
    void Abort() { proxy.Abort(); } // gives up waiting for data, and adds no source until AllowAgain
    void AllowAgain() { proxy.AllowAgain(); }

private:
    void Run() override;
    void deliverFrame(const RaFrameInfo &frame, bool last);
    void skipFrame();
    void end(RaResult reason);

    void OnFrameIndexDone() override;
    void OnDnsResolved() override { observer.ElementNotify(IRaElementObserver::Notice::DnsResolved); }
    void OnConnected() override { observer.ElementNotify(IRaElementObserver::Notice::ServerConnected); }
    void OnResponseReceived() override { observer.ElementNotify(IRaElementObserver::Notice::HeaderReceived); }
    void OnBufferingStart() override { observer.ElementNotify(IRaElementObserver::Notice::BufferingStarted); }

    IRaElementObserver &observer;
    RRaMsgQueue &events;
    CRaMediaInfoProxy proxy;
    mutable std::mutex readerLock; // guards the pointer against the questions of other threads
    Ref<IRaDataReader> reader;
    std::atomic<engine::MediaTime::rep> duration{0};
    std::atomic<std::int64_t> size{0};

    CRaOutputPort output;
    std::int64_t nextFrame = 0;
    int unusableFrames = 0; // in a row
    bool ended = true;
};
