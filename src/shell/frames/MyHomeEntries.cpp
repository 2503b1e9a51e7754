/*
 * Builds the rows of the phone's home and keeps three things per row: the count last shown,
 * whether there is news, and the screen it opened last. Notices about the library, the favourites,
 * downloads and the log-in arrive through observers set up in init(), and end in showCount() for
 * numbers or in the marks for news. For favourites the two are joined: noteNews() records that
 * something happened, and checkFavorites() shows the mark when it finds a changed count. A click
 * goes through open(), which takes the mark away and pushes the row's screen on the page.
 */
#include "shell/frames/MyHomeEntries.h"

#include "account/RaUser.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/DownloadQueue.h"
#include "foundation/statistics/collectors/MyHomeStatCollector.h"
#include "library/MediaLibrary.h"
#include "library/lists/ListNotification.h"
#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/TabBarFrameController.h"
#include "shell/frames/LibraryStateView.h"
#include "shell/frames/MyHomeEntryView.h"

namespace {

struct HomeEntryPlace {
    double height;
    double verticalOffset;
};

// The table below is indexed by MyHomeEntries::Entry, so its order must be that of the enum. A row
// without a screen member has to be handled in open() before the pointer is used.
struct HomeEntry {
    const char *titleKey;
    const char *icon;
    HomeEntryPlace onTallScreen;
    HomeEntryPlace onShortScreen;
    SharedScreens::Plain SharedScreens::*screen;
    SingleStatCollector::Page statistic;
};

// clang-format off
constexpr std::array<HomeEntry, 5> HomeEntries{{
    {"Local Music",    "my_home_local_music.png",  {66, 8},  {53, 3}, &SharedScreens::localMusic,
     MyHomeStatCollector::showPageLocalMusic},
    {"Favorite Songs", "my_home_fav_song.png",     {50, 0},  {47, 0}, &SharedScreens::favoriteSongs,
     MyHomeStatCollector::showPageFavoriteSongs},
    {"Favorite Lists", "my_home_fav_list.png",     {50, 0},  {47, 0}, &SharedScreens::favoriteLists,
     MyHomeStatCollector::showPageFavoriteSongLists},
    {"My Download",    "my_home_download.png",     {50, 0},  {47, 0}, &SharedScreens::downloads,
     MyHomeStatCollector::showPageDownload},
    {"Music Circle",   "my_home_music_circle.png", {60, -5}, {47, 0}, nullptr,
     MyHomeStatCollector::showPageMusicCircle},
}};
// clang-format on

constexpr double CircleCheckSeconds = 600;

} // namespace

// The rows come first, because the observers and the counts write straight into their views.
// Someone who is logged in already will cause no log-in notice, so the music circle's watch is
// started here for them.
void MyHomeEntries::init() {
    UIView::init();
    for (const Entry entry : {LocalMusic, FavoriteSongs, FavoriteLists, MyDownload, MusicCircle}) {
        const auto &fixed = HomeEntries[entry];
        rows_[entry].view = add<MyHomeEntryView>({}, Bundle::text(QString::fromLatin1(fixed.titleKey)),
                                                 UIImage::named(QString::fromLatin1(fixed.icon)));
        rows_[entry].view->action = {weak(this), [this, entry] { open(entry); }};
    }
    registerObservers();
    refreshEntryViewCounts();
    if (RaUser::currentActiveUser().isLoggedIn())
        watchMusicCircle(true);
}

// Stacks the rows from the top, each starting where the one before it ended. On a tall screen they
// start at 0, 66, 116, 166 and 216, and the view becomes 276 high; on a short one the heights add
// up to 53 + 4 * 47 = 241.
void MyHomeEntries::layOut(QPointF origin, double width, bool isScreenTall) {
    double y = 0;
    for (std::size_t index = 0; index < rows_.size(); ++index) {
        const auto place = isScreenTall ? HomeEntries[index].onTallScreen : HomeEntries[index].onShortScreen;
        rows_[index].view->setFrame({0, std::exchange(y, y + place.height), width, place.height});
        rows_[index].view->setVerticalOffset(place.verticalOffset);
    }
    setFrame({origin, QSizeF(width, y)});
}

void MyHomeEntries::loadThemeElements() {
    for (const auto &row : rows_)
        row.view->loadThemeElements();
}

void MyHomeEntries::registerObservers() {
    // A change that has both bits set takes the first branch only, which counts the lists again as
    // well.
    observations_.push_back(Notices::KNotificationListNotify.observe([this](const LibraryChange &change) {
        if (change.mayBeChange & KListMayBeChangeSongs)
            refreshEntryViewCounts();
        else if (change.mayBeChange & KListMayBeChangeLists)
            checkFavorites();
    }));
    observations_.push_back(Notices::LoginSucceed.observe([this] {
        watchMusicCircle(true);
        checkFavorites();
    }));
    // The news is dropped before the counting. If hasNews were still set, a count going from 12 to
    // 5 would make checkFavorites() light the mark again.
    observations_.push_back(Notices::RaUserLogout.observe([this] {
        watchMusicCircle(false);
        for (const auto entry : {MusicCircle, FavoriteSongs, FavoriteLists})
            clearNews(entry);
        checkFavorites();
    }));
    // noteNews() has to run before checkFavorites(), which reads hasNews at the moment it sees the
    // new count. The other way round, the mark would wait for a later change of the count.
    observations_.push_back(Notices::ListCollectionChanged.observe([this] {
        noteNews(FavoriteLists);
        checkFavorites();
    }));
    observations_.push_back(Notices::SongsCollectionChanged.observe([this] {
        if (RaUser::currentActiveUser().isLoggedIn()) // else they are this device's own
            noteNews(FavoriteSongs);
        checkFavorites();
    }));
    // Unlike the favourites, this mark does not wait for a changed count. It follows hasNews, so
    // it stays off if the download screen is open and there was no news before.
    observations_.push_back(Notices::NewDownloadSongCount.observe([this] {
        noteNews(MyDownload);
        rows_[MyDownload].view->setMarked(rows_[MyDownload].hasNews);
    }));
}

// Stores and shows the four counts, and leaves hasNews and the marks as they are. The music circle
// has no count.
void MyHomeEntries::refreshEntryViewCounts() {
    const auto &library = MediaLibrary::sharedMediaLibrary();
    showCount(LocalMusic, library.localItemCount());
    showCount(FavoriteSongs, SongsCollector::sharedSongsCollector().itemCount());
    showCount(FavoriteLists, library.favoriteSongList());
    showCount(MyDownload, library.downloadedCount());
}

// News among the favourites are marked only once their number has changed too.
void MyHomeEntries::checkFavorites() {
    const auto check = [this](Entry entry, int count) {
        auto &row = rows_[entry];
        // With an unchanged count the news stays noted in hasNews, and shows with the next change.
        if (count == row.count)
            return;
        showCount(entry, count);
        // An emptied collection has no news to look at. Going from 3 to 4 keeps a noted hasNews
        // and marks the row; going from 1 to 0 clears it.
        row.hasNews &= count > 0;
        row.view->setMarked(row.hasNews);
    };
    check(FavoriteSongs, SongsCollector::sharedSongsCollector().itemCount());
    check(FavoriteLists, MediaLibrary::sharedMediaLibrary().favoriteSongList());
}

// Counts must be set through here, not on the view alone, since checkFavorites() compares with the
// stored number.
void MyHomeEntries::showCount(Entry entry, int count) {
    rows_[entry].count = count;
    rows_[entry].view->setCount(count);
}

// What happens while the user has the entry's screen open is no news.
void MyHomeEntries::noteNews(Entry entry) {
    // The pointer is weak, so a screen that was never opened or is gone already gives null, and
    // one without a navigation controller counts as closed. The |= keeps earlier news that the
    // user has not opened yet.
    const auto screen = rows_[entry].screen.lock();
    rows_[entry].hasNews |= !screen || !screen->sharedNavigationController();
}

// The view is told even if hasNews was false, because the music circle's mark is set without that
// flag.
void MyHomeEntries::clearNews(Entry entry) {
    rows_[entry].hasNews = false;
    rows_[entry].view->setMarked(false);
}

// The library watch calls this with its state. The hint for an empty library waits until reading
// is over, so that it does not show while songs may still be found; until then the row shows the
// work in progress.
void MyHomeEntries::showLibrary(const LibraryWatch::State &state) {
    showCount(LocalMusic, MediaLibrary::sharedMediaLibrary().localItemCount());
    rows_[LocalMusic].view->setHint(state.hasNoSongs() && !state.isReading()
                                        ? Bundle::text(QStringLiteral("No songs hint"))
                                        : state.work());
}

// The watch ends with its first answer, and begins again at the next log-in.
void MyHomeEntries::watchMusicCircle(bool watches) {
    if (!watches)
        return sharedScreens().watchCircleNews(0, nullptr);
    // The answer sets the mark directly, so an answer without news also removes an old mark.
    sharedScreens().watchCircleNews(CircleCheckSeconds, {weak(this), [this](bool hasNews) {
                                                             watchMusicCircle(false);
                                                             rows_[MusicCircle].view->setMarked(hasNews);
                                                         }});
}

// Runs when a row is chosen. The page is held weakly because it owns this view, and a strong
// pointer back would keep both alive.
void MyHomeEntries::open(Entry entry) {
    const auto page = page_.lock();
    if (!page || !page->isFront()) // the second click of a double click
        return;
    clearNews(entry);
    HomeEntries[entry].statistic();
    // This row must leave here: its screen member in the table is null, and calling through it
    // below would be undefined.
    if (entry == MusicCircle)
        return ControllerUtility::pushTimeLineFrom(page.get());
    const auto screen = (sharedScreens().*HomeEntries[entry].screen)();
    // Remembered so that noteNews() can tell whether the user is still on this screen.
    rows_[entry].screen = screen;
    page->push(screen);
    if (const auto tabs = std::dynamic_pointer_cast<TabBarFrameController>(screen);
        tabs && entry == LocalMusic)
        LibraryStateView::addTo(*tabs);
}
