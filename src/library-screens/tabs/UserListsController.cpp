/*
 * Shows the user's song lists and folders in one table, with the means to make, rename and delete
 * them. A subclass's reader gathers the lists into one section, show() keeps them in lists_, and
 * the rows are built from there. The pad gets a create button as table header and two buttons in a
 * row, while the phone goes through the menus of accessoryOperation().
 */
#include "library-screens/tabs/UserListsController.h"

#include "foundation/device/DeviceFacts.h"
#include "library-screens/ListKinds.h"
#include "library-screens/NamedButton.h"
#include "library-screens/menus/ListAccessoryOperation.h"
#include "library-screens/menus/ListDialogs.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/Home.h"
#include "themes/ThemeManage.h"
#include "ui-kit/cells/ListCellLook.h"
#include "ui-kit/cells/TableCell.h"

namespace {

// Leaves out null lists, because the rows use each entry without a check.
ListDataPtr inOneSection(const QList<ListPtr> &lists) {
    const auto data = std::make_shared<ListData>();
    for (const auto &list : lists)
        if (list)
            data->addObject({nullptr, list}, {});
    return data;
}

} // namespace

void UserListsController::viewDidLoad() {
    LibraryListController::viewDidLoad();
    tableView()->setRowHeight(65);
    addCreateButton();
}

void UserListsController::reloadViewWhenThemeChanged() {
    LibraryListController::reloadViewWhenThemeChanged();
    // The button takes its colours and its tinted icon when it is made, so a new theme needs a new
    // button.
    addCreateButton();
}

void UserListsController::addCreateButton() {
    if (!deviceFacts().isPad)
        return;
    const auto button = make<UIButton>({0, 0, tableView()->bounds().width(), 44});
    button->setImage(UIImage::named("list_menu_addlist.png").resized({36, 36}).tinted(colors().accent));
    button->setTitle(Bundle::text(createKey_));
    button->setTitleColor(colors().accent);
    button->setTitleColor(colors().text, ControlState::Highlighted);
    button->titleLabel().setFont(systemFont(15));
    button->addTarget(weak(this), [this](UIControl &) { addButtonClicked(); });
    tableView()->setHeaderView(button);
}

NavigationItemPtr UserListsController::navigationBarDescription() {
    // The pad needs no menu button here, as its create button stands in the table.
    return deviceFacts().isPad ? nullptr : descriptionWithMenuButton();
}

ListAccessoryOperation &UserListsController::accessoryOperation() {
    // Made at the first use and kept, so that all menus of this screen share one object.
    if (!accessoryOperation_)
        accessoryOperation_ = make<ListAccessoryOperation>(ListAccessoryOperation::rootCanvas(*this));
    return *accessoryOperation_;
}

// The counts follow the songs, so nearly everything matters.
bool UserListsController::isChangedBy(const LibraryChange &change) const {
    // Null when the change names no list, and such a change counts. One that names the favourites
    // is ignored whatever its flags are, since they aren't among these rows.
    const auto concerned = change.relateObject.value<ListPtr>();
    return change.mayBeChange & (KListMayBeChangeLists | KListMayBeChangeSongs) &&
           !(concerned && ListKinds::isFavorites(*concerned));
}

void UserListsController::show(const ListDataPtr &data) {
    // The former lists must live until followRows() is done: it compares rows by their old and new
    // numbers, so that a list that went from row 2 to row 3 is known again.
    const auto former = std::exchange(lists_, data->listCollection());
    tableView()->reloadData();
    tableView()->followRows(
        [&](int before, int now) { return ListKinds::areSame(*former[before], *lists_[now]); }, coveredTop());
    showCount(countKey_, data->detailItemCount());
}

CellPtr UserListsController::cellForRow(UITableView &table, IndexPath path) {
    const auto &list = lists_[path.row];
    const auto cell = table.dequeue<TableCell>(UITableViewCell::Subtitle);
    dressListCell(*cell, ListKinds::titleOf(*list), subtitleOf(*list));
    // Breaking in the middle keeps both the start and the end of a long name or path in sight.
    cell->textLabel().setLineBreak(LineBreak::Middle);
    cell->detailTextLabel().setLineBreak(LineBreak::Middle);
    cell->imageView().setImage(picture());
    // Without an accessory, the documents folder can be neither renamed nor deleted from its row.
    cell->setAccessoryView(list->kind == ListKind::DocumentsFolder ? nullptr : accessoryFor(list));
    return cell;
}

ViewPtr UserListsController::accessoryFor(const ListPtr &list) {
    if (!deviceFacts().isPad) {
        const auto menu = make<NamedButton>({0, 0, 50, 50}, "…");
        menu->setImage(currentTheme()->songListItemPanel().operationMenuImage());
        // Holds the list itself and not its row number, which may belong to another list after a
        // reload.
        menu->addTarget(weak(this),
                        [this, list](UIControl &) { accessoryOperation().showEditMenuForList(list); });
        return menu;
    }
    // The buttons are 36 wide and stand at 16 to 52 and 56 to 92, which leaves 4 between them.
    // With a height of 44, starting at 28 centres them in the 100.
    const auto both = make<UIView>({0, 0, 100, 100});
    const auto addButton = [&](double x, const char *key, const char *icon, void (*ask)(const ListPtr &)) {
        const auto button = both->add<NamedButton>({x, 28, 36, 44}, Bundle::text(key));
        button->setImage(UIImage::named(icon));
        button->addTarget(weak(this), [list, ask](UIControl &) { ask(list); });
    };
    addButton(16, "Rename", "list_menu_rename.png", ListDialogs::showRename);
    addButton(56, "Delete", "list_menu_delete.png", ListDialogs::showDelete);
    return both;
}

LibraryListController::Reader CustomSongListsController::reader() const {
    return [] { return inOneSection(ListManager::sharedListManager().customLists()); };
}

void CustomSongListsController::rightButtonClicked(UIButton &) {
    accessoryOperation().showContextMenuForLists();
}

void CustomSongListsController::addButtonClicked() {
    ListDialogs::showNewList();
}

UIImage CustomSongListsController::picture() const {
    return currentTheme()->songListItemPanel().defaultLocalList();
}

LibraryListController::Reader FoldersController::reader() const {
    return [] {
        const auto documents =
            ListManager::sharedListManager().permanentListByPermanentListType(PermanentList::DocumentsFolder);
        // Documents comes first. If it is null, inOneSection() drops it.
        return inOneSection(QList{documents} + ListUtily::allFolderCollections());
    };
}

void FoldersController::rightButtonClicked(UIButton &) {
    accessoryOperation().showContextMenuForFolders();
}

void FoldersController::addButtonClicked() {
    ListDialogs::showNewFolder();
}

QString FoldersController::subtitleOf(const ListTypeNormal &folder) const {
    const QString path = Home::shownPath(ListKinds::folderPathOf(folder));
    const bool hasOwnName = folder.kind == ListKind::DocumentsFolder; // which tells nothing of its place
    // A folder's last part is its own name, so only what is above it is shown:
    // "Documents/Rock/Live" becomes "Documents/Rock/" after the description and a comma. Documents
    // itself keeps its whole path.
    return folder.description() + u',' + (hasOwnName ? path : path.section(u'/', 0, -2)) + u'/';
}

UIImage FoldersController::picture() const {
    return currentTheme()->songListItemPanel().defaultFolder();
}
