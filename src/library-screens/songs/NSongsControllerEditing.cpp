/*
 * Switches a song list between its normal header buttons and edit mode, and carries out the batch
 * actions of the latter. The checks live in checked_, which the buttons fill and empty before the
 * rows are reloaded. Deleting and adding both get their songs from checkedSongs, and hand on a
 * callback that ends the mode. Ending it drops the checks and brings the normal buttons back.
 */
#include "library-screens/ListKinds.h"
#include "library-screens/menus/AddToListPopup.h"
#include "library-screens/menus/ListChanges.h"
#include "library-screens/menus/ListDialogs.h"
#include "library-screens/songs/NSongsController.h"
#include "library-screens/songs/SongListHeaderBar.h"
#include "platform/core/Bundle.h"
#include "playback/queue/SongsOfList.h"
#include "ui-kit/alerts/RaToast.h"

void NSongsController::showNormalButtons() {
    std::vector<SongListHeaderBar::Button> buttons{
        {Bundle::text("编辑"), nullptr, {weak(this), [this](UIButton &) { startEditTableView(); }}}};
    const auto addButton = [&](const char *key, const char *picture, std::function<void(UIButton &)> action) {
        buttons.push_back({Bundle::text(key), picture, {weak(this), std::move(action)}});
    };
    // At most one button joins the edit button, chosen by the kind of list; a list that fits none
    // of the cases can only be edited.
    if (list_->kind == ListKind::AllSong)
        addButton("Sort List", "local_song_sort.png", [this](UIButton &button) {
            listAccessoryOperation().showSortMenuForList_iPad(order_, button);
        });
    else if (ListKinds::isOwn(*list_) || ListKinds::isFavorites(*list_))
        addButton("Add Song To List Title", "list_menu_addsong.png",
                  [this](UIButton &button) { ListAccessoryOperation::startAddSongs(wholeList(), &button); });
    else if (ListKinds::isFolder(*list_))
        addButton("Add File To List", "local_song_wifi.png",
                  [this](UIButton &button) { ListAccessoryOperation::startWifiImport(*list_, &button); });
    headerBar_->setButtons({}, buttons);
}

void NSongsController::startEditTableView() {
    tableView()->setEditing(true);
    const auto checking = [this](bool all) {
        return Deferred<UIButton &>(
            weak(this),
            [this, all](UIButton &) {
                // Checking all adds the songs now shown to those checked under an earlier search,
                // while clearing also drops the checks that the present search hides.
                all ? checked_.check(sections_.songs()) : checked_.clear();
                reloadRows();
            });
    };
    headerBar_->setButtons(
        {{Bundle::text("全选"), nullptr, checking(true)}, {Bundle::text("清空"), nullptr, checking(false)}},
        {{Bundle::text("取消"), nullptr, {weak(this), [this](UIButton &) { stopEditTableView(); }}},
         {Bundle::text("Delete"),
          "list_edit_del.png",
          {weak(this), [this](UIButton &) { deleteCheckedSongs(); }}},
         {Bundle::text("Add To List"), "list_add_to_list.png", {weak(this), [this](UIButton &button) {
                                                                    addCheckedSongsToList(button);
                                                                }}}});
}

bool NSongsController::endEditMode() {
    // False tells the caller that there was no mode to end, so a late callback after the mode has
    // ended changes nothing.
    if (!tableView()->editing())
        return false;
    tableView()->setEditing(false);
    // The checks go before the rows are reloaded, so that none is renewed while its song still
    // counts as checked.
    checked_.clear();
    showNormalButtons();
    reloadRows();
    return true;
}

// They are read again, since their files may have gone.
QList<MediaItemPtr> NSongsController::checkedSongs(const Reader &read) const {
    // A reader that yields null counts as an empty list, which leads to the same hint as having
    // checked nothing.
    const auto data = read();
    const auto songs = checked_.among(data ? data->mediaCollection() : QList<MediaItemPtr>());
    if (songs.isEmpty())
        RaToast::showWithText(Bundle::text("至少选择一首歌曲！"));
    return songs;
}

// Nothing goes that a search hides.
void NSongsController::deleteCheckedSongs() {
    const auto songs = checkedSongs(reader());
    if (songs.isEmpty())
        return;
    // Edit mode is not ended here but by whoever receives this callback, so the checks outlast
    // this method.
    const Deferred<> stopEditing(weak(this), [this] { stopEditTableView(); });
    if (ListKinds::isOwn(*list_) || ListKinds::isFavorites(*list_))
        ListChanges::removeSongs(songs, *list_, stopEditing);
    else
        ListDialogs::showDeleteFiles(songs, stopEditing);
}

// Who gathers a list checks what one search after another finds.
void NSongsController::addCheckedSongsToList(UIButton &button) {
    // The whole list is read, not the search result: two songs checked under one search and three
    // others under the next give five, in the order of checking.
    if (const auto songs = checkedSongs(readerOfList(*wholeList())); !songs.isEmpty())
        showAddToListPopup(songs, button.frame(), *headerBar_, {weak(this), [this] { stopEditTableView(); }});
}
