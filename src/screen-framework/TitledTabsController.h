#pragma once

#include "screen-framework/TabBarFrameController.h"

// A screen of tabs that are words. A subclass names the keys of their texts and makes their pages.
class TitledTabsController : public TabBarFrameController {
public:
    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    int numberOfTabs() const override { return static_cast<int>(tabKeys_.size()); }
    TabBarButtonDescription cellForIndex(int index) const override;
    double indicatorWidth() const override { return indicatorWidth_; }

protected:
    enum class Foot { PlayerBar, None };

    // An indicator without a width is as wide as its tab.
    TitledTabsController(QString titleKey, QStringList tabKeys, double indicatorWidth,
                         Foot foot = Foot::PlayerBar)
        : titleKey_(std::move(titleKey)),
          tabKeys_(std::move(tabKeys)),
          indicatorWidth_(indicatorWidth),
          foot_(foot) {}
    virtual std::vector<ScreenPtr> makeTabControllers() = 0;

private:
    QString titleKey_;
    QStringList tabKeys_;
    double indicatorWidth_;
    Foot foot_;
};
