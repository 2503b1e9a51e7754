/*
 * Draws a card for a song with its effect: the play state, the title, the artist and who provided
 * the effect. The item sets the texts and the sound, while chosen and playing are set apart from
 * it and together decide the picture. The provider shares the title's line as far as the title
 * leaves room.
 */
#include "effect-screens/cloud/TABoundEffectCell.h"

#include "account/RaUser.h"
#include "effect-screens/EffectLook.h"
#include "effect-settings/cloud/TAURLManager.h"
#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

namespace {

constexpr QRectF BoundSongLine(36, 5, 154, 22);
constexpr double WidestSongBesideProvider = 110;

} // namespace

QString effectProviderText(const TAEffectItem &item) {
    // An effect counts as the user's own only with a sign-in token; without one, an equal id isn't
    // enough and the nickname is shown.
    const bool isOwn =
        !TAURLManager::currentUserToken().isEmpty() && item.userId == RaUser::currentActiveUser().ruid();
    const QString name = isOwn ? Bundle::text("Me") : item.nickname;
    return name.isEmpty() ? QString() : stringWithFormat(Bundle::text("ProviderLabel"), {name});
}

void TABoundEffectCell::init() {
    EffectCard::init();
    UIView &content = *contentView();
    playStateImageView_ = content.add<UIImageView>({7, 13, 24, 24});
    songLabel_ = content.add<TVAutoScrollLabel>(BoundSongLine, systemFont(15));
    providerLabel_ = content.add<TVAutoScrollLabel>({}, systemFont(10));
    artistLabel_ = content.add<TVAutoScrollLabel>({36, 27, 154, 18}, systemFont(12));
    placeSound({194, 6, 44, 38}, {239, 15, 60, 20});
    // Gives the new card its first colours and pictures, so it must follow the creation of the
    // labels.
    setChosen(false);
}

void TABoundEffectCell::setEffectItem(const TAEffectItem &item) {
    showSound(item.audioEffect);
    songLabel_->setText(item.song.songName);
    artistLabel_->setText(item.song.artistName);
    const double songWidth = textSize(item.song.songName, songLabel_->font()).width();
    providerLabel_->setText(effectProviderText(item));
    providerLabel_->setHidden(songWidth > WidestSongBesideProvider);
    // The provider starts 4 after the title and ends where the title's line ends. A title 80 wide
    // puts it at 120 with 70 left; beyond 110 it is hidden, as the title needs the room.
    providerLabel_->setFrame(
        BoundSongLine.adjusted(std::min(songWidth, WidestSongBesideProvider) + 4, 4, 0, 0));
}

void TABoundEffectCell::setChosen(bool chosen) {
    EffectCard::setChosen(chosen);
    songLabel_->setTextColor(chosen ? QColor(Qt::white) : EffectLook::Text);
    for (const auto &label : {providerLabel_, artistLabel_})
        label->setTextColor(chosen ? EffectLook::white(0.8) : EffectLook::QuietText);
    for (const auto &label : {songLabel_, providerLabel_, artistLabel_})
        label->setScrollEnabled(chosen);
    // The paused picture depends on chosen, so it is picked again here. Thus setChosen and
    // setPlaying may be called in either order.
    setPlaying(playing_);
}

void TABoundEffectCell::setPlaying(bool playing) {
    playing_ = playing;
    playStateImageView_->setImage(UIImage::named(playing    ? "img_wave_play"
                                                 : chosen() ? "img_wave_pause_selected"
                                                            : "img_wave_pause"));
}
