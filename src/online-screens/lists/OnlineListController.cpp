/*
 * Runs the loads of a paged list around a single awaited request. loadPage drops the old request,
 * stores the new one and sends it; an answer comes in through takePage, a failure through the
 * observers set here, and both end in finishLoad, which clears the wait and brings rows, overlay,
 * foot and pull strip up to date. Leaving the screen cancels the request but keeps it, so that
 * coming back asks for the same page.
 */
#include "online-screens/lists/OnlineListController.h"

#include "online/OnlineMusicManager.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

Service serviceOfSongs(const OnlineListInfoModel &list) {
    switch (list.type) {
    case OnlineListType::Singer:
        return Service::Search;
    case OnlineListType::RadioChannel:
        return Service::Radio;
    case OnlineListType::Album:
        return Service::Songs;
    default:
        return Service::Lists;
    }
}

// Tells loadPage whose address has to be set before it sends anything. A ListSongs request must
// carry its list, which is dereferenced here.
Service serviceAskedBy(const OnlineRequest &request) {
    switch (request.requestType) {
    case RequestType::Plaza:
        return Service::Plaza;
    case RequestType::SongSearch:
    case RequestType::AlbumSearch:
        return Service::Search;
    case RequestType::UrlLists:
        return Service::Songs;
    case RequestType::ListSongs:
        return serviceOfSongs(*request.onlinelist);
    default:
        return Service::Lists;
    }
}

} // namespace

void OnlineListController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    if (nonInbuilt)
        setFooterViewAsDefault();
    // Made before the load states are touched: showLoadState ends in setupLoadStateViewFrame,
    // which reads this label's height.
    footTip_ = make<UILabel>({0, 0, 0, 52}, systemFont(14), colors().secondaryText, Alignment::Center);
    setContentLoadDelegate(*contentView(), weak(this));
    setContentTip(*contentView(), emptyTip(), LoadState::EmptyPage);
    showLoadState(LoadState::Loaded);
    auto &pull = RaPullState::of(*tableView());
    pull.setPullStateDelegate(weak(this));
    pull.setEnablePullToLoadMore(true);

    using namespace Notices;
    for (const auto &failure :
         {OMMessage_GetPlazaFailed, OMMessage_GetSubSongListByIdFailed, OMMessage_GetSingerListByTypeFailed,
          OMMessage_GetSearchResultNotFound, OMMessage_GetUrlListBySongIdsFailed,
          OMMessage_GetMVListByListIdFailed, OMMessage_OnlyWIFIModeWithoutWIFI})
        observations_.push_back(failure.observe([this](const OnlineRequest &request) {
            // The notices are shared, so another request's failure must not end this load.
            if (awaits(request))
                finishLoad(false);
        }));
}

void OnlineListController::viewWillAppear(bool animated) {
    NBaseListController::viewWillAppear(animated);
    // The flag is set only while awaited_ holds a request and is cleared along with it, so
    // awaited_ can be read here.
    if (isInterrupted_)
        loadPage(awaited_->page);
}

void OnlineListController::viewWillDisappear(bool animated) {
    interrupt();
    NBaseListController::viewWillDisappear(animated);
}

void OnlineListController::reloadViewWhenThemeChanged() {
    NBaseListController::reloadViewWhenThemeChanged();
    footTip_->setTextColor(colors().secondaryText);
    reloadTable();
}

NavigationItemPtr OnlineListController::navigationBarDescription() {
    return defaultNavigationDescription(onlineList_->title);
}

QString OnlineListController::emptyTip() const {
    return Bundle::text("nothing loaded");
}

void OnlineListController::interrupt() {
    // The exchange lets a request be cancelled once only: after viewWillDisappear the flag is
    // true, and the loadPage of the next viewWillAppear passes through here without a second
    // cancel.
    if (awaited_ && !std::exchange(isInterrupted_, true))
        OnlineMusicManager::getInstance().cancelRequest(*awaited_);
}

void OnlineListController::loadPage(int page) {
    // Has to come before the reset below, as it cancels what awaited_ still holds.
    interrupt();
    const auto request = requestForPage(page);
    awaited_.reset();
    isInterrupted_ = false;
    showFootTip({});
    // On this return and the next one awaited_ stays empty, so the list doesn't count as loading
    // and a later pull may ask again.
    if (!request)
        return showLoadState(LoadState::Loaded);
    if (!ServiceAddress::isSet(serviceAskedBy(*request)))
        return showLoadState(LoadState::NoService);
    // First: an answer from the cache comes inside the call.
    awaited_ = request;
    // Only an empty list is covered; rows that are there stay in sight while a further page loads.
    if (itemCount() == 0)
        showLoadState(LoadState::Loading);
    // Passes the local copy, not *awaited_: an answer inside the call resets awaited_, and a
    // reference into it would then be dead.
    send(*request);
}

void OnlineListController::willPullToLoadMore() {
    if (!hasMore())
        RaPullState::of(*tableView()).pullToLoadMoreEnded(totalTip());
    else if (!awaited_) // else the strip ends with that one
        loadPage(pages_.next());
}

// Starts again from the first page, even when a later page was the one held back.
void OnlineListController::didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) {
    if (goesOn)
        startLoading();
}

// takePage has already stored the rows and the page count, so itemCount and hasMore tell the new
// state here.
void OnlineListController::finishLoad(bool succeeded) {
    awaited_.reset();
    isInterrupted_ = false;
    const bool isEmpty = itemCount() == 0;
    showLoadState(LoadState::Loaded); // brings back what a failure has hidden
    reloadTable();

    // With rows and more to come, a success shows this tip in the strip only, while a failure also
    // puts it under the rows. After the last page totalTip stands in both.
    const QString tip = isEmpty ? emptyTip() : hasMore() ? Bundle::text("Pull up to load more") : totalTip();
    // The strip fades at once: what is worth reading stays under the rows.
    showFootTip(isEmpty || (succeeded && hasMore()) ? QString() : tip);
    if (isEmpty)
        showLoadState(succeeded ? LoadState::EmptyPage : LoadState::NetworkDisabled);
    auto &pull = RaPullState::of(*tableView());
    pull.loadingFinished(succeeded, PullType::Refresh);
    pull.loadingFinished(succeeded, PullType::LoadMore, tip);
    // Comes after loadingFinished, so that the strip is left in its ended state.
    if (!hasMore())
        pull.pullToLoadMoreEnded(tip);
}

void OnlineListController::showFootTip(const QString &tip) {
    footTip_->setText(tip);
    tableView()->setFooterView(tip.isEmpty() ? nullptr : footTip_);
}

void OnlineListController::showLoadState(LoadState state) {
    setContentLoadState(*contentView(), state);
    setupLoadStateViewFrame();
}

void OnlineListController::setNeedSetContentInset() {
    NBaseListController::setNeedSetContentInset();
    // Before viewDidLoad there is no label to measure and no overlay to place.
    if (footTip_)
        setupLoadStateViewFrame();
}

void OnlineListController::setupLoadStateViewFrame() {
    const auto header = tableView()->hidden() ? nullptr : tableView()->headerView();
    const auto area = freeArea().adjusted(0, header ? header->frame().height() : 0, 0, 0);
    // The overlay needs at least the foot label's 52 points. With 600 free and a header of 560
    // only 40 remain, so its words move to the foot and the cover is taken away. In the Loaded
    // state there are no words to move.
    if (area.height() >= footTip_->frame().height() || contentLoadState(*contentView()) == LoadState::Loaded)
        return adjustLoadStateFrame(*contentView(), area);
    // A long description leaves it no room: its words stand under that.
    showFootTip(contentStateTip(*contentView()));
    singleContentLoadView(*contentView()).removeCover();
}
