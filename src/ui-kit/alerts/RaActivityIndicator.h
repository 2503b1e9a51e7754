#pragma once

#include "platform/ui/views/UIActivityIndicatorView.h"
#include "platform/ui/views/UILabel.h"

// A plain wait indicator over the window: a translucent box with a spinner and a text.
// There is one at a time.
class RaActivityIndicator : public UIView {
public:
    static void showWithText(const QString &text);
    static void dismiss();

    void init() override;
    void layoutSubviews() override;

private:
    ViewPtr frameView_;
    std::shared_ptr<UIActivityIndicatorView> indicator_;
    std::shared_ptr<UILabel> label_;
};
