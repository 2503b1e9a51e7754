/*
 * Adds, pauses and removes full-turn animations on views under three separate keys, so that ending
 * one kind leaves the others alone. The skin's turning takes its duration from a value attached to
 * the view, so setRotationDuration has to come before enableRotation.
 */
#include "ui-kit/helpers/ViewRotation.h"

#include "platform/ui/views/UIView.h"

#include <cmath>
#include <numbers>

namespace {

const QString LoadingKey = QStringLiteral("ViewRotateKey");
const QString DownloadKey = QStringLiteral("rotation");
const QString SkinKey = QStringLiteral("rotationZ");
constexpr int Endless = 0;

struct RotationDuration {
    double seconds = 0;
};

// The sign gives the direction and the size gives the time: -8 turns from 0 to -2π in 8 seconds.
LayerAnimation turning(double secondsPerTurn, int turns) {
    return {.kind = LayerAnimation::Rotation,
            .values = {0, std::copysign(2 * std::numbers::pi, secondsPerTurn)},
            .duration = std::abs(secondsPerTurn),
            .repeat = turns};
}

} // namespace

void rotate(UIView &view, int turns, double speed) {
    if (speed <= 0)
        return;
    // Turns a second become seconds a turn: 1.25 gives 0.8.
    view.addAnimation(LoadingKey, turning(1 / speed, turns));
    view.setAlpha(1);
}

void rotateStart(UIView &view, double speed) {
    rotate(view, Endless, speed);
}

void rotateEnd(UIView &view) {
    view.removeAnimation(LoadingKey);
}

void transformToAngle(UIView &view, double radians) {
    view.setTransform(QTransform().rotateRadians(radians));
}

void startRotate(UIView &view) {
    view.addAnimation(DownloadKey, turning(0.75, Endless));
}

void stopRoatate(UIView &view) {
    view.removeAnimation(DownloadKey);
}

void setRotationDuration(UIView &view, double secondsPerTurn) {
    view.attached<RotationDuration>().seconds = secondsPerTurn;
}

double rotationDuration(UIView &view) {
    return view.attached<RotationDuration>().seconds;
}

void enableRotation(UIView &view) {
    const double seconds = rotationDuration(view);
    // A turn that is already there keeps its angle. The second test turns away 0, which stands for
    // no duration, as well as infinity and NaN.
    if (view.hasAnimation(SkinKey) || !std::isnormal(seconds))
        return;
    view.addAnimation(SkinKey, turning(seconds, Endless));
    view.setAnimationsPaused(true);
}

void disableRotation(UIView &view) {
    // This must come before the removal, as resumeRotation does nothing once the key is gone.
    resumeRotation(view); // or the view's next animation would stand still
    view.removeAnimation(SkinKey);
}

void pauseRotation(UIView &view) {
    // The pause applies to the view's animations as a whole, so a view without this turn is left
    // running.
    if (view.hasAnimation(SkinKey))
        view.setAnimationsPaused(true);
}

void resumeRotation(UIView &view) {
    if (view.hasAnimation(SkinKey))
        view.setAnimationsPaused(false);
}
