#pragma once

#include "account/screens/AccountForm.h"

// Logs the user in, with an account of the service or through another network, and leads to signing up and to
// a new password. After a log-in it only closes: all else follows the notification LoginSucceed.
class LoginController : public AccountForm {
public:
    static constexpr int QQButtonTag = 1103;
    static constexpr int WeiboButtonTag = 1104;

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override { openSignUp(); }

    void apiDidFinishedWithResult(const RaUserDicResult &result) override;
    void RaEntryDidBeginEditingElement(RaEntryElement &element) override;
    void RaEntryShouldReturnForElement(RaEntryElement &element) override;
    void RaEntryAutoCompleted(RaEntryElement &) override { slideUp(0); }

protected:
    void setNeedSetContentInset() override;

private:
    static constexpr double NetworksHeight = 100;

    void createSubviews();
    void addNetworks();

    void userLogin();
    void networkLogin(UserAPI network);
    void forgetPasswordBtnClicked();
    void openSignUp();
    void openMailbox() const;

    void sendRequest(UserAPI api);
    bool isSendingRequest() const { return call_.isRunning() && !isSendingRequestForThirdLogin(); }
    bool isSendingRequestForThirdLogin() const;
    void showIndicators();
    void didLogIn(const RaUserDicResult &result);
    void didCheckName(bool isFree);
    void didAskForPassword(bool isMailSent);
    QString userName() const { return userEntry_->element().textValue; }
    QString password() const { return passwordEntry_->element().textValue; }

    std::shared_ptr<RaEntryView> userEntry_;
    std::shared_ptr<RaEntryView> passwordEntry_;
    std::shared_ptr<RequestButton> forgetButton_;
    std::shared_ptr<RequestButton> loginButton_;
    ViewPtr networks_;
};
