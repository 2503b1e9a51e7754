/*
 * Moves the single now-playing screen between the hosts that can show it and slides it in and out.
 * A tap, a drag or a call leads to slideIn() or slideOut(), and both finish through slideTo(),
 * whose completion settles the state. place_ tells what is happening now, while isIn_ tells where
 * the player is headed, and player_ is set as long as the player is attached here. The one drag
 * recogniser changes views: it sits on the bar while the player is out and on the player while it
 * is in.
 */
#include "screen-framework/MusicPlayerSlide.h"

#include "platform/ui/window/Application.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/Slide.h"

namespace {

constexpr SlideTime Time{0.15, 0.35};
constexpr double BelowFinger = 16;
constexpr double BeyondTop = 20;
constexpr double FlickVelocity = 1000;
using CoverState = UIViewController::CoverState;

} // namespace

bool NowPlayingScreen::isFront() const {
    // The player knows its slide only weakly, so it counts as not in front once the host has gone.
    const auto slide = slide_.lock();
    return slide && slide->isIn_;
}

GesturePtr NowPlayingScreen::gestureForSuper() const {
    const auto slide = slide_.lock();
    return slide && isFront() ? slide->drag() : nullptr;
}

void NowPlayingScreen::slideOut() {
    if (const auto slide = slide_.lock())
        slide->hideMusicPlayer();
}

bool NowPlayingScreen::escapePressed() {
    slideOut();
    return true;
}

void MusicPlayerSlide::init() {
    drag_ = make<UIGestureRecognizer>(
        UIGestureRecognizer::Pan, weak(this), [this](UIGestureRecognizer &drag) { dragged(drag); });
    tap_ = make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this),
                                     [this](UIGestureRecognizer &) { showMusicPlayer(); });
    for (const auto &gesture : {drag_, tap_}) {
        gesture->setDelegate(weak(this));
        bar_.lock()->addGestureRecognizer(gesture);
    }
}

// The host was closed under the player.
MusicPlayerSlide::~MusicPlayerSlide() {
    // Weak pointers to this slide have already expired here. If the player's pointer is still
    // alive, another slide has taken the player, and this one must leave it alone.
    if (!player_ || !player_->slide_.expired())
        return;
    // The player outlives this slide, and the recogniser's callback points to it, so it must not
    // stay on the player's view.
    if (auto *holder = drag_->view())
        holder->removeGestureRecognizer(*drag_);
    player_->view()->removeFromSuperview();
    player_->setShown(false);
    player_->arrive();
}

std::shared_ptr<NowPlayingScreen> MusicPlayerSlide::shownPlayer() const {
    return isIn_ ? player_ : nullptr;
}

// There is one player for all hosts: while it lies over another, this one can't have it.
std::shared_ptr<NowPlayingScreen> MusicPlayerSlide::attachPlayer() {
    const auto host = host_.lock();
    const auto player = ControllerUtility::musicPlayerController();
    if (player_ || !host || !player)
        return player_;
    // The other slide keeps player_ until its slide-out has finished, so the player can't be taken
    // over halfway.
    if (const auto other = player->slide_.lock(); other && other->player_)
        return nullptr;
    player_ = player;
    player->slide_ = weak(this);
    if (const auto screen = std::dynamic_pointer_cast<NRaBaseViewController>(host)) {
        player->setPriorController(screen);
        player->setSharedNavigationController(screen->sharedNavigationController());
    }
    // Placed just below the host's lower edge before it is added, so that it isn't seen until it
    // moves.
    movePlayerTo(host->view()->bounds().height());
    host->view()->addSubview(player->view());
    player->viewDidRotateTo(Application::orientation());
    return player;
}

void MusicPlayerSlide::movePlayerTo(double y) {
    if (const auto host = host_.lock())
        player_->view()->setFrame({{0, y}, host->view()->bounds().size()});
}

void MusicPlayerSlide::hostDidLayout() {
    const auto host = host_.lock();
    // Refits the player to a resized host. During a drag the finger decides the position, so
    // layout must not pull it back to 0.
    if (host && shownPlayer() && place_ != Place::Dragged &&
        player_->view()->superview() == host->view().get())
        movePlayerTo(0);
}

bool MusicPlayerSlide::shouldReceiveTouch(UIGestureRecognizer &gesture, const UITouch &touch) {
    if (&gesture != tap_.get())
        return true;
    // A tap opens the player only on the parts of the bar that allow it; a drag may start
    // anywhere.
    const auto bar = bar_.lock();
    return bar && bar->opensPlayerAt(touch.locationIn(*bar));
}

bool MusicPlayerSlide::shouldBegin(UIGestureRecognizer &gesture) {
    const auto host = host_.lock();
    if (!host || place_ == Place::Sliding)
        return false;
    // A drag must go at least as far vertically as sideways: 5 down and 12 across is refused.
    // Nothing begins while a slide is running.
    const auto way = gesture.translationIn(*host->view());
    return &gesture == tap_.get() || std::abs(way.y()) >= std::abs(way.x());
}

void MusicPlayerSlide::dragged(UIGestureRecognizer &drag) {
    const auto host = host_.lock();
    // If the player can't be attached, place_ doesn't become Dragged, and the check below ignores
    // the rest of this drag.
    if (host && drag.state() == GestureState::Began && attachPlayer()) {
        place_ = Place::Dragged;
        isIn_ = false;
        host->setCover(player_, CoverState::Dragged);
        player_->gestureBegan();
    }
    if (!host || place_ != Place::Dragged)
        return;
    const auto &area = *host->view();
    // From the bar, the player's top edge follows 16 below the finger and stops at 0: a finger at
    // 300 puts it at 316. From the player itself, it moves by the distance dragged, which may be
    // upwards and so negative.
    if (drag.state() == GestureState::Began || drag.state() == GestureState::Changed)
        return movePlayerTo(isDraggedFromBar() ? std::max(0.0, drag.locationIn(area).y() + BelowFinger)
                                               : drag.translationIn(area).y());
    const double velocity = drag.velocityIn(area).y();
    const bool isFar = std::abs(player_->view()->frame().y()) > area.bounds().height() / 2;
    const bool isLifted = drag.state() == GestureState::Ended; // else it goes back to where it was
    // From the bar the player comes in unless the drag was cancelled or ended moving down. From
    // the player it leaves only if let go faster than 1000 or more than half the height away: in a
    // host 800 high, y = 450 leaves, while y = 300 at a speed of 400 goes back.
    if (isDraggedFromBar() ? !isLifted || velocity > 0
                           : isLifted && (std::abs(velocity) > FlickVelocity || isFar))
        slideOut(velocity);
    else
        slideIn(velocity);
}

void MusicPlayerSlide::slideIn(std::optional<double> velocity) {
    const auto host = host_.lock();
    // Without a velocity, a player that is in or coming in is left alone. After a drag isIn_ is
    // already false, and the velocity lets the slide go on.
    if (!host || (shownPlayer() && !velocity) || !attachPlayer())
        return;
    isIn_ = true;
    host->setCover(player_, CoverState::Sliding);
    slideTo(0, velocity, [this] {
        place_ = Place::In;
        // Moves the drag from the bar to the player, which is also how isDraggedFromBar() tells
        // the two apart.
        player_->gestureTargetView()->addGestureRecognizer(drag_);
    });
}

void MusicPlayerSlide::slideOut(std::optional<double> velocity) {
    const auto host = host_.lock();
    if (!host || !player_ || (!shownPlayer() && !velocity))
        return;
    isIn_ = false;
    host->setCover(nullptr, CoverState::Sliding);
    const double height = host->view()->bounds().height();
    // A plain hide has no velocity and leaves over the top: a host 800 high gives -820. A drag
    // leaves downwards, to 800, if the player is below its place or still moving down.
    const bool downwards = velocity && (player_->view()->frame().y() > 0 || *velocity > 0);
    slideTo(downwards ? height : -height - BeyondTop, velocity, [this] {
        place_ = Place::Out;
        // player_ is cleared before the last steps, so that shownPlayer() is null and another host
        // can attach the player; the local pointer keeps it for the rest.
        const auto player = std::exchange(player_, nullptr);
        player->view()->removeFromSuperview();
        if (const auto bar = bar_.lock())
            bar->addGestureRecognizer(drag_);
        player->arrive();
    });
}

void MusicPlayerSlide::slideTo(double y, std::optional<double> velocity, std::function<void()> arrive) {
    // Pairs the gestureBegan() of a drag with its end, and does so only if the slide follows a
    // drag.
    if (std::exchange(place_, Place::Sliding) == Place::Dragged)
        player_->gestureEnd();
    // A new token for each slide: the completion is tied to it, so that one left from an
    // interrupted slide doesn't settle the state of this one.
    sliding_ = {};
    const auto done = [this, arrive = std::move(arrive)](bool) {
        // Keeps the slide alive to the end, since the calls below may lead to the host letting go
        // of it.
        const auto self = shared_from_this();
        arrive();
        // Comes after arrive(), which may have cleared player_: the cover is then the player after
        // a slide in, and null after a slide out.
        if (const auto host = host_.lock())
            host->setCover(shownPlayer(), CoverState::Still);
    };
    UIView::animate(
        Time.seconds(y - player_->view()->frame().y(), velocity), [&] { movePlayerTo(y); }, {sliding_, done},
        velocity ? Curve::EaseOut : Curve::EaseInOut);
}
