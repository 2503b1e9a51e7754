#pragma once

#include "platform/ui/scrolling/UIScrollView.h"

#include <QUrl>

class HttpRequest;
class PageTrial;
class WebPage;
class WebView;

// Why an address is about to be loaded.
enum class WebNavigation { Requested, LinkClicked }; // by load, or by a server that sends us on; by a tap

class WebViewDelegate {
public:
    virtual ~WebViewDelegate() = default;
    virtual bool shouldLoad(WebView &, const QUrl &, WebNavigation) { return true; }
    virtual void didStartLoad(WebView &) {}
    virtual void didFinishLoad(WebView &) {} // the text is there; pictures follow
    virtual void didFailLoad(WebView &) {}   // the former page stays
};

// Shows the text, pictures and links of a page that comes over HTTP. It runs no scripts, follows no frames
// and reads no files; what needs scripts, or is too much for the text layout, is offered for the desktop's
// browser.
class WebView : public UIScrollView {
public:
    WebView();
    ~WebView() override;
    void init() override;
    void setDelegate(std::weak_ptr<WebViewDelegate> delegate) { delegate_ = std::move(delegate); }

    void load(const QUrl &url) { navigate(url, WebNavigation::Requested); } // never from a cache
    void stop();                                                            // nobody is told
    QUrl url() const { return url_; } // of the page that is shown; before the first, of the one on its way
    UIScrollView &scrollView() { return *this; }

    QString readableText() const override;
    AccessibleElement accessibleElement() override;
    void layoutSubviews() override;

protected:
    void paintContent(QPainter &painter) override;
    void offsetChanged() override { contentChanged(); }

private:
    void navigate(const QUrl &url, WebNavigation cause);
    [[nodiscard]] bool mayLoad(const QUrl &url, WebNavigation cause);
    void tapped(QPointF point);
    void received(HttpRequest &request);
    void show(const HttpRequest &request, bool canBeLaidOut);
    void fail();
    void scrollToFragment(const QString &name);
    void tell(void (WebViewDelegate::*notice)(WebView &));

    std::weak_ptr<WebViewDelegate> delegate_;
    std::shared_ptr<HttpRequest> request_;
    std::unique_ptr<PageTrial> trial_; // of the page that has come
    std::unique_ptr<WebPage> page_;
    QUrl url_;
};
