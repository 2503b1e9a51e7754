/*
 * Shows the stored list first, then asks the service for a new one when the screen loads, when the
 * program returns to the foreground and when the user taps to refresh. Replies, failures and
 * requests that don't start all end in showList(), which keeps the old list if nothing came.
 * Visits and taps are reported to a click log by a separate request, whose outcome nothing waits
 * for.
 */
#include "shell/settings/RecommendController.h"

#include "foundation/statistics/UsageAnalytics.h"
#include "online/ServiceAddress.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "platform/net/HttpRequest.h"
#include "platform/ui/window/Application.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

class RecommTableCell : public UITableViewCell {
public:
    static constexpr double Height = 77;

    void show(const RecommendAppItem &item, const SkinColors &colors, bool isOdd) {
        setBackground(isOdd ? colors.controlGround : colors.ground);
        imageView().setImageUrl(item.iconURL, UIImage::named("null.png"));
        textLabel().setText(item.appName);
        textLabel().setFont(systemFont(16));
        textLabel().setTextColor(colors.text);
        detailTextLabel().setText(item.appIntro);
        detailTextLabel().setFont(systemFont(12));
        detailTextLabel().setTextColor(colors.secondaryText);
        detailTextLabel().setNumberOfLines(2);
    }

    void layoutSubviews() override {
        // The base class lays out first, so that the frames below have the last word.
        UITableViewCell::layoutSubviews();
        // Leaves 80 on the left for the icon and 12 on the right: in a cell 320 wide the texts get
        // 228 and end at 308.
        const double width = bounds().width() - 92;
        imageView().setFrame({12, 10, 57, 57});
        textLabel().setFrame({80, 9, width, 22});
        detailTextLabel().setFrame({80, 31, width, 38});
    }
};

} // namespace

void RecommendController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    tableView()->setShowsSeparators(false);
    tableView()->setRowHeight(RecommTableCell::Height);
    // Without an address the screen ends here: no list is read, no request sent and no notice
    // observed.
    if (!ServiceAddress::isSet(Service::RecommendedApps))
        return setContentLoadState(*contentView(), LoadState::NoService);
    setContentLoadDelegate(*contentView(), weak(this));
    setContentLoadState(*contentView(), LoadState::Loaded);
    // Must come before the request, which sends the stored version and shows the loading state
    // only if this list is empty.
    list_ = RecommendCache::read();
    recommendAdClick(Query().add("type", "recommend"));
    requestForRecommandSoftware();
    // The observation is kept in a member because its function uses this controller.
    foreground_ = Notices::WillEnterForeground.observe([this] { requestForRecommandSoftware(); });
}

NavigationItemPtr RecommendController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Application"));
}

void RecommendController::requestForRecommandSoftware() {
    // A request still on its way gives way to the new one, as returning to the program and tapping
    // to refresh can follow each other quickly.
    if (listRequest_)
        listRequest_->cancel();
    listRequest_ = HttpRequest::create(ServiceAddress::url(
        Service::RecommendedApps, "/market-api/ios/recommend?" + ServiceAddress::segment(list_.version)));
    listRequest_->finished = {
        weak(this),
        [this](HttpRequest &answered) { showList(RecommendAppItem::fromReply(answered.answer().body)); }};
    // An empty list stands for failure, the same as fromReply() gives for a reply without success.
    listRequest_->failed = {weak(this), [this](HttpRequest &) { showList({}); }};
    // If the request can't start, showList() settles the state at once. The loading state appears
    // only with nothing to show; over a stored list the request goes unseen.
    if (!listRequest_->start())
        showList({});
    else if (list_.items.isEmpty())
        setContentLoadState(*contentView(), LoadState::Loading);
}

void RecommendController::showList(const QList<RecommendAppItem> &fetched) {
    // An empty result leaves the list, the file and the table as they were.
    if (!fetched.isEmpty()) {
        // Replaces the version too: the new list carries an empty one, which write() leaves out.
        list_ = {{}, fetched};
        list_.write();
        tableView()->reloadData();
    }
    // Reports the network only when there are neither new nor old items: a failed refresh over
    // five stored ones still counts as loaded.
    setContentLoadState(*contentView(),
                        list_.items.isEmpty() ? LoadState::NetworkDisabled : LoadState::Loaded);
}

void RecommendController::recommendAdClick(Query click) {
    if (!ServiceAddress::isSet(Service::ClickLog))
        return;
    // One click request runs at a time, and a later click replaces an earlier one that is
    // unfinished.
    if (clickRequest_)
        clickRequest_->cancel();
    clickRequest_ = HttpRequest::create(ServiceAddress::url(
        Service::ClickLog, "/iostj/index.html", click.add("project", "ios_tj_v1").addCommonParameters()));
    clickRequest_->start();
}

CellPtr RecommendController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<RecommTableCell>();
    cell->show(list_.items.at(path.row), colors(), path.row % 2 == 1);
    return cell;
}

void RecommendController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    const auto item = list_.items.at(path.row);
    usageAnalytics().count("recommend_self", item.appName, 1);
    // The order counts from 1, so the row at index 0 is sent as 1.
    recommendAdClick(Query()
                         .add("type", "ad")
                         .add("adid", item.adid)
                         .add("adname", item.appName)
                         .add("order", path.row + 1));
    Application::openUrl(item.appURL);
}
