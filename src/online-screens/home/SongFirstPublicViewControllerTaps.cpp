// What the posters and the tiles of the online home open.

#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "online-screens/home/MoreNewSongsController.h"
#include "online-screens/home/OMSongGridController.h"
#include "online-screens/home/SongFirstPublicViewController.h"
#include "online/CachedAnswers.h"
#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/RaWebViewController.h"
#include "screen-framework/SharedScreens.h"

namespace {

void recordHomePage(const QString &page, const SingleStatCollector::Details &details = {}) {
    SingleStatCollector::showPage(page, QStringLiteral("find_music"), details);
}

} // namespace

void SongFirstPublicViewController::didSelectItem(FocusImageFrame &, const FocusImageItem &item) {
    // value() gives a default poster when the tag is outside the list, where at() would be out of
    // bounds.
    const auto poster = posters_.value(item.tag);
    if (poster.descriptionString.isEmpty()) // also for an address that is not one of the web
        return;
    // descriptionString has two uses: for a WebPage poster it is the address to load, for the
    // other types it is what popDetailPage() gets.
    if (poster.posterType != MusicCirclePoster::WebPage)
        return ControllerUtility::popDetailPage(this, poster.descriptionString, QStringLiteral("home_top"));
    const auto page = make<RaWebViewController>();
    page->requestURLString = poster.descriptionString;
    page->hideOpenInSafari = true;
    page->isGestureView = true;
    push(page);
}

// Posters has no branch here, because its taps come through the FocusImageFrame overload.
void SongFirstPublicViewController::didSelectItem(UICollectionView &grid, IndexPath path) {
    grid.deselectItem(path, false);
    if (path.section == FirstPublics)
        openFirstPublic(path);
    else if (path.section == Rank)
        openRank(path);
    else if (path.section == Categories)
        openCategory(path.row);
}

// The "more" tile opens the longer list. A song opens its post, and one without a messageID does
// nothing when tapped.
void SongFirstPublicViewController::openFirstPublic(IndexPath path) {
    const auto origin = QStringLiteral("first_publish");
    // This test has to come before firstPublics_.at(): the "more" tile's row has no song of its
    // own.
    if (!showsEntry(path)) {
        openScreen(make<MoreNewSongsController>(), origin);
        recordHomePage(QStringLiteral("first_publish_more"));
    } else if (const QString post = firstPublics_.at(path.row).messageID; !post.isEmpty()) {
        ControllerUtility::popDetailPage(this, post, origin);
    }
}

// A chart opens as a list of songs. The "more" tile has no list, so one is made up here with the
// id ChartsId and shown as a grid of all charts.
void SongFirstPublicViewController::openRank(IndexPath path) {
    const auto origin = QStringLiteral("rank");
    if (showsEntry(path))
        return openList(topPopularSongs_.at(path.row), origin);
    const auto charts = std::make_shared<OnlineListInfoModel>();
    charts->title = Bundle::text("Follow Rank");
    charts->list_id = CachedAnswers::ChartsId;
    charts->style = 5; // tiles
    openScreen(make<OMSongGridController>(charts), origin);
    recordHomePage(QStringLiteral("rank_more"));
}

// Row 0 opens the timeline instead of a song list and is recorded with the fixed message "0". Row
// 1 and above go through openList(), which records the list's own id and title.
void SongFirstPublicViewController::openCategory(int row) {
    const auto origin = QStringLiteral("category");
    const auto category = subgridOfMusicClassification_.at(row);
    if (row > 0)
        return openList(category, origin);
    openScreen(sharedScreens().timeline({.exposedContentType = 1, .exposedTitle = category->title}), origin);
    recordHomePage(origin, {.message = QStringLiteral("0"), .message2 = QStringLiteral("小编推荐")});
}

// The visit is recorded under the list's id and title, while the origin goes along twice: as the
// recorded page and to the controller that is pushed.
void SongFirstPublicViewController::openList(const OnlineListPtr &list, const QString &origin) {
    recordHomePage(origin, {.message = QString::number(list->list_id), .message2 = list->title});
    ControllerUtility::pushOnlineMusicController(this, list, origin);
}

void SongFirstPublicViewController::openScreen(const ScreenPtr &screen, const QString &origin) {
    // This keeps a null screen from being dereferenced below.
    if (!screen)
        return;
    // Set before the push, so that the screen already knows its origin when it is shown.
    screen->statOrigin = origin;
    push(screen);
}
