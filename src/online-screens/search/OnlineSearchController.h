#pragma once

#include "online-screens/lists/OMSongsController.h"

class UIButton;

// The singers and the songs that a search finds; the list's title is the text. Where an outside web search
// is set up, a button leads there, and so does a search that finds nothing.
class OnlineSearchController : public OMSongsController {
public:
    using OMSongsController::OMSongsController;

    // In place of the one that is shown or under way.
    void reSearchWithTitle(const QString &text, const QString &sugg) { searchAnew(text, sugg); }

    void viewDidLoad() override;
    void reloadViewWhenThemeChanged() override;

    double heightForRow(UITableView &table, IndexPath path) override;
    double heightForHeader(UITableView &, int) override { return singerCount() > 0 ? 30 : 0; }
    ViewPtr viewForHeader(UITableView &table, int section) override;

protected:
    void didGetSongs(const SongsAnswer &) override;
    void configTableHeaderView() override {}
    QMarginsF tableInsets() const override;
    void setNeedSetContentInset() override;

private:
    void addSearchMoreButton();
    void colorSearchMoreButton();
    void searchMore();

    std::shared_ptr<UIButton> searchMoreButton_;
};
