#pragma once

#include "player-screens/visuals/VisualEffect.h"

// The sound itself, as a ribbon across the view.
class VisualEffectWaveform : public VisualEffect {
public:
    VisualEffectWaveform();
    void updateViewSize(QSizeF size) override;
    void follow(const HeardSound &sound, double seconds) override;
    void draw(SceneCanvas &canvas) const override;

private:
    SceneTexture texture_;
    std::array<QPointF, BeatDetector::Frames> points_;
};

// Three lights that swell with bass, mid and treble.
class VisualEffectCircle : public VisualEffect {
public:
    VisualEffectCircle();
    void follow(const HeardSound &sound, double seconds) override;
    void draw(SceneCanvas &canvas) const override;
    bool isSoft() const override { return true; }

private:
    SceneTexture texture_;
    SceneTexture halo_;
    std::array<double, 3> scales_ = {1, 1, 1};
};

// A bar for each of 128 bands under a dot that falls after it, mirrored below.
class VisualEffectSpectrum : public VisualEffect {
public:
    static constexpr int Bands = 128;
    struct Falling {
        double height = 0;
        double time = 0; // that it has been falling
        void fall(double seconds, double pull, double floor);
    };

    VisualEffectSpectrum();
    const std::array<Falling, Bands> &bars() const { return bars_; }

    void follow(const HeardSound &sound, double seconds) override;
    void draw(SceneCanvas &canvas) const override;

private:
    double thirdOfViewHeight() const { return std::floor(size().height() / 3); }

    SceneTexture texture_;
    std::array<int, Bands> levels_{};
    std::array<Falling, Bands> bars_;
    std::array<Falling, Bands> dots_;
};
