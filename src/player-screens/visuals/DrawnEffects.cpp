/*
 * Draws the sound as a ribbon, as three lights or as a row of bars. In each effect follow() turns
 * the sound into stored points, scales or heights, and draw() only reads these, so a picture shows
 * the state of the last follow(). The heights of the spectrum also depend on the time that has
 * passed.
 */
#include "player-screens/visuals/DrawnEffects.h"

#include "player-screens/visuals/SpectrumLevels.h"

namespace {

constexpr double CircleSide = 64;
constexpr double SmallestCircle = 0.1;
constexpr std::array<QColor, 3> CircleColors = {QColor(255, 105, 150), QColor(175, 130, 255),
                                                QColor(80, 200, 255)};

constexpr double SpectrumBarPull = 14.7;
constexpr double SpectrumDotPull = 15.68;
constexpr double SpectrumDotGap = 2;

double weightOfBand(int band) {
    return band < 8 ? 1 : band < 16 ? 1.5 : 2;
}

} // namespace

VisualEffectWaveform::VisualEffectWaveform()
    : texture_(UIImage::named("Images/VisualEffectWaveform"), {256, 8}) {}

void VisualEffectWaveform::updateViewSize(QSizeF size) {
    VisualEffect::updateViewSize(size);
    // The points are stored in the view's own lengths, so they are laid out anew for the new size
    // without waiting for the next sound.
    follow({}, 0);
}

void VisualEffectWaveform::follow(const HeardSound &sound, double) {
    const double half = size().height() / 2;
    for (std::size_t frame = 0; frame < points_.size(); ++frame) {
        // Added as int, so two loud samples can't overflow. Dividing by Frames - 1 puts the last
        // point on the right edge; in a view 300 high a mono value of 16384 lies at 150 + 75 =
        // 225.
        const int mono = (sound.wave[2 * frame] + sound.wave[2 * frame + 1]) / 2;
        points_[frame] = {static_cast<double>(frame) * size().width() / (BeatDetector::Frames - 1),
                          half + half * mono / 32768};
    }
}

void VisualEffectWaveform::draw(SceneCanvas &canvas) const {
    // Wider and fainter strips make it glow.
    for (const auto &[thickness, alpha] : {std::pair{2.0, 1.0}, {6.0, 0.16}, {13.0, 0.09}})
        canvas.addStrip(points_, thickness, texture_, alpha);
}

VisualEffectCircle::VisualEffectCircle()
    : texture_(UIImage::named("Images/VisualEffectCircle")),
      halo_(UIImage::named("Images/VisualEffectGlow")) {}

void VisualEffectCircle::follow(const HeardSound &sound, double) {
    const auto &beats = beatsOf(sound);
    scales_ = {beats.bass(), beats.mid(), beats.treble()};
    // Caps a light at the view's height: 320 allows a scale of 5, a side of 320. The lower limit
    // comes last, so silence still leaves a small light.
    for (auto &scale : scales_)
        scale = std::max(SmallestCircle, std::min(scale, size().height() / CircleSide));
}

void VisualEffectCircle::draw(SceneCanvas &canvas) const {
    for (std::size_t band = 0; band < scales_.size(); ++band) {
        const QPointF centre(size().width() * static_cast<double>(band + 1) / 4, size().height() / 2);
        const double side = CircleSide * scales_[band];
        auto haze = CircleColors[band];
        haze.setAlpha(170);
        canvas.addSprite(halo_, centre, std::min(2.4 * side + size().height() / 4, size().height()), haze);
        canvas.addSprite(texture_, centre, side, CircleColors[band]);
    }
}

void VisualEffectSpectrum::Falling::fall(double seconds, double pull, double floor) {
    // Time adds up over the whole fall, and its square is taken off at each call, so the fall
    // quickens. A bar starts with 0.3 on its clock and loses about 1.5 in its first 1/60 second; a
    // dot starts from 0 and seems to hang.
    time += seconds;
    height = std::max(floor, height - pull * time * time);
}

VisualEffectSpectrum::VisualEffectSpectrum()
    : texture_(UIImage::named("Images/VisualEffectSpectrumBar"), {4, 256}) {
    dots_.fill({SpectrumDotGap});
}

void VisualEffectSpectrum::follow(const HeardSound &sound, double seconds) {
    // Without playback the levels stay as they were, and the tests below let bars and dots fall to
    // their floors.
    if (sound.isPlaying)
        computeSpectrumLevels(levels_, sound.spectrum);
    const double heightFactor = std::floor(size().height() / 90);
    for (int band = 0; band < Bands; ++band) {
        auto &bar = bars_[band];
        auto &dot = dots_[band];
        // The cap leaves room for the dot. At a height of 320 a third is 106, so a bar ends at
        // 209; with the ground, the gap of 2 and the dot's 1.5 that makes 318.5.
        const double target =
            std::min(2 * thirdOfViewHeight() - 3, levels_[band] * weightOfBand(band) * heightFactor);
        if (sound.isPlaying && target > bar.height)
            bar = {target, 0.3};
        else
            bar.fall(seconds, SpectrumBarPull, 0);
        // Comes after the bar's update, so a rising bar pushes its dot up in the same frame.
        if (sound.isPlaying && bar.height > dot.height)
            dot = {bar.height + SpectrumDotGap, 0};
        else
            dot.fall(seconds, SpectrumDotPull, SpectrumDotGap);
    }
}

void VisualEffectSpectrum::draw(SceneCanvas &canvas) const {
    const double ground = thirdOfViewHeight();
    // Whole pixels from bar to bar, and the row in the middle.
    const double pitch =
        std::max(1.0, std::round(0.8 * size().width() * canvas.scale() / Bands)) / canvas.scale();
    // There are Bands - 1 steps between the first bar and the last. A width of 1024 at scale 2
    // gives 12.8 pixels, rounded to 13, so a pitch of 6.5 and a left of 99.25.
    const double left = (size().width() - pitch * (Bands - 1)) / 2;
    // The second pass is the reflection: half as high, downwards from the ground, and faint.
    for (const auto &[stretch, alpha] : {std::pair{1.0, 1.0}, {-0.5, 0.3}})
        for (int band = 0; band < Bands; ++band) {
            const double x = left + pitch * band;
            const double top = bars_[band].height;
            const double dot = dots_[band].height;
            // The last number sinks from 1 as the bar grows, to 0.5 when top equals ground; the
            // cap in follow() keeps it above 0.
            canvas.addBar({x, 0.6 * pitch, ground, ground + stretch * top, 1, 1 - top / (2 * ground)},
                          &texture_, alpha);
            canvas.addBar({x, 0.6 * pitch, ground + stretch * dot, ground + stretch * (dot + 1.5)}, nullptr,
                          alpha);
        }
}
