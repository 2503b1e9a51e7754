#pragma once

#include "account/screens/AccountForm.h"
#include "account/screens/RaImagePicker.h"

// Follows signing up: offers the new user a nickname and an avatar. Both can be skipped; the log-in holds.
class NickNameController : public AccountForm, public RaImagePickerDelegate {
public:
    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override { leave(); }

    void RaEntryDidBeginEditingElement(RaEntryElement &element) override;
    void RaEntryShouldReturnForElement(RaEntryElement &) override { nickNameModify(); }
    void didFinishedPickingImage(const UIImage &, const QString &filePath, ProfilePicture) override;
    void apiDidFinishedWithResult(const RaUserDicResult &result) override;

private:
    void addAvatar();
    void nickNameModify();

    std::shared_ptr<UIImageView> avatar_;
    std::shared_ptr<RaEntryView> nickNameEntry_;
    std::shared_ptr<RequestButton> sureButton_;
    std::shared_ptr<RaImagePicker> picker_;
};
