/*
 * Builds the rows of the effects' panel: a card with title and setting at the left and a small
 * picture at the right. The base class owns the card and its layout, and each subclass makes its
 * own picture in init and hands it over. The load methods read the effect now in force and refresh
 * both text and picture. They don't watch for changes, so they must be called again after one.
 */
#include "effect-screens/editors/EffectPanelCells.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/views/StrengthDials.h"
#include "effect-screens/views/TVCurveView.h"
#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAEqualizerModel.h"
#include "look/Icons.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

void TAEffectsMainViewCell::init() {
    UITableViewCell::init();
    setBackground({});
    // The row's own selection is off because setHighlighted tints the card instead.
    setShowsSelection(false);
    card_ = contentView()->add<UIView>({});
    card_->setBackground(Qt::white);
    card_->setCornerRadius(10);
    card_->setBorder(1, EffectLook::Line);
    card_->setUserInteractionEnabled(false);
    titleLabel_ = card_->add<UILabel>({}, systemFont(16), EffectLook::Text);
    settingLabel_ = card_->add<UILabel>({}, systemFont(14), EffectLook::Accent);
    settingLabel_->setMinimumFontSize(11);
    arrow_ = card_->add<UIImageView>({}, iconImage("chevron_right", 20, QColor(0xb0, 0xc0, 0xc7)));
}

void TAEffectsMainViewCell::describe(const char *titleKey, const QString &setting) {
    titleLabel_->setText(Bundle::text(titleKey));
    settingLabel_->setText(setting);
    // The title's height in the card depends on whether there is a setting below it, so new texts
    // need a new layout.
    setNeedsLayout();
}

// To be called once, in the subclass's init after the base's, which makes the card. An earlier
// picture would not be removed from the card, and layoutSubviews uses the picture without checking
// that there is one.
void TAEffectsMainViewCell::setPicture(ViewPtr view) {
    picture_ = std::move(view);
    picture_->setCornerRadius(6);
    picture_->setClipsToBounds(true);
    card_->addSubview(picture_);
}

void TAEffectsMainViewCell::setHighlighted(bool highlighted) {
    UITableViewCell::setHighlighted(highlighted);
    card_->setBackground(highlighted ? QColor(0xe4, 0xf2, 0xf8) : QColor(Qt::white));
}

void TAEffectsMainViewCell::layoutSubviews() {
    UITableViewCell::layoutSubviews();
    // The card keeps 12 free at each side and stops growing at 560. In a row of 400 by 100 it is
    // 376 wide, the picture is 152 by 76 and starts at 196, and the texts run from 16 to 190.
    const double width = std::min(bounds().width() - 24, 560.0);
    const double height = bounds().height();
    card_->setFrame({std::round((bounds().width() - width) / 2), 0, width, height});
    // Twice as wide as high: in a low row a wider one would be cut.
    const double pictureHeight = std::min(height - 24, std::round(width / 4));
    const double pictureWidth = 2 * pictureHeight;
    const double pictureLeft = width - 28 - pictureWidth;
    picture_->setFrame({pictureLeft, std::round((height - pictureHeight) / 2), pictureWidth, pictureHeight});
    arrow_->setCenter({width - 14, height / 2});
    // Centres one line of text or two. At a height of 100 a lone title covers 39 to 61; with a
    // setting the title covers 27 to 49 and the setting 52 to 72.
    const double top = std::round(height / 2) - (settingLabel_->text().isEmpty() ? 11 : 23);
    titleLabel_->setFrame({16, top, pictureLeft - 22, 22});
    settingLabel_->setFrame({16, top + 25, pictureLeft - 22, 20});
}

void TAEffectsMainViewEqualizerCell::init() {
    TAEffectsMainViewCell::init();
    curveView_ = make<TVCurveView>({});
    curveView_->showOnGrid();
    setPicture(curveView_);
}

void TAEffectsMainViewEqualizerCell::loadTunes() {
    const auto &presets = TAEqualizerPresetsManager::sharedInstance();
    describe("Equalizer Mode", EffectLook::presetTitle(presets.currentMusicStyle()));
    // The curve is drawn from the values themselves and not from the preset's name, so it also
    // fits levels the user has set by hand.
    curveView_->setTunes(presets.currentEqualizerValues());
}

void TAEffectsMainViewReverbCell::init() {
    TAEffectsMainViewCell::init();
    reverbImageView_ = make<UIImageView>({});
    reverbImageView_->setContentMode(ContentMode::Fill);
    setPicture(reverbImageView_);
}

void TAEffectsMainViewReverbCell::loadReverb() {
    auto *reverb = AudioEffectManager::createReverbAudioEffect();
    // Without a reverb effect the row shows environment 0, as the grid of environments does.
    const auto &environment = EffectLook::environment(reverb ? reverb->getAudioEffect() : 0);
    describe("Reverb Mode", Bundle::text(environment.key));
    reverbImageView_->setImage(UIImage::named(environment.picture));
}

void TAEffectsMainViewBoostCell::init() {
    TAEffectsMainViewCell::init();
    dials_ = make<StrengthDials>({}, StrengthDials::Style::Captioned);
    setPicture(dials_);
}

void TAEffectsMainViewBoostCell::loadBoosts() {
    // Several strengths have no single name, so the setting stays empty and the title moves to the
    // middle.
    describe("Advanced Mode", {});
    dials_->setStrengths(TAEqualizerModel::inForce());
}
