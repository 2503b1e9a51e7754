/*
 * Keeps a set of moving particles and draws them as tinted sprites. The constructor reads the
 * fixed traits from a property list, while the public fields may be changed between updates.
 * update() moves the living, removes the dead and then adds the newborn; draw() works out size and
 * colour from each particle's age and changes nothing.
 */
#include "player-screens/visuals/ParticleSystem.h"

#include "platform/core/Bundle.h"
#include "platform/core/PropertyList.h"

#include <QtMath>

ParticleSystem::ParticleSystem(const QString &resource)
    : ParticleSystem(PropertyList::readDictionary(Bundle::pathForResource(resource))) {}

ParticleSystem::ParticleSystem(const QVariantMap &description)
    : texture_(UIImage::named(description["picture"].toString()),
               QSize(1, 1) * description["pixels"].toInt()) {
    // A missing key reads as 0; only the scale has another default, 1, since 0 would shrink
    // everything to nothing.
    const auto number = [&](const char *key) { return description[key].toDouble(); };
    speed = number("speed");
    startSize = number("size");
    gravity = {number("gravityX"), number("gravityY")};
    positionVariance = {number("varianceX"), number("varianceY")};
    // split() yields at least one part, so the palette has an entry and size() - 1 in colorOf()
    // can't wrap around.
    for (const auto &name : description["palette"].toString().split(u' '))
        palette_.emplace_back(name);
    ageing_ = number("ageing");
    brightness_ = number("brightness");
    fadeIn_ = number("fadeIn");
    rate_ = number("rate");
    life_ = number("life");
    lifeVariance_ = number("lifeVariance");
    angle_ = number("angle");
    angleVariance_ = number("angleVariance");
    speedSpread_ = number("speedSpread");
    sizeSpread_ = number("sizeSpread");
    growth_ = number("growth");
    pulse_ = number("pulse");
    speedVariance_ = number("speedVariance");
    scale_ = description.value("scale", 1).toDouble();
    // Room for as many as can live at once: a rate of 100 and a life of 2 ± 0.5 seconds reserve
    // 251. emitParticle() takes the capacity as its limit.
    particles_.reserve(static_cast<std::size_t>(rate_ * (life_ + lifeVariance_)) + 1);
}

double ParticleSystem::around(double middle, double variance) {
    return middle + variance * std::uniform_real_distribution(-1.0, 1.0)(random_);
}

void ParticleSystem::update(double seconds) {
    for (auto &particle : particles_)
        move(particle, seconds);
    // Goes before the births, so that the dead make room for them. At a rate of 100, a due_ of 2.5
    // then yields two particles, aged 0.015 and 0.005 seconds, and 0.5 is carried over to the next
    // frame.
    std::erase_if(particles_, [](const Particle &particle) { return particle.age >= particle.life; });
    // Births are spread over the frame, else fast particles would fly in rows.
    for (due_ += rate_ * seconds; due_ >= 1; --due_)
        emitParticle((due_ - 1) / rate_);
}

void ParticleSystem::emitParticle(double age) {
    // When full, the birth is dropped and not put off, as update() counts due_ down all the same.
    // The vector thus never grows.
    if (particles_.size() == particles_.capacity())
        return;
    const double angle = qDegreesToRadians(around(angle_, angleVariance_));
    // The speed's absolute value keeps a wide variance from turning a particle round. A
    // sizeSpread_ of 0.4 gives shares from 0.6 to 1. The shade leaves ageing_ free at the
    // palette's end, so that colorOf() stays within it.
    particles_.push_back({
        .place = {around(0, positionVariance.x()), around(0, positionVariance.y())},
        .velocity = QPointF(std::cos(angle), std::sin(angle)) *
                    std::abs(around(speed, speed * speedSpread_ + speedVariance_)),
        .startSize = startSize,
        .sizeShare = around(1 - sizeSpread_ / 2, sizeSpread_ / 2),
        .age = 0,
        .life = around(life_, lifeVariance_),
        .shade = around(0.5, 0.5) * (1 - ageing_),
    });
    move(particles_.back(), age);
}

void ParticleSystem::move(Particle &particle, double seconds) const {
    // Half of gravity's gain counts for the step itself, which is exact for constant gravity: one
    // long step ends where two short ones do. The place must be moved before the velocity changes.
    particle.place += (particle.velocity + gravity * seconds / 2) * seconds;
    particle.velocity += gravity * seconds;
    particle.age += seconds;
}

QColor ParticleSystem::colorOf(const Particle &particle) const {
    const double lived = std::min(particle.age / particle.life, 1.0);
    const auto last = palette_.size() - 1;
    // A position between two palette entries. With three colours, a shade of 0.2, an ageing of 0.5
    // and half the life gone it is 0.45 * 2 = 0.9, so nine tenths of the way from the first colour
    // to the second.
    const double place = (particle.shade + ageing_ * lived) * static_cast<double>(last);
    const auto index = std::min(static_cast<std::size_t>(place), last);
    const QColor from = palette_[index], to = palette_[std::min(index + 1, last)];
    const auto mixed = [&](int one, int other) {
        return static_cast<int>(std::lerp(one, other, place - static_cast<double>(index)));
    };
    // Fades in in a straight line, then out by the square of the age: at half its life three
    // quarters of the light are left. With a fadeIn_ of 0 the division isn't reached.
    const double light = brightness_ * (lived < fadeIn_ ? lived / fadeIn_ : 1) * (1 - lived * lived);
    return {mixed(from.red(), to.red()), mixed(from.green(), to.green()), mixed(from.blue(), to.blue()),
            static_cast<int>(255 * light)};
}

void ParticleSystem::draw(SceneCanvas &canvas, QPointF position, double zoom) const {
    for (const auto &particle : particles_) {
        // pulse_ blends the size at birth with the emitter's present one: born at 40, with 80 now
        // and a pulse of 0.5, a particle counts as 60. Its share and growth are applied after
        // that.
        const double size = std::lerp(particle.startSize, startSize, pulse_) * particle.sizeShare *
                            std::lerp(1.0, growth_, particle.age / particle.life);
        canvas.addSprite(texture_, position + particle.place * scale_ * zoom, size * scale_ * zoom,
                         colorOf(particle));
    }
}
