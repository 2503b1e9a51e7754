/*
 * Looks up a fixed set of songs by id, lists those that the service found and starts downloads for
 * all of them from a bar above the table. The ids go out in a single request, and the answer comes
 * back as a notice, which didGetSongInfos() filters before showing it. Reloading the table also
 * decides whether the bar is there.
 */
#include "online-screens/lists/IdsSongsController.h"

#include "downloads/DownloadQuality.h"
#include "online-screens/lists/UserDownloads.h"
#include "online/OnlineMusicManager.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"

namespace {

OnlineListPtr listOfNoKind() {
    const auto list = std::make_shared<OnlineListInfoModel>();
    list->type = -1;
    return list;
}

} // namespace

// Ids beyond MostSongs are dropped: of 250 only the first 200 are kept. mid() copes with shorter
// lists.
IdsSongsController::IdsSongsController(const QList<int> &songIds)
    : OMSongsController(listOfNoKind()), songIds_(songIds.mid(0, MostSongs)) {}

void IdsSongsController::viewDidLoad() {
    // Observed before the base class sets itself up, so that an answer to a request begun there is
    // not missed.
    observations_.push_back(Notices::OMMessage_GetUrlListBySongIds.observe(
        [this](const QMap<int, OnlineMusicInfoModel> &found) { didGetSongInfos(found); }));
    OMSongsController::viewDidLoad();
    RaPullState::of(*tableView()).setEnablePullToLoadMore(false);
}

// The request's contents are not needed, since songIds_ says everything.
void IdsSongsController::send(const OnlineRequest &) {
    OnlineMusicManager::getInstance().requestDownloadUrlBySongIds(songIds_);
}

void IdsSongsController::didGetSongInfos(const QMap<int, OnlineMusicInfoModel> &found) {
    // The notice carries no request to compare with, so an answer counts only while this screen is
    // loading, and only its songs with a wanted id are taken.
    if (!isLoading())
        return;
    QList<OnlineMusicInfoModel> wanted;
    // A QMap is walked in key order, so the songs follow the map's keys and not the order of
    // songIds_.
    for (const auto &song : found)
        if (songIds_.contains(song.song_id))
            wanted.append(song);
    showSongs(wanted);
}

void IdsSongsController::reloadTable() {
    tableView()->setHeaderView(songs().isEmpty() ? nullptr : makeDownloadAllBar());
    OMSongsController::reloadTable();
}

ViewPtr IdsSongsController::makeDownloadAllBar() {
    const auto bar = make<UIButton>({0, 0, tableView()->bounds().width(), 48});
    bar->setTitle(Bundle::text("下载全部"));
    bar->titleLabel().setFont(systemFont(16));
    bar->setTitleColor(colors().accent);
    bar->setTitleColor(colors().secondaryText, ControlState::Highlighted);
    bar->addTarget(weak(this), [this](UIControl &) { downloadAll(); });
    // The line fills the lowest point of the bar, from 47 to 48, and stretches with its width.
    const auto line = bar->add<UIView>({0, 47, bar->bounds().width(), 1});
    line->setAutoresizing(Flexible::Width);
    line->setBackground(tableView()->separatorColor());
    return bar;
}

void IdsSongsController::downloadAll() {
    // With the bar gone first, there is nothing left to tap a second time.
    tableView()->setHeaderView(nullptr);
    UserDownloads::start(UserDownloads::batchOf(songs(), DownloadQuality::getAutoDownType(), {}).tasks);
    closeMyself();
}
