/*
 * Runs a grid whose items come from a subclass: contentAt describes a cell, and a tap goes to
 * choose or, in edit mode, to onDeleteClick. reloadItems is for a changed list and refreshCells
 * for changed states; both first bring the edit button and isEditing_ up to date, as the cells are
 * drawn from that flag.
 */
#include "themes/screens/ThemeGridController.h"

#include "foundation/network/RaNetworkSwitcher.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "themes/ThemeManage.h"
#include "ui-kit/alerts/Questions.h"

ThemeGridController::ThemeGridController(double cellHeight) : cellHeight_(cellHeight) {
    // The theme change is handled in reloadViewWhenThemeChanged, which refreshes the visible cells
    // in place.
    reloadCollectionViewWhenThemeChange = false;
}

std::shared_ptr<UICollectionViewLayout> ThemeGridController::layoutForCollectionView() {
    const auto layout = std::make_shared<UICollectionViewFlowLayout>();
    // Three cells fill a width of 320: 3 × 98 + 2 × 5 + 8 + 8.
    layout->setItemSize({98, cellHeight_});
    layout->setSectionInset({8, 6, 8, 8});
    layout->setItemSpacing(5);
    layout->setLineSpacing(4);
    return layout;
}

void ThemeGridController::viewDidDisappear(bool animated) {
    RaCollectionViewController::viewDidDisappear(animated);
    endEditMode();
}

// Returns whether the edit mode was on, and touches the cells only then.
bool ThemeGridController::endEditMode() {
    const bool wasEditing = std::exchange(isEditing_, false);
    if (wasEditing)
        refreshCells();
    return wasEditing;
}

void ThemeGridController::reloadViewWhenThemeChanged() {
    RaCollectionViewController::reloadViewWhenThemeChanged();
    refreshCells();
}

ItemPtr ThemeGridController::cellForItem(UICollectionView &grid, IndexPath path) {
    const auto cell = grid.dequeue<ThemeCollectCell>();
    cell->show(contentAt(path), isEditing_, colors().text, false);
    return cell;
}

// In edit mode a tap on an item that cannot be deleted does nothing.
void ThemeGridController::didSelectItem(UICollectionView &grid, IndexPath path) {
    grid.deselectItem(path, true);
    if (!isEditing_)
        choose(path);
    else if (contentAt(path).isDeletable)
        onDeleteClick(path);
}

void ThemeGridController::reloadItems() {
    showEditButton();
    collectionView()->reloadData();
}

void ThemeGridController::refreshCells() {
    showEditButton();
    for (const auto path : collectionView()->visibleItems())
        if (const auto cell = cellAt(path))
            UIView::animate(ThemeCollectCell::ChangeSeconds,
                            [&] { cell->show(contentAt(path), isEditing_, colors().text, true); });
}

std::shared_ptr<ThemeCollectCell> ThemeGridController::cellAt(IndexPath path) const {
    return std::dynamic_pointer_cast<ThemeCollectCell>(collectionView()->cellAt(path));
}

// An item out of sight has nothing to animate, so the list is rebuilt at once. Otherwise that
// waits 0.3 × 1000 = 300 ms, as long as the shrinking takes; until then the old list still matches
// the rows.
void ThemeGridController::dropCell(IndexPath path, std::function<void()> listItems) {
    const auto cell = cellAt(path);
    if (!cell)
        return listItems();
    cell->shrinkAway();
    dropping_ =
        RunLoop::after(Milliseconds(qRound(ThemeCollectCell::ChangeSeconds * 1000)), std::move(listItems));
}

NavigationItemPtr ThemeGridController::editableNavigationDescription(const QString &title) {
    const auto item = defaultNavigationDescription(title);
    const auto onEditClick = [this](UIButton &) {
        isEditing_ = !isEditing_;
        refreshCells();
    };
    editButton_ = make<TVBarButtonItem>(UIImage(), TVBarButtonItem::Action{weak(this), onEditClick});
    item->setRightButtonItem(editButton_);
    showEditButton();
    return item;
}

// Ends the edit mode when nothing is left to delete. This comes before the check for the button,
// so the flag is right even where no button was made.
void ThemeGridController::showEditButton() {
    const bool canEdit = hasDeletableItem();
    isEditing_ = isEditing_ && canEdit;
    if (!editButton_)
        return;
    const auto theme = currentTheme();
    const auto &bar = theme->topBarPanel();
    editButton_->setImage(!canEdit ? UIImage() : isEditing_ ? bar.doneImage() : bar.editImage());
}

void ThemeGridController::confirmDeletion(const QString &question, std::function<void()> remove) {
    askToConfirm(question, {}, {weak(this), std::move(remove)});
}

void ThemeGridController::offerToGoOnline() {
    // The exchange stands last so that the one offer is not used up while an earlier condition
    // already rules it out.
    if (!ServiceAddress::isSet(Service::Skins) || !RaNetworkSwitcher::shared().warnning() ||
        std::exchange(hasOfferedToGoOnline_, true))
        return;
    observations_.push_back(Notices::NetworkUseChanged.observe([this] { reloadItems(); }));
    askToGoOnline();
}
