#pragma once

#include "library/lists/AllSongsOrder.h"
#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"
#include "ui-kit/menus/BaseAccessoryOperation.h"

// The menus that act on lists, folders and the downloads. A screen makes one over the view that they are to
// cover, and keeps it:
//     menus_ = make<ListAccessoryOperation>(ListAccessoryOperation::rootCanvas(*this));
class ListAccessoryOperation : public BaseAccessoryOperation {
public:
    using BaseAccessoryOperation::BaseAccessoryOperation;
    // The view of the application's root, else the screen's own.
    [[nodiscard]] static ViewPtr rootCanvas(UIViewController &screen);

    Deferred<AllSongsSort> sortChosen;
    Deferred<> songsAdded; // to a list that was chosen or made for them

    // These drop down under the navigation bar.
    void showContextMenuForList(const ListPtr &list, AllSongsOrder order);
    void showContextMenuForFolders();
    void showContextMenuForLists();
    void showDownloadContextMenu();

    // These rise from the bottom.
    void showEditMenuForList(const ListPtr &list);
    void showSortMenu(AllSongsOrder order);
    void showAddMediaItemsToListMenu(const QList<MediaItemPtr> &songs);

    // Beside a view on the pad, over the whole screen on the phone.
    void showSortMenuForList_iPad(AllSongsOrder order, UIView &beside);
    static void showBundleEdit(const ListPtr &list, UIView *beside);
    static void startAddSongs(const ListPtr &list, UIView *beside);
    static void startWifiImport(const ListTypeNormal &folder, UIView *beside);

    void handleCommand(ContextMenu &menu, int command) override;

private:
    enum class Command;
    void addRows(const std::vector<Command> &commands);
    void addSortRows(AllSongsOrder order);
    void dropDown(const std::vector<Command> &commands);
    void addToList(int row);

    ListPtr list_;
    AllSongsOrder order_;
    QList<ListPtr> editableLists_; // the rows of the menu that adds songs
    QList<MediaItemPtr> waitingSongs_;
};
