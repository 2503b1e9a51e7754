/*
 * Shows the sub-lists of one online list as picture banners and opens the tapped one. Loading
 * starts once the observer is in place; the request goes out through send, and the answer returns
 * as a notice that didGetSongList checks, stores in lists_ and hands to finishLoad. The table's
 * callbacks then read lists_ by row, so row and list index are the same.
 */
#include "online-screens/lists/OMSongListController.h"

#include "online/OnlineMusicManager.h"
#include "online/ServiceAddress.h"
#include "screen-framework/ControllerUtility.h"

namespace {

class SongListTableCell : public UITableViewCell {
public:
    static constexpr double Height = 150;

    void init() override {
        UITableViewCell::init();
        setBackground({});
        setShowsSelection(false);
        picImageView_ = contentView()->add<UIImageView>({});
        picImageView_->setContentMode(ContentMode::Fill);
        picImageView_->setClipsToBounds(true);
        maskImageView_ = contentView()->add<UIImageView>({}, UIImage::named("songlist_name_background.png"));
        listTitleLable_ = contentView()->add<UILabel>({}, systemFont(17), Qt::white);
    }
    void show(const OnlineListInfoModel &list) {
        picImageView_->setImageUrl(ServiceAddress::fromReply(list.pic_url),
                                   UIImage::named("online_default_big_logo.jpg"));
        listTitleLable_->setText(list.title);
    }
    void setHighlighted(bool highlighted) override {
        UITableViewCell::setHighlighted(highlighted);
        contentView()->setAlpha(highlighted ? 0.7 : 1);
    }
    void layoutSubviews() override {
        UITableViewCell::layoutSubviews();
        // The cell is 150 high and the banner 148, which leaves a gap of 2 under each picture in
        // place of a separator. The title ends at 114 + 30 = 144, inside the banner.
        const QRectF banner(0, 0, bounds().width(), Height - 2);
        picImageView_->setFrame(banner);
        maskImageView_->setFrame(banner);
        listTitleLable_->setFrame({14, 114, banner.width() - 28, 30});
    }

private:
    std::shared_ptr<UIImageView> picImageView_;
    std::shared_ptr<UIImageView> maskImageView_;
    std::shared_ptr<UILabel> listTitleLable_;
};

} // namespace

void OMSongListController::viewDidLoad() {
    OnlineListController::viewDidLoad();
    tableView()->setRowHeight(SongListTableCell::Height);
    tableView()->setShowsSeparators(false);
    // requestForPage gives the same request whatever the page, so pulling for more would only
    // fetch these lists again.
    RaPullState::of(*tableView()).setEnablePullToLoadMore(false);
    observations_.push_back(Notices::OMMessage_GetSubSongListById.observe(
        [this](const ListsAnswer &answer) { didGetSongList(answer); }));
    startLoading();
}

void OMSongListController::send(const OnlineRequest &request) {
    OnlineMusicManager::getInstance().requestSubSongListById(request.tag);
}

// Also unasked: the charts are answered from the cache, and then afresh.
void OMSongListController::didGetSongList(const ListsAnswer &answer) {
    // Answers for other lists arrive here too. A failed one counts only while a load is running:
    // if the cache has already filled the table and the fresh request then fails, the lists stay.
    if (answer.userinfo.tag != onlineList()->list_id || (!answer.succeeded && !isLoading()))
        return;
    lists_ = answer.data;
    finishLoad(answer.succeeded);
}

CellPtr OMSongListController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<SongListTableCell>();
    cell->show(*lists_[path.row]);
    return cell;
}

void OMSongListController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    ControllerUtility::pushOnlineMusicController(this, lists_[path.row], statOrigin);
}
