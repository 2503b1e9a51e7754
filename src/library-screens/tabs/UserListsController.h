/*
 * Declares the table of user lists and its two kinds, song lists and folders. The base class does
 * the rows, the buttons and the reloading; a subclass supplies the reader, the picture, the dialog
 * for a new entry and, if it wants, another subtitle. Both pass their text keys to the base when
 * they are constructed.
 */
#pragma once

#include "library-screens/LibraryListController.h"

class ListAccessoryOperation;

// Lists that the user makes, renames and deletes. The pad has a button for each of these in the table; the
// phone has menus.
class UserListsController : public LibraryListController {
public:
    void viewDidLoad() override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfRows(UITableView &, int) override { return static_cast<int>(lists_.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &, IndexPath path) override { openSongsOf(lists_[path.row]); }

protected:
    UserListsController(const char *createKey, const char *countKey)
        : createKey_(createKey), countKey_(countKey) {}
    // Called by the pad's create button; opens the dialog for a new entry.
    virtual void addButtonClicked() = 0;
    // The second line of a row.
    virtual QString subtitleOf(const ListTypeNormal &list) const { return list.description(); }
    // One picture for all rows, asked for whenever a cell is filled, so it follows the theme.
    virtual UIImage picture() const = 0;
    ListAccessoryOperation &accessoryOperation();

    void show(const ListDataPtr &data) override;
    bool isChangedBy(const LibraryChange &change) const override;

private:
    void addCreateButton();
    ViewPtr accessoryFor(const ListPtr &list);

    // Only the pointers are kept, so the keys must outlive the controller, as string literals do.
    const char *createKey_;
    const char *countKey_;
    // The rows as last shown, by row number. show() replaces them as a whole, and none may be
    // null.
    QList<ListPtr> lists_;
    std::shared_ptr<ListAccessoryOperation> accessoryOperation_;
};

// The user's own song lists.
class CustomSongListsController : public UserListsController {
public:
    CustomSongListsController() : UserListsController("Create Playlist", "Number of CustomList") {}
    void rightButtonClicked(UIButton &) override;

protected:
    Reader reader() const override;
    void addButtonClicked() override;
    UIImage picture() const override;
};

// Documents, and every folder below it.
class FoldersController : public UserListsController {
public:
    FoldersController() : UserListsController("Create Folder", "Number Of Folder") {}
    void rightButtonClicked(UIButton &) override;

protected:
    Reader reader() const override;
    void addButtonClicked() override;
    QString subtitleOf(const ListTypeNormal &folder) const override;
    UIImage picture() const override;
};
