#pragma once

#include "platform/core/ObserverTable.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/scrolling/Glide.h"
#include "platform/ui/scrolling/ScrollIndicators.h"
#include "platform/ui/views/UIView.h"

class UIScrollView;

class UIScrollViewDelegate {
public:
    virtual ~UIScrollViewDelegate() = default;
    virtual void didScroll(UIScrollView &) {}
    // These come from the user's hand alone.
    virtual void willBeginDragging(UIScrollView &) {}
    virtual void didEndDragging(UIScrollView &, bool willDecelerate) { Q_UNUSED(willDecelerate) }
    virtual void willBeginDecelerating(UIScrollView &) {}
    virtual void didEndDecelerating(UIScrollView &) {}
};

// A viewport on larger content, moved by finger, wheel or code. Its bounds begin at the content's offset.
class UIScrollView : public UIView {
public:
    void init() override;
    void setDelegate(std::weak_ptr<UIScrollViewDelegate> delegate) { scrollDelegate_ = std::move(delegate); }
    [[nodiscard]] Observation observeOffset(std::function<void()> handler);
    // Hears when the user lets go, before it springs back.
    [[nodiscard]] Observation observeDragEnd(std::function<void()> handler);
    // Neither the notches of a wheel nor keys pull anything past an end. This tells of those that would have,
    // at the bottom.
    void onWishPastBottom(Deferred<> handler) { wishPastBottom_ = std::move(handler); }
    void wishPastBottom() { wishPastBottom_(); }

    QSizeF contentSize() const { return contentSize_; }
    void setContentSize(const QSizeF &size);
    QMarginsF contentInset() const { return inset_; }
    void setContentInset(const QMarginsF &inset);
    QPointF contentOffset() const { return bounds().topLeft(); }
    void setContentOffset(QPointF offset, bool animated = false); // does not clamp
    // The content has moved by this. It stays in place under the eye, and what moves it goes on from there.
    void followContent(QPointF way);
    virtual void bringIntoView(const QRectF &part); // to the middle, as far as that goes
    void setFrame(const QRectF &frame) override;

    bool scrollEnabled() const { return drag_->enabled(); }
    void setScrollEnabled(bool enabled); // false takes it from the finger or the wheel that moves it
    bool paging() const { return paging_; }
    void setPaging(bool paging) { paging_ = paging; }
    bool bounces() const { return bounces_; }
    void setBounces(bool bounces) { bounces_ = bounces; }
    void setDirectionLock(bool lock) { directionLock_ = lock; }
    bool scrollsToTop() const { return scrollsToTop_; }
    void setScrollsToTop(bool scrolls) { scrollsToTop_ = scrolls; }

    void setShowsIndicators(bool horizontal, bool vertical);
    void setIndicatorInset(const QMarginsF &inset);

    bool isDragging() const { return dragging_; }
    bool isMoving() const { return dragging_ || travel_.has_value(); }

    // For the window: a finger that stops a gliding view touches nothing in it.
    bool stopGliding();
    void release(); // that finger has gone again without dragging
    // Whether the content has a way to go there; one that is pulled goes a little past its ends.
    virtual bool canScroll(QPointF distance, bool pulling = false) const;
    bool isWheeled() const { return wheelRest_.isActive(); }
    // At a place in the window. Smooth: by a touchpad, which may pull past the ends.
    virtual void scrollByWheel(QPointF position, QPointF distance, bool smooth);

protected:
    void paintOverChildren(QPainter &painter) override;
    virtual void offsetChanged() {}
    virtual void dragged(UIGestureRecognizer &gesture);
    // With paging on: where content that was let go here comes to rest.
    virtual QPointF pageNear(QPointF offset, QPointF velocity) const;
    void scrollTo(double top, double bottom, ScrollPosition position, bool animated);
    QPointF nearestRest(QPointF offset) const { return range().nearest(offset); }

private:
    class DragRules;
    struct Range {
        QPointF low, high;
        [[nodiscard]] QPointF nearest(QPointF point) const;
        bool operator==(const Range &) const = default;
    };
    struct Travel {
        Milliseconds start;
        double seconds;
        std::function<QPointF(double seconds)> place;
        std::function<QPointF(double seconds)> velocity; // only of what glides
        Range range;
        bool byHand;
    };

    Range range() const;
    Qt::Orientations movable() const;
    void startDrag();
    void endDrag(QPointF velocity, bool isLetGo = true); // else the touch was cancelled
    void glide(QPointF velocity, bool byHand);
    void travel(Travel travel);
    void nextStep();
    void moveTo(QPointF offset);
    QPointF pulledIntoRange(QPointF offset) const;
    void rangeChanged(const Range &old);

    std::weak_ptr<UIScrollViewDelegate> scrollDelegate_;
    ObserverTable<int> observers_;
    ObserverTable<int> dragEndObservers_;
    Deferred<> wishPastBottom_;
    std::shared_ptr<UIGestureRecognizer> drag_;
    std::shared_ptr<DragRules> rules_;

    QSizeF contentSize_;
    QMarginsF inset_;
    QMarginsF indicatorInset_;
    bool paging_ = false;
    bool bounces_ = true;
    bool directionLock_ = false;
    bool scrollsToTop_ = false;
    ScrollIndicators indicators_{[this] { contentChanged(); }};

    bool dragging_ = false;
    Qt::Orientations dragged_; // the directions in which this drag moves
    QPointF dragStart_;        // as if nothing held the content back at its ends
    std::optional<Travel> travel_;
    Timer step_;
    QPointF wheelGoal_;
    Timer wheelRest_;
};
