#pragma once

#include "engine/control/IRaMediaPlayer.h"
#include "engine/core/RRaMsgQueue.h"
#include "engine/pipeline/CRaDemuxElement.h"
#include "engine/pipeline/CRaSimpleSinkElement.h"
#include "engine/pipeline/CRaSimpleTransferElement.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

// Builds the pipeline for a source and drives it as the player's messages say. Lives on the play thread, but
// for what other threads may ask and announce.
class CRaPlayControl final : public IRaMsgHandle, private IRaElementObserver {
public:
    CRaPlayControl(IRaMediaPlayerObserver &playerObserver, RRaMsgQueue &playerEvents,
                   std::unique_ptr<AudioOutput> output);
    ~CRaPlayControl();

    void HandleMsg(const RaMsg &message) override;

    // Any thread, before the message: this source is being opened from now on.
    void AnnounceSource(std::uint32_t number);
    [[nodiscard]] std::uint32_t SourceNumber() const { return newestSource_; }
    // Any thread, before the message: the observer hears nothing until it is handled. False when there is
    // nothing to stop.
    bool AnnounceStop();
    // Any thread: a song that hasn't begun will begin paused, or not. False when it has begun.
    bool SetStartPaused(bool paused);
    // Any thread: where a song that is still being opened will begin, and what part of it. False when it is
    // open: then it takes a message.
    bool SetStartPosition(std::int64_t position);
    bool SetStartRange(std::int64_t start, std::int64_t end);

    // Any thread:
    [[nodiscard]] RaPlayStatus GetPlayStatus() const { return status_; }
    [[nodiscard]] std::int64_t GetPosition() const;
    [[nodiscard]] std::int64_t Duration() const;
    [[nodiscard]] const CRaDemuxElement &Source() const { return demultiplexer_; }
    [[nodiscard]] CRaAudioSink &Sink() { return sink_.Sink(); }
    [[nodiscard]] const CRaAudioSink &Sink() const { return sink_.Sink(); }

private:
    void open(const RaMsg &message);
    [[nodiscard]] bool isWanted(std::uint32_t number); // no newer one and no stop has been announced
    [[nodiscard]] RaResult buildPipeline(const std::string &address);
    void start();
    void pause();
    void resume();
    bool startClock(); // false: it can't, and the song is over
    void stopNewestSource();
    void stop(RaPlayerEvent lastEvent);
    void close();
    void setPosition(std::int64_t position);
    void setPlayRange(std::int64_t start, std::int64_t end);
    void applyPlayRange();
    void applyRangeEnd();
    void seek(std::int64_t time); // from the start of the file

    void EndOfStream(RaResult reason) override;
    void ElementNotify(Notice notice) override;
    void ElementException(RaResult error) override;
    void pauseForBuffering();
    void endBuffering();
    [[nodiscard]] bool isSilent() const; // for lack of data
    void waitForNetwork();
    [[nodiscard]] RaPlayerEvent failure(RaResult reason) const;

    void setStatus(RaPlayStatus newStatus);
    void tell(RaPlayerEvent event);

    IRaMediaPlayerObserver &observer_;
    CRaSimpleSinkElement sink_;
    CRaSimpleTransferElement decoder_;
    CRaDemuxElement demultiplexer_;
    bool opened_ = false;
    std::uint32_t source_ = 0; // that the play thread is busy with; a newer one may wait already
    bool buffering_ = false;   // the clock stands until more of the song has come
    std::optional<std::chrono::steady_clock::time_point> silentSince_; // for lack of data
    std::string completeCache_; // address of a download that was complete before its song began

    std::atomic<RaPlayStatus> status_ = RaPlayStatus::Closed;
    std::atomic<std::uint32_t> newestSource_ = 0;
    // Guards changes of the above and the flags below. Held while the observer is told, so that events come
    // in the order of the changes.
    std::mutex order_;
    bool closing_ = false;
    bool startPaused_ = false;

    // What was asked of the newest source, perhaps before it was open. In milliseconds.
    struct Wishes {
        std::int64_t startPosition = 0;
        std::int64_t rangeStart = 0;
        std::int64_t rangeEnd = 0; // 0: to the end of the file
    };
    [[nodiscard]] std::int64_t playedPosition() const; // with the lock of the pending requests held
    mutable std::mutex wishesLock_;                    // guards them; taken after the order
    Wishes wishes_;
};
