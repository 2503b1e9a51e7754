/*
 * Shows the present sound in three rows and opens the equalizer, reverb or strength editor when
 * one is tapped. No values are cached here: a reload has the cells load theirs again, and a change
 * of the current effect brings such a reload about. Row height and scrolling both come from one
 * measure of the free height. The foot resets the effect or stores it for the playing song through
 * TAEffectManager, while the notice of a failed post is remembered for the next save.
 */
#include "effect-screens/editors/TAControlPanelViewController.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/editors/EffectGrids.h"
#include "effect-screens/editors/EffectPanelCells.h"
#include "effect-screens/editors/EqualizerAdvController.h"
#include "effect-screens/editors/StrengthEffectController.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

// The values are the table's section numbers, so their order is the order on screen. cellForRow
// and didSelect test for the first two and take whatever is left as BoostSection.
enum ControlPanelSection { EqualizerSection, ReverbSection, BoostSection };
constexpr double PanelRowGap = 14;
constexpr double LowestPanelRow = 76;

} // namespace

void TAControlPanelViewController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    contentView()->setBackground(EffectLook::Ground);
    tableView()->setBackground({});
    tableView()->setShowsSeparators(false);

    const auto foot = make<EffectFootBar>({});
    foot->addButton(Bundle::text("ResetEffect"), &resetCurrentEffectButtonWasTapped);
    foot->addButton(Bundle::text("SaveEffect"), {weak(this), [this] { saveCurrentEffectButtonWasTapped(); }});
    setFooterView(foot);

    observations_.push_back(
        Notices::TACurrentEffectDidChangeNotification.observe([this] { tableView()->reloadData(); }));
    // A failed post is reported by this notice, apart from the result that the save itself
    // returns, so the flag carries it over to the next tap on save.
    observations_.push_back(Notices::TADidFailToPostEffectNotification.observe([this] {
        hasFailedToShare_ = true;
        RaToast::showWithText(Bundle::text("EffectNotShared"));
    }));
}

void TAControlPanelViewController::viewWillAppear(bool animated) {
    NBaseListController::viewWillAppear(animated);
    if (tableView())
        tableView()->reloadData(); // a preset may have another name
}

// The free area may have changed, so the row heights are asked for again and the scroll setting
// follows them. This can run before there is a table, and then does nothing more.
void TAControlPanelViewController::setNeedSetContentInset() {
    NBaseListController::setNeedSetContentInset();
    if (!tableView())
        return;
    tableView()->reloadData();
    gestureEnd();
}

// Three rows share the height with four gaps: a header above each row and one more below the last.
// A free height of 400 gives floor((400 - 56) / 3) = 114. The result may be too small for a row;
// heightForRow clamps it, but gestureEnd needs it as it is.
double TAControlPanelViewController::shareOfHeight() const {
    return std::floor((freeArea().height() - 4 * PanelRowGap) / 3);
}

void TAControlPanelViewController::gestureEnd() {
    // Below a free height of 284, three rows of 76 and four gaps of 14 no longer fit, and the
    // table has to scroll.
    tableView()->setScrollEnabled(shareOfHeight() < LowestPanelRow);
}

double TAControlPanelViewController::heightForRow(UITableView &, IndexPath) {
    return std::clamp(shareOfHeight(), LowestPanelRow, 124.0);
}

double TAControlPanelViewController::heightForHeader(UITableView &, int) {
    return PanelRowGap;
}

CellPtr TAControlPanelViewController::cellForRow(UITableView &table, IndexPath path) {
    if (path.section == EqualizerSection) {
        const auto cell = table.dequeue<TAEffectsMainViewEqualizerCell>();
        cell->loadTunes();
        return cell;
    }
    if (path.section == ReverbSection) {
        const auto cell = table.dequeue<TAEffectsMainViewReverbCell>();
        cell->loadReverb();
        return cell;
    }
    const auto cell = table.dequeue<TAEffectsMainViewBoostCell>();
    cell->loadBoosts();
    return cell;
}

void TAControlPanelViewController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, false);
    if (path.section == EqualizerSection)
        push(EffectLook::screen<EqualizerAdvController>());
    else if (path.section == ReverbSection)
        push(EffectLook::screen<ReverbEffectController>());
    else
        push(EffectLook::screen<StrengthEffectController>());
}

void TAControlPanelViewController::resetCurrentEffectButtonWasTapped() {
    auto &manager = TAEffectManager::sharedInstance();
    // Asked before the reset, because the toast is about the effect that the reset replaces.
    // Resetting any other effect succeeds without a message.
    const bool wasSongs = manager.playsSongsEffect();
    if (!manager.resetDefaultEffect())
        RaToast::showWithText(Bundle::text("Op Failed"));
    else if (wasSongs)
        RaToast::showWithText(Bundle::text("SongsEffectTakenOff"));
}

void TAControlPanelViewController::saveCurrentEffectButtonWasTapped() {
    const auto song = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    // Leaving here does not touch hasFailedToShare_, so a retry still due is kept for a later tap.
    if (!song) {
        showAlert(Bundle::text("Op Failed"), Bundle::text("NoSongAlert"), Bundle::text("Sure"));
        return;
    }
    auto &manager = TAEffectManager::sharedInstance();
    const auto item = TAEffectItem::effectItemFromNowPlayingSongWithCurrentPreset();
    const auto songs = manager.effectForMediaItem(*song);
    // The flag is read and cleared first, and if it was set, even an unchanged effect counts as
    // new. Otherwise the effect is compared with the song's own or, where there is none, with the
    // default model, so a plain default is not stored for a song without an effect.
    const bool isNew =
        std::exchange(hasFailedToShare_, false) ||
        item.audioEffect != (songs ? songs->audioEffect : TAEqualizerModel::defaultEqualizerModel());
    // Only a new effect is stored, by bindEffect with a usable network and by saveEffectLocally
    // without. If either fails, no question about the switch follows.
    if (isNew &&
        !(TAURLManager::networkIsUsable() ? manager.bindEffect(item, true) : manager.saveEffectLocally(item)))
        RaToast::showWithText(
            Bundle::text(item.song.localSongId == 0 ? "Effect Outside Library" : "Op Failed"));
    else if ((isNew || songs) && !manager.cloudAudioEffect())
        askToConfirm(Bundle::text("EffectSaved"), Bundle::text("EffectWaitsForSwitch"),
                     Bundle::text("SwitchOn"), [] {
                         // The switch goes on before the effect is chosen again, so that the
                         // choice is made with it on. The question also comes for an unchanged
                         // effect if the song already has one stored.
                         TAEffectManager::sharedInstance().setCloudAudioEffect(true);
                         TAEffectManager::sharedInstance().chooseEffectAnew();
                     });
    else
        RaToast::showWithText(Bundle::text(isNew ? "EffectSaved" : "NoChangeToEq"));
}
