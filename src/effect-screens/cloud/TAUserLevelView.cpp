/*
 * Draws a user's level banner: a centred avatar, the name with a medal beside it, a line of three
 * texts and a progress bar. The parts are built empty, and the update methods then fill them
 * independently of each other. A new name also asks for a new layout, because the medal stands
 * where the text of the name ends. A finished tap goes to a weakly held delegate.
 */
#include "effect-screens/cloud/TAUserLevelView.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/cloud/EffectCard.h"
#include "effect-screens/cloud/TALevelUpGuide.h"
#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/controls/RaSlider.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

namespace {

constexpr double BannerAvatarSide = 52;
constexpr double WidestBannerName = 161;
constexpr double LevelBarWidth = 272;

} // namespace

void TAUserLevelView::init() {
    UIView::init();
    avatarView_ = add<UIImageView>({0, 0, BannerAvatarSide, BannerAvatarSide});
    avatarView_->setBorder(2, Qt::white);
    nicknameLabel_ = add<TVAutoScrollLabel>({}, systemFont(18), Qt::white, Alignment::Center);
    // The name and the progress bar take no touches themselves, so that a tap on them counts for
    // the banner.
    nicknameLabel_->setUserInteractionEnabled(false);
    medalImageView_ = add<UIImageView>({});
    medalDescriptionLabel_ = add<UILabel>({}, systemFont(12, true), Qt::white);
    nextLevelTipLabel_ = add<UILabel>({}, systemFont(11), EffectLook::white(0.8), Alignment::Center);
    maxPointsLabel_ = add<UILabel>({}, systemFont(11), EffectLook::white(0.8), Alignment::Right);
    progressView_ = add<RaSlider>({});
    progressView_->setSliderStyle(RaSlider::Style::Horizontal);
    progressView_->setBackgroundImage(UIImage::named("progressview_mylevel_track"));
    progressView_->setProgress1Image(UIImage::named("progressview_mylevel_progress"));
    progressView_->setProgress1Value(0);
    progressView_->setUserInteractionEnabled(false);
}

void TAUserLevelView::updateAvatar(const QString &address) {
    showEffectAvatar(*avatarView_, address);
}

void TAUserLevelView::updateNickname(const QString &nickname) {
    nicknameLabel_->setText(nickname);
    setNeedsLayout();
}

// Without a level for these points the banner keeps what it showed before. With a level from 100
// to 199 and 150 points, the goal is 200, 50 are missing and the bar stands at 1 - 50 / 100 = 0.5.
void TAUserLevelView::updateViewsWithCurrentExpPoints(int points) {
    const auto *level = TALevelUpGuide::sharedInstance().levelOfPoints(points);
    if (!level)
        return;
    // The level found can end below the points. Its own maximum is then the goal, nothing is
    // missing and the bar is full.
    const bool isBeyond = points > level->maxPoints;
    const int goal = isBeyond ? level->maxPoints : level->maxPoints + 1;
    const int missing = isBeyond ? 0 : goal - points;
    medalDescriptionLabel_->setText(Bundle::text(level->titleKey));
    medalImageView_->setImage(UIImage::named(level->medalName));
    maxPointsLabel_->setText(stringWithFormat(Bundle::text("MaxPointsLabel"), {QString::number(goal)}));
    nextLevelTipLabel_->setText(stringWithFormat(Bundle::text("NextLevelTip"), {QString::number(missing)}));
    progressView_->setProgress1Value(1 - static_cast<double>(missing) / (goal - level->entryPoints));
}

// Fades the parts and not the banner itself, whose own alpha stays as it is. The lambda refers to
// the parameter, so it has to run before this method returns.
void TAUserLevelView::hideAllViews(bool hide, bool animate) {
    const auto fade = [&] {
        for (const ViewPtr &part : subviews())
            part->setAlpha(hide ? 0 : 1);
    };
    if (animate)
        UIView::animate(1, fade);
    else
        fade();
}

void TAUserLevelView::layoutSubviews() {
    const double middle = bounds().width() / 2;
    avatarView_->setCenter({middle, 12 + BannerAvatarSide / 2});
    nicknameLabel_->setFrame({middle - WidestBannerName / 2, 68, WidestBannerName, 26});
    // The label is always 161 wide with its text centred, so the medal follows the measured text.
    // In a banner 320 wide, a name 100 wide puts it at 160 + 50 + 4 = 214. A longer name counts as
    // 161 at most.
    const double name =
        std::min(WidestBannerName, textSize(nicknameLabel_->text(), nicknameLabel_->font()).width());
    medalImageView_->setFrame({std::round(middle + name / 2 + 4), 70, 22, 22});
    const QRectF line(middle - LevelBarWidth / 2, 100, LevelBarWidth, 18);
    // All three labels share one frame and are kept apart by their alignment alone.
    for (const auto &label : {medalDescriptionLabel_, nextLevelTipLabel_, maxPointsLabel_})
        label->setFrame(line);
    progressView_->setFrame({line.left(), 121, LevelBarWidth, 6});
}

AccessibleElement TAUserLevelView::accessibleElement() {
    return {.role = QAccessible::Button, .isPressable = true};
}

void TAUserLevelView::touchesEnded(const UITouch &touch) {
    if (const auto delegate = delegate_.lock(); delegate && touch.chooses(*this))
        delegate->userLevelViewWasTapped();
}
