/*
 * Shows a picture over the launch image, plays its sound if there is one, and leaves again.
 * viewDidLoad builds the views and listens to the player; the first viewDidAppear starts the sound
 * and the closing timer. Timer, tap, Escape and the end of the sound all lead to closeView, which
 * does nothing while the picture is being shared or dragged. What comes after the screen is run by
 * operationBlock, once the view has disappeared.
 */
#include "shell/app/SplashController.h"

#include "foundation/device/DeviceDescription.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/SplashSound.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/SharedScreens.h"
#include "shell/app/SplashService.h"
#include "ui-kit/alerts/RaToast.h"

using namespace std::chrono_literals;

namespace {

const QString SplashMuteKey = QStringLiteral("SplashAudioMute");
constexpr double SplashLogoBarHeight = 140;
// Also the wait after a sound that failed and after a drag that did not close the screen.
constexpr Milliseconds TimeWithoutSound = 3s;

// As much of its middle as fills the view.
std::shared_ptr<UIImageView> addFillingPicture(UIView &parent, const UIImage &image) {
    auto picture = parent.add<UIImageView>(parent.bounds(), image);
    picture->setContentMode(ContentMode::Fill);
    picture->setClipsToBounds(true);
    picture->setAutoresizing(Flexible::Width | Flexible::Height);
    return picture;
}

} // namespace

QString SplashController::splashPictureFilePath() {
    const auto item = SplashCache::currentSplashItem();
    return item ? SplashCache::existingFileOf(SplashCache::getScreenSuitablePicUrl(*item)) : QString();
}

// An item whose sound is not on the disk is passed over for a later one, so a null path means that
// no current item has a sound to play.
QString SplashController::splashAudioFilePath() {
    for (const SplashItemModel &item : SplashCache::items())
        if (const QString path = SplashCache::existingFileOf(item.audio_url);
            !path.isNull() && SplashCache::isCurrent(item))
            return path;
    return {};
}

// Without a stored choice it is "Off", so the sound plays until somebody mutes it.
bool SplashController::isSettingSplashAudioMute() {
    return settingOrDefault(SplashMuteKey, QStringLiteral("Off")).toString() == u"On";
}

bool SplashController::willPlaySplashAudio() {
    return !isSettingSplashAudioMute() && !splashAudioFilePath().isNull();
}

void SplashController::viewDidLoad() {
    NRaBaseViewController::viewDidLoad();
    setEnableGesture(true);
    const bool isTall = DeviceDescription::sharedDeviceDescription().isIPhone5Screen();
    // Lies beneath the picture, and so shows through while that fades in from 0.3 to 1.
    addFillingPicture(*view(), UIImage::named(isTall ? "Default-568h" : "Default"));
    // The launch image alone gets no tap, no buttons and no observer.
    if (!isSplashViewController())
        return;

    const auto picture =
        addFillingPicture(*view(), UIImage::fromFile(imageName_, Bundle::text("Spoken Close")));
    picture->setUserInteractionEnabled(true);
    picture->addGestureRecognizer(make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this),
                                                            [this](UIGestureRecognizer &) { closeView(); }));
    picture->addAnimation(QStringLiteral("opacity"), {LayerAnimation::Alpha, {0.3, 1}, 1.5});
    addButtons();

    const QSizeF size = view()->bounds().size();
    const auto logo =
        view()->add<UIImageView>({0, size.height() - SplashLogoBarHeight, size.width(), SplashLogoBarHeight},
                                 UIImage::named("splash_logobar"));
    logo->setBackground(Qt::white);
    logo->setContentMode(ContentMode::Fit);
    logo->setAutoresizing(Flexible::Width | Flexible::TopMargin);

    // The player tells of any song, so others are filtered out. While muted the timer alone
    // decides, as the pause that muting causes must not close the picture.
    observations_.push_back(Notices::PlayStatusChanged.observe([this](const PlayStatus &now) {
        if (!isSplashSound(now.mediaItem) || isSettingSplashAudioMute())
            return;
        if (now.status == PlaybackStatus::Paused || now.status == PlaybackStatus::Completed)
            closeView();
        else if (now.status == PlaybackStatus::Failed)
            closeAfter(TimeWithoutSound);
    }));
}

// Buttons of 44 points, 10 from the right edge, hence 54. The second starts at 71, which is 17 +
// 44 and a gap of 10. There is no mute button without a sound file.
void SplashController::addButtons() {
    const auto add = [this](double y) {
        auto button = view()->add<UIButton>({view()->bounds().width() - 54, y, 44, 44});
        button->setAutoresizing(Flexible::LeftMargin);
        return button;
    };
    const auto share = add(17);
    share->setBackgroundImage(UIImage::named("splash_share.png"));
    share->addTarget(weak(this), [this](UIControl &) { showShareMenu(); });
    if (splashAudioFilePath().isNull())
        return;
    const auto mute = add(71);
    mute->setImage(UIImage::named("splash_mute_off.png"));
    mute->setImage(UIImage::named("splash_mute_on.png"), ControlState::Selected);
    mute->setSelected(isSettingSplashAudioMute());
    mute->addTarget(weak(this), [](UIControl &button) { muteButtonClicked(button); });
}

// The exchange lets only the first appearance start sound and timer, not a return from a screen
// above. For the launch image it isn't reached, so isViewAppeared_ stays false and gestureEnd
// starts no timer there either. The 10 seconds are an upper limit: a sound that ends after 4
// closes the screen then.
void SplashController::viewDidAppear(bool animated) {
    NRaBaseViewController::viewDidAppear(animated);
    if (isSplashViewController() && !std::exchange(isViewAppeared_, true))
        closeAfter(playSplashAudio() ? 10s : TimeWithoutSound);
}

void SplashController::viewDidDisappear(bool animated) {
    NRaBaseViewController::viewDidDisappear(animated);
    operationBlock();
}

// Replaces the player's list with this one sound. False, when muted or without a file, leaves the
// player untouched and gives the caller the shorter time.
bool SplashController::playSplashAudio() {
    if (!willPlaySplashAudio())
        return false;
    const auto sound = std::make_shared<MediaItem>();
    sound->setItemWithId(SplashSoundId, LocationType::AbsolutePath, Bundle::text("Application Slogon"),
                         Bundle::text("Application Name"), QStringLiteral(""));
    sound->setFilePath(splashAudioFilePath());
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    player.setPlayerList(nullptr, {sound});
    player.playMediaItem(sound);
    return true;
}

// The timer must not pop the screen from under the finger.
void SplashController::gestureBegan() {
    isGestureDragging_ = true;
    closeTimer_.cancel();
}

void SplashController::gestureEnd() {
    isGestureDragging_ = false;
    // The drag has cancelled the timer, so the picture gets a fresh 3 seconds, however much was
    // left before.
    if (!closeTimer_.isActive() && isViewAppeared_)
        closeAfter(TimeWithoutSound);
}

void SplashController::showShareMenu() {
    const QString label = SplashCache::currentSplashItem().value_or(SplashItemModel()).label;
    const auto finished = [this] {
        isSharing_ = false;
        closeAfter(1s);
    };
    // The timer is stopped only when the share menu did open; otherwise it runs on as before. Once
    // sharing has finished, the screen stays for one more second.
    isSharing_ = sharedScreens().share({.origin = Share::Origin::Splash,
                                        .topic = label,
                                        .content = label,
                                        .snapView = view(),
                                        .finished = {weak(this), finished}});
    if (isSharing_)
        closeTimer_.cancel();
}

void SplashController::muteButtonClicked(UIControl &button) {
    const bool mutes = !isSettingSplashAudioMute();
    // Stored before the pause below: the observer in viewDidLoad reads this setting, and would
    // otherwise take the pause for the end of the sound and close the picture.
    changeSetting(SplashMuteKey, mutes ? QStringLiteral("On") : QStringLiteral("Off"));
    RaToast::showWithText(Bundle::text(mutes ? "闪屏铃音已关闭" : "闪屏铃音已开启"));
    button.setSelected(mutes);
    if (auto &player = AuMusicPlayer::sharedMusicPlayer(); mutes && isSplashSound(player.currentMediaItem()))
        player.pause();
}

// The timer is kept in closeTimer_, so that a drag, sharing or closeView can cancel it.
void SplashController::closeAfter(Milliseconds delay) {
    closeTimer_ = RunLoop::after(
        delay, [this] { closeView(); });
}

bool SplashController::escapePressed() {
    if (isSplashViewController())
        closeView();
    // True for the launch image too, which Escape does not close.
    return true;
}

// Pops this screen and not the stack's top one: an address may have opened another over it.
void SplashController::closeView() {
    // The call is dropped, not put off: gestureEnd and the end of sharing start a timer of their
    // own.
    if (isSharing_ || isGestureDragging_)
        return;
    // Goes before the pause, whose notice would otherwise lead back into this method.
    observations_.clear();
    closeTimer_.cancel();
    if (auto &player = AuMusicPlayer::sharedMusicPlayer(); isSplashSound(player.currentMediaItem()))
        player.pause(); // one that is tapped away takes its sound along
    if (const auto stack = sharedNavigationController())
        stack->popViewController(*this, true);
}
