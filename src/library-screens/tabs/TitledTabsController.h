/*
 * Holds what a screen of word tabs needs to describe itself: keys for its title and tabs, and the
 * indicator's width. The number of tabs follows from the keys.
 */
#pragma once

#include "screen-framework/TabBarFrameController.h"

// A screen of tabs that are words, with the mini player bar below them.
class TitledTabsController : public TabBarFrameController {
public:
    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    int numberOfTabs() const override { return static_cast<int>(tabKeys_.size()); }
    TabBarButtonDescription cellForIndex(int index) const override;
    double indicatorWidth() const override { return indicatorWidth_; }

protected:
    TitledTabsController(QString titleKey, QStringList tabKeys, double indicatorWidth)
        : titleKey_(std::move(titleKey)), tabKeys_(std::move(tabKeys)), indicatorWidth_(indicatorWidth) {}
    // Gives one page for each tab key, in the same order; a null one is shown empty.
    virtual std::vector<ScreenPtr> makeTabControllers() = 0;

private:
    QString titleKey_;
    QStringList tabKeys_;
    double indicatorWidth_;
};
