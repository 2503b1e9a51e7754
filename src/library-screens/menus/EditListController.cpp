/*
 * Shows the songs of a list as rows with tick marks and acts on the ticked ones together. Ticks
 * are kept as song ids, not as row numbers, so they survive a new reading of the list. After a
 * change to them showTicks brings the left button, the badge and the rows into line. Depending on
 * the edit type, the right button adds the ticked songs to the edited list, or the bar at the
 * bottom adds them elsewhere or takes them away; the screen closes once that has succeeded.
 */
#include "library-screens/menus/EditListController.h"

#include "foundation/text/Text.h"
#include "library-screens/ListKinds.h"
#include "library-screens/menus/ListAccessoryOperation.h"
#include "library-screens/menus/ListChanges.h"
#include "library-screens/menus/ListDialogs.h"
#include "library-screens/menus/ListEditBar.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "screen-framework/RightButtonAction.h"
#include "themes/ThemeManage.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/cells/ListCellLook.h"

EditListController::EditListController(const ListTypeNormal &listForData, const ListTypeNormal &listForEdit,
                                       ListEditType type)
    : listForData_(listForData), listForEdit_(listForEdit), type_(type) {
    // Set on the copy that the reader gets; the list to be edited stays as it was given.
    listForData_.hasOnlyLocal = true;
}

void EditListController::viewDidLoad() {
    LetteredListController::viewDidLoad();
    setEnableGesture(false);
    tableView()->setRowHeight(55);
    // For adding songs there is no bar, so listEditBar_ stays null and showTicks has to ask for
    // it.
    if (type_ != ListEditType::MultipleSelection)
        return;
    listEditBar_ = make<ListEditBar>({0, 0, canvasFrame().width(), ListEditBar::Height});
    listEditBar_->addButton(Bundle::text("添加到"), UIImage::named("list_edit_add_to.png"),
                            {weak(this), [this] { addToAnotherList(); }});
    listEditBar_->addButton(Bundle::text("删除"), UIImage::named("list_edit_del.png"),
                            {weak(this), [this] { removeOrDelete(); }});
    setFooterView(listEditBar_);
}

NavigationItemPtr EditListController::navigationBarDescription() {
    const auto item = defaultNavigationDescription(
        Bundle::text(type_ == ListEditType::AddSongs ? "Add Song To List Title" : "Select Song"));
    using Action = TVBarButtonItem::Action;
    item->setLeftButtonItem(
        make<TVBarButtonItem>(Bundle::text(areAllTicked() ? "取消" : "全选"),
                              Action{weak(this), [this](UIButton &) { leftButtonClicked(); }}));
    item->setRightButtonItem(make<TVBarButtonItem>(Bundle::text("完成"), rightButtonAction(*this)));
    return item;
}

LibraryListController::Reader EditListController::reader() const {
    // The list is captured by value, because the reader may run on any thread and must not reach
    // into the controller.
    return [list = listForData_] { return ListManager::sharedListManager().listDataOfMediaList(list); };
}

bool EditListController::isChangedBy(const LibraryChange &change) const {
    return change.mayBeChange & KListMayBeChangeSongs;
}

void EditListController::show(const ListDataPtr &data) {
    LetteredListController::show(data);
    // Ticks on songs that have left the list are dropped. With ticks on 1, 2 and 3 and a new list
    // of 1 and 3, the tick on 2 goes; otherwise the badge would still count it, and areAllTicked,
    // which compares sizes, would be wrong.
    QSet<int> remaining;
    for (const auto &song : selectedItemArray())
        remaining.insert(song->songId());
    ticked_ = remaining;
    showCount("Number Of Song", entryCount());
    showTicks();
}

CellPtr EditListController::cellForRow(UITableView &table, IndexPath path) {
    const auto &song = *entryAt(path).song;
    const auto cell = table.dequeue<UITableViewCell>(UITableViewCell::Subtitle);
    dressListCell(*cell, song.title(), connectString(song.artist(), song.album()));
    const auto theme = currentTheme();
    const auto &panel = theme->songListItemPanel();
    cell->backgroundView()->setBackground(path.row % 2 != 0 ? panel.normal1BackgroundColor()
                                                            : panel.normalBackgroundColor());
    cell->imageView().setImage(UIImage::named(ticked_.contains(song.songId()) ? "list_edit_selected.png"
                                                                              : "list_edit_unselected.png"));
    return cell;
}

void EditListController::didSelect(UITableView &, IndexPath path) {
    const int id = entryAt(path).song->songId();
    // remove() returns false when the id was not in the set, which makes each tap a toggle.
    if (!ticked_.remove(id))
        ticked_.insert(id);
    showTicks();
}

void EditListController::leftButtonClicked() {
    // With 2 of 5 songs ticked, a press ticks all 5 and the next one clears them. An empty list
    // does not count as all ticked, and the loop then adds nothing.
    if (areAllTicked())
        ticked_.clear();
    else
        for (const auto &song : data().mediaCollection())
            ticked_.insert(song->songId());
    showTicks();
}

void EditListController::showTicks() {
    if (navigationItem())
        navigationItem()->leftButtonItem()->setTitle(Bundle::text(areAllTicked() ? "取消" : "全选"));
    if (listEditBar_)
        listEditBar_->setBadgeValue(static_cast<int>(ticked_.size()));
    // The marks are drawn in cellForRow, so the rows have to be asked for again.
    tableView()->reloadData();
}

QList<MediaItemPtr> EditListController::selectedItemArray() const {
    auto songs = data().mediaCollection();
    // A QSet has no order, so the songs are filtered out of the list's data instead of being
    // looked up by id.
    songs.removeIf([this](const MediaItemPtr &song) { return !ticked_.contains(song->songId()); });
    return songs;
}

bool EditListController::hasTicks() const {
    if (ticked_.isEmpty())
        RaToast::showWithText(Bundle::text("您还没有选择！！"));
    return !ticked_.isEmpty();
}

Deferred<> EditListController::closing() {
    return {weak(this), [this] { closeMyself(); }};
}

void EditListController::rightButtonClicked(UIButton &) {
    // Without ticks, or in a multiple selection, the button just closes the screen and changes
    // nothing.
    if (type_ == ListEditType::AddSongs && !ticked_.isEmpty())
        ListChanges::addSongs(selectedItemArray(), listForEdit_, closing());
    else
        closeMyself();
}

void EditListController::addToAnotherList() {
    if (!hasTicks())
        return;
    // Held in a member, because the choice from the menu comes after this method has returned.
    listOperation_ = make<ListAccessoryOperation>(view());
    listOperation_->songsAdded = closing();
    listOperation_->showAddMediaItemsToListMenu(selectedItemArray());
}

void EditListController::removeOrDelete() {
    if (!hasTicks())
        return;
    // Just a list made by the user loses members here. For the other kinds, favourites among them,
    // the dialog for deleting files comes up instead.
    if (ListKinds::isOwn(listForEdit_))
        ListChanges::removeSongs(selectedItemArray(), listForEdit_, closing());
    else
        ListDialogs::showDeleteFiles(selectedItemArray(), closing());
}
