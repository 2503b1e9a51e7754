#pragma once

#include "platform/core/Timer.h"

#include <QImage>
#include <QString>
#include <functional>
#include <memory>
#include <optional>

// The playing song for the desktop: its panels and lock screen show it, its media keys steer the player.
// Without a desktop nobody sees it and nobody asks. Main thread.
class NowPlaying {
public:
    enum class Command { Play, Pause, PlayOrPause, Stop, Next, Previous };
    // What the desktop's user asks of the player.
    struct Player {
        std::function<void(Command)> command;
        std::function<Milliseconds()> position;
        std::function<void(Milliseconds position)> seek;
        std::function<void()> show = {}; // brings the window to the front; null without one
    };
    explicit NowPlaying(Player player);
    ~NowPlaying();
    NowPlaying(const NowPlaying &) = delete;
    NowPlaying &operator=(const NowPlaying &) = delete;

    struct Song {
        QString title;
        QString artist;
        QString album;
        Milliseconds duration{}; // 0 while unknown
        bool operator==(const Song &) const = default;
    };
    void setSong(const std::optional<Song> &song); // takes the picture and the lyric away
    void setDuration(Milliseconds duration);
    void setPicture(const QImage &picture); // the one that it has already changes nothing
    // The line that is being sung, in the album's place; none when it's empty.
    void setLyric(const QString &line);

    enum class State { Stopped, Playing, Paused };
    void setState(State state);
    // After a seek: the desktop counts the time by itself.
    void positionJumped();

private:
    class Interface;
    std::unique_ptr<Interface> interface_;
};
