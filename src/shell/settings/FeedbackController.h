#pragma once

#include "screen-framework/NBaseFrameController.h"

class UIPlaceHolderTextView;
class UITextField;

// A suggestion to the maker, with a contact if the user likes. The text stays until the service has taken it.
class FeedbackController : public NBaseFrameController {
public:
    FeedbackController() { themeInsensitive = true; }

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;

protected:
    void setNeedSetContentInset() override;

private:
    void endEditing();
    void sendFeedback();
    void sendingEnded(bool isSent);

    std::shared_ptr<UITextField> contact_;
    std::shared_ptr<UIPlaceHolderTextView> feedback_;
    bool isSending_ = false;
};
