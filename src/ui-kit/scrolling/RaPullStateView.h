#pragma once

#include "platform/ui/views/UIView.h"

class UIImageView;
class UILabel;

enum class PullType { Refresh = 0, LoadMore = 1 }; // above the content, and below it

enum class PullState {
    ReleaseReady = 0, // pulled far enough
    Fetching = 1,
    Pulling = 2,
    Failed = 3,
    AllLoaded = 4,
    Disabled = 5,
};

// The strip that a pull brings into sight: a picture and a line that say what is going on.
// RaPullState moves it.
class RaPullStateView : public UIView {
public:
    static constexpr double Height = 70;

    explicit RaPullStateView(PullType type) : type_(type) {}
    void init() override;

    bool enabled() const { return state_ != PullState::Disabled; }
    void setEnabled(bool enabled); // it begins disabled
    PullState pullState() const { return state_; }
    void setPullState(PullState state); // of an enabled strip

    void setTip(const QString &tip, PullState state);
    void setStateTip(const QString &tip); // until the state changes
    void setColor(const QColor &color);

    // The picture turns and the strip fades in with the pull, which is counted in heights of the strip.
    // Without a finger it only fades out.
    void followPull(double pull, bool byFinger);
    void layoutSubviews() override;

private:
    void configPullState();
    void showPicture();

    PullType type_;
    PullState state_ = PullState::Disabled;
    std::map<PullState, QString> tips_;
    std::shared_ptr<UIImageView> picture_;
    std::shared_ptr<UILabel> tip_;
};
