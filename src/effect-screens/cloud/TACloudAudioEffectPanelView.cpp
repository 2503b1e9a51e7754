/*
 * Lays out a switch with its description and the playing song, in two rows or side by side. The
 * owner asks heightIn for the height that suits the page, and layoutSubviews recognises the
 * arrangement from that height alone. Song, play state and match state are set independently, and
 * init starts with neither playing nor matched. The switch is handed out by featureSwitch, so what
 * it does is up to the owner.
 */
#include "effect-screens/cloud/TACloudAudioEffectPanelView.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/cloud/EffectCard.h"
#include "look/Icons.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UISwitch.h"
#include "platform/ui/views/ShimmerView.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

namespace {

constexpr double SwitchRowHeight = 48;
constexpr double SongRowHeight = 60;
constexpr double LowestAreaForTwoRows = 240; // below: a phone on its side
constexpr double MatchMarkWidth = 76;

} // namespace

void TACloudAudioEffectPanelView::init() {
    UIView::init();
    setBackground(Qt::white);
    featureDescriptionLabel_ = add<UILabel>({}, systemFont(15), EffectLook::Text, Alignment::Left,
                                            Bundle::text("AutoMatchBestAudioEffect"));
    featureSwitch_ = add<UISwitch>({});

    songArea_ = add<UIImageView>({}, UIImage::named("cloud_effect_song_bkg"));
    playStateImageView_ = songArea_->add<UIImageView>({});
    // Made without a parent, because the shimmer view takes it as its content; its place comes
    // from that view's frame.
    songNameLabel_ = make<TVAutoScrollLabel>({}, systemFont(18), Qt::white);
    shimmeringView_ = songArea_->add<ShimmerView>({});
    shimmeringView_->setContent(songNameLabel_);
    shimmeringView_->setShimmeringSpeed(80);
    artistLabel_ = songArea_->add<TVAutoScrollLabel>({}, systemFont(12), EffectLook::white(0.75));
    matchStateImageView_ = songArea_->add<UIImageView>({}, iconImage("check_circle", 20, Qt::white));
    matchStateLabel_ = songArea_->add<UILabel>({}, systemFont(11), Qt::white, Alignment::Center);
    // These two need the views above, so they stand last.
    setPlaying(false);
    setMatched(false);
}

void TACloudAudioEffectPanelView::setSong(const QString &name, const QString &artist) {
    songNameLabel_->setText(name);
    artistLabel_->setText(artist);
}

void TACloudAudioEffectPanelView::setPlaying(bool playing) {
    playStateImageView_->setImage(UIImage::named(playing ? "img_wave_play" : "img_wave_pause_selected"));
    // Title and artist scroll and the title shimmers only while the song plays.
    songNameLabel_->setScrollEnabled(playing);
    artistLabel_->setScrollEnabled(playing);
    shimmeringView_->setShimmering(playing);
}

void TACloudAudioEffectPanelView::setMatched(bool matched) {
    matchStateLabel_->setText(Bundle::text(matched ? "MatchEffect" : "NoMatch"));
    matchStateLabel_->setHidden(!matched);
    matchStateImageView_->setHidden(!matched);
}

// Gives 60 for an area lower than 240, and otherwise 108 for both rows.
double TACloudAudioEffectPanelView::heightIn(const QRectF &area) {
    return area.height() < LowestAreaForTwoRows ? SongRowHeight : SwitchRowHeight + SongRowHeight;
}

void TACloudAudioEffectPanelView::layoutSubviews() {
    // Any height below 108 counts as one row, so this must agree with what heightIn returns.
    const bool isOneRow = bounds().height() < SwitchRowHeight + SongRowHeight;
    const double switchWidth = featureSwitch_->frame().width();
    auto switchRow = bounds(), songRow = bounds();
    if (isOneRow) {
        // The song takes 55 percent of the width and the switch the rest: at 667 they meet at 367.
        songRow.setRight(std::round(bounds().width() * 0.55));
        switchRow.setLeft(songRow.right());
    } else {
        switchRow.setBottom(SwitchRowHeight);
        songRow.setTop(SwitchRowHeight);
    }
    // With two rows the content lines up with the header text over the cards, which uses the same
    // sum.
    const double left = isOneRow ? 12 : EffectCard::gridInsets(bounds().width()).left() + 6;
    // The description ends 4 before the switch, which keeps its own width.
    featureDescriptionLabel_->setFrame(switchRow.adjusted(left, 0, -left - switchWidth - 4, 0));
    featureSwitch_->setCenter({switchRow.right() - left - switchWidth / 2, switchRow.center().y()});

    songArea_->setFrame(songRow);
    const double right = songRow.width() - left;
    // From here on the places are relative to the song area, not to the panel.
    playStateImageView_->setFrame({left, 18, 24, 24});
    const double textLeft = left + 34;
    // The mark may reach 6 past the right margin. For two rows at width 375 the margin is 41, so
    // the mark starts at 264 and the texts run from 75 to there.
    const double markLeft = right + 6 - MatchMarkWidth;
    shimmeringView_->setFrame({textLeft, 8, markLeft - textLeft, 26});
    artistLabel_->setFrame({textLeft, 34, markLeft - textLeft, 18});
    matchStateImageView_->setCenter({markLeft + MatchMarkWidth / 2, 21});
    matchStateLabel_->setFrame({markLeft, 34, MatchMarkWidth, 18});
}
