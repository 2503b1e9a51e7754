#pragma once

#include "platform/ui/controllers/UIViewController.h"

#include <QColor>
#include <QRectF>
#include <functional>

// A small screen in a bubble that points at something. It closes on a tap outside and lives while it is open.
class UIPopoverController : public UIResponder {
public:
    explicit UIPopoverController(ControllerPtr content) : content_(std::move(content)) {}

    ControllerPtr content() const { return content_; }
    QSizeF contentSize() const { return size_; }
    void setContentSize(const QSizeF &size);
    void setColor(const QColor &ground); // of the bubble with its arrow, under the content
    bool isVisible() const { return cover_ != nullptr; }

    // The arrows say which sides the bubble may point to: up means that it hangs below the anchor. With none
    // it stands over the anchor and points at nothing. Presented again, it moves or comes back.
    virtual void present(const QRectF &anchor, UIView &in, Arrows arrows, bool animated);
    virtual void dismiss(bool animated);
    void onDismiss(Owner owner, std::function<void()> action); // every dismissal, by hand or code, once

protected:
    // The arrow is of a piece with the content. A colour that isn't solid leaves it white.
    virtual QBrush ground() const;

private:
    class Cover;
    void place();

    ControllerPtr content_;
    QSizeF size_{320, 480};
    std::shared_ptr<Cover> cover_;
    QRectF anchor_;
    std::weak_ptr<UIView> anchorView_;
    QRectF pointedAt_; // in the window
    Arrows arrows_;
    Owner owner_;
    std::function<void()> dismissed_;
};
