#pragma once

class UIView;

// The turning of loading pictures. The speed is in turns a second.
constexpr double LoadingSpeed = 1.25;
void rotate(UIView &view, int turns, double speed = LoadingSpeed);
void rotateStart(UIView &view, double speed = LoadingSpeed); // endless
void rotateEnd(UIView &view);
void transformToAngle(UIView &view, double radians);

// The turning of a download's icon.
void startRotate(UIView &view);
void stopRoatate(UIView &view);

// The turning of a skin's elements, which pauses with the music and goes on from the same angle.
void setRotationDuration(UIView &view, double secondsPerTurn); // negative: the other way round
double rotationDuration(UIView &view);                         // 0: none is set
void enableRotation(UIView &view);                             // it begins paused
void disableRotation(UIView &view);
void pauseRotation(UIView &view);
void resumeRotation(UIView &view);
