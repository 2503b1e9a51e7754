#pragma once

#include "platform/ui/controls/UIControl.h"
#include "ui-kit/BaseView.h"

class Slider;
class UIImageView;

// Hears of a touch that must not be taken for a page swipe or a tap. The end comes for a cancelled one too.
class TouchEventDelegate {
public:
    virtual ~TouchEventDelegate() = default;
    virtual void touchBegan() {}
    virtual void touchEnd() {}
};

class SliderDelegate {
public:
    virtual ~SliderDelegate() = default;
    virtual void sliderTouchBegin(Slider &) {} // anywhere on it
    virtual void sliderThumbHoldBegin(Slider &) {}
    virtual void positionChanged(Slider &, double /*value*/) {} // under the finger
    virtual void sliderTouchEnd(Slider &) {}
    virtual void valueChanged(Slider &, double /*value*/) {} // the thumb was let go; not when cancelled
    virtual void sliderThumbHoldEnd(Slider &) {}
};

// The slider of the skins: a track, a buffered part, a played part and a thumb, all pictures. The first three
// are stretched over the whole slider; the thumb is a square as wide as the slider is thick, and only it can
// be dragged. Values run from 0 to 1.
class Slider : public UIControl, public ZOrder, public ViewRotationFrame {
public:
    enum class Style { Vertical = 0, Horizontal = 1 }; // 0 lies at the bottom, or at the left

    void init() override;
    void setFrame(const QRectF &frame) override;
    Style style() const { return style_; }
    void setStyle(Style style);

    // For the normal state, or any other: while the thumb is held.
    void setTrackImage(const UIImage &image, ControlState state = {});
    void setTrackStreamImage(const UIImage &image, ControlState state = {});  // played
    void setTrackStreamImage2(const UIImage &image, ControlState state = {}); // buffered
    void setThumbImage(const UIImage &image, ControlState state = {});
    // Track and played pictures that are set from now on keep their ends and stretch in the middle.
    void setUseStrenchedImage(bool use) { useStrenchedImage_ = use; }

    double value() const { return value_; }
    void setValue(double value); // the thumb glides there; ignored out of range
    double value2() const { return value2_; }
    void setValue2(double value);
    QRectF thumbRect() const;
    void refreshThumbRect();
    bool isDragingThumb() const { return thumbOffset_.has_value(); }
    void letGoOfThumb() { hold({}); } // for this touch; the delegate hears no more of it

    void setDelegate(std::weak_ptr<SliderDelegate> delegate) { delegate_ = std::move(delegate); }
    void setTouchDelegate(std::weak_ptr<TouchEventDelegate> delegate) {
        touchDelegate_ = std::move(delegate);
    }

    AccessibleElement accessibleElement() override; // named by its thumb, in percent
    bool followsDrags() const override { return true; }
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &touch) override;
    void touchesEnded(const UITouch &) override { endTouch(true); }
    void touchesCancelled(const UITouch &) override { endTouch(false); }

private:
    // A picture over the whole slider, of which the window shows the beginning.
    struct Part {
        ViewPtr window;
        std::shared_ptr<UIImageView> picture;
    };

    Part addPart();
    void reveal(const Part &part, double extent) const;
    UIImage stretchable(const UIImage &image) const;
    double length() const;
    double thickness() const;
    double along(QPointF point) const; // from the end at which 0 lies
    double thumbCenter() const;
    void beginTouch(std::optional<double> thumbOffset); // none: beside the thumb
    void drag(double value);
    void hold(std::optional<double> thumbOffset);
    void endTouch(bool lifted);

    Style style_ = Style::Vertical;
    double value_ = 0;
    double value2_ = 0;
    bool useStrenchedImage_ = false;
    bool isTouched_ = false;
    std::optional<double> thumbOffset_; // of the finger that holds it, from its middle
    std::shared_ptr<UIImageView> track_;
    Part buffered_;
    Part played_;
    std::shared_ptr<UIImageView> thumb_;
    std::weak_ptr<SliderDelegate> delegate_;
    std::weak_ptr<TouchEventDelegate> touchDelegate_;
};
