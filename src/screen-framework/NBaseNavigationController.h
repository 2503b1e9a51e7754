#pragma once

#include "screen-framework/NRaBaseViewController.h"

// A stack of screens whose views lie one above the other. It gives each its frame and what it inherits from
// the one below, never pops its root, and tells the top screen when it appears and disappears.
class NBaseNavigationController : public UIViewController {
public:
    explicit NBaseNavigationController(ScreenPtr root) : screens_{std::move(root)} {}
    void init() override;

    // Refused when the screen is as deep as the top one.
    void pushViewController(const ScreenPtr &screen, bool animated);
    void popViewControllerAnimated(bool animated);
    void popViewController(NRaBaseViewController &screen, bool animated); // also from the middle
    void popToRootViewController();

    const std::vector<ScreenPtr> &viewControllers() const { return screens_; } // the root first
    ScreenPtr rootViewController() const { return screens_.front(); }
    ScreenPtr topViewController() const { return screens_.back(); }
    ScreenPtr viewControllerAtIndex(std::size_t index) const {
        return index < screens_.size() ? screens_[index] : nullptr;
    }
    bool canPopViewControllers() const { return screens_.size() > 1; }
    template <class Screen>
    bool hasViewController() const {
        return std::ranges::any_of(
            screens_, [](const ScreenPtr &one) { return dynamic_cast<Screen *>(one.get()) != nullptr; });
    }

    // What holds the screens' views. Once that is laid out, the canvas has its size.
    virtual ViewPtr canvasView() { return view(); }
    QSizeF canvasSize() const { return canvasSize_; }
    void setCanvasSize(const QSizeF &size);
    void viewDidRotateTo(Orientation orientation);

    void loadView() override;
    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;

protected:
    std::vector<ControllerPtr> heldScreens() const override { return {screens_.begin(), screens_.end()}; }
    bool shows(UIViewController &screen) const override;
    bool isAtRest() const override;
    // Before the screen's view is loaded; the root comes by here too.
    virtual void prePushViewController(NRaBaseViewController &screen);
    // The part of the canvas that a base screen fills.
    virtual QRectF canvasFrameOf(const NRaBaseViewController &) const { return {{}, canvasSize_}; }

private:
    friend class NRaBaseViewController;

    void removeSubViewController(NRaBaseViewController &screen);
    void giveCanvasFrame(NRaBaseViewController &screen) const;
    void show(NRaBaseViewController &screen);

    std::vector<ScreenPtr> screens_;
    QSizeF canvasSize_;
};
