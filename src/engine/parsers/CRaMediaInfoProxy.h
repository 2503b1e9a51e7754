#pragma once

#include "engine/core/IRaInterface.h"
#include "engine/parsers/IRaMediaParser.h"
#include "engine/readers/IRaDataReader.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <string>

class IRaFrameIndexBuildingObserver {
public:
    virtual void OnFrameIndexDone() = 0;

protected:
    ~IRaFrameIndexBuildingObserver() = default;
};

// Turns an address into an open reader and the parser that understands its format, and answers for the
// parser. Lives on the play thread, but for Abort.
class CRaMediaInfoProxy final : private IRaMediaParserObserver {
public:
    // The queue is handed to network readers, which report their progress to it.
    CRaMediaInfoProxy(IRaFrameIndexBuildingObserver &indexObserver, RRaMsgQueue &playerEvents);
    ~CRaMediaInfoProxy();

    // Without an observer of the connection, files are left to the own parsers alone.
    [[nodiscard]] RaResult Open(const std::string &source, IRaHttpConnectionObserver *connection);
    [[nodiscard]] RaResult Parse();
    void Close();
    void Abort(); // any thread: what waits for data gives up, and nothing is opened until AllowAgain
    void AllowAgain() { aborted_ = false; }

    [[nodiscard]] const RaMediaInfo &MediaInfo() const { return mediaInfo_; }
    [[nodiscard]] const Ref<IRaDataReader> &Reader() const { return reader_; }
    [[nodiscard]] RaReaderId ReaderId() const;
    [[nodiscard]] engine::MediaTime MediaDuration() const;
    [[nodiscard]] engine::MediaTime StatedDuration() const;
    [[nodiscard]] bool IsDurationSure() const { return !parser_ || parser_->IsDurationSure(); }
    [[nodiscard]] RaResult GetFrameInfo(std::int64_t frame, RaFrameInfo &info);
    [[nodiscard]] RaResult Seek(engine::MediaTime time, std::int64_t &frame);
    void StartFrameIndexBuilding();
    [[nodiscard]] bool IsFrameIndexDone() const;

private:
    [[nodiscard]] RaResult openReader(RaReaderId kind, const std::string &source,
                                      IRaHttpConnectionObserver *connection);
    [[nodiscard]] RaResult createParser(const std::string &source);
    void FrameIndexDone() override;

    IRaFrameIndexBuildingObserver &observer_;
    RRaMsgQueue &events_;
    std::atomic<bool> aborted_ = false;
    std::mutex readerLock_; // guards the pointer against Abort
    Ref<IRaDataReader> reader_;
    std::unique_ptr<IRaMediaParser> parser_;
    RaMediaInfo mediaInfo_;
};
