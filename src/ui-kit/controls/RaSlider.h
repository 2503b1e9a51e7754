#pragma once

#include "platform/ui/controls/UIControl.h"

class UIImageView;

// A slider made of pictures: a track, up to three layers of progress over it, and a thumb at the end of the
// first. Values run from 0 to 1. Only the thumb can be dragged; without a picture it is an unseen square.
class RaSlider : public UIControl {
public:
    enum class Style { Vertical = 0, Horizontal = 1 }; // 0 lies at the bottom, or at the left

    void init() override;
    Style sliderStyle() const { return style_; }
    void setSliderStyle(Style style);

    // For the normal and the highlighted state.
    void setBackgroundImage(const UIImage &image, ControlState state = {});
    void setProgress1Image(const UIImage &image, ControlState state = {});
    void setProgress2Image(const UIImage &image, ControlState state = {});
    void setProgress3Image(const UIImage &image, ControlState state = {});
    void setThumbImage(const UIImage &image, ControlState state = {});
    UIImageView &thumbImageView() { return *thumb_; }

    // A layer without a picture takes no value, nor does the first one during a drag.
    double progress1Value() const { return layers_[0].value.value_or(0); }
    void setProgress1Value(double value);
    void setProgress2Value(double value) { setValue(layers_[1], value); }
    void setProgress3Value(double value) { setValue(layers_[2], value); }
    bool isMovingPosition() const { return dragPoint_.has_value(); }

    // Values are reported in a later turn: the ongoing ones only by a continuous slider, none for a drag that
    // is cancelled. Any handler may be null.
    using ValueHandler = std::function<void(double value)>;
    void addTarget(const Owner &owner, ValueHandler ongoing, ValueHandler finished);
    bool continuous() const { return continuous_; }
    void setContinuous(bool continuous) { continuous_ = continuous; }
    // One target hears of the finger, at once; of its end even when it missed the thumb.
    void setTouchTarget(const Owner &owner, std::function<void()> began, std::function<void()> moved,
                        std::function<void()> ended);

    AccessibleElement accessibleElement() override;
    void layoutSubviews() override;
    bool pointInside(QPointF point) const override;
    bool followsDrags() const override;
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &touch) override;
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &touch) override;

private:
    struct Layer {
        std::shared_ptr<UIImageView> view;
        std::optional<double> value; // it shows nothing before it has one
    };
    struct Receiver {
        Deferred<double> ongoing, finished;
    };

    bool horizontal() const { return style_ == Style::Horizontal; }
    double along(QSizeF size) const { return horizontal() ? size.width() : size.height(); }
    QSizeF thumbSize() const;
    double thumbLength() const; // 0 without a picture
    double travel() const;      // of the thumb
    void setValue(Layer &layer, double value);
    void positionChanged(QPointF point);
    void report(Deferred<double> Receiver::*event);

    Style style_ = Style::Vertical;
    bool continuous_ = false;
    std::shared_ptr<UIImageView> track_;
    std::array<Layer, 3> layers_;
    std::shared_ptr<UIImageView> thumb_;
    std::optional<QPointF> dragPoint_;
    std::vector<Receiver> receivers_;
    Deferred<> touchBegan_, touchMoved_, touchEnded_;
};
