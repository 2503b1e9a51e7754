#pragma once

#include "platform/ui/drawing/SceneCanvas.h"

#include <QVariantMap>
#include <random>

// An emitter of glowing particles, described by a property list among the resources. Speed and size are those
// of the particles that are born now; gravity pulls at all. Lengths are counted from the emitter.
class ParticleSystem {
public:
    explicit ParticleSystem(const QString &resource);

    double speed = 0;
    double startSize = 0;
    QPointF gravity;
    QPointF positionVariance;

    void update(double seconds);
    void draw(SceneCanvas &canvas, QPointF position, double zoom) const;

private:
    struct Particle {
        QPointF place;
        QPointF velocity;
        double startSize; // the emitter's, at its birth
        double sizeShare;
        double age;
        double life;
        double shade; // where in the palette it begins
    };

    explicit ParticleSystem(const QVariantMap &description);
    double around(double middle, double variance);
    void emitParticle(double age);
    void move(Particle &particle, double seconds) const;
    QColor colorOf(const Particle &particle) const;

    SceneTexture texture_;
    std::vector<QColor> palette_;
    double ageing_;     // how much of the palette a particle passes in its life; chance chooses the rest
    double brightness_; // 0 to 1
    double fadeIn_;     // as a share of its life
    double rate_;       // a second
    double life_, lifeVariance_;
    double angle_, angleVariance_; // degrees, from the right towards the top
    double speedSpread_;           // as shares of speed and size
    double sizeSpread_;
    double growth_; // the last size against the first
    double pulse_;  // how far living particles follow a new size too, 0 to 1
    double speedVariance_;
    double scale_; // of all lengths

    std::vector<Particle> particles_;
    double due_ = 0; // particles
    std::minstd_rand random_;
};
