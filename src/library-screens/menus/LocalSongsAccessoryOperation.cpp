/*
 * Builds the menu for one song and carries out the chosen row. showContextMenu stores the song and
 * its list, and handleCommand works on that stored pair, so the menu has to be shown first. Which
 * rows appear depends on the kind of list and on where the song is kept.
 */
#include "library-screens/menus/LocalSongsAccessoryOperation.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/text/Text.h"
#include "library-screens/ListKinds.h"
#include "library-screens/menus/ListChanges.h"
#include "library-screens/menus/ListDialogs.h"
#include "library-screens/menus/SongSharing.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"

namespace {

// Each row carries its value as an int, which handleCommand casts back, so the values must stay
// distinct.
enum class LocalSongCommand { RemoveFromList = 0, AddToList = 1, Share = 2, DeleteFile = 5 };

QString menuTitleOf(const MediaItem &song, const ListTypeNormal &list) {
    // In a folder the file name stands for the song: "/a/b.mp3" gives "b.mp3".
    if (ListKinds::isFolder(list))
        return song.contentOfURL().section(u'/', -1);
    if (list.kind == ListKind::WebMusic)
        return connectString(song.title(), song.artist()) + u'.' + pathExtension(song.contentOfURL());
    return song.title();
}

} // namespace

void LocalSongsAccessoryOperation::showContextMenu(const MediaItemPtr &song, const ListPtr &list) {
    song_ = song;
    list_ = list;
    contextMenuItems().clear();
    const auto addRow = [this](LocalSongCommand command, const QString &title, const char *icon,
                               MenuItemState state = MenuItemState::Normal) {
        addMenuItemDescWithTitle(title, static_cast<int>(command), UIImage::named(icon), {}, state);
    };
    // Own lists and favourites offer removal from the list; the others offer deletion of the file
    // instead. There, a media library song gets a disabled row, and one that is neither there nor
    // a local file gets none.
    const bool holdsChosenSongs = ListKinds::isOwn(*list) || ListKinds::isFavorites(*list);
    if (holdsChosenSongs)
        addRow(LocalSongCommand::RemoveFromList, Bundle::text("Remove From List"),
               "list_menu_remove_from_list.png");
    addRow(LocalSongCommand::AddToList, Bundle::text("Add To List"), "list_edit_add_to.png");
    addRow(LocalSongCommand::Share, Bundle::text("Share With Friends"), "list_menu_share.png");
    if (!holdsChosenSongs && song->locationType() == LocationType::MediaLibrary)
        addRow(LocalSongCommand::DeleteFile,
               Bundle::text("Delete File") + u'(' + Bundle::text("iPod song can not delete") + u')',
               "list_menu_del_file.png", MenuItemState::Disabled);
    else if (!holdsChosenSongs && song->isLocalFile())
        addRow(LocalSongCommand::DeleteFile, Bundle::text("Delete File"), "list_menu_del_file.png");
    popupRowContextMenu(menuTitleOf(*song, *list));
}

void LocalSongsAccessoryOperation::handleCommand(ContextMenu &menu, int command) {
    BaseAccessoryOperation::handleCommand(menu, command);
    switch (static_cast<LocalSongCommand>(command)) {
    case LocalSongCommand::RemoveFromList:
        // Favourites are left through a question, while an own list loses the song at once.
        if (ListKinds::isFavorites(*list_))
            return ListDialogs::showUncollect(song_);
        return ListChanges::removeSongs({song_}, *list_);
    case LocalSongCommand::AddToList:
        // Made on first use and kept in a member, so that it lives on after this call.
        if (!listOperation_)
            listOperation_ = make<ListAccessoryOperation>(canvasView());
        return listOperation_->showAddMediaItemsToListMenu({song_});
    case LocalSongCommand::Share:
        return share();
    case LocalSongCommand::DeleteFile:
        return ListDialogs::showDeleteFiles({song_});
    }
}

void LocalSongsAccessoryOperation::share() const {
    const auto &current = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    // There may be no current song, hence the test before the comparison.
    shareSongFromMenu(song_, current && current->isEqual(*song_), canvasView());
}
