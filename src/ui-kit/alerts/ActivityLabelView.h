#pragma once

#include "platform/ui/views/UIActivityIndicatorView.h"
#include "platform/ui/views/UILabel.h"

// A line that shows one of four texts; in the loading state a spinner stands beside it. What the other states
// mean is up to its owner.
class ActivityLabelView : public UIView {
public:
    static constexpr int Loading = 1;

    void init() override;
    void setText(const QString &text, int state);
    int state() const { return state_; }
    void setState(int state); // 0 to 3

    UILabel &tipsView() const { return *tipsView_; }
    UIActivityIndicatorView &activity() const { return *activity_; }
    void layoutSubviews() override;

private:
    int state_ = 0;
    std::map<int, QString> texts_;
    std::shared_ptr<UILabel> tipsView_;
    std::shared_ptr<UIActivityIndicatorView> activity_;
};
