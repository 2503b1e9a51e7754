#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/views/UIView.h"
#include "screen-framework/NRaBaseViewController.h"
#include "themes/SkinColors.h"
#include "ui-kit/bars/TVNavigationItem.h"

class MusicPlayerSlide;
class NowPlayingScreen;
class OverlappingImageView;
class PlayerBar;
class SidebarSlide;
class TVNavigationBar;

// The base of nearly every screen: a canvas in the skin's colours that holds the content view, with a header
// (the navigation bar) and a footer (the mini player bar) lying over it. A subclass describes its bar, fills
// the content view, keeps clear of barInsets(), and colours its views in reloadViewWhenThemeChanged.
// Overrides of what has a body here call it first.
class NBaseFrameController : public NRaBaseViewController {
public:
    enum class HeaderStyle { UnderStatusBar = 0, Short = 1 };

    // Its container sets these.
    HeaderStyle defaultHeaderStyle = HeaderStyle::UnderStatusBar;
    bool isClosable = true; // else the default bar has no back button
    QRectF canvasFrame() const { return canvasFrame_; }
    void setCanvasFrame(const QRectF &frame); // without one the canvas fills the view
    QMarginsF contentInsets() const { return contentInsets_; }
    void setContentInsets(const QMarginsF &insets); // kept free at the canvas's edges
    bool ignoreHeaderView() const { return ignoreHeaderView_; }
    virtual void setIgnoreHeaderView(bool ignore);
    bool ignoreFooterView() const { return ignoreFooterView_; }
    void setIgnoreFooterView(bool ignore);
    void setNavigationBar(std::shared_ptr<TVNavigationBar> shared) { navigationBar_ = std::move(shared); }

    const ViewPtr &canvasView() const { return canvasView_; }
    const ViewPtr &contentView() const { return contentView_; }
    virtual void setContentView(ViewPtr view); // its frame is the caller's
    void addSubContentView(ViewPtr view) { contentView_->addSubview(std::move(view)); }
    const ViewPtr &headerView() const { return headerView_; }
    void setHeaderView(ViewPtr view);
    const ViewPtr &footerView() const { return footerView_; }
    void setFooterView(ViewPtr view);
    // The content insets with the header and the footer, and what they leave free of the content view.
    QMarginsF barInsets() const;
    QRectF freeArea() const { return QRectF({}, canvasFrame_.size()).marginsRemoved(barInsets()); }

    // The navigation bar
    virtual NavigationItemPtr navigationBarDescription() {
        return defaultNavigationDescription();
    } // null: no bar
    NavigationItemPtr defaultNavigationDescription(const QString &title = {});
    BarButtonItemPtr defaultLeftBarButtonItem();
    const NavigationItemPtr &navigationItem() const { return navigationItem_; } // the one in use
    const std::shared_ptr<TVNavigationBar> &navigationBar() const { return navigationBar_; }
    double navigationBarHeight() const { return defaultHeaderStyle == HeaderStyle::Short ? 44 : 64; }
    void loadNavigationBar();
    void reloadNavigationBar(); // asks for the description again
    QString headerTitle() const;
    void setHeaderTitle(const QString &title); // holds through a change of skin
    void setHeaderRightImage(const UIImage &image);
    void setHeaderSecondRightImage(const UIImage &image);
    virtual void leftButtonClicked() { closeMyself(); }
    virtual void rightButtonClicked(UIButton &) {}
    void closeMyself();
    // Leaves its text field, closes its side bar, ends its edit mode, or goes back, whichever comes first; a
    // popover closes whole.
    bool escapePressed() override;

    // The phone's mini player bar, with its tap, drag and long press. It runs while the screen is shown.
    void setFooterViewAsDefault();
    void showMusicPlayer();
    void hideMusicPlayer();
    void showPlaylist();
    std::shared_ptr<NowPlayingScreen> shownMusicPlayer() const; // null unless it lies over this screen

    // The phone's side bar, behind this screen's canvas.
    SidebarSlide &enableSidebarGesture(ScreenPtr sidebar);
    const std::shared_ptr<SidebarSlide> &sidebarSlide() const { return sidebarSlide_; }
    virtual void resetSidebarGestureEnabled();

    // The skin's colours, or the fixed light ones when the screen is insensitive to it.
    SkinColors colors() const { return themeInsensitive ? SkinColors::light() : SkinColors::current(); }
    virtual void reloadViewWhenThemeChanged();

    // For screens that mark the playing row.
    void addPlayStateNotification();
    void removePlayStateNotification() { playState_.clear(); }
    virtual void playbackStatusChanged() {}
    virtual void playItemChanged() {}
    std::optional<IndexPath> playingIndexPath;
    std::optional<IndexPath> selectedIndexPath;

    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void viewDidRotateTo(Orientation orientation) override;
    bool canRotate() const override { return shownMusicPlayer() != nullptr; }
    ViewPtr gestureTargetView() override { return contentView_; }

protected:
    // The places to lay views out: the canvas has another size; that, or the insets or bars changed.
    virtual void setNeedSetCanvasFrame();
    virtual void setNeedSetContentInset();
    // The content and the indicators of a scroll view stay out of the top and the bottom of these insets.
    static void keepClear(UIScrollView &view, const QMarginsF &insets);
    virtual void installNavigationBar(const std::shared_ptr<TVNavigationBar> &bar);
    virtual bool endEditMode() { return false; } // false: it wasn't in one
    virtual bool veilsBackgroundPicture() const { return true; }
    QRectF paintedArea() override { return canvasFrame_; }

private:
    void applyCanvasFrame(const QRectF &frame);
    void replaceBar(ViewPtr &place, ViewPtr view);
    void loadBackground();
    void showNavigationItem();
    void showStatusBarStyle();

    ViewPtr canvasView_;
    ViewPtr contentView_;
    ViewPtr headerView_;
    ViewPtr footerView_;
    std::shared_ptr<OverlappingImageView> backgroundImageView_;
    std::shared_ptr<TVNavigationBar> navigationBar_;
    NavigationItemPtr navigationItem_;
    QString headerTitle_;
    std::shared_ptr<PlayerBar> playerBar_;
    std::shared_ptr<MusicPlayerSlide> playerSlide_;
    std::shared_ptr<SidebarSlide> sidebarSlide_;
    QRectF canvasFrame_;
    QMarginsF contentInsets_;
    bool ownsNavigationBar_ = false; // else it is the pad's top bar, or there is none
    bool canvasFillsView_ = true;
    bool ignoreHeaderView_ = false;
    bool ignoreFooterView_ = false;
    std::vector<Observation> skin_;
    std::vector<Observation> playState_;
};
