/*
 * Fills grids of pictures from a fixed list of choices and keeps a flag on the one in force. A tap
 * counts the usage, lets the subclass apply the choice and then archives the effect as the
 * default. The flag isn't moved by the tap itself: the notice of a changed effect calls
 * markChoice, so changes made elsewhere show up too. The subclasses supply the list and translate
 * between a position in it and the setting of the equalizer or the reverb.
 */
#include "effect-screens/editors/EffectGrids.h"

#include "effect-screens/EffectLook.h"
#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/BuiltInPresets.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

#include <algorithm>

void AudioEffectCell::init() {
    GridViewCell::init();
    imageView().setCornerRadius(8);
    // Without clipping, the picture would cover the rounded corners.
    imageView().setClipsToBounds(true);
    titleLabel().setAlignment(Alignment::Center);
}

void AudioEffectCell::setMarked(bool marked) {
    // The empty image takes away a flag set earlier, so the same cell can be marked and unmarked
    // repeatedly.
    flagView().setImage(marked ? UIImage::named("ib_select_flag.png") : UIImage());
    titleLabel().setTextColor(marked ? EffectLook::Accent : EffectLook::Text);
    titleLabel().setFont(systemFont(14, marked));
}

void EffectGridController::viewDidLoad() {
    BasegridController::viewDidLoad();
    gridView()->tableView().setBackground(EffectLook::Ground);
    gridView()->setLineSpace(1);
    applayGridScheme();
    effectChanged_ = Notices::TACurrentEffectDidChangeNotification.observe([this] { markChoice(); });
}

GridCellPtr EffectGridController::gridCellAt(GridViewCellIndex place) {
    const Choice &choice = choices_[indexOf(place)];
    const auto cell = make<AudioEffectCell>({});
    cell->setImageNormal(UIImage::named(choice.picture));
    cell->titleLabel().setText(Bundle::text(choice.titleKey));
    cell->setMarked(indexOf(place) == currentChoice());
    return cell;
}

// Turns an index back into a place, the reverse of indexOf: in three columns, index 7 is row 2,
// column 1, and 2 * 3 + 1 is 7 again. Places for which the grid has no cell are skipped;
// gridCellAt marks a cell when it is made. A current choice of -1 equals no index and so clears
// every flag.
void EffectGridController::markChoice() {
    const int columns = numberOfColumns(*gridView());
    for (int index = 0; index < choices_.size(); ++index)
        if (const auto cell = gridView()->gridCellAt({0, index / columns, index % columns}))
            static_cast<AudioEffectCell &>(*cell).setMarked(index == currentChoice());
}

void EffectGridController::didCellSelected(GridView &, GridViewCellIndex place) {
    const int index = indexOf(place);
    // A tap on the present choice is neither counted nor archived.
    if (index == currentChoice())
        return;
    usageAnalytics().count(usageEvent_, choices_[index].usageLabel, 1);
    // The choice must be applied before the archiving, which stores the current effect.
    choose(index);
    TAEffectManager::sharedInstance().archiveCurrentEffectAsDefaultEffect();
}

QList<EffectGridController::Choice> EqualizerEffectController::topPresets() {
    QList<Choice> choices{
        {{}, "effect_equ_common.jpg", "Normal"},  {{}, "effect_equ_rock.jpg", "Rock"},
        {{}, "effect_equ_pop.jpg", "Pop"},        {{}, "effect_equ_dance.jpg", "Dance"},
        {{}, "effect_equ_hip_hop.jpg", "HipHop"}, {{}, "effect_equ_classical.jpg", "Classic"},
        {{}, "effect_equ_bass.jpg", "XBass"},     {{}, "effect_equ_vocal.jpg", "Vocal"}};
    // Names and pictures are paired by position, so there must be at least eight names, in the
    // order of the pictures. The same order has to hold for TopPresets, which choose reads by the
    // same index.
    const QStringList names = TAEqualizerPresetsManager::topPresetNames();
    for (int index = 0; index < choices.size(); ++index)
        choices[index].titleKey = names[index];
    return choices;
}

NavigationItemPtr EqualizerEffectController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Audio Effect"));
}

int EqualizerEffectController::currentChoice() const {
    const auto &presets = TAEqualizerPresetsManager::sharedInstance();
    const auto chosen = std::ranges::find(TopPresets, presets.currentMusicStyle());
    // A style outside the list, such as the user's own, gives -1.
    return chosen == TopPresets.end() ? -1 : static_cast<int>(chosen - TopPresets.begin());
}

void EqualizerEffectController::choose(int index) {
    TAEqualizerPresetsManager::sharedInstance().setCurrentMusicStyle(TopPresets.at(index));
}

// Starts at 0 and leaves no number out, so a position in the list is also the reverb's number and
// needs no translation in the methods below.
QList<EffectGridController::Choice> ReverbEffectController::environments() {
    QList<Choice> choices;
    for (int reverb = 0; reverb <= ReverbAudioEffect::LastRoom; ++reverb) {
        const auto &[key, picture] = EffectLook::environment(reverb);
        choices.append({key, picture, key});
    }
    return choices;
}

NavigationItemPtr ReverbEffectController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Reverb Mode"));
}

int ReverbEffectController::currentChoice() const {
    auto *reverb = AudioEffectManager::createReverbAudioEffect();
    // Without a reverb effect the first environment counts as chosen.
    return reverb ? reverb->getAudioEffect() : 0;
}

void ReverbEffectController::choose(int index) {
    if (auto *reverb = AudioEffectManager::createReverbAudioEffect())
        reverb->setAudioEffect(index);
}
