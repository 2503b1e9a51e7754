/*
 * Lets the user mark bound songs and hands the marked ones to the delegate for deletion. Taps on
 * rows and the left button change one set of row numbers, and marksChanged then brings the button
 * title and the rows up to date. The delete button turns the rows back into items, tells the
 * delegate and closes. The list itself deletes nothing.
 */
#include "effect-screens/cloud/TAEditBoundEffectListController.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/cloud/TABoundEffectCell.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "screen-framework/RightButtonAction.h"
#include "ui-kit/alerts/RaToast.h"

void TAEditBoundEffectListController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    setEnableGesture(false);
    contentView()->setBackground(EffectLook::Ground);
    tableView()->setBackground({});
    tableView()->setSeparatorColor(EffectLook::Line);
    tableView()->setRowHeight(55);
    const auto foot = make<EffectFootBar>({});
    // The action is tied weakly to this screen, so the button doesn't keep its owner alive.
    foot->addButton(Bundle::text("DeleteEffects"), {weak(this), [this] { deleteButtonWasTapped(); }});
    setFooterView(foot);
}

NavigationItemPtr TAEditBoundEffectListController::navigationBarDescription() {
    const auto item = defaultNavigationDescription(Bundle::text("MyEffects"));
    item->setButtonTextColor(Qt::black);
    // The title depends on the marks, so marksChanged has to replace it later.
    const auto left = make<TVBarButtonItem>(
        leftButtonTitle(), TVBarButtonItem::Action{weak(this), [this](UIButton &) { leftButtonClicked(); }});
    const auto right = make<TVBarButtonItem>(Bundle::text("Done"), rightButtonAction(*this));
    left->setWidth(64);
    right->setWidth(64);
    item->setLeftButtonItem(left);
    item->setRightButtonItem(right);
    return item;
}

CellPtr TAEditBoundEffectListController::cellForRow(UITableView &table, IndexPath path) {
    const TAEffectItem &item = effectItems_[path.row];
    const auto cell = table.dequeue<UITableViewCell>(UITableViewCell::Subtitle);
    cell->setBackground({});
    cell->setShowsSelection(false);
    cell->textLabel().setFont(systemFont(16));
    cell->textLabel().setTextColor(EffectLook::Accent);
    // The dash is left out when there is no artist.
    cell->textLabel().setText(item.song.artistName.isEmpty()
                                  ? item.song.songName
                                  : item.song.songName + u'-' + item.song.artistName);
    cell->detailTextLabel().setFont(systemFont(12));
    cell->detailTextLabel().setTextColor(EffectLook::QuietText);
    cell->detailTextLabel().setText(effectProviderText(item));
    // The cell's picture is the only sign of a mark, so a changed mark shows only once the row is
    // built again.
    cell->imageView().setImage(
        UIImage::named(marked_.contains(path.row) ? "list_edit_selected" : "list_edit_unselected"));
    return cell;
}

void TAEditBoundEffectListController::didSelect(UITableView &, IndexPath path) {
    // A toggle: erase returns 0 when the row had no mark, and only then is it added.
    if (marked_.erase(path.row) == 0)
        marked_.insert(path.row);
    marksChanged();
}

void TAEditBoundEffectListController::leftButtonClicked() {
    // Clears only when all rows are marked. With 2 of 5 marked, the first tap marks the other 3
    // and the next clears all 5; rows already in the set are not added twice.
    if (selectedAllItem())
        marked_.clear();
    else
        for (int row = 0; row < effectItems_.size(); ++row)
            marked_.insert(row);
    marksChanged();
}

QString TAEditBoundEffectListController::leftButtonTitle() const {
    return Bundle::text(selectedAllItem() ? "SelectNone" : "Select All");
}

// Needs the navigation item with its left button, which navigationBarDescription makes. Call it
// after every change to marked_, or title and pictures go stale.
void TAEditBoundEffectListController::marksChanged() {
    navigationItem()->leftButtonItem()->setTitle(leftButtonTitle());
    tableView()->reloadData();
}

void TAEditBoundEffectListController::deleteButtonWasTapped() {
    // Without a mark the screen stays open, so the user can still choose.
    if (marked_.empty()) {
        RaToast::showWithText(Bundle::text("NoSelection"));
        return;
    }
    QList<TAEffectItem> items;
    // The set is sorted, so the items go out in the order of the list, whatever the order of the
    // taps.
    for (const int row : marked_)
        items.append(effectItems_[row]);
    // The lock keeps the delegate alive during the call. If it is already gone, nothing is
    // deleted, but the screen closes all the same.
    if (const auto delegate = delegate_.lock())
        delegate->didSelectEffectsToUnbound(items);
    closeMyself();
}
