/*
 * Declares the presets list and the helper that asks about one of the user's own presets. The list
 * owns the helper and is also its delegate: the helper reports a confirmed delete or rename, and
 * the list carries it out. Sections, rows and styles all depend on customItems_, so a change to it
 * has to be followed by a reload of the table.
 */
#pragma once

#include "effect-settings/EqualizerLevels.h"
#include "screen-framework/NBaseListController.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"
#include "ui-kit/menus/BaseAccessoryOperation.h"

class EqPresetAccessoryOperationDelegate {
public:
    virtual ~EqPresetAccessoryOperationDelegate() = default;
    virtual void operationDidRemoveEqualizer(const QString &name) = 0;
    // newName arrives trimmed and not empty, and was not in use when alertView checked it.
    virtual void operationDidRenameEqualizer(const QString &name, const QString &newName) = 0;
};

// The menu of an own preset, and its two questions.
class EqPresetAccessoryOperation : public BaseAccessoryOperation, public RaUIAlertViewControllerDelegate {
public:
    EqPresetAccessoryOperation(std::weak_ptr<UIView> canvas,
                               std::weak_ptr<EqPresetAccessoryOperationDelegate> delegate)
        : BaseAccessoryOperation(std::move(canvas)), delegate_(std::move(delegate)) {}

    void showForPreset(const QString &name);

    void handleCommand(ContextMenu &menu, int command) override;
    void alertView(RaUIAlertViewController &alert, int button) override;

private:
    // Weak, because the list holds this object through cellOperation_, and a strong pointer back
    // would keep both alive.
    std::weak_ptr<EqPresetAccessoryOperationDelegate> delegate_;
    QString name_;
    Timer refusal_;
};

// All presets of the equalizer, the user's own first. The one in force is ticked.
class TAPresetsListViewController : public NBaseListController, public EqPresetAccessoryOperationDelegate {
public:
    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfSections(UITableView &) override { return customItems_.isEmpty() ? 1 : 2; }
    int numberOfRows(UITableView &, int section) override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    double heightForHeader(UITableView &, int) override { return 26; }
    ViewPtr viewForHeader(UITableView &, int section) override;
    void didSelect(UITableView &table, IndexPath path) override;

    void operationDidRemoveEqualizer(const QString &name) override;
    void operationDidRenameEqualizer(const QString &name, const QString &newName) override;

protected:
    QMarginsF tableInsets() const override { return barInsets(); }

private:
    // With own presets, section 0 is theirs and section 1 the system's; without them, section 0 is
    // the system's.
    bool isCustom(int section) const { return section == 0 && !customItems_.isEmpty(); }
    MusicStyle styleAt(IndexPath path) const;
    void editPreset(const QString &name);
    void presetsChanged(bool areStored);

    QStringList customItems_;
    std::shared_ptr<EqPresetAccessoryOperation> cellOperation_;
    Observation effectChanged_;
};
