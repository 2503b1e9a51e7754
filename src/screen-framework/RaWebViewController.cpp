#include "screen-framework/RaWebViewController.h"

#include "downloads/DownloadQueue.h"
#include "foundation/text/Format.h"
#include "library/records/OnlineMusicUrlInfoModel.h"
#include "platform/core/Bundle.h"
#include "platform/net/WebAddress.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "platform/ui/views/UILabel.h"
#include "platform/ui/window/Application.h"
#include "screen-framework/RightButtonAction.h"
#include "screen-framework/SongLink.h"

namespace {

constexpr double BannerHeight = 44;
constexpr double BannerMargin = 10;
constexpr QColor BannerColor(255, 128, 0);

void downloadSong(const SongLink &song) {
    OnlineMusicUrlInfoModel file;
    file.url = song.url;
    file.format = song.format;
    auto &queue = DownloadQueue::sharedDownloadQueue();
    queue.addRequest(DownloadingMusicRequestInfo::create(file, song.title, song.artist, -1, "thirdso"),
                     DownloadPriority::User);
    queue.startQueue(DownloadPriority::User);
}

} // namespace

void RaWebViewController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    webView_ = contentView()->add<WebView>(contentView()->bounds());
    webView_->setDelegate(weak(this));
    if (isThirdSearch)
        addAnnouceView();
    indicatorView_ = contentView()->add<UIActivityIndicatorView>({}, UIActivityIndicatorView::Gray);
    placeViews();
    webView_->load(QUrl(requestURLString));
}

void RaWebViewController::addAnnouceView() {
    const double width = contentView()->bounds().width();
    banner_ = contentView()->add<UIView>({0, 0, width, BannerHeight});
    banner_->setBackground(BannerColor);
    QRectF line(BannerMargin, 0, width - 2 * BannerMargin, BannerHeight / 2);
    for (const auto &text : {Bundle::text("third search annoucement"),
                             stringWithFormat(Bundle::text("third search source"), {requestURLString})}) {
        banner_->add<UILabel>(line, systemFont(13), Qt::white, Alignment::Left, text)
            ->setAutoresizing(Flexible::Width);
        line.translate(0, line.height());
    }
}

void RaWebViewController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (webView_)
        placeViews();
}

void RaWebViewController::placeViews() {
    const auto bars = barInsets();
    const QMarginsF insets(0, bars.top(), 0, bars.bottom());
    const auto area = contentView()->bounds();
    webView_->setFrame(area.adjusted(0, banner_ ? BannerHeight : 0, 0, 0));
    webView_->setContentInset(insets);
    webView_->setIndicatorInset(insets);
    indicatorView_->setCenter(webView_->frame().center());
    if (banner_)
        banner_->setFrame({0, bars.top(), area.width(), BannerHeight});
}

NavigationItemPtr RaWebViewController::navigationBarDescription() {
    auto item =
        defaultNavigationDescription(Bundle::text(isThirdSearch ? "third search title" : "webview title"));
    if (!hideOpenInSafari) {
        const auto browser = make<TVBarButtonItem>(Bundle::text("Browser"), rightButtonAction(*this));
        browser->setImage(UIImage::named("user_navi_button.png"));
        browser->setWidth(85);
        item->setRightButtonItem(browser);
    }
    return item;
}

void RaWebViewController::rightButtonClicked(UIButton &) {
    if (webView_ && isWebAddress(webView_->url()))
        Application::openUrl(webView_->url());
}

void RaWebViewController::gestureBegan() {
    if (webView_)
        webView_->setScrollEnabled(false);
}

void RaWebViewController::gestureEnd() {
    if (webView_)
        webView_->setScrollEnabled(true);
}

// Only the screen's own address and what the user taps come by here: a page can't go anywhere by itself.
bool RaWebViewController::shouldLoad(WebView &, const QUrl &url, WebNavigation cause) {
    if (url.scheme() == u"itms-appss") {
        Application::openUrl(url);
        return false;
    }
    if (const auto song = SongLink::from(url)) {
        downloadSong(*song);
        return false;
    }
    return !disableInnerLink || cause != WebNavigation::LinkClicked;
}

void RaWebViewController::didStartLoad(WebView &) {
    indicatorView_->startAnimating();
}

void RaWebViewController::didFinishLoad(WebView &) {
    indicatorView_->stopAnimating();
}

void RaWebViewController::didFailLoad(WebView &) {
    indicatorView_->stopAnimating();
}
