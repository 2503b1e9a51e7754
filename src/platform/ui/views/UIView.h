#pragma once

#include "platform/ui/animation/Animation.h"
#include "platform/ui/animation/LayerAnimation.h"
#include "platform/ui/drawing/Shadow.h"
#include "platform/ui/drawing/UIImage.h"
#include "platform/ui/input/UIResponder.h"

#include <QBrush>
#include <QColor>
#include <QImage>
#include <QRectF>
#include <QTransform>
#include <any>
#include <concepts>
#include <functional>
#include <map>
#include <typeindex>
#include <vector>

class QPainter;
class UIWindow;
struct AccessibleElement;

// A rectangle of the screen: where it is, what it shows and what lies inside it. In an animation the model
// values change at once; only the presentation moves.
class UIView : public UIResponder {
public:
    ~UIView() override;
    UIResponder *nextResponder() const override;

    // Place and size
    QRectF frame() const;
    virtual void setFrame(const QRectF &frame);
    QRectF bounds() const { return bounds_.value(); }
    void setBounds(const QRectF &bounds);
    QPointF center() const { return center_.value(); }
    void setCenter(const QPointF &center);
    QPointF anchorPoint() const { return anchor_; }
    void setAnchorPoint(const QPointF &anchor);
    QTransform transform() const { return transform_.value(); }
    void setTransform(const QTransform &transform);
    Flexibles autoresizing() const { return autoresizing_; }
    void setAutoresizing(Flexibles flexibles) { autoresizing_ = flexibles; }

    // Looks
    bool hidden() const { return hidden_; }
    void setHidden(bool hidden);
    double alpha() const { return alpha_.value(); }
    void setAlpha(double alpha);
    QBrush background() const { return background_.value(); }
    void setBackground(const QBrush &background);
    bool clipsToBounds() const { return clips_; }
    void setClipsToBounds(bool clips);
    double cornerRadius() const { return cornerRadius_; }
    void setCornerRadius(double radius);
    double borderWidth() const { return borderWidth_; }
    void setBorder(double width, const QColor &color);
    void setShadow(const QColor &color, double radius); // of the bounds' rectangle
    void setMask(const UIImage &mask);                  // its alpha, stretched over the view
    bool highlighted() const { return highlighted_; }
    virtual void setHighlighted(bool highlighted) { highlighted_ = highlighted; }

    // The tree
    void addSubview(ViewPtr view);
    // Makes a view, as make does, and adds it: title_ = add<UILabel>(frame, font, color, Alignment::Center);
    template <class T, class... Arguments>
    std::shared_ptr<T> add(const QRectF &frame, Arguments &&...arguments);
    void insertSubview(ViewPtr view, int index);
    void insertSubviewBelow(ViewPtr view, const UIView &sibling);
    void bringSubviewToFront(UIView &view);
    void sendSubviewToBack(UIView &view);
    void removeFromSuperview();
    virtual void willMoveToSuperview(UIView *parent) { Q_UNUSED(parent) } // null on leaving
    virtual void didMoveToWindow() {}                                     // also with no window left
    UIView *superview() const { return superview_; }
    UIWindow *window() const { return window_; }
    bool isDescendantOf(const UIView &view) const;
    std::vector<ViewPtr> subviews() const { return subviews_; } // a copy, back to front
    int tag() const { return tag_; }
    void setTag(int tag) { tag_ = tag; }
    ViewPtr viewWithTag(int tag) const;                          // itself, then depth first
    QPointF convertPoint(QPointF point, const UIView *to) const; // null: the window
    QRectF convertRect(const QRectF &rect, const UIView *to) const;

    // One value of each type that others tie to this view, gone with it.
    template <class T>
    T &attached() {
        auto &slot = attached_[std::type_index(typeid(T))];
        if (!slot)
            slot = std::make_shared<T>();
        return *std::static_pointer_cast<T>(slot);
    }

    // Layout and drawing happen before the next frame.
    void setNeedsLayout();
    void layoutIfNeeded();
    virtual void layoutSubviews() {}
    virtual void sizeToFit() {}
    void setNeedsDisplay();
    void setNeedsDisplay(const QRectF &rect);
    virtual void drawRect(QPainter &painter, const QRectF &dirty);
    UIImage snapshot(); // also off screen
    // What the user reads on this view itself. Views that draw text say it here, so that tests can find them.
    virtual QString readableText() const { return {}; }
    // What a screen reader is told of it: by default that text, and that it can be pressed if it hears taps.
    virtual AccessibleElement accessibleElement();

    // Touches
    bool userInteractionEnabled() const { return interactive_; }
    void setUserInteractionEnabled(bool enabled) { interactive_ = enabled; }
    virtual bool pointInside(QPointF point) const { return bounds().contains(point); }
    UIView *hitTest(QPointF point);
    void addGestureRecognizer(GesturePtr gesture);
    void removeGestureRecognizer(UIGestureRecognizer &gesture);
    const std::vector<GesturePtr> &gestureRecognizers() const { return gestures_; }

    // Animation. The changes are made at once; done is called later, and told whether the animation finished.
    static void animate(double seconds, const std::function<void()> &changes, Deferred<bool> done = {},
                        Curve curve = Curve::EaseInOut, double delay = 0) {
        Animation::run(seconds, changes, std::move(done), curve, delay);
    }
    void addAnimation(const QString &key, LayerAnimation animation); // an equal key replaces
    void removeAnimation(const QString &key);
    bool hasAnimation(const QString &key) const { return animations_.contains(key); }
    void setAnimationsPaused(bool paused);
    bool isTravelling() const; // its frame, centre or transform is being animated

protected:
    // For the toolkit's own views, which paint straight into the frame instead of keeping a bitmap.
    virtual void paintContent(QPainter &painter) { Q_UNUSED(painter) }
    virtual void paintOverChildren(QPainter &painter) { Q_UNUSED(painter) }
    virtual QRectF contentExtent() const { return bounds(); } // of what these two paint
    void contentChanged();                                    // it is no longer right
    void layOutLater();                                       // for what changes while the view lays out
    QRectF shownBounds() const { return bounds_.shown(); }

private:
    template <class T, class... Arguments>
    requires std::derived_from<T, UIView>
    friend std::shared_ptr<T> make(const QRectF &frame, Arguments &&...arguments);
    friend class Composer;
    friend class ViewPainter;
    friend struct ShownView;
    friend class UIViewController;
    friend class UIWindow;

    struct RunningAnimation {
        LayerAnimation animation;
        Milliseconds start{};
        Timer end;
    };

    QPointF originOfAnchor(const QSizeF &size) const {
        return {anchor_.x() * size.width(), anchor_.y() * size.height()};
    }
    void putIn(const ViewPtr &view, int index);
    void takeOut(const ViewPtr &view);
    void forgetStillPart();
    void applyBounds(const QRectF &bounds, const QPointF &center);
    void autoresizeSubviews(const QSizeF &old, const QSizeF &now);
    void sizeChanged();
    void lookChanged(bool ofSubtree = false);
    void placeChanged(); // it looks the same, but elsewhere, larger or fainter
    void pictureChanged();
    void scheduleFrame() const;
    void setWindow(UIWindow *window);
    void arrive(); // all animations jump to their end
    void awaitEnd(const QString &key, RunningAnimation &running);
    void endAnimation(const QString &key, bool finished);
    double animationSeconds(const RunningAnimation &running) const;
    QTransform toSuperview() const; // of the values, not of the picture

    UIView *superview_ = nullptr;
    UIWindow *window_ = nullptr;
    std::vector<ViewPtr> subviews_;
    std::weak_ptr<UIViewController> controller_; // whose root view this is

    Animated<QRectF> bounds_;
    Animated<QPointF> center_;
    Animated<QTransform> transform_;
    Animated<double> alpha_ = 1.0;
    Animated<QBrush> background_;
    QPointF anchor_{0.5, 0.5};
    std::optional<QRectF> exactFrame_; // as it was set: recomputing it from the centre would round it
    Flexibles autoresizing_;

    double cornerRadius_ = 0;
    double borderWidth_ = 0;
    QColor borderColor_;
    Shadow shadow_;
    UIImage mask_;
    int tag_ = 0;
    bool hidden_ = false;
    bool clips_ = false;
    bool interactive_ = true;
    bool highlighted_ = false;

    bool drawsItself_ = false;
    bool needsLayout_ = true;
    bool layingOut_ = false;
    QRectF dirty_; // what drawRect has to draw again
    QImage bitmap_;

    // What the last frame left of this view on the screen, and whether that is still right.
    QRectF painted_;
    bool lookChanged_ = true;
    bool subtreeChanged_ = false;
    int stillFrames_ = 0; // in which nothing in it changed
    bool fromPicture_ = false;
    QImage picture_; // of it and all it holds
    QRect pictureArea_;

    std::map<QString, RunningAnimation> animations_;
    std::optional<Milliseconds> pausedAt_;
    std::vector<GesturePtr> gestures_;
    std::map<std::type_index, std::shared_ptr<void>> attached_;
};

// Labels and pictures in a row show their highlighted side with it; controls have a state of their own.
void highlightInside(UIView &view, bool highlighted);

// A view: its frame ({}: none), then the arguments of its constructor.
template <class T, class... Arguments>
requires std::derived_from<T, UIView> std::shared_ptr<T> make(const QRectF &frame, Arguments &&...arguments) {
    auto view = std::make_shared<T>(std::forward<Arguments>(arguments)...);
    UIView &base = *view;
    // Only a class with a drawRect of its own gets a bitmap.
    base.drawsItself_ = !std::same_as<decltype(&T::drawRect), decltype(&UIView::drawRect)>;
    const bool framed = frame != QRectF();
    if (framed)
        base.UIView::setFrame(frame);
    view->init();
    view->setFrame(framed ? frame : view->frame());
    return view;
}

template <class T, class... Arguments>
std::shared_ptr<T> UIView::add(const QRectF &frame, Arguments &&...arguments) {
    auto view = make<T>(frame, std::forward<Arguments>(arguments)...);
    addSubview(view);
    return view;
}

// Anything else: the arguments alone.
template <class T, class... Arguments>
requires(!std::derived_from<T, UIView>) std::shared_ptr<T> make(Arguments &&...arguments) {
    auto object = std::make_shared<T>(std::forward<Arguments>(arguments)...);
    if constexpr (std::derived_from<T, UIResponder>)
        object->init();
    return object;
}
