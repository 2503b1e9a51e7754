#pragma once

#include "library-screens/LibraryListController.h"
#include "library-screens/menus/ListAccessoryOperation.h"
#include "library-screens/songs/SongSections.h"

class LocalSongsAccessoryOperation;
class SongIndexStrip;
class SongListHeaderBar;
class SongRows;

// The songs of one list of the library: to play, to search, to sort, and to act on singly or, in edit mode,
// many at once. The selected row is the playing one.
class NSongsController : public LibraryListController {
public:
    explicit NSongsController(const ListPtr &list); // of which it keeps a copy; null: no songs
    ~NSongsController() override;

    const ListTypeNormal &list() const { return *list_; }
    const SongSections &sections() const { return sections_; }

    void reloadTableWhenSearch(const QString &text);
    virtual void editMenuPopup(const MediaItemPtr &song); // after a long press on its row

    // Edit mode: NSongsControllerEditing.cpp
    void startEditTableView();
    void stopEditTableView() { endEditMode(); }

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override;
    void playItemChanged() override;

    int numberOfSections(UITableView &) override { return sections_.sectionCount(); }
    int numberOfRows(UITableView &, int section) override { return sections_.rowsOf(section); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;
    void didScroll(UIScrollView &view) override;
    void willBeginDragging(UIScrollView &table) override;

protected:
    virtual bool hasOnlineRows() const { return false; }
    ListPtr wholeList() const;                   // without the search
    void updateList(const ListTypeNormal &list); // takes the place of the one that is shown
    void reloadRows();                           // the same songs, whose marks may have changed

    Reader reader() const override;
    void show(const ListDataPtr &data) override;
    bool isChangedBy(const LibraryChange &change) const override;
    void listChangedNotify(const LibraryChange &change) override;
    bool endEditMode() override;
    QMarginsF tableInsets() const override;
    void setNeedSetContentInset() override;

private:
    double topOfRow(int index) const;
    int rowIndexAt(double contentY) const;
    int topRowIndex() const;
    void placeHeaderBar();
    void showFromTheTop();
    QString hintWhenEmpty() const;
    void renewAddresses();
    void markPlayingRow(bool scroll);
    void longPressed(UIGestureRecognizer &press);
    ListAccessoryOperation &listAccessoryOperation();
    void sortBy(AllSongsSort sort);

    void showNormalButtons();
    QList<MediaItemPtr> checkedSongs(const Reader &read) const; // says so when there are none
    void deleteCheckedSongs();
    void addCheckedSongsToList(UIButton &button);

    ListPtr list_;
    SongSections sections_;
    CheckedSongs checked_;
    AllSongsOrder order_;
    bool hasSearched_ = false; // from then on the favourites stand by title, as the results did
    QSet<int> renewedOnlineIds_;
    std::shared_ptr<SongRows> rows_;
    std::shared_ptr<SongListHeaderBar> headerBar_;
    std::shared_ptr<SongIndexStrip> indexStrip_;
    std::shared_ptr<ListAccessoryOperation> listAccessoryOperation_;
    std::shared_ptr<LocalSongsAccessoryOperation> songAccessoryOperation_;
    Observation favourites_; // which songs are among them
};
