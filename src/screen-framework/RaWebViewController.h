#pragma once

#include "platform/ui/views/WebView.h"
#include "screen-framework/NBaseFrameController.h"

class UIActivityIndicatorView;

// A web page inside the application, with a button that opens it in the desktop's browser. A link to a music
// file is not followed: the song is downloaded.
class RaWebViewController : public NBaseFrameController, public WebViewDelegate {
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

    bool shouldLoad(WebView &, const QUrl &url, WebNavigation cause) override;
    void didStartLoad(WebView &) override;
    void didFinishLoad(WebView &) override;
    void didFailLoad(WebView &) override;

protected:
    void setNeedSetContentInset() override;

private:
    void addAnnouceView();
    void placeViews();

    std::shared_ptr<WebView> webView_;
    std::shared_ptr<UIActivityIndicatorView> indicatorView_;
    ViewPtr banner_;
};
