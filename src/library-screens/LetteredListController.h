/*
 * Answers the table's questions about sections, rows and headers from one set of data. The base
 * class reads that data and hands it to show, the only place that replaces it. Derived screens
 * look up the entry for a row through entryAt.
 */
#pragma once

#include "library-screens/LibraryListController.h"

// A list of the library under the letters A to Z and "#", with an index at its edge.
class LetteredListController : public LibraryListController {
public:
    void reloadViewWhenThemeChanged() override;
    void viewDidLoad() override;

    int numberOfSections(UITableView &) override { return ListData::SectionCount; }
    int numberOfRows(UITableView &, int section) override { return rowsOf(section); }
    double heightForHeader(UITableView &, int section) override;
    ViewPtr viewForHeader(UITableView &table, int section) override;
    QStringList indexTitles(UITableView &) override;
    int sectionForIndexTitle(UITableView &, int index) override;

protected:
    void show(const ListDataPtr &data) override;

    const ListData &data() const { return *data_; }
    int entryCount() const { return data_->detailItemCount(); }
    // The path must be that of a row in the present data, so one kept from before a show may not
    // fit.
    const ListEntry &entryAt(IndexPath path) const { return *data_->objectByGroup(path.section, path.row); }

private:
    class Header;
    int rowsOf(int section) const { return static_cast<int>(data_->mediasByGroupIndex(section)->size()); }
    double topOf(int section) const;
    void colorIndex();

    // Empty from the start, so the table can ask for rows before anything was read.
    ListDataPtr data_ = std::make_shared<ListData>();
};

[[nodiscard]] QString letterOfSection(int section);
