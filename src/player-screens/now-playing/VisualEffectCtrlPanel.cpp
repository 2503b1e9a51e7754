/*
 * Builds the control strip of the landscape view and passes its taps on. Previous, play and next
 * go to the responder, while the lock is handled here and kept in the settings. The label is
 * shared by the song's name and the lock's notice, and promptEnd_ decides whether the name may be
 * written.
 */
#include "player-screens/now-playing/VisualEffectCtrlPanel.h"

#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/controls/UIButton.h"
#include "player-screens/now-playing/MusicPlayerView.h"

namespace {
constexpr auto LandscapeLockedKey = "LandscapeLocked";
constexpr Milliseconds LockPromptTime{1500};
} // namespace

// Whatever text is stored under the key counts as locked, not just YES.
bool VisualEffectCtrlPanel::isLandscapeLocked() {
    return !sharedSettingsDictionary()->value(LandscapeLockedKey).toString().isEmpty();
}

void VisualEffectCtrlPanel::init() {
    UIImageView::init();
    setUserInteractionEnabled(true);
    setImage(UIImage::named("landscape_panel"));
    labelInfo_ = add<UILabel>({}, systemFont(16, true), Qt::white, Alignment::Center);
    // With a null action addButton() attaches no target, since this click belongs to the panel
    // itself.
    btnLockScreen_ = addButton("screen_unlocked", 999, nullptr);
    btnLockScreen_->setBackgroundImage(UIImage::named("screen_locked"), ControlState::Selected);
    btnLockScreen_->setSelected(isLandscapeLocked());
    btnLockScreen_->addTarget(weak(this), [this](UIControl &) { lockScreenClicked(); });
    btnPrevious_ = addButton("button_prev", 1001, &PlayerEventResponder::playPrevSong);
    btnPlayPause_ = addButton("button_play", 1002, &PlayerEventResponder::playPause);
    btnPlayPause_->setBackgroundImage(UIImage::named("button_pause"), ControlState::Selected);
    btnNext_ = addButton("button_next", 1003, &PlayerEventResponder::playNextSong);
}

std::shared_ptr<UIButton> VisualEffectCtrlPanel::addButton(const QString &picture, int tag,
                                                           void (PlayerEventResponder::*action)()) {
    const auto button = add<UIButton>({0, 0, 50, 50});
    button->setBackgroundImage(UIImage::named(picture));
    button->setShowsTouch(true);
    button->setTag(tag);
    if (action)
        button->addTarget(responder_,
                          [responder = responder_, action](UIControl &) { (*responder.lock().*action)(); });
    return button;
}

void VisualEffectCtrlPanel::layoutSubviews() {
    const double middle = std::round(bounds().width() / 2);
    // Keeps previous from sliding under the lock: its centre stays at 99 or further right, so its
    // 50 points begin at 74 at the least, where the lock, centred on 49, ends. A width of 320
    // gives a middle of 160 and a step of 61, with the buttons at 99, 160 and 221.
    const double step = std::min(90.0, middle - 99); // a locked view may stand upright
    labelInfo_->setFrame({20, 5, bounds().width() - 40, 24});
    btnLockScreen_->setCenter({49, 53});
    btnPrevious_->setCenter({middle - step, 53});
    btnPlayPause_->setCenter({middle, 53});
    btnNext_->setCenter({middle + step, 53});
}

void VisualEffectCtrlPanel::setTitle(const QString &title) {
    title_ = title;
    setArtistTitle();
}

void VisualEffectCtrlPanel::setArtist(const QString &artist) {
    artist_ = artist;
    setArtistTitle();
}

void VisualEffectCtrlPanel::setArtistTitle() {
    // While the lock's notice shows, a new title or artist is only stored; the end of the timer
    // calls this again and shows the latest.
    if (!promptEnd_.isActive())
        labelInfo_->setText(artist_.isEmpty() || title_.isEmpty() ? artist_ + title_
                                                                  : artist_ + " - " + title_);
}

void VisualEffectCtrlPanel::setPlayPauseButtonState(bool isPlaying) {
    btnPlayPause_->setSelected(isPlaying);
}

void VisualEffectCtrlPanel::lockScreenClicked() {
    const bool locks = !btnLockScreen_->selected();
    changeSetting(LandscapeLockedKey, locks ? "YES" : "");
    btnLockScreen_->setSelected(locks);
    labelInfo_->setText(Bundle::text(locks ? "LandscapeViewLocked" : "LandscapeViewUnlocked"));
    // setArtistTitle() leaves the label alone while the timer is active, so the callback cancels
    // it first.
    promptEnd_ = RunLoop::after(LockPromptTime, [this] {
        promptEnd_.cancel();
        setArtistTitle();
    });
}
