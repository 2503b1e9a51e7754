/*
 * Shows the player's song in a bar and keeps its texts, cover and progress in step with the
 * player. init builds the controls, subscribes to the notices and then applies the theme, which
 * also fills in the current song. From then on, notices and a one-second timer lead to the same
 * few update methods. The timer runs only while the bar is shown and the player plays or buffers.
 * isShownInBar keeps the splash's sound out of the texts.
 */
#include "player-screens/bars/MusicPlayerBarView.h"

#include "foundation/text/Dates.h"
#include "pictures/PictureManager.h"
#include "pictures/PictureNotices.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIButton.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/SplashSound.h"
#include "player-screens/bars/PlayerCommands.h"
#include "themes/ThemeManage.h"
#include "ui-kit/bars/BlurredBackgroundView.h"
#include "ui-kit/controls/AlbumCover.h"
#include "ui-kit/controls/RaCircleProgressView.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

namespace {

constexpr QSize BarCoverPixels(256, 256);

bool isShownInBar(const MediaItemPtr &song) {
    return song && !isSplashSound(song);
}

QString barTimeText(double seconds) {
    constexpr double OneDay = 86400;
    // A time above one day is shown as 0: 86400 still passes, 90000 doesn't. A value that isn't a
    // number fails the comparison and becomes 0 too.
    return FormatOutputTime::formatDisplayString(seconds <= OneDay ? seconds : 0);
}

} // namespace

void MusicPlayerBarView::init() {
    PlayerBar::init();
    // Virtual, as is loadThemElements below, so a derived bar's controls exist before the theme is
    // applied to them. Called from a constructor, these would not reach the derived class.
    initControlls();
    observePlayer();
    loadThemElements();
}

void MusicPlayerBarView::initControlls() {
    backgroundView_ = add<BlurredBackgroundView>({});
    backgroundView_->setImageContentMode(ContentMode::Bottom);
    backgroundView_->setEdgeLineStyle(BlurredBackgroundView::EdgeLineStyle::None);
    progressView_ = add<RaCircleProgressView>({});
    // The buffered part matters only for a song from the network; showSong switches it on for such
    // a song.
    progressView_->setIgnoreProgress(true);
    miniCover_ = add<AlbumCover>({});
    title_ = add<TVAutoScrollLabel>({}, systemFont(15));
    artist_ = add<TVAutoScrollLabel>({}, systemFont(11));
    playedText_ = add<UILabel>({}, systemFont(10), QColor());
    playPauseButton_ = addButton([] { AuMusicPlayer::sharedMusicPlayer().play(); });
    nextSongButton_ = addButton([] { AuMusicPlayer::sharedMusicPlayer().playsynchronouslyNext(); });
    sideBarButton_ = addButton([this] { showPlaylist_(); });
}

std::shared_ptr<UIButton> MusicPlayerBarView::addButton(std::function<void()> action) {
    const auto button = add<UIButton>({});
    button->setShowsTouch(true);
    // The target is held weakly, so that a button's action doesn't keep the bar alive.
    button->addTarget(weak(this), [action = std::move(action)](UIControl &) { action(); });
    return button;
}

void MusicPlayerBarView::layoutSubviews() {
    const double width = bounds().width();
    const double height = bounds().height();
    backgroundView_->setFrame(bounds());
    progressView_->setFrame({0, 0, width, 1});
    miniCover_->setFrame({0, 1, height - 1, height - 1});

    // At a width of 375 and a height of 50, the texts start at 56 and are 179 wide. They end at
    // 235, just before the play button at 240.
    const double left = height + 6;
    const double textWidth = width - 140 - left;
    // Without an artist the title moves down from 3 to 9 and the time up from 36 to 30, which
    // closes the gap between them.
    const double drawnIn = artist_->text().isEmpty() ? 6 : 0; // two lines close up
    title_->setFrame({left, 3 + drawnIn, textWidth, 20});
    artist_->setFrame({left, 22, textWidth, 15});
    playedText_->setFrame({left, 36 - drawnIn, textWidth, 13});

    const double top = (height - 49) / 2;
    playPauseButton_->setFrame({width - 135, top, 50, 50});
    nextSongButton_->setFrame({width - 85, top, 50, 50});
    sideBarButton_->setFrame({width - 35, top, 35, 50});
}

bool MusicPlayerBarView::opensPlayerAt(QPointF point) const {
    // The cover and the texts lie to the left of the first button, so one x is enough to tell them
    // from the buttons.
    return point.x() < playPauseButton_->frame().left();
}

AccessibleElement MusicPlayerBarView::accessibleElement() {
    auto element = PlayerBar::accessibleElement(); // a tap on it opens the player
    QStringList texts{title_->text(), artist_->text()};
    // A missing artist must not leave a lone comma in the spoken name. When the title is missing
    // too, a general name is spoken.
    texts.removeAll(QString());
    element.name = texts.isEmpty() ? Bundle::text("Spoken Player") : texts.join(u"，");
    element.value = playedText_->text();
    return element;
}

void MusicPlayerBarView::loadThemElements() {
    const auto theme = currentTheme();
    const auto &panel = theme->playBarPanel();
    backgroundView_->setBackgroundImage(panel.backgroundImage());
    backgroundView_->setBlurredBackgroundColor(panel.backgroundColor().normalColor);
    progressView_->setBackground(panel.progressBackgroundColor());
    progressView_->setProgressTintColor(panel.progressCacheColor());
    progressView_->setProgress2TintColor(panel.progressPlayingColor());
    title_->setTextColor(panel.titleTextColor().normalColor);
    artist_->setTextColor(panel.subTitleTextColor().normalColor);
    playedText_->setTextColor(panel.additionalTextColor().normalColor);
    playPauseButton_->setBackgroundImage(panel.playImage());
    playPauseButton_->setBackgroundImage(panel.pauseImage(), ControlState::Selected);
    nextSongButton_->setBackgroundImage(panel.playNextImage());
    const auto listImage = panel.playListImage();
    // A theme without a picture for the queue lends its side bar picture.
    sideBarButton_->setBackgroundImage(listImage.isNull() ? panel.sideBarImage() : listImage);
    miniCover_->setImageDefault(panel.defaultArtistImage());
    // Runs at each loading of a theme, not only at the first, and so fills in the song and asks
    // for its picture again.
    initStatus();
}

void MusicPlayerBarView::observePlayer() {
    observations_.push_back(
        Notices::PlayItemChanged.observe([this](const MediaItemPtr &song) { playItemChanged(song); }));
    // playItemChanged passes over null, so it is here that the bar is emptied. A song in this
    // notice changes nothing.
    observations_.push_back(Notices::OtherItemPlays.observe([this](const MediaItemPtr &song) {
        if (!song)
            showSong(nullptr);
    }));
    observations_.push_back(Notices::PlayStatusChanged.observe([this] { playStatusChanged(); }));
    observations_.push_back(Notices::DurationUpdated.observe([this] { updatePlaybackTime(); }));
    observations_.push_back(Notices::PlayPositionJumped.observe([this] { updatePlaybackTime(); }));
    observations_.push_back(Notices::PictureLoadingFinished.observe(
        [this](const PictureLoading &picture) { pictureLoaded(picture); }));
}

void MusicPlayerBarView::initStatus() {
    const auto song = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    if (!isShownInBar(song))
        return;
    // In init the notices are observed before this runs, so the bar is already listening when the
    // picture is reported.
    PictureManager::sharedPictureManager().loadLocalPicture(song);
    showSong(song);
    playStatusChanged();
}

void MusicPlayerBarView::showSong(const MediaItemPtr &song) {
    title_->setText(song ? song->title() : QString());
    artist_->setText(song ? song->artist() : QString());
    // layoutSubviews places the lines by whether there is an artist, so new texts need a new
    // layout.
    setNeedsLayout();
    progressView_->setIgnoreProgress(!song || !song->isMusicFromNetwork());
    if (song)
        return;
    // Only without a song are time, progress and cover cleared. With a song the former cover stays
    // until pictureLoaded sets another.
    playedText_->setText({});
    progressView_->setProgress2(0);
    miniCover_->setImage({});
}

void MusicPlayerBarView::playItemChanged(const MediaItemPtr &song) {
    if (!isShownInBar(song))
        return;
    showSong(song);
    playStatusChanged();
}

void MusicPlayerBarView::playStatusChanged() {
    const auto &player = AuMusicPlayer::sharedMusicPlayer();
    // The splash's sound makes the player play as well, but must not turn the button into a pause
    // button.
    playPauseButton_->setSelected(player.isPlaying() && isShownInBar(player.currentMediaItem()));
    updateProgress();
}

void MusicPlayerBarView::pictureLoaded(const PictureLoading &picture) {
    const auto song = picture.mediaItem;
    if (!isCurrentSong(song) || picture.downloadSucceeded == false)
        return;
    const auto show = [this, song](const UIImage &image) {
        // Asked a second time because the player may have gone on to another song while the image
        // was loading; its cover must not be replaced by this one.
        if (isCurrentSong(song))
            miniCover_->setImage(image);
    };
    PictureManager::sharedPictureManager().loadImage(picture.pictureFilePath, song, BarCoverPixels,
                                                     {weak(this), show});
}

void MusicPlayerBarView::startPlayerBarProgressTimer() {
    // Set first, since updateTimer reads it on the way through updateProgress.
    isShown_ = true;
    updateProgress();
}

void MusicPlayerBarView::stopPlayerBarProgressTimer() {
    isShown_ = false;
    updateTimer();
}

// Nothing in the bar moves while the player rests, not even a long title.
void MusicPlayerBarView::updateTimer() {
    const auto &player = AuMusicPlayer::sharedMusicPlayer();
    const bool plays = isShown_ && player.playbackStatus() == PlaybackStatus::Playing;
    title_->setScrollEnabled(plays);
    artist_->setScrollEnabled(plays);
    // Buffering keeps the timer going for the cached part, though the titles rest. An active timer
    // is left as it is: each tick comes back here through updateProgress and must not start
    // another.
    if (!plays && !(isShown_ && player.isBuffering()))
        progressUpdateTimer_.cancel();
    else if (!progressUpdateTimer_.isActive())
        progressUpdateTimer_ = RunLoop::every(std::chrono::seconds(1), [this] { updateProgress(); });
}

void MusicPlayerBarView::updateProgress() {
    // Asked at every tick too, so that the timer ends itself once the player rests.
    updateTimer();
    updateCacheValue();
    updatePlaybackTime();
}

void MusicPlayerBarView::updateCacheValue() {
    // A percentage outside 0 to 100 leaves the last value in place; 45 gives 0.45.
    if (const int percent = AuMusicPlayer::sharedMusicPlayer().currentBufferPercent();
        percent >= 0 && percent <= 100)
        progressView_->setProgress(percent / 100.0);
}

void MusicPlayerBarView::updatePlaybackTime() {
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    if (!isShownInBar(player.currentMediaItem()))
        return;
    const double played = player.currentTime(), duration = player.duration();
    playedText_->setText(barTimeText(played) + " - " + barTimeText(duration));
    // 30 of 120 seconds gives 0.25. A time past the end is held at 1, and a duration of 0 gives 0
    // instead of a division by zero.
    progressView_->setProgress2(duration > 0 ? std::min(1.0, played / duration) : 0);
}
