#pragma once

#include "screen-framework/NRaBaseViewController.h"

#include <QStringList>

class MediaItem;
class NBaseFrameController;
class NowPlayingScreen;
class OnlineListInfoModel;
class PlayerBar;
class SplitRoot;
struct OnlineMusicInfoModel;

// A popover with the qualities in which a song can be downloaded. The chosen one is queued, with a toast.
struct DownloadChoice {
    const OnlineMusicInfoModel &song;
    QString origin; // the name of the list that it comes from
    QRectF anchor;
    UIView &in;
    bool isPlayingSong = false; // asked for on the now-playing screen
};

// What the user is offered to share. Null texts are the picker's own.
struct Share {
    enum class Origin { PlayingSong = 0, Song = 1, Splash = 2, Application = 3 };

    Origin origin;
    std::shared_ptr<MediaItem> song = {};
    QString topic = {};
    QString content = {};
    ViewPtr snapView = {};    // may be shared as a picture
    Deferred<> finished = {}; // the picker has gone, whatever came of it
    ViewPtr anchor = {};      // on the pad, the picker is then a popover that points at it
};

// Which posts of the music circle a timeline shows.
struct Timeline {
    int exposedContentType = 0;
    QString exposedTitle = {};
    int category = 0;
    int exposedContentId = 0;
};

// The register of what one subsystem's screens open of another's. Each subsystem fills in its own entries
// when the program starts; an entry that is unset gives nothing.
class SharedScreens {
public:
    template <class Signature>
    class Entry;
    template <class Result, class... Arguments>
    class Entry<Result(Arguments...)> {
    public:
        Entry(SharedScreens *all, const char *name) : unset_(all->unset_), name_(QString::fromLatin1(name)) {
            unset_.append(name_);
        }
        void operator=(std::function<Result(Arguments...)> make) {
            make_ = std::move(make);
            unset_.removeOne(name_);
        }
        Result operator()(Arguments... arguments) const {
            return make_ ? make_(std::forward<Arguments>(arguments)...) : Result();
        }

    private:
        QStringList &unset_;
        QString name_;
        std::function<Result(Arguments...)> make_;
    };
    using Plain = Entry<ScreenPtr()>;
    using OfOnlineList = Entry<ScreenPtr(const std::shared_ptr<OnlineListInfoModel> &)>;

    const QStringList &unset() const { return unset_; }

private:
    QStringList unset_;

public:
    // The framework
    Entry<ScreenPtr(const QString &address, const QString &title, bool isGestureView)> webPage{this,
                                                                                               "webPage"};

    // The shell
    Plain feedback{this, "feedback"};
    Plain wifiUpload{this, "wifiUpload"};
    Entry<ScreenPtr(const QString &folder)> wifiUploadInto{this, "wifiUploadInto"};
    Plain settings{this, "settings"};
    Plain about{this, "about"};
    Plain backgrounds{this, "backgrounds"};
    Plain downloadSetting{this, "downloadSetting"}; // the page "Download Song"

    // The player
    Entry<std::shared_ptr<NowPlayingScreen>()> nowPlaying{this, "nowPlaying"};
    Entry<std::shared_ptr<PlayerBar>(const QRectF &, std::weak_ptr<NBaseFrameController> responder)>
        miniPlayerBar{this, "miniPlayerBar"};
    Entry<std::shared_ptr<PlayerBar>(const QRectF &, std::weak_ptr<SplitRoot> responder)> padPlayerBar{
        this, "padPlayerBar"};
    Entry<void(const std::shared_ptr<NBaseNavigationController> &)> popUpPlayQueue{this, "popUpPlayQueue"};
    Plain sleep{this, "sleep"};

    // The library
    Plain localMusic{this, "localMusic"};
    Plain favoriteSongs{this, "favoriteSongs"}; // the online ones too
    Plain favoriteLists{this, "favoriteLists"};

    // Sound effects
    Plain effects{this, "effects"};

    // Online music
    Plain searchHome{this, "searchHome"};
    Plain onlineHome{this, "onlineHome"};
    OfOnlineList onlineSongs{this, "onlineSongs"};
    OfOnlineList plaza{this, "plaza"};
    OfOnlineList radio{this, "radio"};
    OfOnlineList songListGrid{this, "songListGrid"};
    OfOnlineList songListCategories{this, "songListCategories"};
    OfOnlineList singers{this, "singers"};
    OfOnlineList musicVideos{this, "musicVideos"};
    Entry<void(const OnlineMusicInfoModel &)> onlineSongMenu{this, "onlineSongMenu"};
    Entry<void(const OnlineMusicInfoModel &)> watchMusicVideo{this, "watchMusicVideo"};
    Entry<void(const DownloadChoice &)> downloadQualityMenu{this, "downloadQualityMenu"};
    // A table's header with nothing but the switch for the automatic offline copy.
    Entry<ViewPtr(double width, bool on, Deferred<bool> switched)> autoDownloadHeader{this,
                                                                                      "autoDownloadHeader"};

    // Downloads
    Plain downloads{this, "downloads"};
    // Says nothing unless downloads have to wait for Wi-Fi.
    Entry<void()> meteredNetworkAlert{this, "meteredNetworkAlert"};

    // The account
    Plain login{this, "login"};
    Plain userSetting{this, "userSetting"};       // the user's own profile
    Plain collectedLists{this, "collectedLists"}; // the online song lists that the user has collected

    // The music circle and sharing
    Entry<ScreenPtr(const Timeline &)> timeline{this, "timeline"};
    Entry<ScreenPtr(const QString &postId, bool replied, const QString &title)> post{this, "post"};
    Entry<ScreenPtr(qint64 userId, const QString &title)> userHome{this, "userHome"};
    Entry<bool(const Share &)> share{this, "share"};                // false: no picker is shown
    Entry<bool(const QUrl &)> shareCallback{this, "shareCallback"}; // a network returns; false: not awaited
    // Asks every so many seconds whether those whom the user follows have posted.
    // Without a listener it stops.
    Entry<void(double seconds, Deferred<bool> hasNews)> watchCircleNews{this, "watchCircleNews"};
};

[[nodiscard]] SharedScreens &sharedScreens();
