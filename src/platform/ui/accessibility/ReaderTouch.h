#pragma once

#include "platform/ui/accessibility/HeardWindow.h"

#include <QObject>

// A screen reader's hand: it scrolls to a thing and touches it as a finger would. It also follows the clicks
// that some readers make with the mouse's pointer.
class ReaderTouch : public QObject {
public:
    using Place = AccessibleTree::Place;
    using Node = AccessibleTree::Node;

    struct Follower {
        virtual ~Follower() = default;
        virtual void touched(const Node &thing, bool isClick) = 0;
        virtual void turned(const Place &place, double value) = 0;
        virtual void reached(const Place &place) = 0;
    };

    ReaderTouch(HeardWindow &heard, Follower &follower);

    // All is done in a later turn, since the desktop's bridge still holds the object.
    void press(const Place &place, bool isLong);
    void set(const Place &place, double value);
    void goTo(const Place &place);
    const Node *bringIntoView(const Place &place); // at once; null: it is gone
    // What changes now is its doing, or that of a key.
    bool isRecent() const;

    // Where a finger means the thing itself and none of those in and over it.
    std::optional<QRectF> touchablePart(const Node &node) const;
    // Until the list is scrolled.
    bool isUnderBar(const Node &node) const;

    static bool isSliding(const UIView &view);

private:
    bool eventFilter(QObject *, QEvent *event) override;
    bool isSecondTry(QPointF point, bool isClick) const;
    std::optional<QRectF> lineOfRow(const Node &thing) const;

    HeardWindow &heard_;
    Follower &follower_;
    struct Touch {
        QRectF area; // in the window, of what lay there
        Milliseconds time{-10000};
        bool isClick = false;
    };
    Touch last_;
    QPointF clickBegan_;
    bool isClickLeftOut_ = false;
    Timer waiting_; // for what still slides
    Lifetime lifetime_;
};
