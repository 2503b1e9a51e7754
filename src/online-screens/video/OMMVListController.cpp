#include "online-screens/video/OMMVListController.h"

#include "online-screens/video/MVPlayerController.h"
#include "online/OnlineMusicManager.h"
#include "online/ServiceAddress.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

class MVListCell : public UITableViewCell {
public:
    MVListCell() : UITableViewCell(Subtitle) {}

    void init() override {
        UITableViewCell::init();
        picture_ = contentView()->add<UIImageView>({12, 10, 98, 55});
        picture_->setContentMode(ContentMode::Fill);
        picture_->setClipsToBounds(true);
        picture_->setCornerRadius(4);
        textLabel().setFont(systemFont(17));
        detailTextLabel().setFont(systemFont(14));
        setSelectedBackgroundView(make<UIView>({}));
    }

    void show(const MVItemModel &video, const SkinColors &colors) {
        textLabel().setText(video.mv_name);
        textLabel().setTextColor(colors.text);
        detailTextLabel().setText(video.singer);
        detailTextLabel().setTextColor(colors.secondaryText);
        selectedBackgroundView()->setBackground(colors.selectedGround);
        picture_->setBackground(colors.controlGround);
        picture_->setImageUrl(QUrl(video.pic_url));
    }

    void layoutSubviews() override {
        UITableViewCell::layoutSubviews();
        const double left = picture_->frame().right() + 12, width = bounds().width() - left - 12;
        textLabel().setFrame({left, 13, width, 26});
        detailTextLabel().setFrame({left, 39, width, 22});
    }

private:
    std::shared_ptr<UIImageView> picture_;
};

} // namespace

void OMMVListController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    setFooterViewAsDefault();
    tableView()->setRowHeight(75);
    setContentLoadDelegate(*contentView(), weak(this));
    if (!ServiceAddress::isSet(Service::Lists))
        return setContentLoadState(*contentView(), LoadState::NoService);
    RaPullState::of(*tableView()).setPullStateDelegate(weak(this));

    answers_.push_back(Notices::OMMessage_GetMVListByListId.observe(
        [this](const VideosAnswer &answer) { didGetMVList(answer); }));
    answers_.push_back(
        Notices::OMMessage_GetMVListByListIdFailed.observe([this](const OnlineRequest &request) {
            if (awaits(request))
                didFail(LoadState::NetworkDisabled);
        }));
    answers_.push_back(
        Notices::OMMessage_OnlyWIFIModeWithoutWIFI.observe([this](const OnlineRequest &request) {
            if (awaits(request))
                didFail(LoadState::NoWiFi);
        }));
    requestNextPage();
}

void OMMVListController::requestNextPage() {
    if (std::exchange(isLoading_, true))
        return;
    if (videos_.isEmpty())
        setContentLoadState(*contentView(), LoadState::Loading);
    OnlineMusicManager::getInstance().requestMVListById(onlineList_->list_id, pagesShown_ + 1);
}

bool OMMVListController::awaits(const OnlineRequest &request) const {
    return isLoading_ && request.requestType == RequestType::MVList && request.tag == onlineList_->list_id &&
           request.page == pagesShown_ + 1;
}

void OMMVListController::didGetMVList(const VideosAnswer &answer) {
    if (!awaits(answer.userinfo))
        return;
    isLoading_ = false;
    ++pagesShown_;
    for (const MVItemModel &video : answer.data)
        if (!video.url_low.isEmpty() || !video.url_high.isEmpty())
            videos_.append(video);
    setContentLoadState(*contentView(), videos_.isEmpty() ? LoadState::EmptyPage : LoadState::Loaded);
    tableView()->reloadData();

    auto &pull = RaPullState::of(*tableView());
    if (pull.enablePullToLoadMore())
        pull.loadingFinished(true, PullType::LoadMore);
    pull.setEnablePullToLoadMore(!answer.data.isEmpty() && pagesShown_ < answer.allpage.value_or(INT_MAX));
}

void OMMVListController::didFail(LoadState state) {
    isLoading_ = false;
    if (videos_.isEmpty())
        setContentLoadState(*contentView(), state);
    else
        RaPullState::of(*tableView()).loadingFinished(false, PullType::LoadMore);
}

CellPtr OMMVListController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<MVListCell>();
    cell->show(videos_[path.row], colors());
    return cell;
}

void OMMVListController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    const MVItemModel &video = videos_[path.row];
    MVPlayerController::watch({video.url_high.isEmpty() ? video.url_low : video.url_high}, 0, video.mv_name);
}
