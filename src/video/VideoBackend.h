#pragma once

#include <QImage>
#include <QString>
#include <QUrl>
#include <functional>
#include <optional>
#include <vector>

struct VideoError {
    QString domain;
    int code = 0;
    QString description;
    QString reason = {};

    [[nodiscard]] static VideoError notPlayable();
};

// What is played of a video, in seconds.
struct VideoRange {
    double start = 0;
    double duration = 0;
};

// What plays the pictures and the sound of a video. It tells on the main thread what happens to it.
class VideoBackend {
public:
    enum class ItemStatus { Unknown, Ready, Failed };
    struct Events {
        std::function<void(ItemStatus, const VideoError &)> itemStatusChanged;
        std::function<void(bool hasItem)> itemChanged;
        std::function<void(double newRate, double oldRate)> rateChanged;
        std::function<void()> bufferEmpty;
        std::function<void(const std::vector<VideoRange> &)> loadedRangesChanged;
        std::function<void(const QImage &)> pictureChanged;
        std::function<void()> playedToEnd;
    };

    virtual ~VideoBackend() = default;
    virtual void setEvents(Events events) = 0;

    // Looks at the video without playing it. An error: it can't be read.
    struct Asset {
        bool playable = false;
        std::optional<VideoError> error = {};
    };
    virtual void load(const QUrl &url, std::function<void(const Asset &)> loaded) = 0;
    virtual void setItem(const QUrl &url) = 0; // of a playable video; an empty one takes it away

    virtual void play() = 0;
    virtual void pause() = 0;
    virtual void seek(double seconds) = 0;         // what hasn't come yet is fetched
    [[nodiscard]] virtual double rate() const = 0; // 0 stands, 1 plays
    [[nodiscard]] virtual double currentTime() const = 0;
    [[nodiscard]] virtual double duration() const = 0;
};
