/*
 * Shows the lyric over a running visual effect or over the song's dimmed picture, on one of two
 * pages: two lines near the foot, or the whole lyric on the right half with the effect or picture
 * on the left. What is on show follows from showsEffect_, isPanelUp_ and whether lyricView_ is
 * hidden. place() turns the last two into frames and showEffect() turns the first into alphas, so
 * a change of page or panel has to be followed by place(). curViewName() reads the same state to
 * name the page for the stay statistics.
 */
#include "player-screens/now-playing/MusicPlayerShowEffect.h"

#include "foundation/device/DeviceDescription.h"
#include "lyrics/screens/LyricView.h"
#include "platform/ui/controls/UIButton.h"
#include "player-screens/now-playing/PageView.h"
#include "player-screens/now-playing/VisualEffectCtrlPanel.h"
#include "player-screens/visuals/VisualEffectHost.h"

#include <QPainter>

namespace {

constexpr double EffectPanelSeconds = 0.3;
constexpr double EffectEdgeWidth = 40;

// Clear at the left and opaque black at the right. One point of height is enough, as place() gives
// its view the full height.
UIImage fadeToBlack() {
    return UIImage::draw(
        {EffectEdgeWidth, 1},
        [](QPainter &painter) {
            QLinearGradient fade(0, 0, EffectEdgeWidth, 0);
            fade.setStops({{0, QColor(0, 0, 0, 0)}, {1, Qt::black}});
            painter.fillRect(QRectF(0, 0, EffectEdgeWidth, 1), fade);
        });
}

// Describes a page by its lyric alone, in place of a page from a skin. Only the two-line lyric
// gets shadow colours; the other is given invalid ones.
PlayerPanelPage landscapeLyricPage(int size, int currentSize, bool twoLines) {
    const auto shadow = [&](const QColor &color) { return twoLines ? color : QColor(); };
    PlayerPanelPage page;
    page.lyric = SkinLyric{{},
                           {systemFont(size, true), {170, 170, 170}, shadow(Qt::black), {}},
                           {systemFont(currentSize, true), {71, 231, 249}, shadow({0, 11, 67}), {}},
                           Alignment::Center,
                           twoLines};
    return page;
}

} // namespace

// showEffect() comes last because it uses the cover and both buttons. place() uses these views
// without testing them, so a frame can be set only once they exist.
void MusicPlayerShowEffect::init() {
    UIView::init();
    setBackground(Qt::black);
    effect_ = add<VisualEffectHost>(bounds());
    effectEdge_ = add<UIImageView>({}, fadeToBlack());
    albumCover_ = add<UIImageView>({});
    albumCover_->setContentMode(ContentMode::Fit);
    setAlbumCover({}, PictureDirection::None);
    addPages();
    controlPanel_ = add<VisualEffectCtrlPanel>({}, responder_);
    addButtons();
    showEffect(effect_->visualShowing());
}

// Each page fills the whole view, so each needs its own tap. Both taps turn the same isPanelUp_,
// and the panel therefore stays as it was when the page changes.
void MusicPlayerShowEffect::addPages() {
    const int larger = DeviceDescription::sharedDeviceDescription().isPad() ? 4 : 0;
    mainView_ = add<PageView>({}, landscapeLyricPage(20 + larger, 20 + larger, true), responder_);
    mainView_->lyricShow()->setMtvStroke(true);
    lyricView_ = add<PageView>({}, landscapeLyricPage(18 + larger, 20 + larger, false), responder_);
    lyricView_->lyricShow()->setDisplayPrompt(true);
    lyricView_->setDragLyric(true);
    lyricView_->setHidden(true);
    for (const auto &page : {mainView_, lyricView_})
        page->addGestureRecognizer(
            make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this), [this](UIGestureRecognizer &) {
                isPanelUp_ = !isPanelUp_;
                UIView::animate(EffectPanelSeconds, [this] { place(); });
            }));
}

void MusicPlayerShowEffect::addButtons() {
    btnVisualSwitch_ = addButton("btn_vs_image", [this] { leave(); });
    btnVisualSwitch_->setTag(1004);
    btnVisualSwitch_->addGestureRecognizer(make<UIGestureRecognizer>(
        UIGestureRecognizer::LongPress, weak(this),
        [this](UIGestureRecognizer &press) {
            // A long press goes through several states; acting on the first alone switches once
            // for each press.
            if (press.state() == GestureState::Began)
                switchVisualAndImage();
        }));
    btnVisualShow_ = addButton("btn_vs_next", [this] { effect_->switchNextVisual(); });
    btnVisualShow_->setTag(1005);
    if (!DeviceDescription::sharedDeviceDescription().isPad())
        return;
    const auto close = addButton("btn_back_white", [this] {
        if (const auto responder = responder_.lock())
            responder->returnList();
    });
    close->setFrame({11, 23, 66, 66});
    close->setTransform(QTransform().rotate(-90)); // it points down, as the skins' does
}

// The view does not take itself away, it only asks the responder to. Nothing happens once the
// responder is gone.
void MusicPlayerShowEffect::leave() {
    if (const auto responder = responder_.lock())
        responder->stopVisualEffect();
}

bool MusicPlayerShowEffect::escapePressed() {
    leave();
    return true;
}

// The size is fixed here because place() moves the two corner buttons by their centres only.
std::shared_ptr<UIButton> MusicPlayerShowEffect::addButton(const QString &picture,
                                                           std::function<void()> action) {
    const auto button = add<UIButton>({0, 0, 50, 50});
    button->setBackgroundImage(UIImage::named(picture));
    button->setShowsTouch(true);
    button->addTarget(weak(this), [action = std::move(action)](UIControl &) { action(); });
    return button;
}

void MusicPlayerShowEffect::setFrame(const QRectF &frame) {
    UIView::setFrame(frame);
    place();
}

// Works out every frame from the bounds and the two states, so it can be run again at any time.
// With the lyric page up and a width of 1024, the effect and the cover get 0 to 512 and the fade
// lies over 472 to 512.
void MusicPlayerShowEffect::place() {
    const double width = bounds().width();
    const double height = bounds().height();
    const double half = std::round(width / 2);
    const bool isPad = DeviceDescription::sharedDeviceDescription().isPad();
    const auto stage = lyricView_->hidden() ? bounds() : QRectF(0, 0, half, height);
    effect_->setFrame(stage);
    effectEdge_->setFrame({stage.right() - EffectEdgeWidth, 0, EffectEdgeWidth, height});
    effectEdge_->setHidden(lyricView_->hidden());
    albumCover_->setFrame(stage);

    // With the panel down this is the bottom edge, so the panel waits just below the view. The
    // two-line lyric is placed from the same value and rises with the panel.
    const double foot = height - (isPanelUp_ ? VisualEffectCtrlPanel::Height : 0);
    controlPanel_->setFrame({0, foot, width, VisualEffectCtrlPanel::Height});
    controlPanel_->setAlpha(isPanelUp_ ? 1 : 0);
    mainView_->setFrame(bounds());
    mainView_->lyricShow()->setFrame(isPad ? QRectF(half - 360, foot - 110, 720, 90)
                                           : QRectF(20, foot - 70, width - 40, 66));
    lyricView_->setFrame(bounds());
    const double margin = isPad ? 90 : 44; // clear of the buttons
    // Leaves 10 points at either side of the right half: at a width of 1024 the lyric runs from
    // 522 to 1014.
    lyricView_->lyricShow()->setFrame({half + 10, margin, width - half - 20, height - 2 * margin});

    const QPointF corner = isPad ? QPointF(width - 44, 56) : QPointF(width - 25, 25);
    btnVisualSwitch_->setCenter(corner);
    // The shift equals the width that addButton() gives, so the two buttons touch without
    // overlapping.
    btnVisualShow_->setCenter(corner - QPointF(50, 0));
}

// The pages are switched before place(), which reads from lyricView_ how wide the effect may be.
void MusicPlayerShowEffect::showPage(bool lyricPage) {
    mainView_->setHidden(lyricPage);
    lyricView_->setHidden(!lyricPage);
    place();
    showEffect(true);
    effect_->resumeScene();
}

// Works with alphas rather than hiding, so that switchVisualAndImage() can cross-fade the two
// inside an animation.
void MusicPlayerShowEffect::showEffect(bool shows) {
    constexpr double Dimmed = 0.7; // over the black ground
    showsEffect_ = shows;
    effect_->setAlpha(shows ? 1 : 0);
    albumCover_->setAlpha(shows ? 0 : Dimmed);
    btnVisualShow_->setHidden(!shows);
    btnVisualSwitch_->setBackgroundImage(UIImage::named(shows ? "btn_vs_image" : "btn_vs_visual"));
}

void MusicPlayerShowEffect::switchVisualAndImage() {
    // Closes the stay under the old page name and begins a new one. This has to come before
    // showsEffect_ changes, since curViewName() reads it.
    accumulateTime(false);
    accumulateTime(true);
    effect_->setVisualShowing(!showsEffect_);
    UIView::animate(EffectPanelSeconds, [this] { showEffect(!showsEffect_); });
}

// While the picture is shown the effect stays paused, on screen or not.
void MusicPlayerShowEffect::setOnScreen(bool isOnScreen) {
    if (isOnScreen && showsEffect_)
        effect_->resumeScene();
    else
        effect_->pauseScene();
}

StayTimeHelper::Page MusicPlayerShowEffect::curViewName() const {
    using enum StayTimeHelper::Page;
    if (lyricView_->hidden())
        return showsEffect_ ? LandscapePlayMainVisualEffect : LandscapePlayMainPicture;
    return showsEffect_ ? LandscapePlayLyricVisualEffect : LandscapePlayLyricPicture;
}

void MusicPlayerShowEffect::setTitleText(const QString &text) {
    controlPanel_->setTitle(text);
}

void MusicPlayerShowEffect::setArtistText(const QString &text) {
    controlPanel_->setArtist(text);
}

// A null picture brings up the stock background. The direction is ignored: the picture is simply
// replaced.
void MusicPlayerShowEffect::setAlbumCover(const UIImage &picture, PictureDirection) {
    albumCover_->setImage(picture.isNull() ? UIImage::named("landscape_background") : picture);
}

void MusicPlayerShowEffect::setPlayPauseButtonState(bool isPlaying) {
    controlPanel_->setPlayPauseButtonState(isPlaying);
}

// The hidden page gets the lyric too, so showPage() has nothing to hand over.
void MusicPlayerShowEffect::setLyricData(const LyricDataPtr &lyric) {
    for (const auto &page : {mainView_, lyricView_})
        page->lyricShow()->setLyricData(lyric);
}

// Only the visible page follows the time. After a change of page the other one catches up with the
// next call.
void MusicPlayerShowEffect::setCurPlayingTime(int milliseconds, bool forceRedraw) {
    (lyricView_->hidden() ? mainView_ : lyricView_)
        ->lyricShow()
        ->setCurPlayingTime(milliseconds, forceRedraw);
}

// The page is named when the stay is reported, not when it starts, so report before changing what
// is shown.
void MusicPlayerShowEffect::accumulateTime(bool begins) {
    if (begins)
        stay_.start();
    else
        stay_.report(curViewName());
}
