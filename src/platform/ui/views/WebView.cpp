#include "platform/ui/views/WebView.h"

#include "platform/net/HttpRequest.h"
#include "platform/net/WebAddress.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/drawing/PageTrial.h"
#include "platform/ui/drawing/WebPage.h"
#include "platform/ui/window/Application.h"

namespace {

constexpr qint64 LargestPage = 2 * 1024 * 1024;
constexpr auto TimeOut = std::chrono::seconds(60);

bool canBeShown(const HttpRequest &request) {
    const auto type = request.header("Content-Type").toLower();
    return (type.isEmpty() || type.startsWith("text/") || type.contains("html")) &&
           request.answer().bytesRead <= LargestPage;
}

} // namespace

WebView::WebView() = default;

WebView::~WebView() {
    stop();
}

void WebView::init() {
    UIScrollView::init();
    setBackground(QColor(Qt::white));
    setDirectionLock(true);
    addGestureRecognizer(std::make_shared<UIGestureRecognizer>(
        UIGestureRecognizer::Tap, weak(this),
        [this](UIGestureRecognizer &tap) { tapped(tap.locationIn(*this)); }));
}

void WebView::tell(void (WebViewDelegate::*notice)(WebView &)) {
    if (const auto delegate = delegate_.lock())
        std::invoke(notice, *delegate, *this);
}

void WebView::tapped(QPointF point) {
    const auto link = page_ ? page_->linkAt(point) : QUrl();
    if (link.isEmpty())
        return;
    if (page_->needsBrowser())
        Application::openUrl(url_); // the only link is our own offer
    else if (link.hasFragment() && link.matches(url_, QUrl::RemoveFragment))
        scrollToFragment(link.fragment());
    else
        navigate(link, WebNavigation::LinkClicked);
}

bool WebView::mayLoad(const QUrl &url, WebNavigation cause) {
    const auto delegate = delegate_.lock();
    return !delegate || delegate->shouldLoad(*this, url, cause);
}

void WebView::navigate(const QUrl &url, WebNavigation cause) {
    if (!mayLoad(url, cause))
        return;
    if (cause == WebNavigation::LinkClicked && !isWebAddress(url)) {
        if (url.scheme() == u"javascript") // the browser can do what the link was for
            Application::openUrl(url_);
        return;
    }
    stop();
    if (!page_)
        url_ = url;
    request_ = HttpRequest::create(url);
    request_->timeOut = TimeOut;
    request_->headers["Cache-Control"] = "no-cache";
    request_->headersReceived = {weak(this),
                                 [this](HttpRequest &request) {
                                     const auto &answering = request.answer().url;
                                     if (answering != request.url &&
                                         !mayLoad(answering, WebNavigation::Requested))
                                         fail();
                                 }};
    request_->bytesReceived = {weak(this),
                               [this](HttpRequest &request) {
                                   if (!canBeShown(request))
                                       fail();
                               }};
    request_->finished = {weak(this), [this](HttpRequest &request) { received(request); }};
    request_->failed = {weak(this), [this](HttpRequest &) { fail(); }};
    const auto request = request_;
    tell(&WebViewDelegate::didStartLoad);
    if (request == request_ && !request->start())
        fail();
}

void WebView::stop() {
    if (const auto request = std::exchange(request_, nullptr))
        request->cancel();
    trial_.reset();
}

void WebView::fail() {
    stop();
    tell(&WebViewDelegate::didFailLoad);
}

void WebView::received(HttpRequest &request) {
    if (!canBeShown(request))
        return fail();
    const auto answered = std::exchange(request_, nullptr);
    trial_ = std::make_unique<PageTrial>(
        answered->answer().body, answered->header("Content-Type"), bounds().width(),
        PageTrial::Done{weak(this), [this, answered](bool passes) { show(*answered, passes); }});
}

void WebView::show(const HttpRequest &request, bool canBeLaidOut) {
    trial_.reset();
    url_ = request.answer().url.isEmpty() ? request.url : request.answer().url;
    page_ = std::make_unique<WebPage>(url_, canBeLaidOut ? request.answer().body : QByteArray(),
                                      request.header("Content-Type"), [this] { setNeedsLayout(); });
    if (!canBeLaidOut)
        page_->leaveToBrowser();
    setNeedsLayout();
    layoutIfNeeded();
    setContentOffset({-contentInset().left(), -contentInset().top()});
    tell(&WebViewDelegate::didFinishLoad);
}

void WebView::scrollToFragment(const QString &name) {
    setContentOffset(nearestRest({0, page_->topOfAnchor(name) - contentInset().top()}), true);
}

QString WebView::readableText() const {
    return page_ ? page_->toPlainText() : QString();
}

AccessibleElement WebView::accessibleElement() {
    return {.role = QAccessible::WebDocument, .name = readableText()};
}

void WebView::layoutSubviews() {
    UIScrollView::layoutSubviews();
    if (!page_)
        return;
    page_->fitTo(bounds().width());
    setContentSize(page_->size());
    contentChanged();
}

void WebView::paintContent(QPainter &painter) {
    if (page_)
        page_->paint(painter, bounds());
}
