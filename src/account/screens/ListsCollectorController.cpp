/*
 * Keeps a table in step with the collected lists and with the user's session. followUser starts
 * over after a log-in, a log-out or a refresh, and either loads or shows a page that says why
 * there is nothing. loadCurPage asks the collector for the lists, and showLists or showNoLists
 * then sets rows, foot and pull control together. Replacing loading_ cuts off an earlier load, and
 * curPageIdx_ affects only the foot.
 */
#include "account/screens/ListsCollectorController.h"

#include "account/RaUser.h"
#include "account/favourites/FavouritesSync.h"
#include "account/favourites/ListCollector.h"
#include "foundation/text/Format.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/SharedScreens.h"
#include "themes/ThemeManage.h"
#include "ui-kit/cells/ListCellLook.h"
#include "ui-kit/cells/TableCell.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

QString textWithCount(const char *key, int count) {
    return stringWithFormat(Bundle::text(key), {QString::number(count)});
}

} // namespace

void ListsCollectorController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    tableView()->setRowHeight(64);
    count_ = make<UILabel>({0, 0, 0, 52}, systemFont(14), colors().secondaryText, Alignment::Center);
    RaPullState::of(*tableView()).setPullStateDelegate(weak(this));
    setContentLoadDelegate(*contentView(), weak(this));
    setContentTip(*contentView(), Bundle::text("点击红心，把喜欢的歌单收藏于此"), LoadState::EmptyPage);
    setContentTip(*contentView(), Bundle::text("Collect After Synchronize"), LoadState::NeedLogin);
    setNeedSetContentInset();
    for (const auto &notice : {Notices::LoginSucceed, Notices::RaUserLogout})
        observations_.push_back(notice.observe([this] { followUser(); }));
    observations_.push_back(Notices::ListCollectionChanged.observe([this] {
        // A change to the collection while logged out must not replace the page that asks for a
        // log-in.
        if (RaUser::currentActiveUser().isLoggedIn())
            loadCurPage();
    }));
    // The notices only tell of later changes, so the present state is taken up by hand. It comes
    // last because showLists writes to count_.
    followUser();
}

void ListsCollectorController::viewDidAppear(bool animated) {
    NBaseListController::viewDidAppear(animated);
    FavouritesSync::shared().pull();
}

void ListsCollectorController::reloadViewWhenThemeChanged() {
    NBaseListController::reloadViewWhenThemeChanged();
    loadThemeElementsForLoadStateView(*contentView());
    // The label got its colour once, when it was made, and has to be given the new theme's.
    count_->setTextColor(colors().secondaryText);
}

void ListsCollectorController::setNeedSetContentInset() {
    NBaseListController::setNeedSetContentInset();
    // The load view isn't there at every layout, and without one there is nothing to move.
    if (subviewKindOfContentLoadView(*contentView()))
        adjustLoadStateFrame(*contentView(), freeArea());
}

// Loading

void ListsCollectorController::followUser() {
    curPageIdx_ = 0;
    if (RaUser::currentActiveUser().isLoggedIn())
        return loadCurPage();
    // With no account service set up a log-in couldn't work, so the page doesn't offer one.
    showNoLists(ServiceAddress::isSet(Service::Account) ? LoadState::NeedLogin : LoadState::NoService);
}

void ListsCollectorController::loadCurPage() {
    auto &collector = ListCollector::defaultCollector();
    // An empty collection is known here already and needs no request.
    if (collector.itemCount() == 0)
        return showNoLists(LoadState::EmptyPage);
    // Rows from an earlier load stay in sight while the new one runs; the loading page is only for
    // an empty table.
    if (rowsInfo_.isEmpty())
        setContentLoadState(*contentView(), LoadState::Loading);
    // The callback below is bound to this new token. An answer to an earlier load, bound to the
    // one replaced here, can't overwrite the newer rows.
    loading_ = {};
    collector.listsCollectionToIndex(collector.itemCount(),
                                     {loading_, [this](bool succeeded, const QList<OnlineListPtr> &lists) {
                                          showLists(succeeded, lists);
                                      }});
}

void ListsCollectorController::showLists(bool succeeded, const QList<OnlineListPtr> &lists) {
    // A failed load may still bring some lists, and those are shown. Only a failure with none gets
    // the network page.
    if (!succeeded && lists.isEmpty())
        return showNoLists(LoadState::NetworkDisabled);
    rowsInfo_ = lists;
    setContentLoadState(*contentView(), LoadState::Loaded);
    tableView()->reloadData();

    // A failed load can be pulled for again; else the foot has the count for good.
    const bool offersMore = hasMorePages() || !succeeded;
    auto &pull = RaPullState::of(*tableView());
    // The control is switched on before loadingFinished and switched off only after it, so that a
    // pull under way is ended before its control goes.
    if (offersMore && !pull.enablePullToLoadMore())
        pull.setEnablePullToLoadMore(true);
    pull.loadingFinished(succeeded, PullType::LoadMore,
                         succeeded ? Bundle::text("Pull up to load more") : QString());
    if (!offersMore)
        pull.setEnablePullToLoadMore(false);
    count_->setText(textWithCount("Count Collect Lists", ListCollector::defaultCollector().itemCount()));
    // The count and the pull control share the foot, so the count appears only when there is
    // nothing left to pull for.
    tableView()->setFooterView(offersMore ? nullptr : count_);
}

void ListsCollectorController::showNoLists(LoadState why) {
    // Drops a load that is still running; its late answer would fill the table again after a
    // log-out.
    loading_ = {};
    rowsInfo_.clear();
    tableView()->setFooterView(nullptr);
    RaPullState::of(*tableView()).setEnablePullToLoadMore(false);
    tableView()->reloadData();
    setContentLoadState(*contentView(), why);
}

bool ListsCollectorController::hasMorePages() const {
    // With 25 lists the pages 0 and 1 have more after them (10 and 20 are below 25) and page 2 has
    // not (30). With exactly 20, page 1 is the last.
    return (curPageIdx_ + 1) * ListsPerPage < ListCollector::defaultCollector().itemCount();
}

void ListsCollectorController::willPullToLoadMore() {
    // After a failed load on the last page the pull tries again without counting past the end.
    if (hasMorePages())
        ++curPageIdx_;
    loadCurPage();
}

void ListsCollectorController::didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) {
    if (goesOn)
        followUser();
}

void ListsCollectorController::shouldLogin() {
    ControllerUtility::popLoginController();
}

// Rows

CellPtr ListsCollectorController::cellForRow(UITableView &table, IndexPath path) {
    const auto &list = *rowsInfo_[path.row];
    const auto cell = table.dequeue<TableCell>(UITableViewCell::Subtitle);
    // A dequeued cell may have served another row, so everything that shows is set anew.
    cell->setBackground({});
    dressListCell(*cell, list.title, textWithCount("Number Of Song", list.count));
    cell->textLabel().setLineBreak(LineBreak::Middle);
    cell->imageView().setImage(currentTheme()->songListItemPanel().defaultOnlineList());
    return cell;
}

void ListsCollectorController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    // A list of a type that can't be collected has no songs screen to open from here; its row is
    // only deselected.
    if (const auto list = rowsInfo_[path.row]; ListCollector::canBeCollected(list->type))
        push(sharedScreens().onlineSongs(list));
}
