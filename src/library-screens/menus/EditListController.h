#pragma once

#include "library-screens/LetteredListController.h"

#include <QSet>

class ListAccessoryOperation;
class ListEditBar;

enum class ListEditType {
    MultipleSelection = 0, // the ticked songs go to another list, or away
    AddSongs = 1,          // they join the edited list
};

// Ticks the songs of a list that have a file, to act on them all at once. It is presented on the phone, and
// stands in a popover on the pad.
class EditListController : public LetteredListController {
public:
    EditListController(const ListTypeNormal &listForData, const ListTypeNormal &listForEdit,
                       ListEditType type);

    [[nodiscard]] QList<MediaItemPtr> selectedItemArray() const; // in the order of the rows

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    void leftButtonClicked() override;
    void rightButtonClicked(UIButton &) override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &table, IndexPath path) override;

protected:
    Reader reader() const override;
    void show(const ListDataPtr &data) override;
    bool isChangedBy(const LibraryChange &change) const override;

private:
    bool areAllTicked() const { return !ticked_.isEmpty() && ticked_.size() == entryCount(); }
    void showTicks();
    bool hasTicks() const; // says so when there are none
    void addToAnotherList();
    void removeOrDelete();
    Deferred<> closing();

    ListTypeNormal listForData_;
    ListTypeNormal listForEdit_;
    ListEditType type_;
    QSet<int> ticked_; // song ids
    std::shared_ptr<ListEditBar> listEditBar_;
    std::shared_ptr<ListAccessoryOperation> listOperation_;
};
