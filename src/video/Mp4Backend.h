#pragma once

#include "engine/AudioOutput.h"
#include "platform/core/DispatchQueue.h"
#include "video/H264Decoder.h"
#include "video/Mp4Movie.h"
#include "video/VideoBackend.h"

#include <deque>

class VideoFile;
class VideoSound;

// Plays MP4 files with H.264 and AAC while they load. Pictures are decoded in the background, a few ahead,
// and shown when the sound has reached their time.
class Mp4Backend final : public VideoBackend {
public:
    explicit Mp4Backend(AudioOutputFactory createOutput);
    ~Mp4Backend() override;

    void setEvents(Events events) override { events_ = std::move(events); }
    void load(const QUrl &url, std::function<void(const Asset &)> loaded) override;
    void setItem(const QUrl &url) override;

    void play() override { setRate(1); }
    void pause() override { setRate(0); }
    void seek(double seconds) override;
    [[nodiscard]] double rate() const override { return rate_; }
    [[nodiscard]] double currentTime() const override;
    [[nodiscard]] double duration() const override { return movie_.duration(); }

private:
    // How far a track has come since the last seek.
    struct Place {
        std::size_t decoded = 0;
        std::size_t loaded = 0;
    };

    void close();
    void setRate(double rate);
    void readBoxes();
    void openMovie(qint64 position, qint64 size);
    void endLoading(const Asset &asset);
    void fail(const VideoError &error);

    void advance();
    [[nodiscard]] double followLoading();
    void decodeSound(double until);
    void decodePicture();
    void takePictures(const std::vector<VideoPicture> &decoded);
    void restartPicturesAt(double time);
    void showPictureOf(double time);

    const AudioOutputFactory createOutput_;
    const DispatchQueue decoding_ = DispatchQueue::serial(QStringLiteral("video"));
    Events events_;
    std::function<void(const Asset &)> loaded_; // until the movie is known

    std::unique_ptr<VideoFile> file_;
    qint64 nextBox_ = 0;
    Mp4Movie movie_;
    std::unique_ptr<VideoSound> sound_;
    std::shared_ptr<H264Decoder> decoder_;
    Place soundPlace_, picturePlace_;
    std::deque<VideoPicture> pictures_;

    bool hasItem_ = false;
    double rate_ = 0;
    double seekedTo_ = 0;
    double loadedUntil_ = 0;
    bool isDecoding_ = false;
    bool awaitsPicture_ = false; // the first after a seek; the sound waits for it
    bool isStarved_ = false;
    bool hasDecodedAny_ = false;
    Timer ticks_;
    Lifetime item_, decoderLife_;
};
