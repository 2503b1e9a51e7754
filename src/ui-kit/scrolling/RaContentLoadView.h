#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/views/UIView.h"
#include "themes/SkinColors.h"

class RaContentLoadView;
class UIButton;
class UIImageView;
class UILabel;

enum class LoadState {
    Loading = 0,
    Loaded = 1,          // nothing is shown, and the content that was hidden is back
    NetworkDisabled = 2, // in place of the content; a tap tries again
    EmptyPage = 3,
    NoWiFi = 4, // in place of the content: the only-Wi-Fi mode forbids loading it
    NeedLogin = 5,
    NoOverlay = 6, // only ever an answer
    NoService = 7, // in place of the content: one quiet line that no service is set up
};

// How the only-Wi-Fi warning and the request to log in are made.
enum class RemindType { Never = 0, InPlace = 1, Alert = 2 };

class RaContentNetworkStateDelegate {
public:
    virtual ~RaContentNetworkStateDelegate() = default;
    virtual void didTapToRefresh(RaContentLoadView &) = 0; // it shows that it is loading already
    virtual void didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) { Q_UNUSED(goesOn) }
    virtual void shouldLogin() {}
};

// Lies over a screen's content and shows how its loading goes. Screens drive it through ContentLoadState.h.
// While the only-Wi-Fi warning is due, it stands in for whatever else needs the network. What could not be
// loaded is tried again when the user taps, and by itself once there is a network for it.
class RaContentLoadView : public UIView {
public:
    explicit RaContentLoadView(const SkinColors &colors) : colors_(colors) {}
    void init() override;
    void setDelegate(std::weak_ptr<RaContentNetworkStateDelegate> delegate) {
        delegate_ = std::move(delegate);
    }
    std::shared_ptr<RaContentNetworkStateDelegate> delegate() const { return delegate_.lock(); }

    LoadState state() const { return state_; } // the empty page at first
    void setState(LoadState state);
    void forceStateLoaded();
    RemindType remindType() const { return remindType_; }
    void setRemindType(RemindType type) { remindType_ = type; }
    Milliseconds shortestLoadingTime() const { return shortestLoadingTime_; }
    void setShortestLoadingTime(Milliseconds time) { shortestLoadingTime_ = time; } // between two states

    void setTip(const QString &tip, LoadState state); // from the next time on that the state is set
    UILabel &tipLabel() { return *tip_; }
    void setColors(const SkinColors &colors);

    bool frameFixed() const { return frameFixed_; }
    void setFrameFixed(bool fixed) { frameFixed_ = fixed; } // else it covers its superview
    void setCover();                                        // shown, in front of its siblings
    void removeCover();

    void layoutSubviews() override;
    void willMoveToSuperview(UIView *parent) override;

private:
    void present();
    void presentWarning();
    void presentLogin();
    void show(const char *picture, const QString &tip, const QString &extraTip = {},
              const char *button = nullptr);
    void colorState();
    void hideBrotherViews();
    void restoreHiddenBrotherviews();
    void tryAgain();
    void didTapButton();
    void allowCellular();

    std::weak_ptr<RaContentNetworkStateDelegate> delegate_;
    SkinColors colors_;
    LoadState state_ = LoadState::EmptyPage;
    RemindType remindType_ = RemindType::InPlace;
    std::map<LoadState, QString> tips_;
    QString noWiFiExtraTip_;
    bool frameFixed_ = false;
    bool loginAlertShown_ = false;

    Milliseconds shortestLoadingTime_{};
    Milliseconds timestamp_{};
    Timer nextState_; // the one state that waits for that time to pass
    Observation refusals_;
    Observation network_;

    ViewPtr loadingBack_;
    std::shared_ptr<UIImageView> picture_;
    std::shared_ptr<UILabel> tip_;
    std::shared_ptr<UILabel> extraTip_;
    std::shared_ptr<UIButton> button_;
    std::vector<std::weak_ptr<UIView>> hiddenBrothers_;
};
