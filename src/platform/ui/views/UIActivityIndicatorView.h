/*
 * Declares a spinner that keeps no flag for running, since its animation tells that, and whose
 * style settles both side and colour.
 */
#pragma once

#include "platform/ui/views/UIView.h"

// A spinner. Hidden while stopped; its size is its own.
class UIActivityIndicatorView : public UIView {
public:
    enum Style { White, Gray, LargeWhite };
    explicit UIActivityIndicatorView(Style style) : style_(style) {}
    void init() override;
    void setFrame(const QRectF &frame) override;

    void startAnimating();
    void stopAnimating();
    bool isAnimating() const { return hasAnimation("turn"); }
    AccessibleElement accessibleElement() override;

protected:
    void paintContent(QPainter &painter) override;

private:
    // Side of the square in points, which setFrame forces on any frame.
    double size() const { return style_ == LargeWhite ? 37 : 20; }

    Style style_;
};
