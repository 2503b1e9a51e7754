#pragma once

#include "platform/ui/views/UIAlertView.h"

#include <QVariantMap>

class RaUIAlertViewController;

class RaUIAlertViewControllerDelegate {
public:
    virtual ~RaUIAlertViewControllerDelegate() = default;
    // Buttons count from 0, the cancel button first if there is one.
    virtual void alertView(RaUIAlertViewController &alert, int clickedButtonAtIndex) = 0;
};

// The application's alert: it tells its delegate of the chosen button, who knows it by its tag and user info.
//     make<RaUIAlertViewController>({}, title, message, DeleteTag, weak(this), weak(this), cancel, others)
//         ->showAlert();
class RaUIAlertViewController : public UIAlertView {
public:
    using Delegate = std::weak_ptr<RaUIAlertViewControllerDelegate>;
    enum class Style { Default = 0, SecureTextInput = 1, PlainTextInput = 2, LoginAndPasswordInput = 3 };

    RaUIAlertViewController(const QString &title, const QString &message, int tag, Delegate delegate,
                            std::weak_ptr<UIViewController> controller, const QString &cancel,
                            const QStringList &others = {});
    RaUIAlertViewController(const QString &title, const QString &message, const QString &cancel,
                            const QStringList &others = {})
        : RaUIAlertViewController(title, message, -1, {}, {}, cancel, others) {}
    void init() override;

    void setDelegate(Delegate delegate) { delegate_ = std::move(delegate); }
    Style alertViewStyle() const { return style_; }
    void setAlertViewStyle(Style style); // each call adds its fields
    UITextField *textFieldAtIndex(int index) const { return textField(index); }
    const QVariantMap &userInfo() const { return userInfo_; }
    void setUserInfo(const QVariantMap &userInfo) { userInfo_ = userInfo; }

    // An alert that belongs to no screen closes what is presented over the root, unless told to keep it.
    void setViewController(std::weak_ptr<UIViewController> controller) { screen_ = std::move(controller); }
    void setIsKeepPreView(bool keep) { isKeepPreView_ = keep; }
    void showAlert();

private:
    Delegate delegate_;
    std::weak_ptr<UIViewController> screen_;
    Style style_ = Style::Default;
    QVariantMap userInfo_;
    bool isKeepPreView_ = false;
};

// Shows an alert over whatever is there, for those who need no more than the number of the button.
std::shared_ptr<RaUIAlertViewController> showAlert(const QString &title, const QString &message,
                                                   const QString &cancel, const QStringList &others = {},
                                                   Deferred<int> answered = {});
