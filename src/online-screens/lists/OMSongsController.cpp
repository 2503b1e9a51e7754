/*
 * Loads an online list page by page, shows its songs and keeps the selected row in step with the
 * player. A page is requested through send and comes back as a notice; takeSongs adds it to
 * songsArray_, which feeds the rows, the play queue and the downloads. For a search, singers found
 * may fill a section before the songs, so code that handles paths compares them with
 * songSection(). A tap or the header's button starts the queue, and the player's callbacks lead to
 * markPlayingRow, which works out playingIndexPath afresh.
 */
#include "online-screens/lists/OMSongsController.h"

#include "account/favourites/SongsCollector.h"
#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "library-screens/rows/SongMarks.h"
#include "library-screens/rows/SongTableViewCell.h"
#include "look/Icons.h"
#include "online-screens/lists/OnlineAlbumInfoController.h"
#include "online-screens/lists/OnlinePictureCell.h"
#include "online-screens/lists/OnlineSonglistHeaderView.h"
#include "online/CachedAnswers.h"
#include "online/OnlineMusicManager.h"
#include "online/OnlinePlayList.h"
#include "pictures/ImageCaches.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "screen-framework/RightButtonAction.h"
#include "themes/ThemeManage.h"

namespace {

using OnlineSongCell = SongTableViewCell_iPad<OnlineSongContentView_iPad>;

// The first match wins: the charts are known by their id whatever their type, and the type of a
// singer, channel or album goes before the test for a search. Other lists show their own title.
QString barTitleOf(const OnlineListInfoModel &list, bool isSearch) {
    return list.list_id == CachedAnswers::ChartsId     ? Bundle::text("排行")
           : list.type == OnlineListType::Singer       ? Bundle::text("歌手")
           : list.type == OnlineListType::RadioChannel ? Bundle::text("分类")
           : list.type == OnlineListType::Album        ? Bundle::text("Album Info")
           : isSearch                                  ? Bundle::text("Search")
                                                       : list.title;
}

} // namespace

void OMSongsController::viewDidLoad() {
    OnlineListController::viewDidLoad();
    tableView()->setRowHeight(SongTableViewCell::usualHeight());
    tableView()->addGestureRecognizer(
        make<UIGestureRecognizer>(UIGestureRecognizer::LongPress, weak(this),
                                  [this](UIGestureRecognizer &press) { longPressed(press); }));
    configTableHeaderView();

    observations_.push_back(Notices::OMMessage_GetOnlineListSongsResult.observe(
        [this](const SongsAnswer &answer) { takeSongs(answer); }));
    // The singers have to be set before takeSongs, because they decide which section holds the
    // songs. Page 1 replaces them even with none; a later page without singers leaves those of
    // page 1 standing.
    observations_.push_back(Notices::OMMessage_GetSearchResult.observe([this](const SearchAnswer &answer) {
        if (awaits(answer.userinfo) && (answer.userinfo.page == 1 || !answer.singer.isEmpty()))
            searchedSingers_ = answer.singer;
        takeSongs(answer);
    }));
    observeCollections();
    addPlayStateNotification();

    // Comes after the observers and the header, since an overriding screen may call showSongs from
    // here at once. In that case playingIndexPath can already be set, and the list opens with the
    // playing song in the middle.
    initSongList();
    if (playingIndexPath)
        tableView()->selectRow(*playingIndexPath, false, ScrollPosition::Middle);
}

void OMSongsController::viewDidLayoutSubviews() {
    OnlineListController::viewDidLayoutSubviews();
    configTableHeaderView();
}

// A batch still waiting for its last pages is given up, so its loading indicator goes and the
// choice of quality doesn't open once the user has left.
void OMSongsController::viewWillDisappear(bool animated) {
    endBatch();
    OnlineListController::viewWillDisappear(animated);
}

// The menu icon is drawn in a colour of the theme, so it is dropped and configRow makes it again
// when next needed.
void OMSongsController::reloadViewWhenThemeChanged() {
    menuImage_ = {};
    OnlineListController::reloadViewWhenThemeChanged();
}

NavigationItemPtr OMSongsController::navigationBarDescription() {
    const auto item = defaultNavigationDescription(barTitleOf(*onlineList(), isSearchTypeOnlineList()));
    if (canCollectList())
        item->setRightButtonItem(make<TVBarButtonItem>(listLoveImage(), rightButtonAction(*this)));
    return item;
}

// The header

bool OMSongsController::needShowListInfo() const {
    const auto &list = *onlineList();
    return list.type == OnlineListType::Album ||
           (!isSearchTypeOnlineList() && list.type != OnlineListType::Plaza && !list.pic_url.isEmpty());
}

// Runs again after each layout and whenever the collected lists change. The header is made on the
// first call; later calls fit its width and the auto-download switch, which is absent for a list
// that isn't collected. A header without height is taken off the table.
void OMSongsController::configTableHeaderView() {
    if (!header_) {
        header_ = make<OnlineSonglistHeaderView>({}, needShowListInfo() ? onlineList() : nullptr);
        header_->playSongList = {weak(this), [this] { onlineSongListPlaySongList(); }};
        header_->downloadSongList = {weak(this), [this] { downloadSongList(); }};
        header_->autodownSwitched = {weak(this), [this](bool on) { onlineSongListAutodownSwitch(on); }};
        header_->detailClicked = {weak(this), [this] {
                                      push(make<OnlineAlbumInfoController>(
                                          std::static_pointer_cast<OnlineAlbumInfoModel>(onlineList())));
                                  }};
    }
    header_->setFrame({0, 0, tableView()->bounds().width(), header_->frame().height()});
    header_->setAutoDownloadSwitch(showAutoDownloadSwitch() ? std::optional(autoDownWhenWifi())
                                                            : std::nullopt);
    tableView()->setHeaderView(header_->frame().height() > 0 ? header_ : nullptr);
    setupLoadStateViewFrame();
}

// Pages

bool OMSongsController::isSearchTypeOnlineList() const {
    return OnlinePlayList::isSearch(*onlineList());
}

std::optional<OnlineRequest> OMSongsController::requestForPage(int page) const {
    return OnlinePlayList::requestForPage(onlineList(), page);
}

// The text typed before a suggestion was chosen goes along with page 1 only.
void OMSongsController::send(const OnlineRequest &request) {
    auto &service = OnlineMusicManager::getInstance();
    if (request.requestType == RequestType::ListSongs)
        service.requestOnlineListSongs(request.onlinelist, request.page);
    else
        service.searchSongsWithParam({.searchString = request.search,
                                      .page = request.page,
                                      .sugg = request.page == 1 ? sugg_ : QString()});
}

// The text becomes the list's title, by which isPlayingList tells one search from another. Before
// the view is loaded this is enough, as viewDidLoad starts the first load itself. Afterwards the
// old songs and singers are cleared and the table reloaded before page 1 is asked for, so no row
// points into an emptied array.
void OMSongsController::searchAnew(const QString &text, const QString &sugg) {
    onlineList()->title = text;
    sugg_ = sugg;
    if (!isViewLoaded())
        return;
    songsArray_.clear();
    searchedSingers_.clear();
    reloadTable();
    loadPage(1);
}

void OMSongsController::takeSongs(const SongsAnswer &answer) {
    if (!takePage(answer, songsArray_))
        return;
    // With the last page in, the number of songs is known exactly and replaces the count the list
    // came with; the subtitle is refreshed after that.
    if (!hasMore())
        onlineList()->count = itemCount();
    if (header_)
        header_->showSubtitle();
    // Just the new page: the earlier ones had their turn when they arrived.
    startAutoDownWhenWifi(answer.data);
    didGetSongs(answer);
}

void OMSongsController::showSongs(const QList<OnlineMusicInfoModel> &songs) {
    songsArray_ = songs;
    finishLoad(true);
}

// Rows

int OMSongsController::numberOfRows(UITableView &, int section) {
    // Without singers songSection() is 0 and the songs are the only section; with them, section 0
    // holds the singers and section 1 the songs.
    return section == songSection() ? itemCount() : singerCount();
}

CellPtr OMSongsController::cellForRow(UITableView &table, IndexPath path) {
    if (path.section != songSection()) {
        const auto cell = table.dequeue<OnlinePictureCell>();
        cell->showSinger(*searchedSingers_[path.row]);
        return cell;
    }
    const auto cell = table.dequeue<OnlineSongCell>();
    cell->setIndex(path.row + 1);
    cell->configWithTheme(currentTheme()->songListItemPanel());
    configRow(cell->content(), path.row);
    return cell;
}

// Sets every mark anew, as the row may have shown another song before. It serves both new cells
// and refreshRows, so a mark that depends on collections or files belongs here.
void OMSongsController::configRow(OnlineSongContentView_iPad &row, int index) {
    const auto &song = songsArray_.at(index);
    const auto &icons = SongMarks::icons();
    if (menuImage_.isNull())
        menuImage_ = iconImage("more_horiz", 22, colors().secondaryText, {36, 44})
                         .saying(Bundle::text("Picture_More"));
    row.setTitleText(song.song_name);
    row.setSubTitleText(song.singer_name);
    row.setQualityImage(SongMarks::qualityImageOfOnlineBitrate(song.getMaxBitrate()));
    row.setRedHeartImage(icons.cellRedHeart);
    row.setPickCount(song.pick_count);
    row.setDownloadImage(icons.cellDownloadButton);
    row.setMvImage(song.haveMV() ? icons.cellMVImage : UIImage());
    row.setAddToListImage(menuImage_); // nothing is added to a list from here: that place opens the menu
    row.setCollectedImage(icons.cellInloveImage, icons.cellUnloveImage);
    row.setCollected(SongsCollector::sharedSongsCollector().isIncludeOnlineSongID(song.song_id));
    showFileStatus(row, song.song_id);
    giveRowActions(row, index);
    row.updateContentView();
}

OnlineSongContentView_iPad *OMSongsController::rowAt(int index) {
    const auto cell = std::dynamic_pointer_cast<OnlineSongCell>(tableView()->cellAt({songSection(), index}));
    return cell ? &cell->content() : nullptr;
}

// Rows out of sight need nothing: cellForRow configures them when they come into view.
void OMSongsController::refreshRows() {
    for (const auto path : tableView()->visibleRows())
        if (auto *row = path.section == songSection() ? rowAt(path.row) : nullptr)
            configRow(*row, path.row);
}

void OMSongsController::reloadTable() {
    OnlineListController::reloadTable();
    markPlayingRow(false);
}

// Playing

void OMSongsController::didSelect(UITableView &table, IndexPath path) {
    if (path.section != songSection()) {
        table.deselectRow(path, true);
        // The tap moved the selection to the singer, so it is given back to the song that plays.
        markPlayingRow(false);
        return push(make<OMSongsController>(searchedSingers_[path.row]));
    }
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    if (path == playingIndexPath && pausesOnTap())
        return player.play(); // or pause
    // Set before playing starts, so that findIndexPathBySongId prefers this row. With one song in
    // rows 2 and 9 and a tap on 9, the mark stays on 9 and doesn't jump to 2.
    playingIndexPath = path;
    playSongAtRow(path.row);
    if (!statOrigin.isEmpty())
        SingleStatCollector::requestListenSongFromOrigin(
            statOrigin, statModule(),
            {.message = QString::number(onlineList()->list_id), .message2 = onlineList()->title});
}

// A tap pauses only if this screen has started a queue and that queue is no shorter than the list.
// If 30 songs were queued and a further page has made the list 60, the tap plays anew with all 60.
bool OMSongsController::pausesOnTap() const {
    return !firstSelectedCell_ &&
           AuMusicPlayer::sharedMusicPlayer().playCollection().itemCount() >= itemCount();
}

void OMSongsController::playSongAtRow(int row) {
    OnlinePlayList::shared().play(songsArray_, *onlineList(), row, nextPage());
    firstSelectedCell_ = false;
}

void OMSongsController::onlineSongListPlaySongList() {
    if (songsArray_.isEmpty())
        return;
    if (isPlayingList())
        AuMusicPlayer::sharedMusicPlayer().play(); // or pause
    else
        playSongAtRow(0);
}

// The id alone doesn't decide: the queue must also be of online music and of the same list type,
// and for a search the titles must agree.
bool OMSongsController::isPlayingList() const {
    const auto &playing = AuMusicPlayer::sharedMusicPlayer().playList();
    const auto &list = *onlineList();
    // All searches have the same id.
    return playing && playing->kind == ListKind::OnlineMusic && playing->listid == list.list_id &&
           playing->onlinemusicType == list.type &&
           (!isSearchTypeOnlineList() || playing->listName == list.title);
}

// Of a song that stands in the list twice, the row that was tapped.
std::optional<IndexPath> OMSongsController::findIndexPathBySongId(int songId) const {
    // itemCount() stands for no marked row, as it fails the test below. So does a mark left over
    // from a longer list.
    const int marked = playingIndexPath ? playingIndexPath->row : itemCount();
    if (marked < itemCount() && songsArray_[marked].song_id == songId)
        return IndexPath{songSection(), marked};
    const auto found = std::ranges::find(songsArray_, songId, &OnlineMusicInfoModel::song_id);
    // A song id of 0 is no match in this search, so songs without an id aren't confused with one
    // another.
    if (songId == 0 || found == songsArray_.end())
        return std::nullopt;
    return IndexPath{songSection(), static_cast<int>(found - songsArray_.begin())};
}

// Looks up the row of the current song again, since the list, the queue or the song may have
// changed. If it isn't in this list, the former row is deselected.
void OMSongsController::markPlayingRow(bool scroll) {
    const auto &player = AuMusicPlayer::sharedMusicPlayer();
    const auto &song = player.currentMediaItem();
    const auto before = playingIndexPath;
    playingIndexPath = song && isPlayingList() ? findIndexPathBySongId(song->onlineSongId()) : std::nullopt;
    if (!playingIndexPath) {
        if (before)
            tableView()->deselectRow(*before, true);
    } else if (scroll && !tableView()->isDragging()) {
        // While the user drags, the table isn't scrolled away under the finger; the branch below
        // then merely selects the row.
        selectRow(*playingIndexPath, true);
    } else if (tableView()->selectedRow() != playingIndexPath) {
        tableView()->selectRow(*playingIndexPath, false);
    }
    if (header_)
        header_->setPlaying(isPlayingList() && player.isPlaying());
}

void OMSongsController::playItemChanged() {
    // Follows the song by scrolling only while this screen is in front.
    markPlayingRow(isFront());
}

void OMSongsController::playbackStatusChanged() {
    markPlayingRow(false);
}
