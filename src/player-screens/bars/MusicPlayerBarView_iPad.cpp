/*
 * Extends the phone's bar with buttons for sharing, favourites, volume, repeat mode, the previous
 * song and the queue. The overrides for set-up, layout, theme and song call the base first and
 * then add to its result or replace it. The volume slider has two places: in a bar at least 950
 * wide it lies inside, while in a narrower one a tap stands it in the bar's superview for two
 * seconds. placeVolumeSlider brings it back to what the present width calls for.
 */
#include "player-screens/bars/MusicPlayerBarView_iPad.h"

#include "account/favourites/SongsCollector.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "playback/device/DeviceVolume.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/bars/PlayerCommands.h"
#include "player-screens/bars/RaPlayListController.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/SharedScreens.h"
#include "themes/ThemeManage.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/bars/BlurredBackgroundView.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

namespace {

constexpr double PadBarButtonSide = 56;
constexpr double PadBarButtonPitch = 64;
constexpr double PadBarFullWidth = 1024; // what is wider goes to the title
constexpr double PadBarWidthWithSlider = 950;
constexpr QSizeF LyingVolumeSlider(199, 40);
constexpr QSizeF StandingVolumeSlider(37, 157);

} // namespace

MusicPlayerBarView_iPad::~MusicPlayerBarView_iPad() {
    // A standing slider belongs to the bar's superview and would stay on the screen without the
    // bar. It is null if init never ran.
    if (volumeSlider_ && volumeSlider_->superview() != this)
        volumeSlider_->removeFromSuperview();
}

void MusicPlayerBarView_iPad::init() {
    // Runs this class's initControlls as well, so the slider and the buttons exist before the
    // observers below use them.
    MusicPlayerBarView::init();
    observations_.push_back(Notices::hardwareVolumeChangedByUser.observe([this](float volume) {
        // During a drag the thumb follows the finger; a reported volume would pull it away.
        if (!volumeSlider_->isDragingThumb())
            volumeSlider_->setValue(volume);
    }));
    observations_.push_back(Notices::KNotificationListNotify.observe([this] { updateFavButton(); }));
    observations_.push_back(Notices::SongsCollectionChanged.observe([this] { updateFavButton(); }));
    // A tap on the button only advances the mode. The picture follows the setting from here, and
    // so also shows a change made elsewhere.
    observations_.push_back(RaSetting::currentSettings().observeKey(
        "repeatMode", [this](const KeyChange &) { setPlayModeButtonImage(); }));
}

void MusicPlayerBarView_iPad::initControlls() {
    MusicPlayerBarView::initControlls();
    backgroundView_->setImageContentMode(ContentMode::Stretch);
    title_->setFont(systemFont(18));
    artist_->setFont(systemFont(13));
    playedText_->setFont(systemFont(13));
    // The queue has a button of its own here. Being hidden, this one also doesn't count as a
    // control in opensPlayerAt.
    sideBarButton_->setHidden(true);

    shareButton_ = addButton([this] { shareButtonClicked(); });
    favButton_ = addButton([this] {
        // updateFavButton asks the player again, so an answer that comes after a change of song
        // still marks the button for the song now playing.
        toggleFavourite(AuMusicPlayer::sharedMusicPlayer().currentMediaItem(),
                        {weak(this), [this](bool) { updateFavButton(); }});
    });
    volumeButton_ = addButton([this] { volumeButtonClicked(); });
    playModeButton_ = addButton([] {
        usageAnalytics().count("cmd_times", "RepeatMode", 1);
        advanceRepeatMode();
    });
    preSongButton_ = addButton([] { AuMusicPlayer::sharedMusicPlayer().playPrevious(); });
    playListButton_ =
        addButton([this] { make<RaPlayListController_iPad>()->showInPopover(*playListButton_); });

    // Not added to any view yet: placeVolumeSlider decides on that once the bar has a size.
    volumeSlider_ = make<Slider>({});
    volumeSlider_->setDelegate(weak(this));
    volumeSlider_->setTouchDelegate(weak(this));
    volumeSlider_->setValue(DeviceVolume::getVolume());
}

void MusicPlayerBarView_iPad::layoutSubviews() {
    // Background, progress and cover keep the base's frames; the texts and the two shared play
    // buttons get new ones below.
    MusicPlayerBarView::layoutSubviews();
    const double width = bounds().width();
    const double left = bounds().height() + 11;
    // 156 up to a bar width of 1024, then one more for each further point: 256 at 1124, and at
    // most 356 from 1224 on.
    const double textWidth = 156 + std::clamp(width - PadBarFullWidth, 0.0, 200.0);
    const double drawnIn = artist_->text().isEmpty() ? 9 : 0;
    title_->setFrame({left, 7 + drawnIn, textWidth, 26});
    artist_->setFrame({left, 33, textWidth, 18});
    playedText_->setFrame({left, 51 - drawnIn, textWidth, 18});

    const auto placeRow = [&](double x, std::initializer_list<UIButton *> buttons) {
        // Each button takes the present x and moves it on by 64, which leaves 8 between buttons 56
        // wide.
        for (auto *button : buttons)
            button->setFrame({std::exchange(x, x + PadBarButtonPitch),
                              (bounds().height() - PadBarButtonSide) / 2, PadBarButtonSide,
                              PadBarButtonSide});
    };
    placeRow(left + textWidth + 10, {shareButton_.get(), favButton_.get(), volumeButton_.get()});
    // Five buttons take 4 × 64 + 56 = 312, so the row ends exactly at the right edge.
    placeRow(width - 312, {playModeButton_.get(), preSongButton_.get(), playPauseButton_.get(),
                           nextSongButton_.get(), playListButton_.get()});
    // A new song also causes a layout, and must not take away a slider that stands open. This
    // comes after the rows, because a lying slider is placed beside the volume button's new frame.
    if (std::exchange(laidOutFor_, bounds().size()) != bounds().size())
        placeVolumeSlider();
}

bool MusicPlayerBarView_iPad::opensPlayerAt(QPointF point) const {
    // Buttons stand on both sides of free room, so the base's single limit won't do: a point opens
    // the player unless a visible control covers it.
    return std::ranges::none_of(
        subviews(),
        [&](const ViewPtr &view) {
            return dynamic_cast<UIControl *>(view.get()) && !view->hidden() && view->frame().contains(point);
        });
}

void MusicPlayerBarView_iPad::loadThemElements() {
    MusicPlayerBarView::loadThemElements();
    const auto theme = currentTheme();
    const auto &panel = theme->playBarPanel();
    shareButton_->setImage(panel.sharedImage());
    favButton_->setImage(panel.unloveImage());
    favButton_->setImage(panel.inloveImage(), ControlState::Selected);
    volumeButton_->setImage(panel.volumeImage());
    preSongButton_->setImage(panel.playPreviousImage());
    playListButton_->setImage(panel.playingListImage());
    setPlayModeButtonImage();
}

void MusicPlayerBarView_iPad::setPlayModeButtonImage() {
    playModeButton_->setImage(
        currentTheme()->playBarPanel().imageForRepeatMode(RaSetting::currentSettings().repeatMode()));
}

void MusicPlayerBarView_iPad::showSong(const MediaItemPtr &song) {
    MusicPlayerBarView::showSong(song);
    updateFavButton();
}

void MusicPlayerBarView_iPad::updateFavButton() {
    const auto song = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    // Asked anew at each call and for the current song, so notices about other songs do no harm.
    // Without a song the button is unselected.
    favButton_->setSelected(song && SongsCollector::sharedSongsCollector().isIncludeMediaItem(*song));
}

void MusicPlayerBarView_iPad::shareButtonClicked() {
    const auto song = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    if (!song) {
        RaToast::showWithText(Bundle::text("请选择你要分享的歌~"));
        return;
    }
    const auto stack = ControllerUtility::currentActiveNavigationController();
    // Without an active stack the sharing goes on, with null as its view.
    sharedScreens().share({.origin = Share::Origin::PlayingSong,
                           .song = song,
                           .snapView = stack ? stack->view() : nullptr,
                           .anchor = shareButton_});
}

bool MusicPlayerBarView_iPad::hasRoomForSlider() const {
    return bounds().width() >= PadBarWidthWithSlider;
}

void MusicPlayerBarView_iPad::placeVolumeSlider() {
    // A hiding still due from a narrow bar would otherwise remove the slider after the bar has
    // grown wide.
    hidingSlider_.cancel();
    const bool lies = hasRoomForSlider();
    const auto picture = [&](const QString &part) {
        // The thumb, for example, is playerbar_volume_thumb when lying and
        // playerbar_volume_thumb_vertical when standing.
        return UIImage::named("playerbar_volume_" + part + (lies ? "" : "_vertical"));
    };
    volumeSlider_->setStyle(lies ? Slider::Style::Horizontal : Slider::Style::Vertical);
    volumeSlider_->setThumbImage(picture("thumb"));
    volumeSlider_->setTrackImage(picture("track"));
    volumeSlider_->setTrackStreamImage(picture("trackstream"));
    // In a narrow bar the slider is only made ready here, and appears with a tap on the button.
    if (!lies)
        return volumeSlider_->removeFromSuperview();
    const auto button = volumeButton_->frame();
    // Starts 10 points inside the button's right edge and is centred on its height.
    volumeSlider_->setFrame(
        {QPointF(button.right() - 10, button.center().y() - LyingVolumeSlider.height() / 2),
         LyingVolumeSlider});
    addSubview(volumeSlider_);
}

void MusicPlayerBarView_iPad::volumeButtonClicked() {
    // A wide bar shows the slider already. Outside a window there may be no superview, which the
    // code below needs.
    if (hasRoomForSlider() || !window())
        return;
    // A second tap closes the slider, since in a narrow bar this call removes it and cancels the
    // hiding.
    if (volumeSlider_->superview())
        return placeVolumeSlider();
    // It stands above the bar, where the bar itself gets no touches.
    const QPointF corner(volumeButton_->center().x() - 18, 15 - StandingVolumeSlider.height());
    // The top is at 15 - 157 = -142 in the bar's own coordinates, so the slider overlaps the bar
    // by 15 and rises 142 above it. The corner is converted because the slider becomes a child of
    // the superview.
    volumeSlider_->setFrame({convertPoint(corner, superview()), StandingVolumeSlider});
    // Read again, since the notice tells only of changes that the user made with the hardware.
    volumeSlider_->setValue(DeviceVolume::getVolume());
    superview()->addSubview(volumeSlider_);
    hideVolumeSliderSoon();
}

void MusicPlayerBarView_iPad::hideVolumeSliderSoon() {
    // Only a standing slider goes away by itself; a lying one is part of the bar.
    if (!hasRoomForSlider())
        hidingSlider_ = RunLoop::after(
            std::chrono::seconds(2), [this] { volumeSlider_->removeFromSuperview(); });
}

void MusicPlayerBarView_iPad::positionChanged(Slider &, double value) {
    DeviceVolume::setVolume(static_cast<float>(value));
}
