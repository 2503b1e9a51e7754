#pragma once

#include "playback/player/AuMusicPlayer.h"
#include "terminal/StatusLine.h"

// The player without a window: one line for the playing song, until the queue has ended or the user ends the
// program.
class TerminalPlayer {
public:
    TerminalPlayer();

    // Each answers the program's exit code: 0 when something was played.
    int playFiles(const QStringList &paths);

private:
    int run();
    void itemChanged(const MediaItemPtr &item);
    void itemFailed(const Notification &notification);
    void statusChanged();
    void goOnAfterFailure();
    void showSong();
    void stop();

    AuMusicPlayer &player_ = AuMusicPlayer::sharedMusicPlayer();
    StatusLine line_;
    MediaItemPtr shown_;
    qsizetype failuresInARow_ = 0;
    bool hasPlayed_ = false;
    Timer clock_;
    std::vector<Observation> observations_;
};
