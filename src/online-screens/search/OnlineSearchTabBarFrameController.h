#pragma once

#include "online-screens/search/OMDropDownListController.h"
#include "online-screens/search/SearchHistory.h"
#include "screen-framework/TabBarFrameController.h"
#include "ui-kit/entries/RaEntryElement.h"

class OnlineAlbumController;
class OnlineSearchController;
class SearchField;

// The search field over the songs and the albums that it finds. While the user types, a list of earlier
// searches and suggestions covers them. Opened with a text it searches at once, without one it waits for it.
class OnlineSearchTabBarFrameController : public TabBarFrameController,
                                          public RaEntryElementDelegate,
                                          public PassValueDelegate {
public:
    explicit OnlineSearchTabBarFrameController(QString searchString)
        : searchString_(std::move(searchString)) {}

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override;
    ViewPtr gestureTargetView() override;

    int numberOfTabs() const override { return 2; }
    TabBarButtonDescription cellForIndex(int index) const override;

    void RaEntryDidBeginEditingElement(RaEntryElement &) override;
    void RaEntryEditingChangedForElement(RaEntryElement &) override;
    void RaEntryShouldReturnForElement(RaEntryElement &) override;

    void passValue(const QString &selected, const QString &sugg) override;
    void drowDownListDidScroll() override;
    void removeOneSearchHistory(const QString &text) override;
    void removeAllSearchHistory() override;

protected:
    void setNeedSetContentInset() override;

private:
    void setupTabBar();
    ViewPtr makeHeader();
    void initTabControllers();
    void colorHeader();

    void reSearch(const QString &text, const QString &sugg);
    void setDDListHidden(bool hidden);
    void updateFilterSearchedHistroy();
    void cleanSearchStatus(); // no focus, and nothing over the results

    QString searchString_;
    SearchHistory history_;
    std::shared_ptr<SearchField> searchEntry_;
    std::shared_ptr<UIButton> closeButton_;      // where no navigation bar has one
    std::shared_ptr<UIButton> searchBackButton_; // unseen, over the results: a tap on them ends the editing
    std::shared_ptr<OMDropDownListController> dropDownList_;
    std::shared_ptr<OnlineSearchController> songs_;
    std::shared_ptr<OnlineAlbumController> albums_;
    bool isViewAppeared_ = false;
};
