#include "platform/ui/input/GestureArena.h"

#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/window/UIWindow.h"

#include <QLineF>
#include <algorithm>

namespace {

constexpr double TapReach = 40; // between two taps that belong together
constexpr Milliseconds LongAgo(-10000);

// A view that is being moved by an animation can't be tapped yet.
bool isSlidingAway(const UIView &view) {
    for (const auto *one = &view; one; one = one->superview())
        if (one->isTravelling())
            return true;
    return false;
}

} // namespace

void GestureArena::began(QPointF position, int number, Milliseconds time) {
    lost(number);
    auto *hit = window_.hitTest(position);
    const auto view = hit ? std::static_pointer_cast<UIView>(hit->shared_from_this()) : nullptr;
    // It means what the user sees there, and not what follows from text that was still being composed.
    const auto textChange = TextEditing::endComposing();
    if (!view || isSlidingAway(*view))
        return;
    auto holders = fingers_;
    std::erase_if(holders, [&](const FingerPtr &one) { return !one->holds(*view); });
    if (!std::ranges::all_of(holders, &Finger::isResting))
        return;

    const int tapCount = countTap(position, time);
    std::erase_if(fingers_,
                  [&](const FingerPtr &one) { return one->isOver() || (tapCount > 1 && !one->isDown()); });
    const auto finger = std::make_shared<Finger>(
        *this, number, UITouch{hit, tapCount, position, position, false, lastTapPosition_, number, time});
    finger->textChange = textChange;
    fingers_.push_back(finger);
    for (const auto &holder : holders)
        holder->cancel();
    isSlidingAway(*view) ? finger->cancel() : finger->land();
}

void GestureArena::moved(QPointF position, int number, Milliseconds time) {
    const auto finger = fingerOf(number);
    if (!finger)
        return;
    finger->move(position, time);
    finger->confirm();
}

void GestureArena::ended(QPointF position, int number, Milliseconds time) {
    const auto finger = fingerOf(number);
    if (!finger)
        return;
    finger->move(position, time);
    lastTap_ = finger->touch().travelled ? LongAgo : time;
    lastTapPosition_ = position;
    tapCount_ = finger->touch().tapCount;
    finger->lift();
}

void GestureArena::lost(int number) {
    if (const auto finger = fingerOf(number))
        finger->cancel();
}

void GestureArena::cancelled() {
    for (const auto &finger : Fingers(fingers_))
        if (finger->number() >= 0)
            finger->cancel();
}

void GestureArena::tapped(QPointF position) {
    lastTap_ = LongAgo;
    began(position);
    ended(position);
    lastTap_ = LongAgo;
}

void GestureArena::pressedLong(QPointF position) {
    began(position, MenuButton);
    if (const auto finger = fingerOf(MenuButton))
        finger->pressLong();
}

int GestureArena::countTap(QPointF position, Milliseconds time) const {
    const bool goesOn =
        time - lastTap_ <= TapPause && QLineF(position, lastTapPosition_).length() <= TapReach;
    return goesOn ? tapCount_ + 1 : 1;
}

GestureArena::FingerPtr GestureArena::fingerOf(int number) const {
    const auto at = std::ranges::find_if(fingers_, [number](const FingerPtr &finger) {
        return finger->isDown() && finger->number() == number;
    });
    return at == fingers_.end() ? nullptr : *at;
}

void GestureArena::drop(UIGestureRecognizer &gesture) {
    for (const auto &finger : Fingers(fingers_))
        finger->giveUp(gesture);
}

void GestureArena::leave(const UIView &view) {
    for (const auto &finger : Fingers(fingers_))
        if (finger->isInside(view))
            finger->cancelView();
}

void GestureArena::makeWay(UIGestureRecognizer &gesture, const Finger &carriedOutBy) {
    const bool drags = gesture.kind() == UIGestureRecognizer::Pan && gesture.view();
    for (const auto &finger : Fingers(fingers_))
        if (finger.get() == &carriedOutBy)
            continue;
        else if (drags && finger->isInside(*gesture.view()))
            finger->cancel(); // what it lies on moves
        else if (finger->carriesOut(gesture))
            finger->giveUp(gesture);
}
