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
    // What was played last, prepared where it stopped, or else the first of all songs.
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
    void playNextByForce(bool force) { stepSoon({PlaybackCollection::Direction::Next, force, force}); }
    // False beyond the song's end, or what has arrived of it. After a list's end its last song waits there.
    bool seek(double seconds); // whole ones
    bool seekByMillisecond(qint64 milliseconds);

    [[nodiscard]] RepeatMode repeatMode() const { return playCollection_.repeatMode(); }
    void setRepeatMode(RepeatMode mode) { playCollection_.setRepeatMode(mode); }
    void setBalanceChannel(float balance) { player_.setBalanceChannel(balance); }

    [[nodiscard]] PlaybackStatus playbackStatus() const { return present_.status; }
    // What the screens show and act on, also after the last song of a list; null without one.
    [[nodiscard]] const MediaItemPtr &currentMediaItem() const { return playCollection_.curMediaItem(); }
    [[nodiscard]] bool isLoading() const; // something comes, or is asked for, that it will play
    [[nodiscard]] double currentTime();   // seconds
    [[nodiscard]] int duration() const;   // seconds; 0 while unknown
    [[nodiscard]] int currentBufferPercent() const;
    [[nodiscard]] bool isBuffering() const; // the song is still loading, which goes on in a pause
    [[nodiscard]] bool isPlayingLocalMusic() const { return present_.from == From::File; }

    [[nodiscard]] const PlaybackCollection &playCollection() const { return playCollection_; }
    [[nodiscard]] const ListPtr &playList() const { return playList_; }
    StreamMediaCacheManager &streamMediaCacheMgr() { return streamMediaCacheMgr_; }
    [[nodiscard]] const RaCompositeMusicPlayer &player() const { return player_; }

private:
    // The user's last word, which holds for whatever song is being opened.
    enum class Wish { Wait, Pause, Play }; // at first nobody has asked to hear anything

    // One through the queue.
    struct Step {
        PlaybackCollection::Direction direction;
        bool force;
        bool isAsked; // by the user, and not because a song has ended or can't be played
    };

    // To songs of the list that are still on their way.
    struct StepToCome {
        Step step;
        Timer patience{}; // with those
    };

    struct Failure {
        RaResult error = RaKErrNetwork;
        int statusCode = 0; // of a network failure: an HttpErrorDetail

        [[nodiscard]] bool isNoFaultOfTheSong() const; // any song would fail now
        [[nodiscard]] bool isFaultOfTheWay() const;    // to its server, which hasn't said no
    };

    // Where the present song comes from; at last from the network because its file is damaged or gone.
    enum class From { File, Network, NetworkForFile };

    // The newest start of the present song. The engine's events arrive late: each carries the number of the
    // start it is about, and only this one counts.
    struct Start {
        quint32 source = 0;                 // its number; 0: the engine hasn't been told of it yet
        QString address{};                  // or a path
        Milliseconds heardUpTo{};           // or where it began
        bool isBegun = false;               // the engine has been told to play it
        bool isPartOfFile = false;          // and so ends before its file does
        Timer outgrowing{};                 // the length that the service has told of the song
        Failure failure{};                  // the last one
        Timer waiting{};                    // until something comes from the network
        std::optional<int> awaitedSongId{}; // whose address was asked for
    };

    // All that belongs to the present song, beside its record. Each song brings another one, and each start
    // its own part of it, so nothing is left of those before.
    struct Present {
        PlaybackStatus status = PlaybackStatus::Idle;
        // What the list does without it: the step that has led here, or simply the next one once some of it
        // was heard. Nothing: it was chosen itself, and stays.
        std::optional<Step> wayOn{};
        From from = From::Network;
        Milliseconds position{};   // where it is, or its next start begins
        bool isReadAgain = false;  // since it was last heard, for its disk may only have hesitated
        bool isOpenedAnew = false; // since then, too, where the service has said
        bool isListEmpty = false;  // that it comes from
        Timer givingWay{};         // to the next song, for its file is gone
        std::optional<StepToCome> stepToCome{};
        Start start{};
    };

    // What couldn't be played since something was heard.
    struct PassedOver {
        MediaItemPtr first{};
        Milliseconds position{}; // where that one broke off
        Failure failure{};       // and why
        QString address{};
        qsizetype count = 0; // in a row, since the user's last word
    };

    // A song of which nothing comes, while others of its list are heard. Once the service answers, which is
    // asked all the while, the list goes back to it.
    struct HeldUp {
        MediaItemPtr song;
        Milliseconds position{};     // where it goes on
        bool isServiceThere = false; // by its last answer
        Timer asking{};
    };

    void wishToHear();
    [[nodiscard]] bool maySound() const;
    void obey();

    // A song becomes the present one, is opened by the engine, and begins.
    void choose(const MediaItemPtr &item);
    void start(const MediaItemPtr &item, const std::optional<Step> &wayOn);
    void turnTo(const MediaItemPtr &item, const std::optional<Step> &wayOn);
    void playLocalMediaItem(const MediaItemPtr &item);
    void open(const MediaItemPtr &item, const QString &address);
    void openInPlace(const MediaItemPtr &item);
    void begin();
    void closeFor(Present next);       // takes its place
    [[nodiscard]] bool isOpen() const; // or the engine is opening it
    Milliseconds progress();
    void noteWhatWasHeard();

    // When it ends, or can't be played, a step leads to another one.
    [[nodiscard]] bool isAskedFor() const { return !present_.wayOn || present_.wayOn->isAsked; }
    void stepSoon(const Step &step);
    void takeSteps();
    void take(const Step &step);
    void go(const Step &step);
    void waitForMoreSongs(const Step &step);
    void giveUp(const MediaItemPtr &item);
    bool passOver();
    void standStill();
    void tellWhyItStopped(const MediaItem &item) const;

    // Songs of the online service
    bool playOnlineMediaItem(const MediaItemPtr &item);
    void streamInPlaceOfFile(const MediaItemPtr &item, const QUrl &url);
    void openFromNetwork(const MediaItemPtr &item, const QUrl &url);
    [[nodiscard]] static bool mindsNetwork();
    [[nodiscard]] bool needHintWhenPlayOnlineMediaItem() const;
    void showHintAlertView(const MediaItemPtr &item);

    // When nothing comes of one: AuMusicPlayerWaiting.cpp begins with how that goes.
    void awaitSound();
    void endSilence();
    void tryAgain();
    void requestUrl(const MediaItem &item);
    void auditionUrlObtained(const UrlListAnswer &answer);
    void decide(const MediaItemPtr &item, const UrlListAnswer &answer);
    void openAnew(const MediaItemPtr &item, const OnlineMusicInfoModel &song);
    [[nodiscard]] bool mayWait() const;     // until the line is there
    [[nodiscard]] bool isLineThere() const; // to the songs' servers, as the present one shows
    [[nodiscard]] bool isComing() const;
    [[nodiscard]] bool isLate() const;
    [[nodiscard]] MediaItemPtr songToHearMeanwhile() const;
    void hearMeanwhile(const MediaItemPtr &other);
    void goBack(const Step &step);

    // What the engine reports
    void PlayerNotifdEdaru(const RaMsgObject &event);
    void processWhenPrepare(const MediaItemPtr &item);
    void processWhenPlay(const MediaItemPtr &item);
    void processWhenPause();
    static void showLyricOutside(bool isShown);
    void processWhenClose(const MediaItemPtr &item, const RaMsgObject &event);
    void processWhenCompleted(const MediaItemPtr &item, Milliseconds statedLength);
    void processWhenExceptionThrown(const MediaItemPtr &item, const Failure &failure);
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
    Lifetime reloading_; // of the list's songs
    StreamMediaCacheManager streamMediaCacheMgr_;
    RaCompositeMusicPlayer player_;
    ListeningStatistics statistics_;

    Present present_;
    std::map<quint32, MediaItemPtr> startedItems_; // of which the engine may still tell
    std::deque<Step> steps_;                       // that are due at the end of this pass
    Timer stepping_;
    PassedOver passedOver_;
    std::optional<HeldUp> heldUp_;

    Wish wish_ = Wish::Wait;
    bool isInterrupted_ = false;
    bool isInCall_ = false;
    bool hasAllowedCellular_ = false;
    std::optional<Milliseconds> silentSince_; // though somebody listens

    Timer statusNotice_;
    MediaItemPtr announcedItem_;
    std::vector<Observation> observations_;
};
