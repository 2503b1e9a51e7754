#pragma once

#include "platform/ui/scrolling/UITableView.h"
#include "ui-kit/entries/RaEntryView.h"

// The entry for an e-mail address: while it is edited, a list under it offers the name at well-known domains.
class RaAutoEntryView : public RaEntryView, public UITableViewDelegate {
public:
    void init() override;

    const QStringList &autoCompleteSuggestions() const { return suggestions_; }
    UITableView &autoCompleteTableView() const { return *list_; } // lies in the entry's superview while open
    void setAutoCompleteTableViewHidden(bool never) { listHidden_ = never; }
    void closeAutoCompleteTableView() { list_->removeFromSuperview(); }

    void didEndEditing(UITextField &field) override;

    int numberOfRows(UITableView &, int) override { return static_cast<int>(suggestions_.size()); }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &, IndexPath path) override;

protected:
    void textFieldEditingChanged() override;

private:
    std::shared_ptr<UITableView> list_;
    QStringList suggestions_;
    bool listHidden_ = false;
};
