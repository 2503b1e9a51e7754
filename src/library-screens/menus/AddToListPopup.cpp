/*
 * Builds a popup with a row for each of the user's lists and a last row for a new one, and hands
 * the songs on according to the row chosen.
 */
#include "library-screens/menus/AddToListPopup.h"

#include "library-screens/menus/ChoicePopup.h"
#include "library-screens/menus/ListChanges.h"
#include "library-screens/menus/ListDialogs.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "ui-kit/alerts/RaToast.h"

void showAddToListPopup(const QList<MediaItemPtr> &songs, const QRectF &anchor, UIView &in,
                        Deferred<> added) {
    // The callback keeps its own copy of these lists, so a row number still fits the rows on show
    // if the library changes meanwhile.
    const auto lists = ListManager::sharedListManager().customLists();
    const auto chosen = [songs, lists, added = std::move(added)](int row) {
        // The row for a new list follows the others: with 3 lists, rows 0 to 2 are lists and row 3
        // makes one.
        if (row == lists.size())
            return ListDialogs::showNewList(songs, added);
        ListChanges::addSongs(songs, *lists[row], {Unowned, [added] {
                                                       RaToast::showWithText(Bundle::text("已添加到列表"));
                                                       added();
                                                   }});
    };
    const auto popup = make<ChoicePopup>(Deferred<int>(Unowned, chosen));
    for (const auto &list : lists)
        popup->addItem(
            RaPopupDescription::descriptionWithTitle(list->listName, UIImage::named("list_edit_add_to.png")));
    popup->addItem(RaPopupDescription::descriptionWithTitle(Bundle::text("新建歌单"),
                                                            UIImage::named("top_menu_add_songs.png")));
    popup->setTitle(Bundle::text("添加到歌单"));
    popup->setNeedLimitSize(true);
    popup->showFromRect(anchor, in);
}
