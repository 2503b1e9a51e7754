#pragma once

#include "screen-framework/NRaBaseViewController.h"

#include <QStringList>

class NBaseFrameController;
class NowPlayingScreen;
class OnlineListInfoModel;
class PlayerBar;
class SplitRoot;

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
    Plain settings{this, "settings"};
    Plain about{this, "about"};
    Plain backgrounds{this, "backgrounds"};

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

    // Downloads
    Plain downloads{this, "downloads"};

    // The account
    Plain login{this, "login"};
    Plain userSetting{this, "userSetting"}; // the user's own profile
    Plain favoriteLists{this, "favoriteLists"};

    // The music circle and sharing
    Entry<ScreenPtr(const Timeline &)> timeline{this, "timeline"};
    Entry<ScreenPtr(const QString &postId, bool replied, const QString &title)> post{this, "post"};
    Entry<ScreenPtr(qint64 userId, const QString &title)> userHome{this, "userHome"};
};

[[nodiscard]] SharedScreens &sharedScreens();
