/*
 * Lists the equalizer presets, puts the tapped one in force and lets the user's own be renamed or
 * deleted. Names, styles and the current choice live in TAEqualizerPresetsManager; customItems_ is
 * a copy of the own names that gives the table its shape between refreshes. An edit goes from the
 * row's button through the menu and the alert of EqPresetAccessoryOperation, and returns to the
 * list as a delegate call, which changes the manager and then refreshes the copy.
 */
#include "effect-screens/editors/TAPresetsListViewController.h"

#include "effect-screens/EffectLook.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "screen-framework/TabBarFrameController.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

// A command of the menu is also the tag of its alert.
constexpr int DeletePresetCommand = 1;
constexpr int RenamePresetCommand = 2;

TAEqualizerPresetsManager &listedPresets() {
    return TAEqualizerPresetsManager::sharedInstance();
}

} // namespace

// The name is kept because the answers come later, in handleCommand and alertView, and neither of
// them is told which preset is meant.
void EqPresetAccessoryOperation::showForPreset(const QString &name) {
    name_ = name;
    addMenuItemDescWithTitle(Bundle::text("Delete"), DeletePresetCommand,
                             UIImage::named("list_menu_del_file.png"));
    addMenuItemDescWithTitle(Bundle::text("Rename"), RenamePresetCommand,
                             UIImage::named("list_menu_rename_list.png"));
    popupRowContextMenu({});
}

void EqPresetAccessoryOperation::handleCommand(ContextMenu &menu, int command) {
    BaseAccessoryOperation::handleCommand(menu, command);
    if (command != DeletePresetCommand && command != RenamePresetCommand)
        return;
    const bool renames = command == RenamePresetCommand;
    const auto alert = make<RaUIAlertViewController>({}, Bundle::text(renames ? "Rename" : "Delete"), name_,
                                                     Bundle::text("Cancel"), QStringList{Bundle::text("Ok")});
    // alertView serves both questions, and the tag tells it which one was answered.
    alert->setTag(command);
    alert->setDelegate(weak(this));
    alert->setIsKeepPreView(true);
    if (renames)
        alert->setAlertViewStyle(RaUIAlertViewController::Style::PlainTextInput);
    alert->showAlert();
}

void EqPresetAccessoryOperation::alertView(RaUIAlertViewController &alert, int button) {
    // Locking keeps the delegate alive for the rest of the call. If the list is already gone, the
    // answer is dropped.
    const auto delegate = delegate_.lock();
    if (button != 1 || !delegate)
        return;
    if (alert.tag() == DeletePresetCommand)
        return delegate->operationDidRemoveEqualizer(name_);
    // Trimming comes before both checks, so a name of spaces alone counts as empty, and one typed
    // with a space at its end is looked up without it.
    const QString newName = alert.textFieldAtIndex(0)->text().trimmed();
    if (!newName.isEmpty() && !listedPresets().doesCustomEqNameExist(newName))
        return delegate->operationDidRenameEqualizer(name_, newName);
    // The refusal is shown 100 ms later and not from within the callback of the alert being
    // answered. The lambda captures nothing, so it does not depend on this object's state by then.
    refusal_ = RunLoop::after(Milliseconds(100), [] {
        showAlert(Bundle::text("Op Failed"), Bundle::text("EqualizerNameAlreadyExist"), Bundle::text("Sure"));
    });
}

void TAPresetsListViewController::viewDidLoad() {
    // Filled before the base call, so that a table asking for its sections during that call
    // already finds the own presets.
    customItems_ = listedPresets().allCustomEqualizerNames();
    NBaseListController::viewDidLoad();
    contentView()->setBackground(EffectLook::Ground);
    tableView()->setBackground({});
    tableView()->setShowsSeparators(false);
    // didSelect does not reload the table itself; this notice is what redraws the tick when the
    // effect changes, here or elsewhere.
    effectChanged_ =
        Notices::TACurrentEffectDidChangeNotification.observe([this] { tableView()->reloadData(); });
}

NavigationItemPtr TAPresetsListViewController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("EQ.ALL"));
}

int TAPresetsListViewController::numberOfRows(UITableView &, int section) {
    return isCustom(section) ? static_cast<int>(customItems_.size()) : listedPresets().systemPresetsCount();
}

// An own preset is looked up by its name. For a system preset the row number itself is the
// MusicStyle, so row 3 is the style with the value 3, and the system presets must be numbered from
// 0 without holes.
MusicStyle TAPresetsListViewController::styleAt(IndexPath path) const {
    return isCustom(path.section) ? listedPresets().musicStyleForEqualizer(customItems_[path.row])
                                  : static_cast<MusicStyle>(path.row);
}

CellPtr TAPresetsListViewController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<UITableViewCell>();
    const bool isCurrent = styleAt(path) == listedPresets().currentMusicStyle();
    cell->setBackground({});
    cell->setShowsSelection(false);
    cell->textLabel().setText(EffectLook::presetTitle(styleAt(path)));
    cell->textLabel().setFont(systemFont(15, isCurrent));
    cell->textLabel().setTextColor(isCurrent ? EffectLook::Accent : EffectLook::Text);
    // An unseen tick keeps the names in line.
    cell->imageView().setImage(UIImage::named("eq_preset_cell_check.png"));
    cell->imageView().setAlpha(isCurrent ? 1 : 0);
    // A reused cell may still have the button of an own preset, which would then show on a system
    // row, so it is taken off before the section is tested.
    cell->setAccessoryView(nullptr);
    if (isCustom(path.section)) {
        const auto edit = make<UIButton>({0, 0, 44, 44});
        edit->setBackgroundImage(UIImage::named("eq_preset_edit.png"));
        // The lambda holds a copy of the name and not the row, since customItems_ is replaced
        // after an edit and the row could then mean another preset.
        edit->addTarget(weak(this), [this, name = customItems_[path.row]](UIControl &) { editPreset(name); });
        cell->setAccessoryView(edit);
    }
    return cell;
}

ViewPtr TAPresetsListViewController::viewForHeader(UITableView &, int section) {
    const auto header = make<UIView>({});
    header->setBackground(QColor(0xdc, 0xeb, 0xf2));
    header->add<UILabel>({15, 0, 200, 26}, systemFont(13), EffectLook::Text, Alignment::Left,
                         Bundle::text(isCustom(section) ? "CustomPresets" : "SystemPresets"));
    return header;
}

void TAPresetsListViewController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    // Tapping the ticked preset changes nothing and archives nothing.
    if (styleAt(path) == listedPresets().currentMusicStyle())
        return;
    // The style has to be set before the archiving, which takes the effect current at that moment
    // as the default.
    listedPresets().setCurrentMusicStyle(styleAt(path));
    TAEffectManager::sharedInstance().archiveCurrentEffectAsDefaultEffect();
}

void TAPresetsListViewController::editPreset(const QString &name) {
    const auto picker = tabBarController();
    // Made at the first edit and used again for later ones, so the canvas chosen then stays: the
    // tab bar controller's if there is one, else this screen's own.
    if (!cellOperation_)
        cellOperation_ =
            make<EqPresetAccessoryOperation>(picker ? picker->canvasView() : canvasView(), weak(this));
    cellOperation_->showForPreset(name);
}

void TAPresetsListViewController::operationDidRemoveEqualizer(const QString &name) {
    // Looked up before the removal, while the name still leads to a style; presetWasRemoved needs
    // it afterwards. That call is made whether or not the change could be stored.
    const MusicStyle style = listedPresets().musicStyleForEqualizer(name);
    const bool isStored = listedPresets().removeCustomEqForName(name);
    TAEffectManager::sharedInstance().presetWasRemoved(style);
    presetsChanged(isStored);
}

void TAPresetsListViewController::operationDidRenameEqualizer(const QString &name, const QString &newName) {
    // The manager takes the new name first, the reverse of this method's order.
    presetsChanged(listedPresets().renameCustomEqWithNewName(newName, name));
}

void TAPresetsListViewController::presetsChanged(bool areStored) {
    // The copy is renewed before the reload, because section and row counts come from it. When the
    // last own preset goes, the table drops from two sections to one.
    customItems_ = listedPresets().allCustomEqualizerNames();
    tableView()->reloadData();
    if (!areStored)
        RaToast::showWithText(Bundle::text("Change Not Stored"));
}
