/*
 * Runs the screen of one song list: reads and shows it, searches and sorts it, and marks the song
 * that is playing. The reader supplies data that show() turns into sections_, from which the rows,
 * index strip, menus and playback all take their songs. list_ carries the search text and is
 * shared with rows_ and the song menu, so it is changed in place. The header bar floats over the
 * table and is placed again as that scrolls; its bottom edge is where the visible rows begin.
 */
#include "library-screens/songs/NSongsController.h"

#include "account/favourites/SongsCollector.h"
#include "foundation/device/DeviceFacts.h"
#include "library-screens/ListKinds.h"
#include "library-screens/menus/LocalSongsAccessoryOperation.h"
#include "library-screens/songs/ListPlayback.h"
#include "library-screens/songs/SongIndexStrip.h"
#include "library-screens/songs/SongListHeaderBar.h"
#include "library-screens/songs/SongRows.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "playback/queue/SongsOfList.h"

namespace {

// Changes to what a list holds. Unlike changes to the songs themselves, they matter only together
// with the list they concern.
constexpr unsigned ChangedMembers =
    KListMayBeChangeSongsAdded | KListMayBeChangeSongsRemoved | KListMayBeChangeListCleared;

} // namespace

// The list is copied because searching and renaming write into it, which must not reach the
// caller's object. Null gives an empty list, so that list_ can be dereferenced without a check.
NSongsController::NSongsController(const ListPtr &list)
    : list_(list ? std::make_shared<ListTypeNormal>(*list)
                 : std::make_shared<ListTypeNormal>(-1, QString(), 0, 0, ListKind::Album)),
      order_(AllSongsOrder::stored()) {}

// Freeing a whole library's songs would hold up the last frame of the slide that closes the screen.
NSongsController::~NSongsController() {
    // The task has nothing to do: its capture owns the sections, and they are released along with
    // it on the background queue.
    DispatchQueue::global().async([songs = std::move(sections_)] {});
}

void NSongsController::viewDidLoad() {
    LibraryListController::viewDidLoad();
    auto &table = *tableView();
    table.setRowHeight(SongTableViewCell::usualHeight());
    // An empty header as high as the bar keeps the first row from starting underneath it.
    table.setHeaderView(make<UIView>({0, 0, table.bounds().width(), SongListHeaderBar::Height}));
    table.addGestureRecognizer(
        make<UIGestureRecognizer>(UIGestureRecognizer::LongPress, weak(this),
                                  [this](UIGestureRecognizer &press) { longPressed(press); }));
    rows_ = make<SongRows>(list_, hasOnlineRows() ? SongRows::Style::Online : SongRows::Style::Local,
                           contentView());

    headerBar_ = contentView()->add<SongListHeaderBar>({});
    headerBar_->setColors(colors());
    headerBar_->searchChanged = {weak(this), [this](const QString &text) { reloadTableWhenSearch(text); }};
    headerBar_->searchDone = {weak(this), [this] { ScreenReader::goOnIn(*contentView()); }};
    // The library remembers the last list that it read, which makes the first letter as quick as the others.
    headerBar_->searchBegan = {weak(this),
                               [this] { DispatchQueue::global().async([read = reader()] { read(); }); }};
    showNormalButtons();

    // The strip is made after the bar on purpose. setNeedSetContentInset and didScroll may be
    // called earlier and return while indexStrip_ is null, so once it exists, headerBar_ does too.
    indexStrip_ = make<SongIndexStrip>(*contentView(), Deferred<int>(weak(this), [this](int section) {
        scrollToTop(topOfRow(sections_.indexOf({section, 0})), SongListHeaderBar::Height);
    }));
    if (!tabBarController())
        setFooterViewAsDefault();
    // The first call with a strip in place, which gives the bar and the strip their frames.
    setNeedSetContentInset();

    addPlayStateNotification();
    favourites_ = Notices::SongsCollectionChanged.observe([this] { reloadRows(); });
}

void NSongsController::viewWillAppear(bool animated) {
    LibraryListController::viewWillAppear(animated);
    tableView()->reloadData();
    // playItemChanged ignores songs that change while the screen is hidden, so the mark is caught
    // up with here.
    markPlayingRow(true);
}

void NSongsController::viewWillDisappear(bool animated) {
    LibraryListController::viewWillDisappear(animated);
    headerBar_->endSearch();
}

void NSongsController::viewDidDisappear(bool animated) {
    LibraryListController::viewDidDisappear(animated);
    stopEditTableView();
}

void NSongsController::reloadViewWhenThemeChanged() {
    LibraryListController::reloadViewWhenThemeChanged();
    headerBar_->setColors(colors());
    indexStrip_->loadSectionIndexThemeElements();
    markPlayingRow(false);
}

NavigationItemPtr NSongsController::navigationBarDescription() {
    const auto title = ListKinds::titleOf(*list_);
    const bool hasMenu = !deviceFacts().isPad && list_->kind != ListKind::UserCollected;
    return hasMenu ? descriptionWithMenuButton(title) : defaultNavigationDescription(title);
}

// Layout and scrolling

void NSongsController::setNeedSetContentInset() {
    LibraryListController::setNeedSetContentInset();
    if (!indexStrip_)
        return;
    placeHeaderBar();
    indexStrip_->place(freeArea().adjusted(0, SongListHeaderBar::Height, 0, 0));
}

// A search that finds little leaves room to scroll, or the bars would
// slide back and take the field with them.
QMarginsF NSongsController::tableInsets() const {
    auto insets = LibraryListController::tableInsets();
    if (!hasSearched_ || coveredTop() >= barInsets().top())
        return insets;
    // The table's own size is that of the rows before, until it has been laid out.
    const auto count = tableView()->footerView();
    // The smaller height counts, so that a table not yet laid out can't make the content seem
    // larger than it is. When 500 rows shrink to 3, contentSize() still tells of 500 and topOfRow
    // gives the true end.
    const double content = std::min(topOfRow(sections_.count()) + (count ? count->frame().height() : 0),
                                    tableView()->contentSize().height());
    // Fills what the rows leave free: a canvas of 700 with 20 covered and 300 of content needs
    // 380, unless the base asks for more.
    insets.setBottom(std::max(insets.bottom(), canvasFrame().height() - coveredTop() - content));
    return insets;
}

void NSongsController::placeHeaderBar() {
    headerBar_->setFrame({0, coveredTop(), canvasFrame().width(), SongListHeaderBar::Height});
}

double NSongsController::topOfRow(int index) const {
    // In the table's content coordinates. An index equal to the number of rows gives the lower end
    // of the last one.
    return tableView()->headerView()->frame().height() + index * tableView()->rowHeight();
}

int NSongsController::rowIndexAt(double contentY) const {
    // floor matters above the first row: with a header of 50 and rows of 60, a y of 40 gives -0.17
    // and so -1, where the cast alone would give 0 and take the header for the first row.
    return static_cast<int>(std::floor((contentY - topOfRow(0)) / tableView()->rowHeight()));
}

int NSongsController::topRowIndex() const {
    // One point below the bar's edge, so that a row ending exactly there no longer counts as the
    // top one.
    return rowIndexAt(tableView()->contentOffset().y() + headerBar_->frame().bottom() + 1);
}

void NSongsController::showFromTheTop() {
    if (topRowIndex() > 0)
        scrollToTop(topOfRow(0), SongListHeaderBar::Height);
}

void NSongsController::didScroll(UIScrollView &view) {
    LibraryListController::didScroll(view);
    if (!indexStrip_)
        return;
    placeHeaderBar();
    // Above the first row the index is negative, and pathOf gets 0 instead.
    indexStrip_->scrolledTo(sections_.pathOf(std::max(topRowIndex(), 0)).section,
                            view.isDragging() || view.isWheeled());
}

void NSongsController::willBeginDragging(UIScrollView &table) {
    if (!table.isWheeled()) // who turns the wheel goes on typing
        headerBar_->endSearch();
}

// The songs

LibraryListController::Reader NSongsController::reader() const {
    // Either way the reader is made from the list's present value. searchBegan runs it on a
    // background queue, where it must not read list_ while typing changes it.
    if (hasSearched_ && ListKinds::isFavorites(*list_))
        return [list = *list_] { return ListManager::sharedListManager().listDataOfMediaList(list); };
    return readerOfList(*list_);
}

void NSongsController::show(const ListDataPtr &data) {
    // Has to be asked before sections_ is replaced. Only the first songs to arrive may scroll to
    // the playing one; after a search that would pull the list away from what was found.
    const bool wasEmpty = sections_.count() == 0 && !hasSearched_;
    const auto former = sections_.songs();
    sections_ = SongSections(*data, list_->kind == ListKind::AllSong && order_.descending);
    tableView()->reloadData();
    showCount("Number Of Song", sections_.count(), sections_.count() == 0 ? hintWhenEmpty() : QString());
    // The base version is called, which leaves bar and strip where they are. The insets are needed
    // before followRows, so that there is room to scroll to the kept position.
    LibraryListController::setNeedSetContentInset();
    // Rows before and after are matched by song id, not by object, so a song keeps its place on
    // the screen even if the new read made another object for it.
    tableView()->followRows(
        [&](int before, int now) { return former[before]->songId() == sections_.songs()[now]->songId(); },
        headerBar_->frame().bottom());

    indexStrip_->setLetters(sections_.letters(), sections_.count());
    markPlayingRow(wasEmpty && isShown());
    tableView()->layoutIfNeeded();
    // Only after the layout does contentSize() fit the new rows, so the insets are worked out a
    // second time.
    LibraryListController::setNeedSetContentInset();
    renewAddresses();
}

QString NSongsController::hintWhenEmpty() const {
    if (!list_->searchText.isEmpty())
        return Bundle::text("List Empty Search");
    if (ListKinds::isFavorites(*list_))
        return Bundle::text("List Empty Favorites");
    if (list_->kind == ListKind::WebMusic)
        return Bundle::text("List Empty Downloads");
    return ListKinds::isOwn(*list_) ? Bundle::text("List Empty Own") : QString();
}

// Once for each song: the answer changes the library, and the service may have no address for it.
void NSongsController::renewAddresses() {
    QList<int> ids;
    for (const auto &song : sections_.songs())
        if (song->isMusicFromNetwork() && song->downloadingURLLists().isEmpty() &&
            !renewedOnlineIds_.contains(song->onlineSongId())) {
            // The id is noted before any answer comes, so the reload that follows an answer
            // doesn't ask for the same song again.
            renewedOnlineIds_.insert(song->onlineSongId());
            ids.append(song->onlineSongId());
        }
    if (!ids.isEmpty())
        SongsCollector::shared().updateURLsWithOnlineSongIds(ids);
}

void NSongsController::updateList(const ListTypeNormal &list) {
    stopEditTableView();
    // The new list brings a search text of its own, but the field still shows the user's, so that
    // one is put back. Assigning into *list_ keeps the object that rows_ shares.
    const QString searchText = list_->searchText;
    *list_ = list;
    list_->searchText = searchText;
    reloadNow();
}

void NSongsController::reloadRows() {
    tableView()->reloadData();
    markPlayingRow(false);
}

bool NSongsController::isChangedBy(const LibraryChange &change) const {
    // Null if the change carries something other than a list, hence the checks below.
    const auto concerned = change.relateObject.value<ListPtr>();
    // Changed songs, a deleted folder or any deleted list call for a new read whichever list is
    // shown. Songs added to or removed from a list do so only if it is this one.
    return change.mayBeChange & (KListMayBeChangeSongs | KListMayBeChangeFolderDeleted) ||
           change.subtype == ListChangeSubtype::ListDeleted ||
           (change.mayBeChange & ChangedMembers && concerned && ListKinds::areSame(*concerned, *list_));
}

void NSongsController::listChangedNotify(const LibraryChange &change) {
    LibraryListController::listChangedNotify(change);
    const auto concerned = change.relateObject.value<ListPtr>();
    // Rows of any list show the heart, so a change to the favourites redraws them here too. A
    // hidden screen can wait, as viewWillAppear reloads the rows.
    if (change.mayBeChange & ChangedMembers && concerned && ListKinds::isFavorites(*concerned) && isShown())
        reloadRows();

    const bool hasOwnName = ListKinds::isOwn(*list_) || list_->kind == ListKind::Folder;
    if (change.mayBeChange & KListMayBeChangeRenamed && hasOwnName)
        if (const auto newest = ListManager::sharedListManager().newestListTypeNormal(*list_)) {
            // Only the name is taken over; copying the whole list would lose the search text.
            list_->listName = newest->listName;
            setHeaderTitle(ListKinds::titleOf(*list_));
        }
}

void NSongsController::reloadTableWhenSearch(const QString &text) {
    // The text has to be in list_ before reloadNow, since the reader takes it from there.
    // hasSearched_ stays set after the text is erased.
    list_->searchText = text;
    hasSearched_ = true;
    showFromTheTop();
    reloadNow();
    // By now sections_ holds the whole list again, and a queue made from the search can be
    // replaced by it.
    if (text.isEmpty())
        ListPlayback::endSearch(*list_, sections_.songs());
}

void NSongsController::sortBy(AllSongsSort sort) {
    // Choosing the same order again turns it round, another one starts ascending: by title, title
    // again and then artist gives ascending, descending, ascending.
    order_ = {sort, sort == order_.by && !order_.descending};
    // Stored before the reload and followSort, neither of which is handed the order.
    order_.store();
    showFromTheTop();
    reloadNow();
    ListPlayback::followSort(*list_);
}

// The rows

CellPtr NSongsController::cellForRow(UITableView &table, IndexPath path) {
    const auto song = sections_.songAt(path);
    const auto cell = rows_->cellFor(table, song, sections_.indexOf(path) + 1);
    // Cells are reused, so the check mark is set each time, also to false.
    cell->songContentView().setChecked(checked_.contains(*song));
    return cell;
}

void NSongsController::didSelect(UITableView &table, IndexPath path) {
    const auto song = sections_.songAt(path);
    if (!song)
        return;
    if (!table.editing())
        return ListPlayback::play(song, *list_, sections_.songs());
    checked_.toggle(*song);
    reloadRows();
}

void NSongsController::markPlayingRow(bool scroll) {
    auto &table = *tableView();
    const auto playing = ListPlayback::playingSongId(*list_);
    playingIndexPath = playing ? sections_.findBySongId(*playing) : std::nullopt;
    // With nothing playing, playingIndexPath is empty and differs from any selected row, so an old
    // mark goes as well.
    if (const auto marked = table.selectedRow(); marked && marked != playingIndexPath)
        table.deselectRow(*marked, false);
    if (!playingIndexPath)
        return;
    table.selectRow(*playingIndexPath, false);
    if (!scroll)
        return;

    // The offset and frames read below have to fit the current rows.
    table.layoutIfNeeded();
    const double top = topOfRow(sections_.indexOf(*playingIndexPath));
    const double onScreen = top - table.contentOffset().y();
    const double freeTop = headerBar_->frame().bottom();
    // Scrolls only if the row is wholly out of sight; one partly visible stays. The distance
    // centres it below the bar: a free height of 600, a bar of 50 and a row of 60 give 295, so the
    // row's middle is at 325, halfway between 50 and 600.
    if (onScreen + table.rowHeight() <= freeTop || onScreen >= freeArea().bottom())
        scrollToTop(top, (freeArea().height() + SongListHeaderBar::Height - table.rowHeight()) / 2);
}

void NSongsController::playItemChanged() {
    // The list is not pulled away from under the user's hand.
    if (isShown())
        markPlayingRow(!tableView()->isMoving() && !tableView()->editing());
}

// Menus

void NSongsController::longPressed(UIGestureRecognizer &press) {
    // The gesture reports further states until the finger lifts, and only the first may open a
    // menu. In edit mode a touch is for checking rows.
    if (press.state() != GestureState::Began || tableView()->editing())
        return;
    // value() gives null for an index out of range, so a press on the header or below the last row
    // does nothing.
    if (const auto song = sections_.songs().value(rowIndexAt(press.locationIn(*tableView()).y()))) {
        headerBar_->endSearch();
        editMenuPopup(song);
    }
}

void NSongsController::editMenuPopup(const MediaItemPtr &song) {
    if (!songAccessoryOperation_)
        songAccessoryOperation_ =
            make<LocalSongsAccessoryOperation>(ListAccessoryOperation::rootCanvas(*this));
    songAccessoryOperation_->showContextMenu(song, list_);
}

ListAccessoryOperation &NSongsController::listAccessoryOperation() {
    headerBar_->endSearch();
    // Made at the first use and then kept, so sortChosen is set just once.
    if (!listAccessoryOperation_) {
        listAccessoryOperation_ = make<ListAccessoryOperation>(ListAccessoryOperation::rootCanvas(*this));
        listAccessoryOperation_->sortChosen = {weak(this), [this](AllSongsSort sort) { sortBy(sort); }};
    }
    return *listAccessoryOperation_;
}

void NSongsController::rightButtonClicked(UIButton &) {
    listAccessoryOperation().showContextMenuForList(wholeList(), order_);
}

ListPtr NSongsController::wholeList() const {
    // A copy, so that the menu acts on all songs of the list while the screen keeps its search.
    const auto list = std::make_shared<ListTypeNormal>(*list_);
    list->searchText.clear();
    return list;
}
