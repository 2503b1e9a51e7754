/*
 * Controls a video backend and turns its events into a status and messages for the delegate.
 * prepareToPlay loads a video, loaded hands a playable one to the backend as its item, and the
 * Ready event starts the progress timer and tells the delegate. play and pause only ask the
 * backend; the status follows when its rate changes. Errors from loading and from playing both end
 * in fail, which takes the item away.
 */
#include "video/RaAVPlayer.h"

#include "platform/audio/SoundOutput.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "video/Mp4Backend.h"

using enum VideoStatus;
using ItemStatus = VideoBackend::ItemStatus;
using Delegate = RaAVPlayerDelegate;

VideoError VideoError::notPlayable() {
    return {QStringLiteral("RaAVPlayer"), 0, Bundle::text(QStringLiteral("Item cannot be played")),
            Bundle::text(QStringLiteral("The assets were loaded, but could not be made playable."))};
}

RaAVPlayer::RaAVPlayer() : RaAVPlayer(std::make_unique<Mp4Backend>(CreateSoundOutput)) {}

RaAVPlayer::RaAVPlayer(std::unique_ptr<VideoBackend> backend) : backend_(std::move(backend)) {
    backend_->setEvents(
        {.itemStatusChanged = [this](auto status, const auto &error) { itemStatusChanged(status, error); },
         .itemChanged =
             [this](bool hasItem) {
                 if (hasItem)
                     tell(&Delegate::setupPlayerView, *this);
                 else
                     tell(&Delegate::playerDidPause);
             },
         .rateChanged = [this](double newRate, double oldRate) { rateChanged(newRate, oldRate); },
         .bufferEmpty =
             [this] {
                 // The order matters: when the delegate pauses in answer, rateChanged sets Paused,
                 // and Buffering then replaces it. loadedRangesChanged waits for that status.
                 tell(&Delegate::playerAssetLoading); // it pauses
                 status_ = Buffering;
             },
         .loadedRangesChanged = [this](const auto &ranges) { loadedRangesChanged(ranges); },
         .pictureChanged = [this](const QImage &picture) { pictureTarget_(picture); },
         .playedToEnd =
             [this] {
                 status_ = Ended;
                 tell(&Delegate::playerDidFinish);
             }});
}

void RaAVPlayer::prepareToPlay(const QUrl &url) {
    backend_->load(
        url,
        [this, url, request = ++requests_](const VideoBackend::Asset &asset) {
            if (request == requests_)
                loaded(url, asset);
        });
}

void RaAVPlayer::loaded(const QUrl &url, const VideoBackend::Asset &asset) {
    if (asset.error) {
        fail(*asset.error);
    } else if (!asset.playable) {
        fail(VideoError::notPlayable());
    } else {
        isReady_ = false;
        progress_ = 0;
        backend_->setItem(url);
    }
}

void RaAVPlayer::play() {
    if (backend_->rate() == 0)
        backend_->play();
}

void RaAVPlayer::pause() {
    if (backend_->rate() != 0)
        backend_->pause();
}

void RaAVPlayer::stop() {
    ++requests_;
    // Pausing comes while the delegate is still known, so it hears of it, and before Stopped is
    // set, which rateChanged would otherwise overwrite with Paused.
    pause();
    removeItem();
    status_ = Stopped;
    delegate_.reset();
    pictureTarget_ = {};
}

void RaAVPlayer::seekToTime(double seconds) {
    // Set at once, without waiting for the timer, because loadedRangesChanged measures from it how
    // much is buffered.
    progress_ = seconds;
    backend_->seek(seconds);
}

bool RaAVPlayer::isActive() const {
    return status_ == Ready || status_ == Playing || status_ == Buffered || status_ == Paused;
}

double RaAVPlayer::playerItemDuration() const {
    return isReady_ ? backend_->duration() : 0;
}

void RaAVPlayer::itemStatusChanged(ItemStatus status, const VideoError &error) {
    isReady_ = status == ItemStatus::Ready;
    if (isReady_) {
        addTimerObserver();
        status_ = Ready;
        tell(&Delegate::playerReadyToPlay);
    } else if (status == ItemStatus::Failed) {
        status_ = Failed;
        fail(error);
    } else {
        progressTimer_.cancel();
    }
}

void RaAVPlayer::rateChanged(double newRate, double oldRate) {
    if (newRate == 1 && oldRate == 0) {
        status_ = Playing;
        tell(&Delegate::playerDidPlay);
    } else if (newRate == 0 && oldRate == 1) {
        status_ = Paused;
        tell(&Delegate::playerDidPause);
    }
}

void RaAVPlayer::loadedRangesChanged(const std::vector<VideoRange> &ranges) {
    if (ranges.empty())
        return;
    const double loaded = ranges.front().start + ranges.front().duration;
    tell(&Delegate::playerLoadProgress, static_cast<float>(loaded));
    // With progress at 10 seconds, 11.9 loaded isn't enough and 12.1 is. Close to the end there
    // may never be 2 seconds more, so having everything also counts; Rounding allows for the sum
    // of start and duration falling just short.
    constexpr double EnoughAhead = 2, Rounding = 1e-6;
    if (status_ == Buffering &&
        (loaded - progress_ > EnoughAhead || loaded + Rounding >= backend_->duration())) {
        // Set before the delegate is told, so that Playing stands if it calls play in answer.
        status_ = Buffered;
        tell(&Delegate::playerAssetLoadFinish);
    }
}

void RaAVPlayer::fail(const VideoError &error) {
    // Goes first, so that a delegate that answers by preparing another video doesn't lose it to
    // this removal.
    removeItem();
    tell(&Delegate::playerDidFail, error);
}

void RaAVPlayer::addTimerObserver() {
    // The timer goes on during a pause; removeItem ends it.
    progressTimer_ = RunLoop::every(
        std::chrono::milliseconds(100),
        [this] {
            progress_ = backend_->currentTime();
            tell(&Delegate::playerPlaybackProgress, progress_);
        });
}

void RaAVPlayer::removeItem() {
    progressTimer_.cancel();
    isReady_ = false;
    backend_->setItem({});
}
