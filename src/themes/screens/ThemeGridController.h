#pragma once

#include "screen-framework/RaCollectionViewController.h"
#include "themes/screens/ThemeCollectCell.h"

// What the grids of skins and of backgrounds share: their cells, the edit mode in which a tap deletes, and
// the rules for the network.
class ThemeGridController : public RaCollectionViewController {
public:
    void viewDidDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    ItemPtr cellForItem(UICollectionView &grid, IndexPath path) override;
    void didSelectItem(UICollectionView &grid, IndexPath path) override;

protected:
    explicit ThemeGridController(double cellHeight);

    virtual ThemeCollectCell::Content contentAt(IndexPath path) const = 0;
    virtual void choose(IndexPath path) = 0;
    virtual void onDeleteClick(IndexPath) {}
    virtual bool hasDeletableItem() const { return false; }

    void reloadItems();                                             // after items came or went
    void refreshCells();                                            // after their state changed
    std::shared_ptr<ThemeCollectCell> cellAt(IndexPath path) const; // null out of sight
    // An item has been deleted: its cell shrinks away, and only then are the items listed anew.
    void dropCell(IndexPath path, std::function<void()> listItems);
    // With a button that turns the edit mode on and off, as long as something can be deleted.
    NavigationItemPtr editableNavigationDescription(const QString &title = {});
    void confirmDeletion(const QString &question, std::function<void()> remove);

    void offerToGoOnline(); // once, when it is the only-Wi-Fi mode that keeps the screen offline

    bool endEditMode() override;
    std::shared_ptr<UICollectionViewLayout> layoutForCollectionView() override;
    void loadBaseGridTheme() override {} // the screen's ground shows through

    std::vector<Observation> observations_;

private:
    void showEditButton();

    const double cellHeight_;
    BarButtonItemPtr editButton_;
    Timer dropping_;
    bool isEditing_ = false;
    bool hasOfferedToGoOnline_ = false;
};
