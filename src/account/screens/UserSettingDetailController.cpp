/*
 * Builds and runs an edit page for a nickname, the sex or a password, with detailType_ picking the
 * branch. The nickname and password pages put RaEntryView fields into the rows; the return key of
 * the last field reaches submit, which checks the input before a request goes out. The sex page
 * has no fields and sends its request straight from the tapped row. The result comes back to
 * apiDidFinishedWithResult, which reports it to the statistics.
 */
#include "account/screens/UserSettingDetailController.h"

#include "account/KeyWordFilter.h"
#include "account/ProfileNotices.h"
#include "account/RaUser.h"
#include "account/screens/AccountForm.h"
#include "foundation/statistics/collectors/UserStatCollector.h"
#include "pictures/ImageProcessing.h"
#include "platform/core/Bundle.h"

namespace {

const char *titleKeyOf(UserSettingDetailController::Detail page) {
    using enum UserSettingDetailController::Detail;
    switch (page) {
    case NickName:
        return "NickName";
    case Gender:
        return "Gender";
    case Password:
        return "password modify";
    }
    return "";
}

} // namespace

void UserSettingDetailController::viewDidLoad() {
    BaseUserController::viewDidLoad();
    if (detailType_ == Detail::NickName) {
        addEntry({.textValue = RaUser::currentActiveUser().nick_name.display(),
                  .placeholder = Bundle::text("Input NickName"),
                  .entryType = EntryType::Nickname,
                  .returnKeyType = ReturnKey::Done,
                  .isFirstResponder = true});
    } else if (detailType_ == Detail::Password) {
        // The size of entries_ is read before the new field is pushed: it is 0, 1 and 2 in turn,
        // which gives the return keys Next, Next and Done.
        for (const auto *key : {"Old Password", "New Password", "Confirm Password"})
            addEntry({.placeholder = Bundle::text(key),
                      .entryType = EntryType::Password,
                      .returnKeyType = entries_.size() < 2 ? ReturnKey::Next : ReturnKey::Done,
                      .secureTextEntry = true});
    }
}

void UserSettingDetailController::viewWillDisappear(bool animated) {
    BaseUserController::viewWillDisappear(animated);
    endEditing();
}

NavigationItemPtr UserSettingDetailController::navigationBarDescription() {
    auto item = defaultNavigationDescription(Bundle::text(titleKeyOf(detailType_)));
    // Tapping a row already submits the sex, so that page needs no Done button.
    if (detailType_ != Detail::Gender)
        item->setRightButtonItem(wordBarButton("Done", *this));
    return item;
}

void UserSettingDetailController::addEntry(RaEntryElement element) {
    element.delegate = weak(this);
    const auto entry = make<RaEntryView>({});
    // The size before the push is the index that the entry is about to get, so tag and row agree.
    // RaEntryShouldReturnForElement relies on this to find the following field.
    entry->setTag(static_cast<int>(entries_.size()));
    entry->setAutoresizing(Flexible::Width);
    entry->entryBackground().setHidden(true);
    entry->prepareForElement(std::make_shared<RaEntryElement>(std::move(element)));
    entries_.push_back(entry);
}

int UserSettingDetailController::numberOfRows(UITableView &, int) {
    return static_cast<int>(detailType_ == Detail::Gender ? std::size(Sexes) : entries_.size());
}

CellPtr UserSettingDetailController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell =
        make<UITableViewCell>({0, 0, table.bounds().width(), table.rowHeight()}, UITableViewCell::Value1);
    if (detailType_ != Detail::Gender) {
        // The cell is new on each call, but the entry is the one kept in entries_, so typed text
        // outlives a reload. The insets turn a cell of 320 by 44 into a field of 304 by 42.
        const auto &entry = entries_[static_cast<std::size_t>(path.row)];
        entry->setFrame(cell->bounds().adjusted(8, 1, -8, -1));
        cell->addSubview(entry);
        return cell;
    }
    const Sex &sex = Sexes[path.row];
    const auto sign = UIImage::named(sex.picture);
    cell->imageView().setImage(preRenderedImageWithSize(sign, sign.size() / 2));
    cell->textLabel().setText(Bundle::text(sex.textKey));
    cell->textLabel().setTextColor(sex.color);
    // The row number is compared with sexOfUser() and handed to changeGender, so the order of
    // Sexes carries meaning and isn't just the order on the screen.
    if (path.row == sexOfUser())
        cell->setAccessoryType(UITableViewCell::Checkmark);
    return cell;
}

void UserSettingDetailController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    // Tapping the sex that is already set sends no request.
    if (path.row != sexOfUser())
        changeGender(path.row);
}

void UserSettingDetailController::RaEntryShouldReturnForElement(RaEntryElement &element) {
    // Next is given only to fields that have another one after them, so the index plus one stays
    // within entries_.
    if (element.returnKeyType == ReturnKey::Next)
        entries_[static_cast<std::size_t>(element.tag) + 1]->becomeFirstResponder();
    else
        submit();
}

void UserSettingDetailController::endEditing() {
    for (const auto &entry : entries_)
        entry->resignFirstResponder();
}

void UserSettingDetailController::submit() {
    endEditing();
    detailType_ == Detail::NickName ? nickNameModify() : passwordModify();
}

// Checks one field and, if it fails, shows the complaint and moves the focus there. Emptiness is
// tested apart from isValid, so an empty field fails whatever its flag says.
bool UserSettingDetailController::isRight(RaEntryView &entry, const char *complaintKey) {
    if (!entry.element().textValue.isEmpty() && entry.element().isValid)
        return true;
    showToast(Bundle::text(complaintKey));
    entry.becomeFirstResponder();
    return false;
}

void UserSettingDetailController::nickNameModify() {
    auto &entry = *entries_.front();
    if (!isRight(entry, "username input rule"))
        return;
    const QString nickName = entry.element().textValue;
    if (KeyWordFilter().hasSenseWords(nickName)) {
        showToast(Bundle::text("has sensitive words"));
        entry.becomeFirstResponder();
    } else if (nickName != RaUser::currentActiveUser().nick_name.display()) {
        sendRequestForNickname(nickName);
    }
}

void UserSettingDetailController::passwordModify() {
    // The || stops at the first field that fails, so a single toast shows and the focus lands on
    // the topmost wrong field. The fields are compared with each other only after all three have
    // passed.
    if (!isRight(*entries_[0], "old password error") || !isRight(*entries_[1], "password input rule") ||
        !isRight(*entries_[2], "password input rule"))
        return;
    const QString oldPassword = entries_[0]->element().textValue;
    const QString newPassword = entries_[1]->element().textValue;
    if (entries_[2]->element().textValue != newPassword)
        showToast(Bundle::text("password not match"));
    else if (oldPassword == newPassword)
        showToast(Bundle::text("password can not equal to old one"));
    else
        sendRequestForPassword(oldPassword, newPassword);
}

void UserSettingDetailController::apiDidFinishedWithResult(const RaUserDicResult &result) {
    BaseUserController::apiDidFinishedWithResult(result);
    endEditing();
    switch (detailType_) {
    case Detail::NickName: {
        auto &entry = *entries_.front();
        // The text comes from the current user and not from what was typed, so the field shows the
        // name that RaUser holds, whatever the outcome. The element is set along with the text
        // field because nickNameModify reads the element.
        entry.element().textValue = RaUser::currentActiveUser().nick_name.display();
        entry.textField().setText(entry.element().textValue);
        UserStatCollector::modifyNickNameSucceed(result.isSuccess());
        return Notices::NotificationUserNickNameChanged.post();
    }
    case Detail::Gender:
        // Rebuilds the cells so that the checkmark follows sexOfUser().
        tableView()->reloadData();
        return UserStatCollector::modifyGenerSucceed(result.isSuccess());
    case Detail::Password:
        return UserStatCollector::modifyPasswordSucceed(result.isSuccess());
    }
}
