#include "online-screens/video/OMMVListController.h"

#include "online-screens/video/MVPlayerController.h"
#include "online/OnlineMusicManager.h"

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
    OnlineListController::viewDidLoad();
    tableView()->setRowHeight(75);
    observations_.push_back(Notices::OMMessage_GetMVListByListId.observe([this](VideosAnswer answer) {
        answer.allpage = answer.allpage.value_or(INT_MAX); // untold: until a page is empty
        takePage(answer, videos_);
    }));
    startLoading();
}

void OMMVListController::send(const OnlineRequest &request) {
    OnlineMusicManager::getInstance().requestMVListById(request.tag, request.page);
}

void OMMVListController::finishLoad(bool succeeded) {
    videos_.removeIf(
        [](const MVItemModel &video) { return video.url_low.isEmpty() && video.url_high.isEmpty(); });
    OnlineListController::finishLoad(succeeded);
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
