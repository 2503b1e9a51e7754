/*
 * Shows one web page and carries out what it needs from the application: downloads, questions, and
 * links that lead out. viewDidLoad sets the delegate, the file taker and the network rule before
 * the first load. From then on the web view reports through the delegate methods, which drive the
 * spinner, name the site in the banner and put a tip in the page's place when there is nothing to
 * show. placeViews lays everything out and must run again whenever the insets change or a view is
 * added. Questions are answered through the callback that comes with them, where nullopt means
 * that nothing was chosen.
 */
#include "screen-framework/RaWebViewController.h"

#include "downloads/DownloadQueue.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/text/Format.h"
#include "library/records/OnlineMusicUrlInfoModel.h"
#include "library/synchronization/SongFiles.h"
#include "platform/core/Bundle.h"
#include "platform/net/WebAddress.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UIDatePicker.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "platform/ui/views/UILabel.h"
#include "platform/ui/window/Application.h"
#include "platform/ui/window/UIWindow.h"
#include "screen-framework/RightButtonAction.h"
#include "screen-framework/SongLink.h"
#include "ui-kit/alerts/ListPickerView.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"
#include "ui-kit/menus/BaseAccessoryOperation.h"
#include "ui-kit/scrolling/ContentLoadState.h"

#include <QRegularExpression>

namespace {

constexpr double BannerHeight = 44;
constexpr double BannerMargin = 10;
constexpr QColor BannerColor(255, 128, 0);

void downloadSong(const SongLink &song, const std::shared_ptr<IncomingFile> &incoming) {
    OnlineMusicUrlInfoModel file;
    file.url = song.url;
    file.format = song.format;
    auto &queue = DownloadQueue::sharedDownloadQueue();
    const auto task = DownloadingMusicRequestInfo::create(file, song.title, song.artist, -1, "thirdso");
    // Set before the task is queued, so that the queue never meets it without the file that is
    // already coming in.
    task->incoming = incoming;
    queue.addRequest(task, DownloadPriority::User);
    queue.startQueue(DownloadPriority::User);
}

void takeFile(const WebFile &file) {
    // The address alone is tried first; the file's name is consulted only when that yields no
    // song.
    const auto named = SongLink::from(file.url);
    if (const auto song = named ? named : SongLink::from(file.url, file.name))
        downloadSong(*song, file.incoming);
    else if (isWebAddress(file.url))
        Application::openUrl(file.url);
    else // the page has made it itself
        RaToast::showWithText(Bundle::text("File needs a browser"));
}

// What a field of the page can hold.
class PageChoice : public BaseAccessoryOperation {
public:
    PageChoice(std::weak_ptr<UIView> canvas, WebAnswer answer)
        : BaseAccessoryOperation(std::move(canvas)), answer_(std::move(answer)) {}
    // Answers with the option's index as text, so the third option gives "2". A menu closed
    // without a choice gives nullopt.
    void handleCommand(ContextMenu &menu, int command) override {
        BaseAccessoryOperation::handleCommand(menu, command);
        answer_(command == ContextMenu::NoCommand ? std::nullopt : std::optional(QString::number(command)));
    }

private:
    const WebAnswer answer_;
};

// So does a day, with wheels to turn.
struct PageDay : ListPickerViewDelegate {
    explicit PageDay(WebAnswer answered) : answer(std::move(answered)) {}
    // The page gets the day in this form: 5 March 2024 becomes "2024,3,5". If the wheels are never
    // turned, day stays empty and the answer is nullopt.
    void datePickerValueChanged(UIDatePicker &picker) override { day = picker.date().toString(u"yyyy,M,d"); }
    void handleListPickerEvent(bool) override { answer(day); }

    const WebAnswer answer;
    std::optional<QString> day;
};

// Names a site so that it passes for no other.
QString withSite(const char *text, QString site) {
    constexpr int LongestSite = 24; // letters. Whose it is stands at its end
    // The front is cut, since a misleading name can be put there:
    // login.example.com.accounts.example.net becomes …com.accounts.example.net.
    if (site.size() > LongestSite)
        site = u'…' + site.right(LongestSite);
    // Its parts stay in their order, also where they are written from the right.
    static const QRegularExpression PartEnd(QStringLiteral("([^\\x00-\\x7f])\\."));
    // Works on the function's own copy and after the cut, so the marks do not count as letters.
    // The left-to-right mark goes behind a dot that follows a non-ASCII letter; a purely ASCII
    // name passes unchanged.
    return stringWithFormat(Bundle::text(text), {site.replace(PartEnd, QStringLiteral("\\1.\u200E"))});
}

// So nobody takes it for the player's own question.
QString nameOf(const WebQuestion &question) {
    return withSite("Page asks", question.site);
}

} // namespace

void RaWebViewController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    webView_ = contentView()->add<WebView>(contentView()->bounds());
    webView_->setDelegate(weak(this));
    // A free function that holds nothing of the screen, so a download does not depend on the
    // screen staying open.
    webView_->setFileTaker(takeFile);
    webView_->setFileEndings(audioMediaFileExtension());
    webView_->setFollowsLinks(!disableInnerLink);
    // Has to come before placeViews, which makes room only for a banner that exists.
    if (isThirdSearch)
        addAnnouceView();
    indicatorView_ = contentView()->add<UIActivityIndicatorView>({}, UIActivityIndicatorView::Gray);
    placeViews();
    setContentLoadDelegate(*contentView(), weak(this));
    setContentLoadState(*contentView(), LoadState::Loaded);
    const auto followMode = [this] { webView_->setMayUseNetwork(!RaNetworkSwitcher::shared().warnning()); };
    // The observation is kept in a member because its function uses this screen and must not
    // outlast it.
    network_ = Notices::NetworkUseChanged.observe(followMode);
    // Run once by hand so that the rule already holds for the first load, without waiting for a
    // notice.
    followMode();
    webView_->load(QUrl(requestURLString));
}

void RaWebViewController::addAnnouceView() {
    const double width = contentView()->bounds().width();
    banner_ = contentView()->add<UIView>({0, 0, width, BannerHeight});
    banner_->setBackground(BannerColor);
    QRectF line(BannerMargin, 0, width - 2 * BannerMargin, BannerHeight / 2);
    for (const auto &text : {Bundle::text("third search annoucement"), QString()}) {
        // Each pass overwrites source_, so it ends as the second, empty label, the one that
        // nameSource fills. At a width of 320 the two lines are 300 wide and stand at y 0 and 22.
        source_ = banner_->add<UILabel>(line, systemFont(13), Qt::white, Alignment::Left, text);
        source_->setAutoresizing(Flexible::Width);
        line.translate(0, line.height());
    }
    // Only the requested host is known so far; didArrive replaces it with the site actually
    // reached, which can differ after a redirect.
    nameSource(QUrl(requestURLString).host());
}

void RaWebViewController::nameSource(const QString &site) {
    // didArrive calls this with or without a banner, so the label may be missing.
    if (source_)
        source_->setText(withSite("third search source", site));
}

void RaWebViewController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // The insets can be announced before the view has loaded.
    if (webView_)
        placeViews();
}

void RaWebViewController::placeViews() {
    const auto bars = barInsets();
    const QMarginsF insets(0, bars.top(), 0, bars.bottom());
    const auto area = contentView()->bounds();
    // The web view reaches under the bars and keeps its content clear by insets. With a top bar of
    // 64, the banner covers 64 to 108; the web view starts at 44, and its inset of 64 puts the
    // page's top at 108, right below the banner.
    webView_->setFrame(area.adjusted(0, banner_ ? BannerHeight : 0, 0, 0));
    webView_->setContentInset(insets);
    webView_->setIndicatorInset(insets);
    indicatorView_->setCenter(webView_->frame().center());
    if (banner_)
        banner_->setFrame({0, bars.top(), area.width(), BannerHeight});
    if (browserButton_)
        browserButton_->setFrame({0, area.center().y() + 20, area.width(), 44});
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
    openInBrowser();
}

void RaWebViewController::openInBrowser() {
    // The web view is null until the view loads, and an address that is not a web address is not
    // handed to the desktop.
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

void RaWebViewController::didLeave(WebView &, const QUrl &url, bool isLink) {
    // Apart from links, only the App Store's scheme opens anything outside; other attempts of the
    // page to go elsewhere end here.
    if (isLink || url.scheme() == u"itms-appss")
        Application::openUrl(url);
}

void RaWebViewController::didStartLoad(WebView &) {
    indicatorView_->startAnimating();
}

void RaWebViewController::didArrive(WebView &) {
    nameSource(webView_->site());
}

void RaWebViewController::didFinishLoad(WebView &) {
    indicatorView_->stopAnimating();
}

void RaWebViewController::didFailLoad(WebView &) {
    indicatorView_->stopAnimating();
    // A page that needs a browser gets its own screen with a button, even when an earlier page is
    // still there.
    const auto reason = webView_->failure();
    if (reason == WebFailure::NeedsBrowser)
        return leaveToBrowser();
    const auto tip = Bundle::text(reason == WebFailure::Silent   ? "Page stopped answering"
                                  : reason == WebFailure::Greedy ? "Page took too much memory"
                                  : reason == WebFailure::Broken ? "Page has failed"
                                                                 : "oh load failed");
    // An earlier page stays readable, so a toast is enough. The tip with the reason is used only
    // when there is no page to keep.
    if (webView_->hasPage()) {
        RaToast::showWithText(Bundle::text("Page unreachable"));
    } else {
        setContentTip(*contentView(), tip, LoadState::NetworkDisabled);
        setContentLoadState(*contentView(), LoadState::NetworkDisabled);
        ScreenReader::goOnIn(*contentView());
    }
}

void RaWebViewController::reload() {
    // Takes the tip away before loading. The address comes from the web view, not from
    // requestURLString, so a retry does not have to return to the first page.
    setContentLoadState(*contentView(), LoadState::Loaded);
    webView_->load(webView_->url());
}

void RaWebViewController::didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) {
    if (goesOn)
        reload();
}

void RaWebViewController::leaveToBrowser() {
    setContentTip(*contentView(), Bundle::text("Page needs a browser"), LoadState::NoService);
    setContentLoadState(*contentView(), LoadState::NoService);
    ScreenReader::goOnIn(*contentView());
    // The button is made once; a second refusal renews only the tip.
    if (browserButton_)
        return;
    const auto button = contentView()->add<UIButton>({});
    button->setTitle(Bundle::text("Open in browser"));
    button->setTitleColor(colors().accent);
    button->addTarget(weak(this), [this](UIControl &) { openInBrowser(); });
    browserButton_ = button;
    // The button was added with an empty frame and gets its place, just below the middle, only
    // here.
    placeViews();
}

// What the page asks

void RaWebViewController::didAsk(WebView &, const WebQuestion &question, const WebAnswer &answer) {
    if (question.kind == WebQuestion::Choice) {
        const auto choice = make<PageChoice>(weak(UIWindow::keyWindow()), answer); // over the player bar, too
        // Options that cannot be chosen are numbered too, so the index matches the page's own
        // list.
        for (int index = 0; const auto &option : question.options) {
            // Disabled is tested first, so a chosen option that cannot be chosen again shows as
            // disabled, without its mark.
            const auto state = !option.canBeChosen ? MenuItemState::Disabled
                               : option.isChosen   ? MenuItemState::Marked
                                                   : MenuItemState::Normal;
            choice->addMenuItemDescWithTitle(option.title, index++, {}, {}, state);
        }
        choice->popupRowContextMenu(nameOf(question));
        asked_ = choice;
        return;
    }
    if (question.kind == WebQuestion::Day) {
        const auto day = std::make_shared<PageDay>(answer);
        const auto picker = make<ListPickerView>({}, day, ListPickerView::Style::Date);
        picker->setTitle(nameOf(question));
        // The start of a day is taken in UTC, where no clock change can move midnight.
        picker->datePicker()->setRange({}, QDate(2100, 12, 31).startOfDay(QTimeZone::utc()));
        picker->datePicker()->setDate(question.day.startOfDay(QTimeZone::utc()));
        picker->showInView(*UIWindow::keyWindow());
        // Keeps the delegate alive after this method returns; the next menu or picker replaces it.
        asked_ = day;
        return;
    }
    const bool isAlert = question.kind == WebQuestion::Alert;
    // An alert has a single button, and it takes the place of Cancel. Other questions have Cancel
    // first and Ok after it.
    const auto alert = make<RaUIAlertViewController>(
        {}, nameOf(question), question.text, isAlert ? Bundle::text("Ok") : Bundle::text("Cancel"),
        isAlert ? QStringList() : QStringList{Bundle::text("Ok")});
    if (question.kind == WebQuestion::Prompt) {
        alert->setAlertViewStyle(RaUIAlertViewController::Style::PlainTextInput);
        alert->textFieldAtIndex(0)->setText(question.suggestion);
    }
    // Captures a plain pointer, because a shared one inside the alert's own callback could keep
    // the alert alive for good.
    alert->onButton(alert, [answer, shown = alert.get()](int button) {
        const auto *field = shown->textFieldAtIndex(0);
        // Button 0 answers nullopt. Ok answers with the field's text, or with an empty string when
        // there is no field, so that agreeing to a plain question differs from cancelling it.
        answer(button == 0 ? std::nullopt : std::optional(field ? field->text() : QString()));
    });
    alert->setIsKeepPreView(true);
    alert->showAlert();
}
