#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/scrolling/UITableView.h"

class UIButton;

class PassValueDelegate {
public:
    virtual ~PassValueDelegate() = default;
    virtual void passValue(const QString &selected, const QString &sugg) = 0; // sugg: what had been typed
    virtual void drowDownListDidScroll() = 0;
    virtual void removeOneSearchHistory(const QString &text) = 0;
    virtual void removeAllSearchHistory() = 0;
};

// The list under the search field: earlier searches, the newest first, then the service's suggestions.
class OMDropDownListController : public UIViewController, public UITableViewDelegate {
public:
    explicit OMDropDownListController(std::weak_ptr<PassValueDelegate> delegate)
        : delegate_(std::move(delegate)) {}

    void setSearchText(const QString &text); // asks for its suggestions, in place of those of the last
    void setSearchedHistroy(const QStringList &history); // the oldest first
    void reload();                                       // in the current skin's colours

    void viewDidLoad() override;

    int numberOfRows(UITableView &, int) override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;
    void willBeginDragging(UIScrollView &table) override;

private:
    QString textOfRow(int row) const;
    void makeClearAllFooter();

    std::weak_ptr<PassValueDelegate> delegate_;
    std::shared_ptr<UITableView> tableView_;
    ViewPtr footer_;
    std::shared_ptr<UIButton> clearAllButton_;
    QString searchText_;
    QStringList searchedHistroy_;
    QStringList resultList_;
    Observation suggestions_;
};
