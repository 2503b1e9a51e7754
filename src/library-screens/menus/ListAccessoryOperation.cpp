/*
 * Builds the menus for lists, folders, sorting and downloads, and carries out the row that was
 * chosen. A show method first notes what its menu is about, such as the list, the order or the
 * waiting songs, and handleCommand reads that state later, when the choice arrives. Most menus
 * take their rows from one table and report a Command. The menu that adds songs reports positions
 * in editableLists_ instead, and is told apart by its tag. Screens opened from here go to the
 * navigation controller if there is one, and otherwise into a popover.
 */
#include "library-screens/menus/ListAccessoryOperation.h"

#include "downloads/DownloadQueue.h"
#include "library-screens/ListKinds.h"
#include "library-screens/menus/ChoicePopup.h"
#include "library-screens/menus/EditListController.h"
#include "library-screens/menus/ListChanges.h"
#include "library-screens/menus/ListDialogs.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/alerts/RaToast.h"

enum class ListAccessoryOperation::Command {
    Sort = 1,
    MultipleSelection = 2,
    AddSongs = 3,
    WifiImport = 4,
    StartAllTasks = 5,
    PauseAllTasks = 6,
    Delete = 7,
    Rename = 8,
    CreateList = 9,
    CreateFolder = 10,
    DeleteAllTasks = 11,
    // These take over the values of AllSongsSort, so that a command can be cast to a sort and
    // compared with order_.by. They must stay clear of the numbers above: an equal value would
    // give the switch in handleCommand two cases with the same label.
    SortByTitle = static_cast<int>(AllSongsSort::Title),
    SortByArtist = static_cast<int>(AllSongsSort::Artist),
    SortByAlbum = static_cast<int>(AllSongsSort::Album),
    SortByAddTime = static_cast<int>(AllSongsSort::TimeAdded),
};

namespace {

constexpr int AddToListMenuTag = 1029;

void presentInPopover(const ScreenPtr &screen, UIView *beside) {
    // A popover needs a view to point at, and the superview in whose coordinates that view's frame
    // is given. If either is missing, nothing opens.
    if (beside && beside->superview())
        NavigationPopoverController::popoverControllerWithRootController(screen)->present(
            beside->frame(), *beside->superview(), RaPopup::AnyDirection, true);
}

void presentListEditor(const ScreenPtr &editor, UIView *beside) {
    editor->nonInbuilt = true;
    if (const auto phone = ControllerUtility::navigationController())
        phone->topViewController()->present(editor, true);
    else
        presentInPopover(editor, beside);
}

} // namespace

ViewPtr ListAccessoryOperation::rootCanvas(UIViewController &screen) {
    // The cast gives null too when there is no split view, and then the navigation controller is
    // tried.
    if (const auto pad =
            std::dynamic_pointer_cast<UIViewController>(ControllerUtility::splitViewController()))
        return pad->view();
    const auto phone = ControllerUtility::navigationController();
    return phone ? phone->view() : screen.view();
}

void ListAccessoryOperation::addRows(const std::vector<Command> &commands) {
    using enum Command;
    struct Row {
        Command command;
        const char *title;
        const char *icon;
    };
    // Each Command needs a row here, because the search below takes it for granted that it finds
    // one.
    static constexpr Row Rows[] = {
        {Sort, "Sort List", "top_menu_sort.png"},
        {MultipleSelection, "Multiple Selection", "top_menu_bunch.png"},
        {AddSongs, "Add Song To List Title", "top_menu_add_songs.png"},
        {WifiImport, "Add File To List", "top_menu_wifi.png"},
        {StartAllTasks, "Start All Task", "down_all_start.png"},
        {PauseAllTasks, "Pause All Task", "down_all_pause.png"},
        {Delete, "Delete", "list_menu_delete_list.png"},
        {Rename, "Rename", "list_menu_rename_list.png"},
        {CreateList, "Create Playlist", "top_menu_add_songs.png"},
        {CreateFolder, "Create Folder", "top_menu_add_songs.png"},
        {DeleteAllTasks, "Delete All Task", "list_menu_del_file.png"},
        {SortByTitle, "SortByTitle", "sort_title.png"},
        {SortByArtist, "SortByArtist", "sort_artist.png"},
        {SortByAlbum, "SortByAlbum", "sort_album.png"},
        {SortByAddTime, "SortByAddTime", "sort_add_time.png"},
    };
    // One object serves several menus in turn, and rows are appended, so those of the last menu
    // have to go first.
    contextMenuItems().clear();
    for (const auto command : commands) {
        const auto &row = *std::ranges::find(Rows, command, &Row::command);
        const int number = static_cast<int>(command);
        // The arrow marks the current sort. When the order is by artist, descending, SortByArtist
        // gets sort_desc.png, and the other sort rows get an empty image.
        const auto direction = number == static_cast<int>(order_.by)
                                   ? UIImage::named(order_.descending ? "sort_desc.png" : "sort_asc.png")
                                   : UIImage();
        addMenuItemDescWithTitle(Bundle::text(row.title), number, UIImage::named(row.icon), direction);
    }
}

void ListAccessoryOperation::addSortRows(AllSongsOrder order) {
    // Has to come before addRows, which reads order_ to place the arrow.
    order_ = order;
    addRows({Command::SortByTitle, Command::SortByArtist, Command::SortByAlbum, Command::SortByAddTime});
}

void ListAccessoryOperation::dropDown(const std::vector<Command> &commands) {
    addRows(commands);
    dropDownListContextMenuAt({0, 60});
}

void ListAccessoryOperation::showContextMenuForList(const ListPtr &list, AllSongsOrder order) {
    list_ = list;
    // Kept for the row Sort, which opens the sort menu with this order.
    order_ = order;
    // Sorting is offered for the list of all songs alone. Favourites are not covered by isOwn, so
    // they are asked for separately to get the same rows as the user's own lists.
    if (list->kind == ListKind::AllSong)
        dropDown({Command::Sort, Command::MultipleSelection});
    else if (ListKinds::isOwn(*list) || ListKinds::isFavorites(*list))
        dropDown({Command::AddSongs, Command::MultipleSelection});
    else if (ListKinds::isFolder(*list))
        dropDown({Command::WifiImport, Command::MultipleSelection});
    else
        dropDown({Command::MultipleSelection});
}

void ListAccessoryOperation::showContextMenuForFolders() {
    dropDown({Command::CreateFolder});
}

void ListAccessoryOperation::showContextMenuForLists() {
    dropDown({Command::CreateList});
}

void ListAccessoryOperation::showDownloadContextMenu() {
    dropDown({Command::StartAllTasks, Command::PauseAllTasks, Command::DeleteAllTasks});
}

void ListAccessoryOperation::showEditMenuForList(const ListPtr &list) {
    // Rename and Delete act on this list when they are chosen.
    list_ = list;
    addRows({Command::Rename, Command::Delete});
    popupRowContextMenu(ListKinds::titleOf(*list));
}

void ListAccessoryOperation::showSortMenu(AllSongsOrder order) {
    addSortRows(order);
    popupRowContextMenu(Bundle::text("Sort List"));
}

void ListAccessoryOperation::showSortMenuForList_iPad(AllSongsOrder order, UIView &beside) {
    addSortRows(order);
    // ChoicePopup reports a row number, not a command, so the rows are moved out of the menu and
    // kept by the callback to translate it: row 0 is SortByTitle, row 1 is SortByArtist. The
    // exchange leaves the menu's own rows empty.
    const auto rows = std::exchange(contextMenuItems(), {});
    const auto popup = make<ChoicePopup>(Deferred<int>(weak(this), [this, rows](int row) {
        sortChosen(static_cast<AllSongsSort>(rows[static_cast<std::size_t>(row)].command));
    }));
    popup->addItems(rows);
    popup->showFromRectWithView(beside, *beside.superview(), Arrow::Up);
}

void ListAccessoryOperation::showAddMediaItemsToListMenu(const QList<MediaItemPtr> &songs) {
    // The songs wait here until a row is chosen; addToList takes them.
    waitingSongs_ = songs;
    editableLists_ = ListManager::sharedListManager().customLists();
    // list_ is the list that a menu was last opened for. When there is one, it is not offered as a
    // target; when it is null, all the user's lists stay.
    editableLists_.removeIf(
        [this](const ListPtr &list) { return list_ && ListKinds::areSame(*list, *list_); });
    contextMenuItems().clear();
    // A row's number is its place in editableLists_. After the loop it equals the number of lists,
    // and that value stands for the new list: with 2 lists, the numbers are 0, 1 and 2.
    int row = 0;
    for (const auto &list : std::as_const(editableLists_))
        addMenuItemDescWithTitle(list->listName, row++);
    addMenuItemDescWithTitle("＋" + Bundle::text("Create Playlist"), row);
    popupRowContextMenu(Bundle::text("Add To List"), AddToListMenuTag);
}

void ListAccessoryOperation::addToList(int row) {
    // Takes the songs out of the member, so they are not held after the choice.
    const auto songs = std::exchange(waitingSongs_, {});
    if (row == editableLists_.size())
        return ListDialogs::showNewList(songs, songsAdded);
    // value() gives a null pointer for a row outside the lists, where an index would be an error.
    const auto list = editableLists_.value(row);
    if (!list)
        return;
    // A single song is named in front of the text; for several, the toast gives just the text and
    // the name of the list.
    const QString toast = (songs.size() == 1 ? songs.first()->title() + u' ' : QString()) +
                          Bundle::text("Add To List") + u' ' + list->listName;
    // The callback has copies of the text and of songsAdded and does not use this object, so it
    // may run after the menus are gone.
    ListChanges::addSongs(songs, *list, {Unowned, [toast, added = songsAdded] {
                                             RaToast::showWithText(toast);
                                             added();
                                         }});
}

void ListAccessoryOperation::showBundleEdit(const ListPtr &list, UIView *beside) {
    presentListEditor(make<EditListController>(*list, *list, ListEditType::MultipleSelection), beside);
}

void ListAccessoryOperation::startAddSongs(const ListPtr &list, UIView *beside) {
    // The rows come from all songs, while the ticked ones join the given list. Without a list of
    // all songs nothing opens.
    if (const auto all =
            ListManager::sharedListManager().permanentListByPermanentListType(PermanentList::AllSong))
        presentListEditor(make<EditListController>(*all, *list, ListEditType::AddSongs), beside);
}

void ListAccessoryOperation::startWifiImport(const ListTypeNormal &folder, UIView *beside) {
    // There may be no upload screen to show, and then the command does nothing.
    const auto upload = sharedScreens().wifiUploadInto(ListKinds::folderPathOf(folder));
    if (!upload)
        return;
    upload->themeInsensitive = true;
    if (const auto phone = ControllerUtility::navigationController())
        phone->topViewController()->push(upload);
    else
        presentInPopover(upload, beside);
}

void ListAccessoryOperation::handleCommand(ContextMenu &menu, int command) {
    BaseAccessoryOperation::handleCommand(menu, command);
    // The tag is looked at before the number is read as a Command: in the menu that adds songs, 1
    // is the second list and not Sort.
    if (menu.tag() == AddToListMenuTag)
        return addToList(command);

    switch (static_cast<Command>(command)) {
    case Command::Sort:
        return showSortMenu(order_);
    case Command::MultipleSelection:
        return showBundleEdit(list_, nullptr);
    case Command::AddSongs:
        return startAddSongs(list_, nullptr);
    case Command::WifiImport:
        return startWifiImport(*list_, nullptr);
    case Command::StartAllTasks:
        DownloadQueue::sharedDownloadQueue().resumeQueue(DownloadPriority::User);
        return sharedScreens().meteredNetworkAlert();
    case Command::PauseAllTasks:
        return DownloadQueue::sharedDownloadQueue().pauseQueue(DownloadPriority::User);
    case Command::DeleteAllTasks:
        return ListDialogs::showDeleteAllDownloads();
    case Command::Delete:
        return ListDialogs::showDelete(list_);
    case Command::Rename:
        return ListDialogs::showRename(list_);
    case Command::CreateList:
        return ListDialogs::showNewList();
    case Command::CreateFolder:
        return ListDialogs::showNewFolder();
    case Command::SortByTitle:
    case Command::SortByArtist:
    case Command::SortByAlbum:
    case Command::SortByAddTime:
        // The reverse of the cast in Command: the number of the row is the sort itself.
        return sortChosen(static_cast<AllSongsSort>(command));
    }
}
