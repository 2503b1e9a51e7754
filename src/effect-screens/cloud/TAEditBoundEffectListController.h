/*
 * Declares a list for marking bound effects and the interface that receives the marked ones. The
 * list works on its own copy of the items and holds its receiver weakly, so neither depends on the
 * other's lifetime.
 */
#pragma once

#include "effect-settings/cloud/TAEffectItem.h"
#include "screen-framework/NBaseListController.h"

#include <set>

class TAEditBoundEffectListDelegate {
public:
    virtual ~TAEditBoundEffectListDelegate() = default;
    // Called at most once per tap on delete, and not with an empty list.
    virtual void didSelectEffectsToUnbound(const QList<TAEffectItem> &items) = 0;
};

// The bound songs with a mark each. It hands those to be deleted to its delegate, and closes.
class TAEditBoundEffectListController : public NBaseListController {
public:
    TAEditBoundEffectListController(QList<TAEffectItem> items,
                                    std::weak_ptr<TAEditBoundEffectListDelegate> delegate)
        : effectItems_(std::move(items)), delegate_(std::move(delegate)) {}

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    void leftButtonClicked() override; // marks all, or none
    void rightButtonClicked(UIButton &) override { closeMyself(); }

    int numberOfRows(UITableView &, int) override { return static_cast<int>(effectItems_.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &, IndexPath path) override;

private:
    // Also true for an empty list, where 0 equals 0.
    bool selectedAllItem() const { return std::ssize(marked_) == effectItems_.size(); }
    QString leftButtonTitle() const;
    void marksChanged();
    void deleteButtonWasTapped();

    // Constant, so the row numbers in marked_ stay valid for the screen's life.
    const QList<TAEffectItem> effectItems_;
    std::weak_ptr<TAEditBoundEffectListDelegate> delegate_;
    // Row numbers in effectItems_, not song ids.
    std::set<int> marked_;
};
