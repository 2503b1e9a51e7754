#pragma once

#include "online/models/OnlineHotwordsModel.h"
#include "screen-framework/BasegridController.h"
#include "ui-kit/scrolling/RaContentLoadView.h"

class SearchField;

// The first screen of the online search: a field that opens the search, and the hot words, a page at a time.
// The page turns every ten seconds while the screen is shown, and by the tile that follows the words.
class OnlineSearchHomeController : public BasegridController, public RaContentNetworkStateDelegate {
public:
    QStringList shownWords() const;

    void viewDidLoad() override;
    void initViewInfos() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfColumns(GridView &) override;
    int numberOfCells(GridView &, int) override;
    double widthOfCell() override;
    double heightOfCellInSection(int) override { return widthOfCell(); }
    GridCellPtr gridCellAt(GridViewCellIndex index) override;
    void didCellSelected(GridView &grid, GridViewCellIndex index) override;

    void didTapToRefresh(RaContentLoadView &) override { requestHotwords(); }
    void didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) override;

protected:
    void loadBaseGridTheme() override;
    void setNeedSetContentInset() override;

private:
    void addSearchView();
    void addAdvertisementView();
    void observeNotifications();
    void showSearch(const QString &text);

    void requestHotwords();
    void showInvalideIPView();
    void didGetHotwords(const QList<OnlineHotwordsModel> &words);
    void showHotwordsState(LoadState state); // under the field, which stays in reach
    void showHotwordNextPage();
    void startHotwordsChange();
    static int placeOf(GridViewCellIndex index);

    QList<OnlineHotwordsModel> hotwordsArray_; // with its last page filled up
    qsizetype location_ = 0;                   // of the page that is shown
    qsizetype length_ = 0;
    std::shared_ptr<SearchField> searchEntry_;
    ViewPtr stateView_;
    ViewPtr advertisement_;
    ViewPtr invalidIPView_;
    Timer hotwordShowTimer_;
    Timer manualTurn_;
    std::vector<Observation> observations_;
};
