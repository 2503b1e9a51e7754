#pragma once

#include "platform/ui/views/WebView.h"
#include "screen-framework/NBaseFrameController.h"
#include "ui-kit/scrolling/RaContentLoadView.h"

class UIActivityIndicatorView;
class UILabel;
struct SongLink;

// A web page inside the application, with a button that opens it in the desktop's browser. A link to a music
// file is not followed: the song is downloaded.
class RaWebViewController : public NBaseFrameController,
                            public WebViewDelegate,
                            public RaContentNetworkStateDelegate {
public:
    // Whoever opens the screen sets these first.
    QString requestURLString;
    bool hideOpenInSafari = false;
    bool disableInnerLink = false; // a tapped link leads to no other page
    bool isThirdSearch = false;    // a banner says that the page is somebody else's, and whose
    // The opener's own; they change nothing here.
    QString title;
    bool isGestureView = false;

    WebView &webView() const { return *webView_; }

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override;
    void gestureBegan() override;
    void gestureEnd() override;

    void didStartLoad(WebView &) override;
    void didArrive(WebView &) override;
    void didFinishLoad(WebView &) override;
    void didFailLoad(WebView &) override;
    void didLeave(WebView &, const QUrl &url, bool isLink) override;
    void didAsk(WebView &, const WebQuestion &question, const WebAnswer &answer) override;

    void didTapToRefresh(RaContentLoadView &) override { reload(); }
    void didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) override;

protected:
    void setNeedSetContentInset() override;

private:
    void addAnnouceView();
    void nameSource(const QString &site);
    void placeViews();
    void reload();
    void openInBrowser();
    void leaveToBrowser();

    std::shared_ptr<WebView> webView_;
    std::shared_ptr<UIActivityIndicatorView> indicatorView_;
    ViewPtr banner_;
    std::shared_ptr<UILabel> source_; // in it
    ViewPtr browserButton_;           // where no page can be shown
    std::shared_ptr<void> asked_;     // by the page, until it is answered
    Observation network_;
};
