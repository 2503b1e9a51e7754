/*
 * Edits the equalizer's bands with sliders and a curve, both drawn from the presets manager, which
 * holds the actual levels. A moved slider writes its gain to the manager, and updateViews then
 * reads all bands back. Changes from elsewhere arrive by notification and take the same way.
 * Archiving as the default waits for the end of the touch. Saving under a name runs through a
 * chain of alerts, with the levels set aside at its start.
 */
#include "effect-screens/editors/EqualizerAdvController.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/editors/EffectTabs.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/text/Names.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/controls/UITextField.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

constexpr Milliseconds BetweenPresetAlerts{100};
constexpr double LowestAreaForBoth = 280; // the curve above the sliders

TAEqualizerPresetsManager &editedPresets() {
    return TAEqualizerPresetsManager::sharedInstance();
}

// The function passed in tells which names are taken. The result is only a proposal, and alertView
// checks the name again once the user has confirmed it.
QString freePresetName() {
    return firstFreeName(
        Bundle::text("CustomPresets"),
        [](const QString &name) { return editedPresets().doesCustomEqNameExist(name); });
}

} // namespace

// Counts one use for the whole life of the screen, however many sliders were moved, and none if it
// was just looked at.
EqualizerAdvController::~EqualizerAdvController() {
    if (used_)
        usageAnalytics().count("sound_effect", "Used_advanced_adjust", 1);
}

void EqualizerAdvController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    contentView()->setBackground(EffectLook::Ground);
    curveView_ = contentView()->add<TVIndexedCurveView>({});
    curveView_->curveView().setDelegate(weak(this));
    groupSliderView_ = contentView()->add<SliderGroupView>({});
    groupSliderView_->setDelegate(weak(this));

    const auto foot = make<EffectFootBar>({});
    foot->addButton(Bundle::text("EqPresets"), {weak(this), [this] { presetsButtonWasTapped(); }});
    foot->addButton(Bundle::text("SaveCustomEq"), {weak(this), [this] { saveButtonWasTapped(); }});
    foot->addButton(Bundle::text("EqReset"), {weak(this), [this] { resetButtonClicked(); }});
    setFooterView(foot);
    effectChanged_ = Notices::TACurrentEffectDidChangeNotification.observe([this] { updateViews(); });
}

void EqualizerAdvController::viewWillAppear(bool animated) {
    NBaseFrameController::viewWillAppear(animated);
    // Called for its effect alone: updateViews needs the curve and the sliders, which viewDidLoad
    // makes.
    view();
    updateViews();
}

void EqualizerAdvController::viewDidAppear(bool animated) {
    NBaseFrameController::viewDidAppear(animated);
    setEnableGesture(false); // a swipe scrolls the sliders
}

NavigationItemPtr EqualizerAdvController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Equalizer Mode"));
}

void EqualizerAdvController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // The base class may ask for a layout before viewDidLoad has made the views.
    if (!groupSliderView_)
        return;
    const QRectF area = freeArea();
    if (area.height() < LowestAreaForBoth) { // a phone on its side
        // In an area of 600 by 250 the curve takes the left 192 and the sliders get 402 by 236
        // beside it.
        const double curveWidth = std::round(area.width() * 0.32);
        curveView_->setFrame({area.topLeft(), QSizeF(curveWidth, area.height())});
        groupSliderView_->setFrame(area.adjusted(curveWidth, 8, -6, -6));
    } else {
        // An area 500 high gives the curve 140 and the sliders 338, with 14 between them and 8
        // below. The limits keep the curve readable in a low area and stop it from taking too much
        // of a high one.
        const double curveHeight = std::clamp(std::round(area.height() * 0.28), 90.0, 198.0);
        curveView_->setFrame({0, area.top(), area.width(), curveHeight});
        groupSliderView_->setFrame(area.adjusted(0, curveHeight + 14, 0, -8));
    }
    curveView_->curveView().setShareInView(groupSliderView_->shareInView());
}

void EqualizerAdvController::updateViews() {
    for (int band = 0; band < EqualizerBandCount; ++band) {
        // The manager keeps gains while the views work with tunes. sliderValueChanged converts the
        // other way, so the two functions must stay each other's inverse.
        const double tune = tuneOfGain(editedPresets().currentEqualizerValues().value(band));
        groupSliderView_->setTune(band, tune);
        curveView_->setTune(band, tune);
    }
    curveView_->curveView().setModeTitle(EffectLook::presetTitle(editedPresets().currentMusicStyle()));
}

void EqualizerAdvController::sliderValueChanged(int band, double tune) {
    editedPresets().setEqualizerValue(gainOfTune(tune), band);
    used_ = hasMovedInThisTouch_ = true;
    updateViews();
}

void EqualizerAdvController::sliderTouchEnd(int band) {
    curveView_->endChangeTuneAtIndex(band);
    // Reads the flag and clears it in one step, so the next touch starts afresh. A touch that
    // moved nothing leaves the default alone.
    if (std::exchange(hasMovedInThisTouch_, false))
        TAEffectManager::sharedInstance().archiveCurrentEffectAsDefaultEffect();
}

void EqualizerAdvController::resetButtonClicked() {
    // The views aren't refreshed here; that is left to the observer set up in viewDidLoad.
    editedPresets().reset();
    TAEffectManager::sharedInstance().archiveCurrentEffectAsDefaultEffect();
}

void EqualizerAdvController::presetsButtonWasTapped() {
    EffectLook::pushOrPresent(*this, make<TANEqualizerPickerViewController>());
}

void EqualizerAdvController::saveButtonWasTapped() {
    levelsToSave_ = editedPresets().currentEqualizerValues();
    askForPresetName(freePresetName());
}

// Returns before the user has answered. The answer comes to alertView, since this controller is
// the alert's delegate.
void EqualizerAdvController::askForPresetName(const QString &proposal) {
    const auto alert = make<RaUIAlertViewController>(
        {}, Bundle::text("SaveCustomEq"), Bundle::text("EqualizerSaveMessage"), 1001, weak(this), weak(this),
        Bundle::text("Cancel"), QStringList{Bundle::text("Sure")});
    alert->setAlertViewStyle(RaUIAlertViewController::Style::PlainTextInput);
    alert->textFieldAtIndex(0)->setText(proposal);
    alert->showAlert();
}

void EqualizerAdvController::alertView(RaUIAlertViewController &alert, int button) {
    // Button 1 is the confirming one. After any other nothing is stored.
    if (button != 1)
        return;
    // Trimmed first, so a name made of blanks counts as empty.
    const QString name = alert.textFieldAtIndex(0)->text().trimmed();
    if (name.isEmpty() || editedPresets().doesCustomEqNameExist(name)) {
        // A taken name is offered again for editing, an empty one is replaced by a free proposal.
        // The levels set aside by saveButtonWasTapped stay untouched, however often the question
        // is repeated.
        const auto askAgain = [this, proposal = name.isEmpty() ? freePresetName() : name](int) {
            nextAlert_ = RunLoop::after(
                BetweenPresetAlerts, [this, proposal] { askForPresetName(proposal); });
        };
        // The message waits until the alert just answered has had time to go, and the new question
        // waits in the same way for the message. One timer is enough, as the steps follow each
        // other.
        nextAlert_ = RunLoop::after(BetweenPresetAlerts, [this, askAgain] {
            showAlert(Bundle::text("Op Failed"), Bundle::text("EqualizerNameAlreadyExist"),
                      Bundle::text("Sure"), {}, {weak(this), askAgain});
        });
        return;
    }
    const bool isStored = editedPresets().addCustomEqWithName(name, levelsToSave_);
    RaToast::showWithText(Bundle::text(isStored ? "EqualizerSaved" : "Change Not Stored"));
    // What the user has adjusted now goes by this name. A song's own effect stays that song's.
    auto &manager = TAEffectManager::sharedInstance();
    // If another preset was picked or a slider moved while the alert was open, the new preset is
    // stored but what is playing keeps its own name.
    if (editedPresets().currentMusicStyle() == UnsavedCustomStyle &&
        editedPresets().currentEqualizerValues() == levelsToSave_ && !manager.playsSongsEffect()) {
        editedPresets().setCurrentEqualizerName(name);
        // Archived after the renaming, so that the default carries the new name.
        manager.archiveCurrentEffectAsDefaultEffect();
    }
}
