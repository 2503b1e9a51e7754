/*
 * Three repeating timers, one for each place outside the window, ask currentLines for the rows at
 * the player's position and send them out as a blended picture, as text for the media panel or as
 * a notice. Starting one checks the screen and the player; each tick checks the player again, so a
 * pause leaves the last output standing without ending the timer. blendedLines_ and
 * displayedLyric_ remember what was sent last, to keep equal lines from being sent twice. The
 * constructor subscribes to the screen's state and to loaded lyrics, which then drive the rest.
 */
#include "player-screens/lock-screen/LockedScreenInfo.h"

#include "foundation/device/DeviceState.h"
#include "lyrics/LyricManager.h"
#include "pictures/ImageProcessing.h"
#include "platform/desktop/LocalNotice.h"
#include "platform/ui/window/Application.h"
#include "playback/desktop/NowPlayingInfo.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/bars/PlayerCommands.h"
#include "ui-kit/helpers/TextDrawing.h"

namespace {

constexpr Milliseconds OutsideLyricInterval{300};
constexpr Milliseconds NextSongNoticeTime{3200};
constexpr QSizeF LockScreenPictureSize(450, 450);
constexpr double LockScreenFontSize = 24;

const auto LyricNoticeKey = QStringLiteral("ScreenLyricWhenInBackground");
const auto NextSongNoticeKey = QStringLiteral("ShowPlayingMusicMetadata");

bool isMusicPlaying() {
    return AuMusicPlayer::sharedMusicPlayer().playbackStatus() == PlaybackStatus::Playing;
}

bool isLockScreenLit() {
    return DeviceState::shared().isScreenLocked() && !DeviceState::shared().isScreenBlanked();
}

bool isDesktopLit() {
    return !DeviceState::shared().isScreenLocked() && !DeviceState::shared().isScreenBlanked();
}

void showOnDesktop(const QString &lyric, const UIImage &image = {}) {
    // Without a current song there is nothing to attach the line or the picture to, so the call
    // has no effect.
    if (const auto song = AuMusicPlayer::sharedMusicPlayer().currentMediaItem())
        NowPlayingInfo::setLockScreenInfoWithMediaItem(song, lyric, image.pixels());
}

} // namespace

LockedScreenInfo::LockedScreenInfo() {
    for (const char *key : {"isScreenBlanked", "isScreenLocked"})
        observations_.push_back(DeviceState::shared().observeKey(
            key, [this](const KeyChange &) { screenStateChanged(); }));
    observations_.push_back(Notices::NotificationLyricNotify.observe(
        [this](const LyricNotify &notice) { didLoadLyric(notice); }));
}

// Whichever of the two keys changes first, the same things run in the end.
void LockedScreenInfo::screenStateChanged() {
    // This comes before the starts below, so that the plain picture is back before the media panel
    // gets its line. With the screen locked and blanked, all three end up stopped: the start in
    // the else branch returns at its own check of the screen.
    if (!isLockScreenLit())
        stopShowLockedScreenLyric();
    if (isDesktopLit()) {
        startShowControlCenterLyric();
        startShowBackgroundStateLyicOnHomeScreen();
    } else {
        stopShowControlCenterLyric();
        stopShowBackgroundStateLyicOnHomeScreen();
        startShowLockedScreenLyric();
    }
}

void LockedScreenInfo::setLockedScreenImage(const UIImage &image) {
    if (image.isNull())
        return;
    backgroundImage_ = scaleImageToSize(image, LockScreenPictureSize);
    // The remembered lines were drawn on the old picture. If they were kept, an unchanged line
    // would compare as equal and the new picture would have to wait for the next line.
    blendedLines_.reset();
    if (lockedScreenTimer_.isActive() && isMusicPlaying())
        showLockedScreenImageWithLyric();
    else
        showOnDesktop(controlCenterTimer_.isActive() ? controlCenterLine() : QString(), backgroundImage_);
}

void LockedScreenInfo::loadLyric(const MediaItemPtr &song) {
    LyricManager::sharedLyricManager().loadLyric(song);
}

void LockedScreenInfo::didLoadLyric(const LyricNotify &notice) {
    // A lyric can arrive after the player has moved on; one for another song is dropped here.
    if (isCurrentSong(notice.mediaItem) && notice.changesLyric())
        replaceLyric(notice.unformattedData);
}

void LockedScreenInfo::replaceLyric(const LyricDataPtr &lyric) {
    // The lyric is tagged with whatever song is current now, and currentLines trusts that tag.
    // Call this only with a lyric that belongs to the current song.
    lyricSong_ = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    formattedLyric_.formatLyric(lyric);
}

QStringList LockedScreenInfo::currentLines() const {
    if (!isCurrentSong(lyricSong_)) // the new song's lyric is still on its way
        return {};
    // The player gives seconds and the rows are looked up in milliseconds: 12.34 becomes 12340.
    const auto time = static_cast<int>(1000 * AuMusicPlayer::sharedMusicPlayer().currentTime());
    const int row = formattedLyric_.getRowByTimestamp(time);
    if (row < 0)
        return {};
    QStringList lines;
    // A row without info is left out, so on the last row the list holds one line instead of two.
    // The sung line goes first because getCurrentLyric takes the first entry.
    for (const int shown : {row, row + 1})
        if (const auto info = formattedLyric_.getInfoByRow(shown))
            lines.append(info->text);
    return lines;
}

void LockedScreenInfo::startShowLockedScreenLyric() {
    if (!LyricOnLockScreen.isStoredAsOn() || !isLockScreenLit() || !isMusicPlaying())
        return;
    // Draws at once rather than leaving the first picture to the timer.
    showLockedScreenImageWithLyric();
    lockedScreenTimer_ = RunLoop::every(OutsideLyricInterval, [this] { showLockedScreenImageWithLyric(); });
}

void LockedScreenInfo::stopShowLockedScreenLyric() {
    lockedScreenTimer_.cancel();
    // An empty optional means that no blended picture was sent since the last stop, so there is
    // nothing to take back. An empty list does count as sent, and the plain picture then replaces
    // it.
    if (std::exchange(blendedLines_, {}))
        showOnDesktop({}, backgroundImage_);
}

void LockedScreenInfo::showLockedScreenImageWithLyric() {
    if (!isMusicPlaying())
        return;
    // Each picture is a file for the desktop: only a new line is worth one.
    if (const auto lines = currentLines(); std::exchange(blendedLines_, lines) != lines)
        showOnDesktop({}, blendImageWithLyric(lines));
}

UIImage LockedScreenInfo::blendImageWithLyric(const QStringList &lines) const {
    QList<AttributedText> texts;
    for (const auto &line : lines)
        texts.append({line, systemFont(LockScreenFontSize),
                      texts.isEmpty() ? QColor(Qt::white) : QColor(180, 180, 180, 153)});
    return blendWithText(backgroundImage_, texts, UIImage::named("LockedScreenMask"));
}

// Other programs read it as the album's name, so it is there only for who wants it.
QString LockedScreenInfo::controlCenterLine() const {
    return LyricOnLockScreen.isStoredAsOn() ? getCurrentLyric() : QString();
}

void LockedScreenInfo::startShowControlCenterLyric() {
    if (!isDesktopLit() || !isMusicPlaying())
        return;
    // Unlike the other two, this sends on each tick while music plays, changed or not. The setting
    // is read anew in controlCenterLine, so switching it shows within a tick.
    controlCenterTimer_ = RunLoop::every(OutsideLyricInterval, [this] {
        if (isMusicPlaying())
            showOnDesktop(controlCenterLine());
    });
}

void LockedScreenInfo::stopShowControlCenterLyric() {
    // The line is blanked only if the timer was running, which has to be asked before the cancel.
    // A stop without a start leaves the desktop's information alone.
    if (controlCenterTimer_.isActive())
        showOnDesktop({});
    controlCenterTimer_.cancel();
}

void LockedScreenInfo::startShowBackgroundStateLyicOnHomeScreen() {
    // Several callers may ask for this while it already runs; the last condition then keeps the
    // running timer.
    if (LyricInNotices.isStoredAsOn() && isDesktopLit() && !Application::isActive() && isMusicPlaying() &&
        !backgroundTimer_.isActive())
        backgroundTimer_ = RunLoop::every(
            OutsideLyricInterval, [this] { showBackgroundLyric(); });
}

void LockedScreenInfo::stopShowBackgroundStateLyicOnHomeScreen() {
    backgroundTimer_.cancel();
    playingSongTipTimer_.cancel();
    // If the old line stayed here, showBackgroundLyric would take it as still displayed after the
    // next start and not show it again.
    displayedLyric_.clear();
    LocalNotice::withdraw(LyricNoticeKey);
    LocalNotice::withdraw(NextSongNoticeKey);
}

void LockedScreenInfo::showBackgroundLyric() {
    if (!isMusicPlaying() || !LyricInNotices.isStoredAsOn())
        return;
    const auto line = getCurrentLyric();
    // Remembers the line and leaves if the notice already has it. An empty line that follows a
    // sung one goes on and withdraws the notice.
    if (std::exchange(displayedLyric_, line) == line)
        return;
    if (line.isEmpty())
        LocalNotice::withdraw(LyricNoticeKey);
    else
        LocalNotice::show(line, LyricNoticeKey);
}

void LockedScreenInfo::whenAppInBackgroundShowPlayingMusic(const QString &text) {
    if (!NextSongInNotices.isStoredAsOn() || !isDesktopLit() || Application::isActive())
        return;
    LocalNotice::show(text, NextSongNoticeKey);
    // The timer is a member so that a stop can cancel it, and so that a second song within 3.2
    // seconds replaces it. Otherwise the first timer would withdraw the second song's notice too
    // early.
    playingSongTipTimer_ =
        RunLoop::after(NextSongNoticeTime, [] { LocalNotice::withdraw(NextSongNoticeKey); });
}
