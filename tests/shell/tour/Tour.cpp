#include "shell/tour/Tour.h"

#include "foundation/settings/GuideFlags.h"
#include "library-screens/rows/SongTableViewCell.h"
#include "library-screens/songs/NSongsController.h"
#include "library/lists/ListManager.h"
#include "online/models/OnlineListInfoModel.h"
#include "platform/core/Bundle.h"
#include "platform/core/Keychain.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/Reachability.h"
#include "platform/ui/views/UILabel.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/SongsOfList.h"
#include "player-screens/now-playing/MusicPlayerController.h"
#include "player-screens/now-playing/MusicPlayerPortraitView.h"
#include "player-screens/now-playing/PageView.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/PageGuideController.h"
#include "screen-framework/PlayerViews.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/TabBarFrameController.h"
#include "shell/frames/MasterTableViewCell.h"
#include "shell/tour/SongsOnTour.h"
#include "themes/ThemeManage.h"

namespace {

NBaseNavigationController &stack() {
    return *ControllerUtility::currentActiveNavigationController();
}

// What the program itself says, and not a song or a list.
QSet<QString> textsIn(const QString &language) {
    QFile table(":/texts.tsv");
    EXPECT_TRUE(table.open(QIODevice::ReadOnly));
    QSet<QString> texts;
    const int column = language == "zh-Hant" ? 2 : 1;
    while (!table.atEnd())
        texts.insert(QString::fromUtf8(table.readLine()).trimmed().split(u'\t').value(column));
    return texts;
}

bool isCut(const UILabel &label) {
    const QSizeF room = label.bounds().size() + QSizeF(0.5, 0.5);
    if (label.numberOfLines() == 1)
        return label.minimumFontSize() == 0 && textSize(label.text(), label.font()).width() > room.width();
    return textSize(label.text(), label.font(), {room.width(), 10000}).height() > room.height();
}

} // namespace

Tour::Tour(const Surroundings &surroundings)
    : surroundings_(surroundings), ownTexts_(textsIn(surroundings.language)) {
    Keychain::useFile(home.path("keychain.plist"));
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    Bundle::setLanguage(surroundings.language);
    if (surroundings.hasService)
        service_.emplace();
    writeSongsOnTour();

    deviceFacts().isPad = surroundings.idiom == Idiom::Pad; // each has its own guides
    markGuideAsSeen(GuideFlag::SideBar);
    std::ignore = PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun);
    launch(surroundings.idiom);
    window().surface().resize(surroundings.window);
    ThemeManage::shared().replaceThemeWithThemeName(surroundings.skin, SkinType::BuiltIn);
    readSongs();
}

Tour::~Tour() {
    HttpQueue::shared().cancelAll();
    quit();
}

void Tour::arrive() {
    const auto isAnswered = [] { return HttpQueue::shared().requests().isEmpty(); };
    do {
        EXPECT_TRUE(until([&] { return RunLoop::settle() && isAnswered(); }));
        settle();
    } while (!isAnswered()); // one answer leads to the next question, such as for its pictures
}

void Tour::look(const QString &stop) {
    arrive();
    hand->save(QString("%1-%2-%3").arg(surroundings_.name).arg(++stops_, 3, 10, QChar(u'0')).arg(stop));
    for (const auto &label : hand->findAll<UILabel>())
        if (!label->text().isEmpty()) {
            EXPECT_EQ(label->text(), Bundle::text(label->text()))
                << "The key of a text is shown at " << qPrintable(stop);
            EXPECT_FALSE(ownTexts_.contains(label->text()) && isCut(*label))
                << '"' << qPrintable(label->text()) << "\" is cut at " << qPrintable(stop);
        }
}

void Tour::tap(const char *textKey) {
    hand->tap(Bundle::text(textKey));
    arrive();
}

void Tour::closeMenu() {
    hand->tap(QPointF(2, 32));
    arrive();
}

void Tour::visitTabs(const QString &stop, const ScreenPtr &screen) {
    const auto tabs = std::dynamic_pointer_cast<TabBarFrameController>(screen);
    if (!tabs || !tabs->tabBar())
        return look(stop);
    int page = 0;
    for (const auto &button : tabs->tabBar()->tabButtons()) {
        hand->tap(*button);
        look(QString("%1-%2").arg(stop).arg(++page));
    }
}

void Tour::visit(const QString &stop, const ScreenPtr &screen, const std::function<void()> &stayThere) {
    stack().topViewController()->push(screen);
    arrive();
    visitTabs(stop, screen);
    if (stayThere)
        stayThere();
    stack().popToRootViewController();
    arrive();
}

void Tour::visitRoots() {
    if (surroundings_.idiom == Idiom::Phone)
        return visitTabs("root", stack().rootViewController());
    for (const auto &row : hand->findAll<MasterTableViewCell>()) {
        hand->tap(*row);
        visitTabs("root", stack().rootViewController());
    }
}

void Tour::visitLibrary() {
    const auto &screens = sharedScreens();
    visit("local", screens.localMusic());
    visit("favourite-songs", screens.favoriteSongs());
    visit("favourite-lists", screens.favoriteLists());
    visit("artist", make<NSongsController>(ListUtily::allArtistCollections().last()));
    visit("album", make<NSongsController>(ListUtily::allAlbumCollections().first()));
    visit("folder", make<NSongsController>(ListUtily::allFolderCollections().last()), [this] {
        window().touches().pressedLong(Hand::middleOf(*hand->find<SongTableViewCell>()));
        look("song-menu");
        tap("Add To List");
        look("add-to-list");
        closeMenu();
    });
}

void Tour::visitSettings() {
    const auto &screens = sharedScreens();
    visit("settings", screens.settings(), [this] {
        for (const char *row : {"Online Music Quality", "Download Song", "Show Headset Usage Tip"}) {
            if (!hand->sees(Bundle::text(row)))
                continue;
            tap(row);
            look(QString("settings-") + row);
            stack().popViewControllerAnimated(false);
            arrive();
        }
    });
    visit("about", screens.about());
    visit("feedback", screens.feedback());
    visit("upload", screens.wifiUpload(), [this] {
        if (hand->sees(Bundle::text("StartWifiFailed"))) // another program on this machine has the port
            tap("确定");
    });
    visit("sleep", screens.sleep());
    visit("effects", screens.effects());
    visit("backgrounds", screens.backgrounds());
    visit("log-in", screens.login(), [this] {
        tap("Register");
        look("register");
    });
}

void Tour::visitOnlineLists() {
    if (!service_)
        return;
    const auto list = [this](int id) {
        const auto made = std::make_shared<OnlineListInfoModel>();
        made->parseFromData(stand_in::listEntry(*stand_in::listWithId(id), {{"GET", "/"}, service_->url()}),
                            OnlineListType::SongList);
        return made;
    };
    const auto &screens = sharedScreens();
    visit("online-songs", screens.onlineSongs(list(stand_in::AllSongsId)));
    visit("plaza", screens.plaza(list(stand_in::SongListsId)));
    visit("radio", screens.radio(list(stand_in::SongListsId)));
    visit("grid", screens.songListGrid(list(stand_in::SongListsId)));
    visit("categories", screens.songListCategories(list(stand_in::SongListsId)));
    visit("singers", screens.singers(list(stand_in::listWithId(stand_in::SingerListsId)->lists.first())));
    visit("videos", screens.musicVideos(list(stand_in::VideosId)));
}

void Tour::visitPlayer() {
    const auto all =
        ListManager::sharedListManager().permanentListByPermanentListType(PermanentList::AllSong);
    const auto songs = songsOfList(*all);
    auto &player = AuMusicPlayer::shared();
    player.setPlayerList(all, songs);
    player.playMediaItem(*std::ranges::max_element(songs, {}, &MediaItem::size));
    EXPECT_TRUE(until([&] { return player.playbackStatus() == PlaybackStatus::Playing; }));
    player.seek(31);
    look("player-bar");

    const auto window = this->window().bounds();
    const QPointF left(window.width() * 0.1, window.height() / 3), right(window.width() * 0.8, left.y());
    hand->tap(hand->find<PlayerBar>()->convertPoint({20, 20}, nullptr));
    look("now-playing");
    hand->tap(QPointF(window.width() / 2, 130));
    look("floating-panel");
    closeMenu();
    hand->fling(right, left);
    look("lyric");
    hand->fling(left, right);
    arrive();
    const bool isPhone = surroundings_.idiom == Idiom::Phone;
    const struct {
        const char *button;
        bool isScreen; // on the phone, with a way back; else a menu
    } stops[] = {
        {"EQButton", true}, {"SleepButton", true}, {"ShareButton", false}, {"PlayingListButton", false}};
    const auto &pages = MusicPlayerController::sharedMusicPlayerController()->portraitView();
    for (const auto &[id, isScreen] : stops) {
        for (const auto *page : pages.pages())
            if (const auto *control = page->control<UIControl>(id))
                hand->tap(*control);
        look(id);
        if (isPhone && isScreen)
            hand->tap(QPointF(20, 42));
        else
            closeMenu();
        arrive();
    }
}
