/*
 * Declares a table page whose kind is fixed by the Detail given to the constructor. With Gender
 * the rows are choices that act on a tap. With the other two they hold entry fields, and the input
 * waits for submit, reached from the right bar button or the return key of the last field.
 */
#pragma once

#include "account/screens/BaseUserController.h"
#include "ui-kit/entries/RaEntryView.h"

// Changes one thing of the profile. What is wrong with the input shows as a toast, not under the entries.
class UserSettingDetailController : public BaseUserController, public RaEntryElementDelegate {
public:
    enum class Detail { NickName = 0, Gender = 1, Password = 2 };
    explicit UserSettingDetailController(Detail detailType) : detailType_(detailType) {}

    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override { submit(); }

    int numberOfRows(UITableView &, int) override;
    double heightForHeader(UITableView &, int) override { return 20; }
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    // Rows with entry fields can't be selected, so didSelect may take path.row for a sex without
    // asking which page it is on.
    bool shouldSelect(UITableView &, IndexPath) override { return detailType_ == Detail::Gender; }
    void didSelect(UITableView &table, IndexPath path) override;

    void RaEntryShouldReturnForElement(RaEntryElement &element) override;
    bool RaEntryShowErrorMessage(RaEntryElement &) override { return true; }
    void apiDidFinishedWithResult(const RaUserDicResult &result) override;

private:
    void addEntry(RaEntryElement element);
    void endEditing();
    void submit();
    void nickNameModify();
    void passwordModify();
    bool isRight(RaEntryView &entry, const char *complaintKey);

    // viewDidLoad builds entries_ from this, so changing it later would leave the page with the
    // wrong fields.
    Detail detailType_;
    std::vector<std::shared_ptr<RaEntryView>> entries_; // one for each row, tagged with it
};
