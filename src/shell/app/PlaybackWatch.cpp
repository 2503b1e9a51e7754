/*
 * Listens to the player's notices and keeps the lock screen, the screen reader and the buffering
 * tip in step with the current song. A new song first gets the default picture; its own follows
 * through pictureLoaded(), which drops what belongs to a song no longer playing. The tip has a
 * single gate, showAudioBufferTip(): it reads the player's state anew at each call and shows the
 * toast, raises the network alert or takes the toast away.
 */
#include "shell/app/PlaybackWatch.h"

#include "foundation/device/DeviceFacts.h"
#include "foundation/network/GeneralParameter.h"
#include "pictures/PictureManager.h"
#include "pictures/PictureNotices.h"
#include "platform/audio/AudioSession.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "playback/desktop/NowPlayingInfo.h"
#include "playback/queue/SplashSound.h"
#include "player-screens/lock-screen/LockedScreenInfo.h"
#include "shell/app/AppPrompts.h"
#include "shell/app/AppWindow.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

constexpr double SoundTipSeconds = 4;
constexpr int BufferTipSeconds = 100; // then it is shown anew
constexpr QSize LockScreenPixels(512, 512);

// It stands there for long, and so above the gauge and the buttons of the now-playing screen.
double bufferTipOffset() {
    return deviceFacts().isPad ? 205 : 138;
}

// A notice may arrive when the player has already moved on, so the item must still be the current
// one. Null and the splash sound don't count as music.
bool isCurrentMusic(const MediaItemPtr &item) {
    return item && item == AuMusicPlayer::sharedMusicPlayer().currentMediaItem() && !isSplashSound(item);
}

} // namespace

PlaybackWatch::PlaybackWatch(AppWindow &window)
    : place_(AuMusicPlayer::sharedMusicPlayer()),
      desktop_(
          AuMusicPlayer::sharedMusicPlayer(),
          [&window](NowPlaying::Command command) { window.mediaKeyPressed(command); },
          [&window] { window.bringToFront(); }) {
    observations_.push_back(
        Notices::PlayItemChanged.observe([this](const MediaItemPtr &item) { playbackItemChanged(item); }));
    observations_.push_back(
        Notices::OtherItemPlays.observe([this](const MediaItemPtr &item) { otherItemPlays(item); }));
    // Opening a song that isn't local asks for the tip, and Prepared leaves the tip as it is. Any
    // other status takes it away, as does the opening of a local song.
    observations_.push_back(Notices::PlayStatusChanged.observe([this](const PlayStatus &now) {
        if (now.status == PlaybackStatus::Opening &&
            !AuMusicPlayer::sharedMusicPlayer().isPlayingLocalMusic())
            showAudioBufferTip();
        else if (now.status != PlaybackStatus::Prepared)
            dimissAudioBufferTip();
    }));
    observations_.push_back(Notices::PictureLoadingFinished.observe(
        [this](const PictureLoading &loaded) { pictureLoaded(loaded); }));
    observations_.push_back(Notices::ApplyAllEmbededPictures.observe([] {
        const MediaItemPtr song = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
        if (song && song->embededPicExist())
            PictureManager::sharedPictureManager().loadPictureWithMediaItem(song);
    }));
    observations_.push_back(Notices::AuditionIsBuffering.observe([this] { showAudioBufferTip(); }));
    observations_.push_back(Notices::AuditionBufferCompleted.observe([this] { dimissAudioBufferTip(); }));
    observations_.push_back(AudioSession::sharedInstance().observeUnheardSound(
        [] { RaToast::showWithText(Bundle::text(QStringLiteral("no sound server")), SoundTipSeconds); }));
}

// lifetime_ and observations_ are declared last and so destroyed first, before the timer and the
// toast that their callbacks use.
PlaybackWatch::~PlaybackWatch() {
    dimissAudioBufferTip();
}

void PlaybackWatch::playbackItemChanged(const MediaItemPtr &item) {
    if (!isCurrentMusic(item))
        return;
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    // A local file or a stream already in the cache plays without a network. For any other song
    // the state of the network at this moment is kept, since showAudioBufferTip() must later tell
    // a song that began offline from one that merely loads slowly.
    const bool isLoaded =
        player.isPlayingLocalMusic() || player.streamMediaCacheMgr().isInCache(item->onlineSongId());
    beganWithoutNetwork_ = !isLoaded && !GeneralParameter::sharedParameter().hasActiveNetwork();
    hasToldOfNetwork_ = false;
    if (!isLoaded)
        showAudioBufferTip();
}

void PlaybackWatch::otherItemPlays(const MediaItemPtr &item) {
    if (!item)
        return NowPlayingInfo::resetLockScreenInfo();
    if (!isCurrentMusic(item))
        return;
    if (AuMusicPlayer::sharedMusicPlayer().isPlaying())
        ScreenReader::announce(item->title() + u' ' + item->artist());
    // The default picture goes up at once, or the last song's picture would stand beside the new
    // title until the new one is loaded.
    showOnLockScreen({});
    LockedScreenInfo::sharedInstance().loadLyric(item);
    PictureManager::sharedPictureManager().loadPictureWithMediaItem(item);
}

void PlaybackWatch::pictureLoaded(const PictureLoading &loaded) {
    // Keeps its own copy of the song, because it is asked twice: now, and again when the image has
    // been loaded, by which time another song may play.
    const auto isCurrent = [song = loaded.mediaItem] {
        return song && song == AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    };
    if (!isCurrent() || loaded.downloadSucceeded == false)
        return;
    PictureManager::sharedPictureManager().loadImage(
        loaded.pictureFilePath, loaded.mediaItem, LockScreenPixels,
        {lifetime_, [this, isCurrent](const UIImage &picture) {
             // A null picture means the default one. It is skipped when the default is already
             // shown, but still replaces a real picture.
             if (isCurrent() && !(picture.isNull() && showsDefaultPicture_))
                 showOnLockScreen(picture);
         }});
}

void PlaybackWatch::showOnLockScreen(const UIImage &picture) {
    showsDefaultPicture_ = picture.isNull();
    // Drawn at the first need and kept for later songs.
    if (showsDefaultPicture_ && defaultPicture_.isNull()) { // no larger than needed: a song waits for it
        const UIImage drawing = UIImage::named("LockScreen.jpg");
        defaultPicture_ = UIImage::draw(drawing.size(), [&](QPainter &painter) {
            drawing.paint(painter, {{}, drawing.size()});
        });
    }
    LockedScreenInfo::sharedInstance().setLockedScreenImage(showsDefaultPicture_ ? defaultPicture_ : picture);
}

// The song of the last time is opened at the start too, but nobody waits for it. And where the network was
// missing from the first, an alert says so instead. While the user is asked whether it may be used, nothing
// comes.
void PlaybackWatch::showAudioBufferTip() {
    const auto &player = AuMusicPlayer::sharedMusicPlayer();
    const bool isAwaited = player.isPlaying() && player.isLoading();
    // Once the network is back this turns false, even for a song that began without it, and the
    // toast may come.
    const bool isInVain = beganWithoutNetwork_ && !GeneralParameter::sharedParameter().hasActiveNetwork();
    // The exchange is reached only if both conditions hold, so the flag is set just when the alert
    // is shown. Further calls for the same song stay silent until playbackItemChanged() clears it.
    if (isAwaited && isInVain && !std::exchange(hasToldOfNetwork_, true))
        AppPrompts::shared().showInvalidNetworkAlert();
    if (!isAwaited || isInVain)
        return dimissAudioBufferTip();
    if (!bufferingToast_) {
        bufferingToast_ = make<RaToast>({});
        bufferingToast_->setText(Bundle::text(QStringLiteral("Caching")));
        bufferingToast_->setDuration(BufferTipSeconds);
    }
    bufferingToast_->showFromBottomOffset(bufferTipOffset());
    // Runs when the toast's own time is up. The call checks everything again, so the tip returns
    // if the song is still loading and is dismissed if not.
    stillBuffering_ =
        RunLoop::after(std::chrono::seconds(BufferTipSeconds), [this] { showAudioBufferTip(); });
}

void PlaybackWatch::dimissAudioBufferTip() {
    // Without this, the waiting timer could bring the tip back after it was dismissed.
    stillBuffering_.cancel();
    if (bufferingToast_)
        bufferingToast_->dismissToast();
}
