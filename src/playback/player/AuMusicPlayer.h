#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "foundation/settings/TypedSettings.h"
#include "library/lists/ListNotification.h"
#include "library/lists/ListTypeNormal.h"
#include "playback/PlaybackServices.h"
#include "playback/cache/StreamMediaCacheManager.h"
#include "playback/player/ListeningStatistics.h"
#include "playback/player/PlayerNotices.h"
#include "playback/proxy/RaCompositeMusicPlayer.h"
#include "playback/queue/PlaybackCollection.h"

#include <deque>
#include <map>
#include <optional>

// The one player of the application: every screen that plays, pauses, seeks or shows the song goes through
// it. Main thread.
class AuMusicPlayer : public RaBaseSingleton<AuMusicPlayer> {
public:
    static AuMusicPlayer &sharedMusicPlayer() { return shared(); }
    AuMusicPlayer();
    explicit AuMusicPlayer(const EngineFactory &createEngine);
    ~AuMusicPlayer();

    // The user wants to be asked before songs come over the cellular network.
    static constexpr SwitchSetting NetChangeHint{"NetChangeHint", true};

    // The songs to walk through, and the list that they come from, if any: the queue follows its changes.
    void setPlayerList(const ListPtr &list, const QList<MediaItemPtr> &collection);
    // All songs of the library, the first one prepared.
    void playDefaultSong();

    void playMediaItem(const MediaItemPtr &item);
    // Opens the song and waits there for play().
    void preparePlayMediaItem(const MediaItemPtr &item, float seconds);
    // An online song that is in no list on the screen. It joins the queue.
    void playMediaItemWithoutPlayingList(const MediaItemPtr &item);

    void play(); // the play button: also pauses, resumes and tries again
    void pause();
    // Music sounds, or will as soon as it can: what the play button pauses.
    [[nodiscard]] bool isPlaying() const;
    void stop();
    void playNext();
    void playPrevious();
    void playsynchronouslyNext(); // the next song is the current one when this returns
    // Without force a step that the user didn't ask for: the end of the list and a repeated song hold.
    void playNextByForce(bool force) { step({PlaybackCollection::Direction::Next, force, force}); }
    // False beyond the song's end, or what has arrived of it. After a list's end its last song waits there.
    bool seek(double seconds); // whole ones
    bool seekByMillisecond(qint64 milliseconds);

    [[nodiscard]] RepeatMode repeatMode() const { return playCollection_.repeatMode(); }
    void setRepeatMode(RepeatMode mode) { playCollection_.setRepeatMode(mode); }
    void setBalanceChannel(float balance) { player_.setBalanceChannel(balance); }

    [[nodiscard]] PlaybackStatus playbackStatus() const { return status_; }
    // What the screens show and act on, also after the last song of a list; null without one.
    [[nodiscard]] const MediaItemPtr &currentMediaItem() const { return playCollection_.curMediaItem(); }
    [[nodiscard]] bool isLoading() const; // something comes, or is asked for, that it will play
    [[nodiscard]] double currentTime();   // seconds
    [[nodiscard]] int duration() const;   // seconds; 0 while unknown
    [[nodiscard]] int currentBufferPercent() const;
    [[nodiscard]] bool isBuffering() const; // the song is still loading, which goes on in a pause
    [[nodiscard]] bool isPlayingLocalMusic() const { return from_ == From::File; }

    [[nodiscard]] const PlaybackCollection &playCollection() const { return playCollection_; }
    [[nodiscard]] const ListPtr &playList() const { return playList_; }
    StreamMediaCacheManager &streamMediaCacheMgr() { return streamMediaCacheMgr_; }
    [[nodiscard]] const RaCompositeMusicPlayer &player() const { return player_; }

private:
    // The user's last word, which holds for whatever song is being opened.
    enum class Wish { Wait, Pause, Play }; // at first nobody has asked to hear anything
    void wishToHear();
    [[nodiscard]] bool maySound() const;
    void obey();

    // Starting a song
    void choose(const MediaItemPtr &item);
    void turnTo(const MediaItemPtr &item);
    void start(const MediaItemPtr &item);
    void playLocalMediaItem(const MediaItemPtr &item);
    bool playOnlineMediaItem(const MediaItemPtr &item);
    void streamInPlaceOfFile(const MediaItemPtr &item, const QUrl &url);
    void openFromNetwork(const MediaItemPtr &item, const QUrl &url);
    void open(const MediaItemPtr &item, const QString &address);
    void begin();
    void close();
    Milliseconds progress();
    void noteWhatWasHeard();

    // Songs that come from the network
    [[nodiscard]] static bool mindsNetwork();
    [[nodiscard]] bool needHintWhenPlayOnlineMediaItem() const;
    void showHintAlertView(const MediaItemPtr &item);
    void requestUrl(const MediaItem &item);
    void auditionUrlObtained(const UrlListAnswer &answer);
    void decide(const MediaItemPtr &item, const UrlListAnswer &answer);
    [[nodiscard]] bool isWaitedFor() const; // when the line is down
    void openAnew(const MediaItemPtr &item, const OnlineMusicInfoModel &song);
    void openInPlace(const MediaItemPtr &item);
    void awaitSound();
    void tryAgain();
    [[nodiscard]] bool isLineDown() const; // to the songs' servers, as far as is known
    [[nodiscard]] bool isComing() const;
    [[nodiscard]] bool isLate() const;
    [[nodiscard]] MediaItemPtr songToHearMeanwhile() const;
    void hearMeanwhile(const MediaItemPtr &other);

    // Stepping through the queue
    struct Step {
        PlaybackCollection::Direction direction;
        bool force;
        bool isAsked; // by the user, and not because a song has ended or can't be played
    };
    [[nodiscard]] bool isAskedFor() const { return !cameWith_ || cameWith_->isAsked; } // the present song
    void step(const Step &step);
    void takeSteps();
    void take(const Step &step);
    void goBack(const Step &step);
    void go(const Step &step);
    void waitForMoreSongs(const Step &step);
    [[nodiscard]] bool mayPassOver() const;
    void passOver();

    // What the engine reports
    struct Failure {
        RaResult error = RaKErrNetwork;
        int statusCode = 0; // of a network failure: an HttpErrorDetail

        [[nodiscard]] bool isNoFaultOfTheSong() const; // any song would fail now
        [[nodiscard]] bool isFaultOfTheWay() const;    // to its server, which hasn't said no
    };
    void PlayerNotifdEdaru(const RaMsgObject &event);
    void processWhenPrepare(const MediaItemPtr &item);
    void processWhenPlay(const MediaItemPtr &item);
    void processWhenPause();
    static void showLyricOutside(bool isShown);
    void processWhenClose(const MediaItemPtr &item, const RaMsgObject &event);
    void processWhenCompleted(const MediaItemPtr &item, Milliseconds statedLength);
    void processWhenExceptionThrown(const MediaItemPtr &item, const Failure &failure);
    void giveUp(const MediaItem &item);
    void forgetFailures();
    void endSilence();
    void tellWhyItStopped(const MediaItem &item, const Failure &failure) const;
    void processWhenDurationUpdated(const MediaItemPtr &item);
    void outgrowToldLength();
    void processWhenCacheDone(const MediaItemPtr &item);
    [[nodiscard]] bool isStartedAgain(const MediaItem &item, quint32 source) const;

    // What the library reports
    void listChangedNotify(const LibraryChange &change);
    static void renumber(const QList<MediaItemPtr> &songs, const QList<std::pair<int, int>> &newIds);
    void takeBack(int songId);
    bool renewCurrentSong();
    void reloadPlaybackCollection(Milliseconds longestMove); // in the background
    void takeSongsOfList(const QList<MediaItemPtr> &songs);
    void giveWayAfter(Milliseconds longestMove); // to the next song
    void stayIn(const QString &formerMusicFolder);

    // What the device reports
    void followAudioSession();

    void setStatusSoon(PlaybackStatus status);
    void notifyStatusChanged();
    void notifyItemChanged(const MediaItemPtr &item);
    void notifyIfOther(const MediaItemPtr &item); // than was told last
    void processSplashAudioStatusChanged();

    PlaybackCollection playCollection_;
    ListPtr playList_;
    Lifetime reloading_;         // of the list's songs
    MediaItemPtr lastOfItsList_; // which has no songs any more
    StreamMediaCacheManager streamMediaCacheMgr_;
    RaCompositeMusicPlayer player_;
    ListeningStatistics statistics_;

    PlaybackStatus status_ = PlaybackStatus::Idle;
    Wish wish_ = Wish::Wait;
    bool isInterrupted_ = false;
    bool isInCall_ = false;
    bool isBegun_ = false;         // the engine has been told to play the present song
    std::optional<Step> cameWith_; // to the present song; nothing: it was chosen itself
    qsizetype passedOverInARow_ = 0;
    std::optional<int> awaitedSongId_;        // whose address was asked for
    Timer waiting_;                           // until something comes from the network
    bool isOpenedAnew_ = false;               // where the service has said, since the song was last heard
    std::optional<Milliseconds> silentSince_; // until then, too
    MediaItemPtr heldUp_;                     // by the line, while others are heard
    Milliseconds heldUpAt_{};                 // where it goes on
    Timer asking_;                            // whether it could
    bool isServiceThere_ = false;             // by its last answer
    Failure failure_;                         // the last one of the present song
    Timer outgrowing_;                        // the length that the service has told of the song
    // Where the present song comes from; at last from the network because its file is damaged or gone.
    enum class From { File, Network, NetworkForFile } from_ = From::Network;
    bool isPartOfFile_ = false; // and so ends before its file does
    bool hasAllowedCellular_ = false;
    bool hasDeclinedCellular_ = false; // for the current song: the play button asks again
    QString currentPlayedMediaPath_;
    Milliseconds playerProgress_{}; // where the next opening of the present song begins
    Milliseconds heardUpTo_{};      // or where the last one began

    // Events arrive late: each carries the number of the start it is about, and only the newest start counts.
    quint32 currentSource_ = 0; // 0: none
    std::map<quint32, MediaItemPtr> startedItems_;

    std::deque<Step> steps_;
    Timer stepping_;
    std::optional<Step> stepToCome_; // leads to songs of the list that are still on their way
    Timer patience_;                 // with those
    Timer givingWay_;
    Timer statusNotice_;
    MediaItemPtr announcedItem_;
    std::vector<Observation> observations_;
};
