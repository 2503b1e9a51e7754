#pragma once

#include "platform/core/RunLoop.h"
#include "platform/ui/Types.h"

#include <QBrush>
#include <QRectF>
#include <QTransform>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

// One call of UIView::animate: the timing of all the values that it animates, and its completion callback.
class Animation : public std::enable_shared_from_this<Animation> {
public:
    static void run(double seconds, const std::function<void()> &changes, Deferred<bool> done, Curve curve,
                    double delay);

    // The animation whose changes are being made right now, if any.
    static std::shared_ptr<Animation> current();

    [[nodiscard]] double progress() const; // 0 to 1, eased
    [[nodiscard]] bool over() const { return over_; }

private:
    friend class Journey;
    void leave();
    void finish(bool finished);

    Milliseconds start_{};
    Milliseconds duration_{};
    Curve curve_ = Curve::EaseInOut;
    Deferred<bool> done_;
    Timer end_;
    int travellers_ = 0;
    bool collecting_ = true;
    bool over_ = false;
};

// One value's share in an animation. An animation that loses its last one ends unfinished.
class Journey {
public:
    explicit Journey(std::shared_ptr<Animation> animation) : animation_(std::move(animation)) {
        ++animation_->travellers_;
    }
    Journey(const Journey &) = delete;
    Journey &operator=(const Journey &) = delete;
    ~Journey() { animation_->leave(); }
    const Animation *operator->() const { return animation_.get(); }

private:
    std::shared_ptr<Animation> animation_;
};

inline double between(double from, double to, double progress) {
    return from + (to - from) * progress;
}
inline QPointF between(const QPointF &from, const QPointF &to, double progress) {
    return from + (to - from) * progress;
}
QRectF between(const QRectF &from, const QRectF &to, double progress);
QTransform between(const QTransform &from, const QTransform &to, double progress);
QBrush between(const QBrush &from, const QBrush &to, double progress);

double eased(Curve curve, double time);

// An animatable value: the model value changes at once, the presented value follows.
template <class T>
class Animated {
public:
    Animated(T value = {}) : value_(std::move(value)) {}

    const T &value() const { return value_; }
    T shown() const { return moving() ? between(from_, value_, (*journey_)->progress()) : value_; }
    bool moving() const { return journey_ && !(*journey_)->over(); }

    // Says whether the value changed; an equal one leaves a running animation alone.
    bool set(const T &value, bool mayTravel) {
        if (value == value_)
            return false;
        auto animation = mayTravel ? Animation::current() : nullptr;
        if (animation) {
            from_ = shown();
            journey_.emplace(std::move(animation));
        } else {
            journey_.reset();
        }
        value_ = value;
        return true;
    }
    void arrive() { journey_.reset(); }

private:
    T value_;
    T from_{};
    std::optional<Journey> journey_;
};
