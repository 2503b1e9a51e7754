#pragma once

#include "account/screens/ScreenCall.h"
#include "platform/ui/controls/UIButton.h"
#include "screen-framework/NBaseFrameController.h"
#include "ui-kit/entries/RaEntryView.h"

class UIActivityIndicatorView;

// A button that has a spinner in place of its title while its request runs.
class RequestButton : public UIButton {
public:
    RequestButton(const char *titleKey, const char *picture) : titleKey_(titleKey), picture_(picture) {}
    void init() override;
    void setBusy(bool busy);

private:
    const char *titleKey_;
    const char *picture_;
    std::shared_ptr<UIActivityIndicatorView> indicatorView_;
};

// What the log-in, sign-up and nickname screens share: a light form of 320 points under the bar, its entries,
// and the one call that it has running.
class AccountForm : public NBaseFrameController, public RaEntryElementDelegate, public RaUserAPIDelegate {
public:
    AccountForm() { themeInsensitive = true; }
    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;

protected:
    static constexpr double FormWidth = 320;
    static constexpr int FirstEntryTag = 1001;

    // The text for one of the service's codes.
    struct Refusal {
        int code;
        const char *textKey;
    };
    [[nodiscard]] static QString getDescOfErr(const RaUserDicResult &result,
                                              std::initializer_list<Refusal> known = {});

    UIView &form() const { return *form_; }
    // Return leads from one entry to the next. An e-mail address gets the entry that completes it.
    std::shared_ptr<RaEntryView> addEntry(const QRectF &frame, RaEntryElement element);
    std::shared_ptr<RequestButton> addSendButton(const QRectF &frame, const char *titleKey,
                                                 const char *picture, std::function<void()> send);
    // Says so under the entry when it has no text.
    static bool isFilledIn(RaEntryView &entry, const QString &complaint);

    void resignKeyboard();
    void slideUp(double distance); // only in a window that is too low for the form
    void leave();                  // closes the whole stack of forms
    void setNeedSetContentInset() override;

    ScreenCall call_;

private:
    ViewPtr form_;
    std::vector<std::shared_ptr<RaEntryView>> entries_;
    ViewPtr sendButton_;
    double slid_ = 0;
};

// A bar's button with a word in a frame.
[[nodiscard]] BarButtonItemPtr wordBarButton(const char *titleKey, NBaseFrameController &screen);
