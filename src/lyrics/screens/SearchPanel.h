#pragma once

#include "lyrics/screens/BottomPanel.h"
#include "platform/ui/controls/UISearchBar.h"
#include "platform/ui/scrolling/UITableView.h"

// A search box over a list of choices, one of them marked. A search or another song closes it.
class SearchPanel : public BottomPanel, public UITableViewDelegate, public UISearchBarDelegate {
public:
    struct Row {
        QString text;
        bool bright = true;
        bool trc = false; // carries the mark of a lyric with word times
    };

    // A row outside the list marks none. The default text appears in the box when the user begins to type.
    SearchPanel(QList<Row> rows, int selected, QString defaultText);
    void init() override;

    Deferred<SearchPanel &, int>
        rowSelected; // another one than the marked; the panel stays until it is closed
    Deferred<const QString &> doSearch;

    int selected() const { return selected_; }
    UISearchBar &searchBar() const { return *searchBar_; }
    UITableView &tableView() const { return *tableView_; }

    bool escapePressed() override;
    void touchesEnded(const UITouch &touch) override;

private:
    void layOutSheet(QSizeF size) override;
    void willClose() override { endEditing(); }
    void endEditing();
    void makeRoomForKeyboard(double height);
    UIImage markOfRow(int row) const;

    int numberOfRows(UITableView &, int) override { return static_cast<int>(rows_.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;
    void textDidBeginEditing(UISearchBar &bar) override;
    void searchButtonClicked(UISearchBar &bar) override;
    void cancelButtonClicked(UISearchBar &) override { endEditing(); }

    const QList<Row> rows_;
    int selected_;
    const QString defaultText_;
    std::shared_ptr<UISearchBar> searchBar_;
    std::shared_ptr<UITableView> tableView_;
    std::vector<Observation> keyboard_;
};
