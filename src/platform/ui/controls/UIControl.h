#pragma once

#include "platform/ui/views/UIView.h"

#include <functional>
#include <vector>

// Something to press or set by hand. Values set by code send no event.
class UIControl : public UIView {
public:
    void addTarget(Owner owner, std::function<void(UIControl &sender)> action,
                   ControlEvent event = ControlEvent::TouchUpInside);
    void removeTargets(ControlEvent event = ControlEvent::TouchUpInside);
    void sendActions(ControlEvent event);

    bool enabled() const { return enabled_; }
    void setEnabled(bool enabled);
    bool selected() const { return selected_; }
    virtual void setSelected(bool selected);
    ControlStates state() const;
    void setHighlighted(bool highlighted) override;

    // Touch tracking, for controls that follow the finger. False ends the tracking.
    virtual bool beginTracking(const UITouch &touch);
    virtual bool continueTracking(const UITouch &touch);
    virtual void endTracking(const UITouch &) {}
    virtual void cancelTracking() {}
    // It wants the drags that begin on it; the scroll views around it leave them alone.
    virtual bool followsDrags() const { return false; }

    AccessibleElement accessibleElement() override;
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &touch) override;
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &touch) override;

protected:
    virtual void stateChanged() { contentChanged(); }

private:
    struct Target {
        Owner owner;
        std::function<void(UIControl &)> action;
        ControlEvent event;
    };
    std::vector<Target> targets_;
    bool enabled_ = true;
    bool selected_ = false;
    bool tracking_ = false;
};
