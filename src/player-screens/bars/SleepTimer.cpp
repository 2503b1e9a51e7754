/*
 * Counts down in steps of one second and pauses the music at the end. A repeating timer calls
 * sleepTimeCome, which lowers the count, posts the change, and either opens the warning or renews
 * its text. The warning is held only weakly here; its button handler can lengthen the same count
 * that the timer lowers.
 */
#include "player-screens/bars/SleepTimer.h"

#include "foundation/storage/SettingsDictionary.h"
#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "platform/ui/window/Application.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/bars/SleepAlertView.h"

namespace {

constexpr int SleepWarningSeconds = 60;
constexpr int SleepDelaySeconds = 300;
constexpr int SleepAlertTag = 888;

} // namespace

SleepAlertView::SleepAlertView()
    : RaUIAlertViewController(Bundle::text("Sleep Alert"), Bundle::text("Sleep Alert Message"), SleepAlertTag,
                              {}, {}, Bundle::text("Sleep Alert Delay"), {Bundle::text("Ok")}) {
    setKeyButtons(Ok, Ok);
}

void SleepAlertView::setTimeLeft(int seconds) {
    if (seconds < 1)
        dismiss(Ok);
    else
        setMessage(stringWithFormat(Bundle::text("Sleep Alert Delay Time"), {QString::number(seconds)}));
}

void SleepTimer::activateSleepTimer(double seconds) {
    closeWarning();
    sleepTimer_ = RunLoop::every(std::chrono::seconds(1), [this] { sleepTimeCome(); });
    leftSeconds_ = static_cast<int>(seconds);
    Notices::NotificationSleepModeSatrting.post();
}

void SleepTimer::deactivateSleepTimer() {
    closeWarning();
    sleepTimer_.cancel();
    leftSeconds_ = 0;
    clearStoredTime();
    Notices::NotificationSleepModeEndded.post();
}

void SleepTimer::clearStoredTime() {
    sharedSettingsDictionary()->setValue("SleepTime", "0");
}

void SleepTimer::sleepTimeCome() {
    --leftSeconds_;
    Notices::NotificationSleepTimeChanged.post();
    // The test is for equality, so a countdown started at 60 or less gives no warning: its first
    // tick already makes 59. A delay pressed at 40 makes 340, and the warning comes again when
    // that reaches 60.
    if (leftSeconds_ == SleepWarningSeconds && Application::isActive())
        warn();
    if (const auto warning = warning_.lock())
        warning->setTimeLeft(leftSeconds_);
    // Zero still counts as time left: a countdown from 3 passes 2, 1 and 0, and pauses on the
    // fourth tick, at -1.
    if (leftSeconds_ >= 0)
        return;
    AuMusicPlayer::sharedMusicPlayer().pause(); // also between two songs, or while a call interrupts them
    deactivateSleepTimer();
}

void SleepTimer::warn() {
    const auto warning = make<SleepAlertView>({});
    warning->onButton(lifetime_, [this](int button) {
        warning_.reset();
        // Without a running timer, the added time would stay in leftSeconds_ with nothing to count
        // it down.
        if (button == SleepAlertView::Delay && isRunning())
            leftSeconds_ += SleepDelaySeconds;
    });
    warning_ = warning;
    warning->show();
}

void SleepTimer::closeWarning() {
    // A time below 1 makes setTimeLeft dismiss the warning as Ok, so closing it this way never
    // asks for a delay.
    if (const auto warning = std::exchange(warning_, {}).lock())
        warning->setTimeLeft(0);
}
