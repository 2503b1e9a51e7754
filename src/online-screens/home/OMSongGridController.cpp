/*
 * Shows the lists found under onlineList_, whose type decides what is asked for. request()
 * describes that question, and the same value picks the service, cancels an earlier attempt and
 * recognises the answer. Answers and failures arrive as notices and meet in takeLists, which fills
 * contentArray_ and redraws. The observers must be in place before the first request, because a
 * cached answer comes inside the call.
 */
#include "online-screens/home/OMSongGridController.h"

#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "online-screens/home/ImageCollectionCell.h"
#include "online/CachedAnswers.h"
#include "online/OnlineMusicManager.h"
#include "online/ServiceAddress.h"
#include "platform/core/ApplicationNotices.h"
#include "screen-framework/ControllerUtility.h"

void OMSongGridController::viewDidLoad() {
    OnlineTilesController::viewDidLoad();
    using namespace Notices;
    // All four kinds are observed whatever the type of this list; takeLists sorts out what belongs
    // here.
    for (const auto &notice : {OMMessage_GetSubSongListById, OMMessage_GetFMChannelList,
                               OMMessage_GetFMRadioList, OMMessage_GetIndexList})
        observations_.push_back(notice.observe([this](const ListsAnswer &answer) { takeLists(answer); }));
    // A failure brings only its request. Wrapped in an otherwise empty answer, it takes the same
    // path as a success.
    for (const auto &failure : {OMMessage_GetSubSongListByIdFailed, OMMessage_GetFMRadioListFailed,
                                OMMessage_OnlyWIFIModeWithoutWIFI})
        observations_.push_back(
            failure.observe([this](const OnlineRequest &failed) { takeLists({failed}); }));

    if (onlineList_->list_id == CachedAnswers::ChartsId ||
        onlineList_->type == OnlineListType::CategoryIndex) {
        observeInvalidIP();
        observations_.push_back(WillEnterForeground.observe([this] {
            // On return to the foreground a screen that has tiles keeps them; an empty one tries
            // again.
            if (contentArray_.isEmpty())
                requestRemoteData();
        }));
    }
    requestRemoteData();
}

NavigationItemPtr OMSongGridController::navigationBarDescription() {
    return defaultNavigationDescription(onlineList_->title);
}

OnlineRequest OMSongGridController::request() const {
    switch (onlineList_->type) {
    case OnlineListType::CategoryIndex:
        return {RequestType::IndexList};
    case OnlineListType::RadioChannel:
        return {RequestType::ChannelList, onlineList_->list_id};
    case OnlineListType::RadioTag:
        return {RequestType::RadioList, onlineList_->list_id};
    // The remaining types, the charts among them, are asked for by their id alone.
    default:
        return {RequestType::SubLists, onlineList_->list_id};
    }
}

void OMSongGridController::requestRemoteData() {
    using enum RequestType;
    // Channels and radio lists come from the radio service, all else from the service for lists,
    // so one may be set while the other is not.
    const auto type = request().requestType;
    if (!ServiceAddress::isSet(type == ChannelList || type == RadioList ? Service::Radio : Service::Lists))
        return showLoadState(LoadState::NoService);

    auto &service = OnlineMusicManager::getInstance();
    service.cancelRequest(request()); // not all of its type: another screen may wait for one of them
    if (contentArray_.isEmpty())      // first: an answer from the cache comes inside the call
        showLoadState(LoadState::Loading);
    if (type == IndexList)
        service.requestIndexList();
    else if (type == ChannelList)
        service.requestFMChannelList(*onlineList_);
    else if (type == RadioList)
        service.requestFMRadioList(onlineList_->list_id);
    else
        service.requestSubSongListById(onlineList_->list_id);
}

void OMSongGridController::takeLists(const ListsAnswer &answer) {
    // The notices reach each open screen of this kind, so an answer to another question must not
    // replace these tiles.
    if (answer.userinfo != request())
        return;
    // A failure keeps the old entries: with 20 tiles on screen it changes nothing visible, with
    // none it brings up the overlay below.
    if (answer.succeeded)
        contentArray_ = answer.data;
    showLoadState(LoadState::Loaded); // brings back what a failure has hidden
    if (contentArray_.isEmpty())
        showLoadState(answer.succeeded ? LoadState::EmptyPage : LoadState::NetworkDisabled);
    applayGridScheme();
}

ItemPtr OMSongGridController::cellForItem(UICollectionView &grid, IndexPath path) {
    const auto tile = grid.dequeue<ImageCollectionCell>();
    // Entries are dereferenced unchecked, so contentArray_ must hold no null pointers.
    tile->setGridCellContentWithInfoModel(*contentArray_.at(path.row));
    return tile;
}

void OMSongGridController::didSelectItem(UICollectionView &grid, IndexPath path) {
    grid.deselectItem(path, false);
    // A copy of the pointer, which keeps the entry alive even if a new answer replaces
    // contentArray_ meanwhile.
    const auto entry = contentArray_.at(path.row);
    ControllerUtility::pushOnlineMusicController(this, entry, statOrigin);
    if (statOrigin == u"rank")
        SingleStatCollector::showPage(statOrigin, statModule(),
                                      {.message = QString::number(entry->list_id), .message2 = entry->title});
}
