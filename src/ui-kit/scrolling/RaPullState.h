#pragma once

#include "platform/core/Observation.h"
#include "ui-kit/scrolling/RaPullStateView.h"

class UIScrollView;

class RaPullStateDelegate {
public:
    virtual ~RaPullStateDelegate() = default;
    virtual void willPullToRefresh() {}
    virtual void willPullToLoadMore() {}
};

// Pull to refresh and load more, for any scroll view. It follows the finger by itself, so the screen has no
// offsets and no ends of drags to pass on; a wheel that reaches the bottom loads more too.
//     auto &pull = RaPullState::of(*table);
//     pull.setPullStateDelegate(weak(this));
//     pull.setEnablePullToLoadMore(true);
// Each fetch that the delegate is asked for ends with loadingFinished or pullToLoadMoreEnded.
class RaPullState {
public:
    static RaPullState &of(UIScrollView &view); // it lives as long as the view

    void setPullStateDelegate(std::weak_ptr<RaPullStateDelegate> delegate) {
        delegate_ = std::move(delegate);
    }
    void setEnablePullToRefresh(bool enabled) { setEnabled(PullType::Refresh, enabled); }
    void setEnablePullToLoadMore(bool enabled) { setEnabled(PullType::LoadMore, enabled); }
    bool enablePullToRefresh() const { return pullToRefreshState() != PullState::Disabled; }
    bool enablePullToLoadMore() const { return pullToLoadMoreState() != PullState::Disabled; }
    PullState pullToRefreshState() const { return state(PullType::Refresh); }
    PullState pullToLoadMoreState() const { return state(PullType::LoadMore); }
    void setPullToRefreshState(PullState state) { ensureStateView(PullType::Refresh).setPullState(state); }

    // Shows the strip and asks the delegate, as the release of a pull does.
    void hangTheViewUp(PullType type);
    void loadingFinished(bool succeeded, PullType type, const QString &tip = {});
    // There are no more pages, until loading more is enabled anew or finishes once more.
    void pullToLoadMoreEnded(const QString &tip = {});

    // The insets without the room that a strip takes while it waits. They follow the scroll view's own.
    QMarginsF baseContentInsets() const;
    void setBaseContentInsets(const QMarginsF &insets);
    void setPullToRefreshOrigin(double y) { topOriginY_ = y; }     // moves the point of release
    void setPullToLoadMoreOffset(double y) { bottomOffsetY_ = y; } // of the strip under short content
    void setAnimationDisabled(bool disabled, PullType type) {
        strip(type).animated = !disabled;
    }                                                 // takes no room
    void setUiDisabled(bool disabled, PullType type); // is never seen
    void setTip(const QString &tip, PullState state, PullType type) {
        ensureStateView(type).setTip(tip, state);
    }
    void bringViewDown(double offset);

    RaPullStateView &ensureStateView(PullType type);
    void loadThemeElements();
    void clearStateView(); // removes both strips

private:
    struct Strip {
        std::shared_ptr<RaPullStateView> view;
        bool waitForCallBack = false;
        bool animated = true;
        bool ui = true;
        std::optional<double> baseInset; // of its side, while it takes room there
    };

    Strip &strip(PullType type) { return strips_[static_cast<std::size_t>(type)]; }
    const Strip &strip(PullType type) const { return strips_[static_cast<std::size_t>(type)]; }
    PullState state(PullType type) const;
    bool takesPulls(PullType type) const;
    void setEnabled(PullType type, bool enabled);
    void contentOffsetChanged();
    void follow(PullType type, double pull, double threshold);
    void draggingEnded();
    void hangTheViewBack(PullType type);
    void setInset(PullType type, double inset);
    void adjustFrames();

    UIScrollView *view_ = nullptr;
    std::weak_ptr<RaPullStateDelegate> delegate_;
    std::array<Strip, 2> strips_;
    double topOriginY_ = 0;
    double bottomOffsetY_ = 0;
    Observation offset_;
    Observation dragEnd_;
};
