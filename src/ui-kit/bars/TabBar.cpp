/*
 * Reports a touched tab to the delegate by its index and leaves the selection to setSelectedTab,
 * which marks all tabs anew. The tabs share the width equally. TabBarView keeps its content
 * beneath the tab bar, and its layout sets only the content's frame.
 */
#include "ui-kit/bars/TabBar.h"

void TabBar::init() {
    UIImageView::init();
    setUserInteractionEnabled(true);
    setAutoresizing(Flexible::Width | Flexible::TopMargin | Flexible::Height);
}

void TabBar::setTabs(std::vector<Tab> tabs) {
    for (const auto &old : std::exchange(tabs_, std::move(tabs)))
        old->removeFromSuperview();
    // The handlers of the old tabs end here. A tab that is in both lists would otherwise go on
    // reporting its old number too.
    listening_ = {};
    for (int index = 0; const auto &tab : tabs_) {
        const auto touched = [this, number = index++](UIControl &) {
            if (const auto delegate = delegate_.lock())
                delegate->didSelectTabAtIndex(*this, number);
        };
        tab->setUserInteractionEnabled(true);
        tab->addTarget(listening_, touched, ControlEvent::TouchDown);
        addSubview(tab);
    }
}

// Null, or a tab that isn't in the row, leaves all of them unselected.
void TabBar::setSelectedTab(const Tab &tab) {
    selectedTab_ = tab;
    for (const auto &one : tabs_)
        one->setSelected(one == selectedTab_);
}

void TabBar::setSelectedIndex(int index) {
    if (index >= 0 && index < std::ssize(tabs_))
        setSelectedTab(tabs_[static_cast<std::size_t>(index)]);
}

void TabBar::layoutSubviews() {
    UIImageView::layoutSubviews();
    // Without tabs this divides by 1 instead of 0. Four tabs in 320 points get 80 each.
    const double width = bounds().width() / static_cast<double>(std::max<std::size_t>(1, tabs_.size()));
    for (int index = 0; const auto &tab : tabs_)
        tab->setFrame({bounds().x() + index++ * width, bounds().y(), width, bounds().height()});
}

void TabBarView::setTabBar(std::shared_ptr<TabBar> bar) {
    if (const auto old = std::exchange(tabBar_, std::move(bar)))
        old->removeFromSuperview();
    if (tabBar_)
        addSubview(tabBar_);
}

void TabBarView::setContentView(ViewPtr view) {
    if (const auto old = std::exchange(contentView_, std::move(view)))
        old->removeFromSuperview();
    if (!contentView_)
        return;
    contentView_->setFrame(bounds());
    contentView_->setBackground({});
    // Index 0 keeps the content behind the tab bar, whichever of the two was set first.
    insertSubview(contentView_, 0);
}

void TabBarView::layoutSubviews() {
    UIView::layoutSubviews();
    if (contentView_)
        contentView_->setFrame(bounds());
}
