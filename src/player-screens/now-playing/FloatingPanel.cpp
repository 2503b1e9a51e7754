/*
 * Everything on the panel is placed by place(), which works out each position from state_ alone;
 * an animation is a change of that state followed by place() inside UIView::animate. The state
 * moves from Hidden to Shown to Leaving, or straight to Leaving, and never back. init queues the
 * flight in, and fireHideAnimation starts the flight out, after which the panel removes itself
 * from its parent.
 */
#include "player-screens/now-playing/FloatingPanel.h"

#include "lyrics/screens/BottomPanel.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "ui-kit/controls/IrregularButton.h"
#include "ui-kit/controls/VolumeView.h"

namespace {

constexpr double FlightSeconds = 0.3;
constexpr double WidestVolume = 520;

struct Petal {
    FloatingPanel::Tool tool;
    const char *picture;
    QPointF fromMiddle;
};

// Offsets of the buttons' centres from the middle. Each lies on one axis only, and place() derives
// the direction of flight from that.
constexpr Petal Petals[] = {
    {FloatingPanel::Tool::LyricAdjust, "lyric_adjust", {0, -86}},
    {FloatingPanel::Tool::ChangeLyric, "lyric_renew", {85, 0}},
    {FloatingPanel::Tool::ChangePicture, "picture_renew", {-85.5, 0}},
    {FloatingPanel::Tool::LyricSetting, "lyric_display", {0, 86}},
};

} // namespace

void VolumePanel::init() {
    UIView::init();
    add<UIImageView>(bounds(), UIImage::named("panel_background"))
        ->setAutoresizing(Flexible::Width | Flexible::Height);
    speaker_ = add<UIImageView>({}, UIImage::named("vol_speaker"));
    volume_ = add<VolumeView>({});
}

void VolumePanel::layoutSubviews() {
    // At a width of 600 the row is 520 wide and starts at 40: the speaker takes 40 to 64 and the
    // slider 72 to 560. The slider gives up 32 for the speaker and the gap.
    const double width = std::min(bounds().width() - 40, WidestVolume);
    const auto middle = bounds().center();
    const double left = std::round(middle.x() - width / 2);
    speaker_->setFrame({left, middle.y() - 12, 24, 24});
    volume_->setFrame({left + 32, middle.y() - 14, width - 32, 28});
}

void FloatingPanel::init() {
    UIView::init();
    setAutoresizing(Flexible::Width | Flexible::Height);
    dim_ = add<UIView>({});
    dim_->setBackground(QColor(0, 0, 0, 128));
    logo_ = addButton("skin_logo", std::nullopt);
    for (const auto &petal : Petals)
        buttons_[petal.tool] = addButton(petal.picture, petal.tool);
    panelVolume_ = add<VolumePanel>({0, 0, bounds().width(), BottomPanel::stripHeight()});
    const auto fireShowAnimation = [this] {
        // The panel may have been sent away before this queued call runs; it must not fly in then.
        if (state_ != State::Hidden)
            return;
        state_ = State::Shown;
        UIView::animate(FlightSeconds, [this] { place(); });
    };
    // Queued rather than run here, so that the panel can first get its hidden layout, from which
    // the animation starts. The weak reference covers a panel that is gone by then.
    RunLoop::onMain({weak(this), fireShowAnimation});
}

ViewPtr FloatingPanel::addButton(const QString &picture, std::optional<Tool> tool) {
    const auto image = UIImage::named(picture);
    const auto button = add<IrregularButton>({{}, image.size()});
    button->setBackgroundImage(image);
    button->setShowsTouch(true);
    button->addTarget(weak(this), [this, tool](UIControl &) {
        // During the flight out the buttons can still be hit. Leaving here keeps a second press
        // from reporting a second choice.
        if (state_ == State::Leaving)
            return;
        fireHideAnimation();
        // The logo has no tool, so pressing it only closes the panel.
        if (tool)
            chosen_(*tool);
    });
    return button;
}

void FloatingPanel::setFrame(const QRectF &frame) {
    UIView::setFrame(frame);
    place();
}

// Needs the views that init makes. It sets end positions only; whether they are reached at once or
// in flight depends on the caller.
void FloatingPanel::place() {
    const bool shown = state_ == State::Shown;
    const auto all = bounds();
    // A phone on its side has no room for the strip under the buttons unless both give a little.
    const bool isLow = all.height() < 480;
    const double strip = isLow ? 40 : BottomPanel::stripHeight();
    // At a height of 400 the strip is 40 high and the middle rises from 200 to 180, the centre of
    // what the strip leaves free.
    const auto middle = all.center() - QPointF(0, isLow ? strip / 2 : 0);
    dim_->setFrame(all);
    dim_->setAlpha(shown ? 1 : 0);
    logo_->setCenter(middle);
    logo_->setAlpha(shown ? 1 : 0);
    for (const auto &petal : Petals) {
        // With one coordinate at zero, the division gives a unit step: (-85.5, 0) becomes (-1, 0).
        // In a width of 800 the hidden button then lies another 400 to the left, beyond the edge.
        const auto way = petal.fromMiddle / petal.fromMiddle.manhattanLength();
        const QPointF beyondEdge(way.x() * all.width() / 2, way.y() * all.height() / 2);
        button(petal.tool).setCenter(middle + petal.fromMiddle + (shown ? QPointF() : beyondEdge));
    }
    // Hidden, the strip's top lies exactly on the lower edge, so it is just out of sight.
    panelVolume_->setFrame({0, all.height() - (shown ? strip : 0), all.width(), strip});
}

bool FloatingPanel::escapePressed() {
    fireHideAnimation();
    return true;
}

AccessibleElement FloatingPanel::accessibleElement() {
    return {.role = QAccessible::PopupMenu};
}

void FloatingPanel::fireHideAnimation() {
    // Buttons, touches and the escape key all end up here, and only the first call starts the
    // animation and the removal.
    if (std::exchange(state_, State::Leaving) != State::Leaving)
        UIView::animate(
            FlightSeconds, [this] { place(); }, {weak(this), [this](bool) { removeFromSuperview(); }});
}
