#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Deferred.h"
#include "platform/core/Timer.h"
#include "video/VideoBackend.h"

#include <memory>

class RaAVPlayer;

// The screen that shows the video.
class RaAVPlayerDelegate {
public:
    virtual ~RaAVPlayerDelegate() = default;
    virtual void setupPlayerView(RaAVPlayer &) {} // there is a picture to show
    virtual void playerReadyToPlay() = 0;
    virtual void playerDidPlay() = 0;
    virtual void playerDidPause() = 0;
    virtual void playerPlaybackProgress(double seconds) = 0;
    virtual void playerLoadProgress(float seconds) = 0;
    virtual void playerAssetLoading() = 0; // it waits for the network
    virtual void playerAssetLoadFinish() = 0;
    virtual void playerDidFinish() = 0;
    virtual void playerDidFail(const VideoError &error) = 0;
};

enum class VideoStatus {
    None = 0,
    Ready = 1,
    Playing = 2,
    Buffering = 3,
    Buffered = 4, // enough to go on
    Paused = 5,
    Stopped = 6,
    Ended = 7,
    Failed = 8,
};

// Plays music videos, one at a time, and tells its delegate. Main thread.
class RaAVPlayer : public RaBaseSingleton<RaAVPlayer> {
public:
    static RaAVPlayer &sharedMVPlayer() { return shared(); }
    RaAVPlayer();
    explicit RaAVPlayer(std::unique_ptr<VideoBackend> backend);

    void setPlayerDelegate(const std::weak_ptr<RaAVPlayerDelegate> &delegate) { delegate_ = delegate; }
    void setPictureTarget(Deferred<const QImage &> target) { pictureTarget_ = std::move(target); }
    void prepareToPlay(const QUrl &url); // the delegate hears when it's ready

    void play();
    void resume() { play(); }
    void pause();
    void stop(); // and forgets the delegate
    void seekToTime(double seconds);

    [[nodiscard]] VideoStatus avPlayerStatus() const { return status_; }
    [[nodiscard]] bool isPlaying() const { return backend_->rate() == 1; }
    [[nodiscard]] bool isActive() const;
    [[nodiscard]] double currentProgressOfPlayer() const { return progress_; } // seconds
    [[nodiscard]] double playerItemDuration() const;                           // 0 until it's ready

private:
    void loaded(const QUrl &url, const VideoBackend::Asset &asset);
    void itemStatusChanged(VideoBackend::ItemStatus status, const VideoError &error);
    void rateChanged(double newRate, double oldRate);
    void loadedRangesChanged(const std::vector<VideoRange> &ranges);
    void fail(const VideoError &error);
    void addTimerObserver();
    void removeItem();

    template <class... Parameters, class... Arguments>
    void tell(void (RaAVPlayerDelegate::*message)(Parameters...), Arguments &&...arguments) {
        if (const auto delegate = delegate_.lock())
            (delegate.get()->*message)(std::forward<Arguments>(arguments)...);
    }

    const std::unique_ptr<VideoBackend> backend_;
    std::weak_ptr<RaAVPlayerDelegate> delegate_;
    Deferred<const QImage &> pictureTarget_;
    VideoStatus status_ = VideoStatus::None;
    bool isReady_ = false;
    double progress_ = 0;
    Timer progressTimer_;
    int requests_ = 0; // the answer to an earlier one comes too late
};
