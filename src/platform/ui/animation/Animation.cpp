/*
 * Times a block of changes and works out what lies between two values. While the block runs, its
 * animation is the current one, and values that are set then join it through a Journey. It ends
 * once, either by its timer or early when the last Journey has left, and tells the callback which
 * it was. The rest mixes rectangles, transforms and brushes for a given progress.
 */
#include "platform/ui/animation/Animation.h"

#include "platform/ui/animation/FrameMoment.h"

#include <QColor>
#include <QEasingCurve>
#include <algorithm>
#include <array>
#include <cmath>

namespace {

std::shared_ptr<Animation> &collector() {
    static std::shared_ptr<Animation> animation;
    return animation;
}

QEasingCurve bezier(QPointF first, QPointF second) {
    QEasingCurve curve(QEasingCurve::BezierSpline);
    curve.addCubicBezierSegment(first, second, {1, 1});
    return curve;
}

// A decomposed transform, so that a rotation is interpolated as a rotation.
struct Pose {
    double angle, scaleX, scaleY, shear;
    QPointF offset;

    // The second row is projected onto the turned axes. A quarter turn (0, 1, -1, 0) gives the
    // angle π/2, both scales 1 and no shear.
    explicit Pose(const QTransform &matrix)
        : angle(std::atan2(matrix.m12(), matrix.m11())),
          scaleX(std::hypot(matrix.m11(), matrix.m12())),
          offset(matrix.dx(), matrix.dy()) {
        const double sine = std::sin(angle);
        const double cosine = std::cos(angle);
        scaleY = matrix.m22() * cosine - matrix.m21() * sine;
        shear = matrix.m21() * cosine + matrix.m22() * sine;
    }

    QTransform matrix() const {
        const double sine = std::sin(angle);
        const double cosine = std::cos(angle);
        return {
            scaleX * cosine, scaleX * sine, shear * cosine - scaleY * sine, shear * sine + scaleY * cosine,
            offset.x(),      offset.y()};
    }
};

} // namespace

std::shared_ptr<Animation> Animation::current() {
    return collector();
}

void Animation::run(double seconds, const std::function<void()> &changes, Deferred<bool> done, Curve curve,
                    double delay) {
    const auto animation = std::make_shared<Animation>();
    const auto wait = Milliseconds(std::llround(delay * 1000));
    animation->start_ = RunLoop::now() + wait;
    animation->duration_ = Milliseconds(std::llround(seconds * 1000));
    animation->curve_ = curve;
    animation->done_ = std::move(done);

    // Calls may be nested: what the outer block changes after an inner one belongs to the outer
    // animation again.
    const auto outer = std::exchange(collector(), animation);
    changes();
    collector() = outer;

    // Until here leave() must not end it: a value that is set twice in the block drops its first
    // Journey before it takes the next, so the count may touch 0.
    animation->collecting_ = false;
    // The timer holds the animation, and the animation the timer, until the end comes.
    animation->end_ = RunLoop::after(wait + animation->duration_, [animation] { animation->finish(true); });
}

double Animation::progress() const {
    const auto gone = FrameMoment::now() - start_;
    // This covers the delay too. With a duration of 0, one of these two checks always returns, so
    // nothing is divided by 0.
    if (gone <= Milliseconds(0))
        return 0;
    if (gone >= duration_)
        return 1;
    return eased(curve_, static_cast<double>(gone.count()) / static_cast<double>(duration_.count()));
}

void Animation::leave() {
    if (--travellers_ > 0 || collecting_ || over_)
        return;
    // The new timer takes the place of the one for the full time, and the callback isn't called
    // from within a Journey's destructor.
    end_ = RunLoop::after(Milliseconds(0), [self = shared_from_this()] { self->finish(false); });
}

void Animation::finish(bool finished) {
    if (over_)
        return;
    over_ = true;
    // Clearing the timer may drop the last other reference to this object.
    const auto self = shared_from_this();
    end_ = {};
    if (const auto done = std::exchange(done_, {}))
        done(finished);
}

double eased(Curve curve, double time) {
    static const std::array curves = {bezier({0.42, 0}, {0.58, 1}), bezier({0.42, 0}, {1, 1}),
                                      bezier({0, 0}, {0.58, 1})};
    // The enum's value is the index, so the array must keep its order. Linear has no entry and
    // returns first.
    return curve == Curve::Linear ? time : curves[static_cast<std::size_t>(curve)].valueForProgress(time);
}

QRectF between(const QRectF &from, const QRectF &to, double progress) {
    return {
        between(from.topLeft(), to.topLeft(), progress),
        QSizeF(between(from.width(), to.width(), progress), between(from.height(), to.height(), progress))};
}

QTransform between(const QTransform &from, const QTransform &to, double progress) {
    const Pose start(from);
    const Pose end(to);
    Pose pose = start;
    // Takes the shorter way round: from 170 to -170 degrees the difference of -340 becomes 20.
    pose.angle =
        between(start.angle, start.angle + std::remainder(end.angle - start.angle, 2 * M_PI), progress);
    pose.scaleX = between(start.scaleX, end.scaleX, progress);
    pose.scaleY = between(start.scaleY, end.scaleY, progress);
    pose.shear = between(start.shear, end.shear, progress);
    pose.offset = between(start.offset, end.offset, progress);
    return pose.matrix();
}

QBrush between(const QBrush &from, const QBrush &to, double progress) {
    const auto plain = [](const QBrush &brush) {
        return brush.style() == Qt::SolidPattern || brush.style() == Qt::NoBrush;
    };
    // Gradients and textures aren't mixed; the target shows from the start.
    if (!plain(from) || !plain(to))
        return to;
    QColor start = from.color();
    QColor end = to.color();
    // No brush counts as the other's colour at alpha 0, so that red fades in as red: halfway it
    // has half its alpha.
    if (from.style() == Qt::NoBrush)
        start = QColor(end.red(), end.green(), end.blue(), 0);
    if (to.style() == Qt::NoBrush)
        end = QColor(start.red(), start.green(), start.blue(), 0);
    const auto mix = [&](float a, float b) {
        return static_cast<float>(std::clamp(between(a, b, progress), 0.0, 1.0));
    };
    return QColor::fromRgbF(mix(start.redF(), end.redF()), mix(start.greenF(), end.greenF()),
                            mix(start.blueF(), end.blueF()), mix(start.alphaF(), end.alphaF()));
}
