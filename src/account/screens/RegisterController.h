#pragma once

#include "account/screens/AccountForm.h"

// Makes a new account, which also logs its user in, and goes on to the nickname.
class RegisterController : public AccountForm {
public:
    // What the first two entries begin with.
    QString userName;
    QString password;

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

    void apiDidFinishedWithResult(const RaUserDicResult &result) override;
    void RaEntryDidBeginEditingElement(RaEntryElement &element) override;
    void RaEntryShouldReturnForElement(RaEntryElement &element) override;
    void RaEntryEditingChangedForElement(RaEntryElement &element) override;

private:
    void userRegister();
    bool checkEntries();

    std::shared_ptr<RaEntryView> userEntry_;
    std::shared_ptr<RaEntryView> passwordEntry_;
    std::shared_ptr<RaEntryView> passwordEntryCheck_; // the service's refusals show under it too
    std::shared_ptr<RequestButton> registerButton_;
};
