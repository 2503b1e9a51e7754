/*
 * Builds the controls over a video and places them according to two flags, one for the bars and
 * one for the volume panel. init() creates the parts, layoutSubviews() places them for the current
 * size, and a changed flag runs the same placing code inside an animation, so both ways agree on
 * the positions. Bars and panel that are put away are moved past the edges and not marked hidden.
 * What the buttons and sliders do is set by the owner.
 */
#include "online-screens/video/MVControlsView.h"

#include "look/Icons.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "platform/ui/window/StatusBar.h"
#include "ui-kit/controls/RaSlider.h"

namespace {

constexpr double VideoTopBarHeight = StatusBar::Height + 44;
constexpr double VideoBottomBarHeight = 60;
constexpr double VideoButtonWidth = 56;

ViewPtr addVideoPlate(UIView &parent, QSizeF size, const QString &picture) {
    const auto plate = parent.add<UIImageView>({{}, size}, UIImage::named(picture));
    plate->setUserInteractionEnabled(true);
    return plate;
}

std::shared_ptr<UIButton> addVideoButton(UIView &bar, const QRectF &frame, const UIImage &image) {
    const auto button = bar.add<UIButton>(frame);
    button->setImage(image);
    // A button that doesn't start at the left edge keeps its distance to the right one when the
    // bar is resized.
    if (frame.left() > 0)
        button->setAutoresizing(Flexible::LeftMargin);
    return button;
}

std::shared_ptr<RaSlider> addVideoSlider(UIView &parent, const QRectF &frame, const QString &track,
                                         const QString &filled, const char *textKey) {
    const auto slider = parent.add<RaSlider>(frame);
    slider->setSliderStyle(RaSlider::Style::Horizontal);
    slider->setContinuous(true);
    slider->setBackgroundImage(UIImage::named(track));
    slider->setProgress1Image(UIImage::named(filled));
    slider->setThumbImage(UIImage::named("滑块").saying(Bundle::text(textKey)));
    slider->setProgress1Value(0);
    return slider;
}

} // namespace

void MVControlsView::init() {
    UIView::init();
    // Made before the bars, the panel lies beneath them and slides out from behind the bottom one.
    makeVolumePanel();
    makeTopBar();
    makeBottomBar();
    centerPlayButton = add<UIButton>({0, 0, 84, 84});
    centerPlayButton->setImage(iconImage("play_arrow", 56, Qt::white).saying(Bundle::text("Picture_Play")));
    centerPlayButton->setBackground(QColor(0, 0, 0, 140));
    centerPlayButton->setCornerRadius(42);
    // MVPlayerController also reads this as a state: while the button is visible, the video waits
    // for the user and a finished load doesn't start it.
    centerPlayButton->setHidden(true);
    loadingIndicator = add<UIActivityIndicatorView>({}, UIActivityIndicatorView::LargeWhite);
}

void MVControlsView::makeTopBar() {
    const double width = bounds().width(), top = StatusBar::Height;
    topBar_ = addVideoPlate(*this, {width, VideoTopBarHeight}, "顶部控制栏");
    backButton = addVideoButton(*topBar_, {0, top, VideoButtonWidth, 44}, UIImage::named("btn_back_white"));
    qualityButton =
        addVideoButton(*topBar_, {width - VideoButtonWidth, top, VideoButtonWidth, 44},
                       iconImage("high_quality", 26, Qt::white).saying(Bundle::text("Spoken Quality")));
    nameLabel = topBar_->add<UILabel>({VideoButtonWidth, top, width - 2 * VideoButtonWidth, 44},
                                      systemFont(17), Qt::white, Alignment::Center);
    nameLabel->setAutoresizing(Flexible::Width);
}

void MVControlsView::makeBottomBar() {
    const double width = bounds().width(), right = width - VideoButtonWidth;
    bottomBar_ = addVideoPlate(*this, {width, VideoBottomBarHeight}, "底部控制栏");
    playButton =
        addVideoButton(*bottomBar_, {0, 0, VideoButtonWidth, VideoBottomBarHeight}, UIImage::named("播放键"));
    volumeButton =
        addVideoButton(*bottomBar_, {right, 0, VideoButtonWidth, VideoBottomBarHeight},
                       iconImage("volume_up", 26, Qt::white).saying(Bundle::text("Picture_Volume")));
    const QColor quiet(255, 255, 255, 200);
    progressLabel = bottomBar_->add<UILabel>({VideoButtonWidth + 4, 34, 80, 18}, systemFont(12), quiet);
    durationLabel =
        bottomBar_->add<UILabel>({right - 84, 34, 80, 18}, systemFont(12), quiet, Alignment::Right);
    durationLabel->setAutoresizing(Flexible::LeftMargin);
    // At a width of 800, right is 744, so the slider begins at 60, is 680 wide and ends at 740, 4
    // short of the volume button.
    playbackSlider = addVideoSlider(*bottomBar_, {VideoButtonWidth + 4, 20, right - VideoButtonWidth - 8, 4},
                                    "进度条背景", "进度条", "Picture_Position");
    playbackSlider->setProgress2Image(UIImage::named("缓冲"));
    playbackSlider->setAutoresizing(Flexible::Width);
}

void MVControlsView::makeVolumePanel() {
    volumePanel_ = addVideoPlate(*this, UIImage::named("音量条背景").size(), "音量条背景");
    QRectF track({}, UIImage::named("滑道").size());
    track.moveCenter(volumePanel_->bounds().center());
    volumeSlider = addVideoSlider(*volumePanel_, track, "滑道", "音量条进度", "Picture_Volume");
}

// A touch counts only on a visible part. Between the bars it falls through to the video below,
// where a tap shows or hides the bars. The spinner is left out so that it doesn't block such a
// tap.
bool MVControlsView::pointInside(QPointF point) const {
    return std::ranges::any_of(
        subviews(),
        [&](const ViewPtr &part) {
            return !part->hidden() && part != loadingIndicator && part->frame().contains(point);
        });
}

void MVControlsView::setShowsBars(bool shows) {
    // Set before the animation, because placeBars() reads it. Hiding the bars also closes an open
    // volume panel, but showing them doesn't bring it back.
    showsBars_ = shows;
    UIView::animate(0.5, [this] { placeBars(); });
    if (!shows && showsVolume_)
        toggleVolumePanel();
}

void MVControlsView::toggleVolumePanel() {
    showsVolume_ = !showsVolume_;
    UIView::animate(0.3, [this] { placeVolumePanel(); });
}

void MVControlsView::layoutSubviews() {
    placeBars();
    placeVolumePanel();
    centerPlayButton->setCenter(bounds().center());
    loadingIndicator->setCenter(bounds().center());
}

void MVControlsView::placeBars() {
    const QSizeF size = bounds().size();
    // At a height of 400 the bottom bar starts at 340 when shown and at 400, just past the edge,
    // when not. The top bar moves up by its own height.
    topBar_->setFrame({0, showsBars_ ? 0 : -VideoTopBarHeight, size.width(), VideoTopBarHeight});
    bottomBar_->setFrame(
        {0, size.height() - (showsBars_ ? VideoBottomBarHeight : 0), size.width(), VideoBottomBarHeight});
}

void MVControlsView::placeVolumePanel() {
    const QSizeF panel = volumePanel_->bounds().size();
    // With a height of 400 and a panel of 150, the panel's top is 400 - 60 - 8 - 150 = 182, which
    // leaves 8 above the bottom bar. Put away, it is at 420, below the edge.
    const double top = bounds().height() + (showsVolume_ ? -VideoBottomBarHeight - 8 - panel.height() : 20);
    volumePanel_->setFrame({{bounds().width() - 20 - panel.width(), top}, panel});
}
