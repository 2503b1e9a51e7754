#pragma once

#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/PlaceKeeper.h"
#include "playback/queue/SongsOfFiles.h"
#include "terminal/StatusLine.h"
#include "terminal/StopSignals.h"

// The player without a window: one line for the playing song,
// until the queue has ended or the user ends the program.
class TerminalPlayer {
public:
    TerminalPlayer();

    // Each answers the program's exit code: 0 when something was played.
    int playFiles(const QStringList &paths);
    // The user's library, brought up to date first, from where it stopped the last time.
    int playLibrary();

private:
    bool synchronize();
    int run();
    void end();
    void take(const SongsOfFiles &found);
    void itemStarted(const MediaItemPtr &item);
    void itemFailed(const PlayFailure &failure);
    void statusChanged();
    bool isOver() const;
    void showSong();
    void stop();

    AuMusicPlayer &player_ = AuMusicPlayer::sharedMusicPlayer();
    StatusLine line_;
    const StopSignals stopSignals_{[this] { stop(); }};
    MediaItemPtr shown_;
    qsizetype failuresInARow_ = 0;
    bool hasPlayed_ = false;
    bool isStopped_ = false;
    bool isReading_ = false;           // more songs may come
    std::optional<PlaceKeeper> place_; // of the library's songs
    Timer clock_;
    Lifetime lifetime_;
    std::vector<Observation> observations_;
};
