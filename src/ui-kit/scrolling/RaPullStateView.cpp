/*
 * Draws one strip: a picture and a line of text chosen by the pull state. State changes go through
 * configPullState, which stops the old rotation, sets text and picture and starts turning again
 * for a fetch. Between them followPull sets angle and opacity directly from the distance pulled.
 */
#include "ui-kit/scrolling/RaPullStateView.h"

#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/helpers/ViewRotation.h"

#include <algorithm>
#include <numbers>

namespace {

// Indexed by the state's number. Disabled has no entry, so enabled() must be checked before a look
// is read.
struct StateLook {
    const char *refreshTip;
    const char *loadMoreTip;
    const char *picture;
};

// In the order of the states.
constexpr StateLook Looks[] = {
    {"release to refresh", "release to load", "load-ing.png"},
    {"refreshing", "loading", "load-ing.png"},
    {"pull down to refresh", "pull up to load", "load-ing.png"},
    {"load failed", "load failed", "load-failed.png"},
    {"already loaded", "already loaded", "load-ed.png"},
};

} // namespace

void RaPullStateView::init() {
    UIView::init();
    setUserInteractionEnabled(false);
    picture_ = add<UIImageView>({0, 0, 29, 29});
    tip_ = add<UILabel>({}, systemFont(14), Qt::gray, Alignment::Center);
    setHidden(true);
    setAlpha(0);
}

void RaPullStateView::setEnabled(bool enabled) {
    // Written directly, because setPullState ignores a disabled strip and could never wake it.
    state_ = enabled ? PullState::Pulling : PullState::Disabled;
    setHidden(!enabled);
    configPullState();
}

void RaPullStateView::setPullState(PullState state) {
    // Setting the same state again changes nothing, so a text from setStateTip survives it.
    if (enabled() && std::exchange(state_, state) != state)
        configPullState();
}

void RaPullStateView::setTip(const QString &tip, PullState state) {
    tips_[state] = tip;
    configPullState();
}

void RaPullStateView::setStateTip(const QString &tip) {
    if (enabled())
        tip_->setText(tip);
}

void RaPullStateView::setColor(const QColor &color) {
    tip_->setTextColor(color);
    showPicture();
}

void RaPullStateView::showPicture() {
    if (!enabled())
        return;
    const auto picture = UIImage::named(Looks[static_cast<int>(state_)].picture);
    // The tint is the label's colour, so setColor changes the label first. The failure picture
    // keeps its own colours.
    picture_->setImage(state_ == PullState::Failed ? picture : picture.tinted(tip_->textColor()));
}

void RaPullStateView::configPullState() {
    rotateEnd(*picture_);
    if (!enabled())
        return;
    const auto &look = Looks[static_cast<int>(state_)];
    const auto own = tips_.find(state_);
    tip_->setText(own != tips_.end()
                      ? own->second
                      : Bundle::text(type_ == PullType::Refresh ? look.refreshTip : look.loadMoreTip));
    showPicture();
    // ReleaseReady keeps the angle that the pull has reached; the states other than these two set
    // the picture upright.
    if (state_ == PullState::Fetching)
        rotateStart(*picture_);
    else if (state_ != PullState::ReleaseReady)
        transformToAngle(*picture_, 0);
}

void RaPullStateView::followPull(double pull, bool byFinger) {
    transformToAngle(*picture_, -2 * std::numbers::pi * pull);
    // A pull of 0.5 gives half a turn and, under a finger, half opacity. Without one the present
    // alpha is the upper limit: at 0.3 it stays 0.3.
    setAlpha(std::clamp(pull, 0.0, byFinger ? 1.0 : alpha()));
}

void RaPullStateView::layoutSubviews() {
    const bool top = type_ == PullType::Refresh;
    picture_->setCenter({bounds().center().x(), top ? 24.0 : 50.0});
    tip_->setFrame({10, top ? 44.0 : 11.0, bounds().width() - 20, 14});
}
