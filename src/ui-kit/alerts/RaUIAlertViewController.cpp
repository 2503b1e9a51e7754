/*
 * Puts the application's colours, text fields and delegate on UIAlertView. The constructor takes
 * the colours of the current skin, init() passes the chosen button to the delegate, and
 * showAlert() clears the way before it shows. The free showAlert() wraps this for callers who only
 * want the button's number.
 */
#include "ui-kit/alerts/RaUIAlertViewController.h"

#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/window/UIWindow.h"
#include "themes/SkinColors.h"

RaUIAlertViewController::RaUIAlertViewController(const QString &title, const QString &message, int tag,
                                                 Delegate delegate,
                                                 std::weak_ptr<UIViewController> controller,
                                                 const QString &cancel, const QStringList &others)
    : UIAlertView(title, message, cancel, others),
      delegate_(std::move(delegate)),
      screen_(std::move(controller)) {
    setTag(tag);
    const auto skin = SkinColors::current();
    setColors({.paper = skin.raisedGround,
               .text = skin.text,
               .action = skin.accent,
               .pressed = skin.selectedGround,
               .line = skin.separator,
               .field = skin.controlGround});
}

void RaUIAlertViewController::init() {
    UIAlertView::init();
    // Here and not in the constructor, where no shared_ptr to the object exists yet for
    // weak(this).
    onButton(weak(this), [this](int button) {
        if (const auto delegate = delegate_.lock())
            delegate->alertView(*this, button);
    });
}

void RaUIAlertViewController::setAlertViewStyle(Style style) {
    style_ = style;
    // Login and password pass both tests: the plain field is added first, as 0, and the secure one
    // as 1.
    if (style == Style::PlainTextInput || style == Style::LoginAndPasswordInput)
        addTextField();
    if (style == Style::SecureTextInput || style == Style::LoginAndPasswordInput)
        addTextField(true);
}

void RaUIAlertViewController::showAlert() {
    const auto *window = UIWindow::keyWindow();
    const auto root = window ? window->rootViewController() : nullptr;
    if (screen_.expired() && !isKeepPreView_ && root && root->presentedViewController())
        root->dismiss(true);
    show();
    // Only after show(), as a field can take the keyboard only once it is in a window.
    if (auto *first = textField(0))
        first->becomeFirstResponder();
}

std::shared_ptr<RaUIAlertViewController> showAlert(const QString &title, const QString &message,
                                                   const QString &cancel, const QStringList &others,
                                                   Deferred<int> answered) {
    auto alert = make<RaUIAlertViewController>({}, title, message, cancel, others);
    alert->onButton(alert, std::move(answered));
    // There is no screen here, so without this showAlert() would dismiss what the root presents.
    alert->setIsKeepPreView(true);
    alert->showAlert();
    return alert;
}
