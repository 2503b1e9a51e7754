#include "platform/ui/views/WebView.h"

#include "platform/core/RunLoop.h"
#include "platform/net/HttpRules.h"
#include "platform/net/Reachability.h"
#include "platform/net/WebAddress.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/drawing/PaintBitmap.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/web/PageKeyboard.h"
#include "platform/ui/web/SharedPictures.h"
#include "platform/ui/web/WebPage.h"
#include "platform/ui/window/UIWindow.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

constexpr auto TimeOut = std::chrono::seconds(60);

QString word(double value) {
    return QString::number(value, 'f', 2);
}

// The page's program has a network of its own. Where it goes, the same must hold as for all requests.
std::optional<WebFailure> obstacleTo(const QUrl &url) {
    if (!isWebAddress(url) || !Reachability::reaches(url))
        return WebFailure::Unreachable;
    const auto &rule = httpRules().refusal;
    return rule && !rule(*HttpRequest::create(url)).isNull() ? std::optional(WebFailure::Refused)
                                                             : std::nullopt;
}

WebNavigation causeOf(const QString &word) {
    return word == u"player"  ? WebNavigation::Requested
           : word == u"link"  ? WebNavigation::LinkClicked
           : word == u"touch" ? WebNavigation::Touched
                              : WebNavigation::ByPage;
}

} // namespace

// A part of the page that scrolls by itself. The page draws it; this moves it.
class WebView::Area : public UIScrollView {
public:
    explicit Area(std::function<void(QPointF offset)> moved) : moved_(std::move(moved)) {}
    void init() override {
        UIScrollView::init();
        setBounces(false);
        setDirectionLock(true);
    }
    void follow(const QRectF &place, QPointF offset, const QSizeF &content) {
        followsPage_ = true;
        setFrame(place);
        setContentSize(content);
        if (!isMoving())
            setContentOffset(offset);
        followsPage_ = false;
    }

protected:
    void offsetChanged() override {
        if (!followsPage_)
            moved_(contentOffset());
    }

private:
    const std::function<void(QPointF)> moved_;
    bool followsPage_ = false;
};

WebView::WebView() = default;
WebView::~WebView() = default;

void WebView::init() {
    UIScrollView::init();
    setBackground(QColor(Qt::white));
    setDirectionLock(true);
    addGestureRecognizer(std::make_shared<UIGestureRecognizer>(UIGestureRecognizer::LongPress, weak(this),
                                                               [this](UIGestureRecognizer &press) {
                                                                   if (press.state() == GestureState::Began)
                                                                       tap(press.locationIn(*this), -1);
                                                               }));
}

void WebView::tell(const QString &order, const Words &words) {
    if (page_)
        page_->tell(Words{order} + words);
}

void WebView::tellDelegate(void (WebViewDelegate::*notice)(WebView &)) {
    if (const auto delegate = delegate_.lock())
        std::invoke(notice, *delegate, *this);
}

// Loading

bool WebView::mayLoad(const QUrl &url, WebNavigation cause) {
    const auto delegate = delegate_.lock();
    return !delegate || delegate->shouldLoad(*this, url, cause);
}

void WebView::load(const QUrl &url) {
    if (!mayLoad(url, WebNavigation::Requested))
        return;
    stop();
    if (!hasPage_)
        url_ = url;
    wanted_ = url;
    ++lastLoad_;
    isLoading_ = isAwaited_ = true;
    contentChanged();
    tellDelegate(&WebViewDelegate::didStartLoad);
}

void WebView::stop() {
    wanted_.reset();
    patience_ = {};
    isAwaited_ = false;
    if (std::exchange(isLoading_, false))
        tell("stop");
}

void WebView::begin() {
    const auto url = std::exchange(wanted_, {}).value();
    if (const auto obstacle = obstacleTo(url))
        return fail(*obstacle);
    if (!page_) {
        page_ = std::make_unique<WebPage>(
            WebPage::Heard{weak(this), [this](const Words &words) { hear(words); }});
        setMayUseNetwork(mayUseNetwork_);
    }
    fit();
    tell("load", {url.toString(QUrl::FullyEncoded), QString::number(lastLoad_)});
    patience_ = RunLoop::after(TimeOut, [this] {
        stop();
        fail(WebFailure::Unreachable);
    });
}

void WebView::fail(WebFailure reason) {
    isLoading_ = isAwaited_ = false;
    patience_ = {};
    failure_ = reason;
    tellDelegate(&WebViewDelegate::didFailLoad);
}

// There is nothing left to show.
void WebView::lose(WebFailure reason) {
    resignFirstResponder();
    for (const auto &[number, area] : std::exchange(areas_, {}))
        area->removeFromSuperview();
    hasPage_ = false;
    text_.clear();
    title_.clear();
    links_.clear();
    picture_ = {};
    contentChanged();
    fail(reason);
}

void WebView::setMayUseNetwork(bool may) {
    mayUseNetwork_ = may;
    tell("network", {may ? "yes" : "no"});
}

// What the page says

void WebView::hear(const Words &words) {
    using Listener = void (WebView::*)(const Words &);
    static const std::map<QString, Listener> listeners{
        {"started", &WebView::started}, {"arrived", &WebView::arrived},     {"finished", &WebView::finished},
        {"failed", &WebView::failed},   {"ended", &WebView::ended},         {"picture", &WebView::drawn},
        {"place", &WebView::placed},    {"content", &WebView::contentTold}, {"cursor", &WebView::cursorMoved},
        {"may", &WebView::asksToGo},    {"file", &WebView::reachedFile},
    };
    const auto &news = words.first();
    if (const auto listener = listeners.find(news); listener != listeners.end())
        return std::invoke(listener->second, *this, words.mid(1));
    if (news == u"menu")
        return keyboard_ ? keyboard_->showMenu(words.mid(1)) : void();
    if (news == u"copied")
        return QGuiApplication::clipboard()->setText(words.value(1));
    if (news == u"gone" || news == u"missing") {
        page_.reset();
        pictures_.reset();
        return lose(news == u"gone" ? WebFailure::Silent : WebFailure::NeedsBrowser);
    }

    const auto number = words.value(1);
    if (news == u"choose") {
        WebQuestion question{WebQuestion::Choice};
        for (const auto &option : words.mid(2))
            question.options.append({option.mid(1), !option.startsWith(u'-'), option.startsWith(u'*')});
        asks(question, number);
    } else {
        const auto kind = news == u"prompt"    ? WebQuestion::Prompt
                          : news == u"confirm" ? WebQuestion::Confirm
                                               : WebQuestion::Alert;
        asks({kind, words.value(2), words.value(3)}, number);
    }
}

AccessibleElement WebView::accessibleElement() {
    return {.role = QAccessible::WebDocument,
            .name = title_.isEmpty() ? url_.host() : title_,
            .value = text_,
            .marks = links_};
}

void WebView::started(const Words &words) {
    if (isAwaited_ && words.value(0).toInt() != lastLoad_)
        return; // that was the former one
    isAwaited_ = false;
    if (!std::exchange(isLoading_, true))
        tellDelegate(&WebViewDelegate::didStartLoad);
}

void WebView::arrived(const Words &words) {
    if (!isAwaited_)
        patience_ = {};
    url_ = QUrl(words.value(0));
    hasPage_ = isNew_ = true;
    lastScroll_ = 0;
}

void WebView::finished(const Words &) {
    if (isAwaited_)
        return;
    patience_ = {};
    if (std::exchange(isLoading_, false))
        tellDelegate(&WebViewDelegate::didFinishLoad);
}

void WebView::failed(const Words &) {
    if (!isAwaited_)
        fail(WebFailure::Unreachable);
}

void WebView::ended(const Words &words) {
    lose(words.value(0) == u"greedy" ? WebFailure::Greedy : WebFailure::Silent);
}

void WebView::drawn(const Words &words) {
    if (!pictures_ || pictures_->size() != QSize(words.value(1).toInt(), words.value(2).toInt()))
        return; // of the former size
    picture_ = pictures_->picture(words.value(0).toInt());
    pictureScale_ = scale_;
    isDrawn_ = true;
    isShown_ = false;
    contentChanged();
}

void WebView::placed(const Words &words) {
    const auto values = QJsonDocument::fromJson(words.value(0).toUtf8()).array();
    const auto value = [&](qsizetype index) { return values.at(index).toDouble(); };
    const auto seen = pageArea().size();
    // One that fits may be larger by what rounding to pixels has left.
    const auto length = [](double whole, double part) { return whole > part + 1 ? whole : part; };
    followsPage_ = true;
    setContentSize({length(value(3), seen.width()), length(value(4), seen.height())});
    if (value(0) == lastScroll_ && !isMoving())
        setContentOffset(QPointF(value(1), value(2)) - pageArea().topLeft());
    followsPage_ = false;
}

void WebView::contentTold(const Words &words) {
    const auto content = QJsonDocument::fromJson(words.value(0).toUtf8()).object();
    text_ = content["text"].toString();
    title_ = content["title"].toString();
    links_.clear();
    for (const auto &entry : content["links"].toArray()) {
        const auto link = entry.toArray();
        const auto value = [&](qsizetype index) { return link.at(index).toDouble(); };
        links_.push_back({link.at(0).toString().simplified(), {value(1), value(2), value(3), value(4)}});
    }
    auto former = std::exchange(areas_, {});
    for (const auto &entry : content["areas"].toArray()) {
        const auto values = entry.toArray();
        const auto value = [&](qsizetype index) { return values.at(index).toDouble(); };
        const int number = values.at(0).toInt();
        const auto known = former.extract(number);
        const auto area = known ? known.mapped() : add<Area>({}, [this, number](QPointF offset) {
            tell("scroll-area", {QString::number(number), word(offset.x()), word(offset.y())});
        });
        area->follow({value(1), value(2), value(3), value(4)}, {value(5), value(6)}, {value(7), value(8)});
        areas_[number] = area;
    }
    for (const auto &[number, area] : former)
        area->removeFromSuperview();
    if (std::exchange(isNew_, false))
        finished();
}

void WebView::cursorMoved(const Words &words) {
    if (!keyboard_ || !window())
        return;
    const auto value = [&](qsizetype index) { return words.value(index).toDouble() / pictureScale_; };
    const auto place = QRectF(value(0), value(1), value(2), value(3)).translated(pageArea().topLeft());
    const auto toDesktop = QTransform::fromScale(window()->zoom(), window()->zoom());
    keyboard_->setCursor(words.isEmpty() ? QRect() : toDesktop.mapRect(place).toAlignedRect());
}

void WebView::asksToGo(const Words &words) {
    const auto number = words.value(0);
    const QUrl url(words.value(2));
    const bool may = mayLoad(url, causeOf(words.value(1))) && isWebAddress(url);
    const auto obstacle = may ? obstacleTo(url) : std::nullopt;
    tell("answer", {number, may && !obstacle ? "yes" : "no"});
    if (obstacle)
        fail(*obstacle);
}

void WebView::reachedFile(const Words &words) {
    if (const auto delegate = delegate_.lock())
        delegate->didReachFile(*this, QUrl(words.value(1)), words.value(2), causeOf(words.value(0)));
}

void WebView::asks(WebQuestion question, const QString &number) {
    const WebAnswer answer = [self = weak(this), number](const std::optional<QString> &text) {
        if (const auto view = self.lock())
            view->tell("answer", {number, text ? "yes" : "no", text.value_or(QString())});
    };
    if (const auto delegate = delegate_.lock())
        delegate->didAsk(*this, question, answer);
    else
        answer({});
}

// Its place and its picture

QRectF WebView::pageArea() const {
    return QRectF({}, bounds().size()).marginsRemoved(contentInset());
}

// Where the seen part begins. Pulled past its ends, the page moves as a whole.
QPointF WebView::pagePlace() const {
    return nearestRest(contentOffset()) + pageArea().topLeft();
}

void WebView::offsetChanged() {
    contentChanged();
    if (followsPage_ || !hasPage_)
        return;
    const auto place = pagePlace();
    tell("scroll", {QString::number(++lastScroll_), word(place.x()), word(place.y())});
}

bool WebView::fits() const {
    const double scale = window() ? window()->scale() : scale_;
    return pictures_ && scale_ == scale && pictures_->size() == (pageArea().size() * scale).toSize();
}

// One size at a time: while the user drags the window's edge, the page can't follow each.
void WebView::fit() {
    if (!page_ || !window() || fits() || (pictures_ && !isDrawn_))
        return;
    const double scale = window()->scale();
    const auto size = (pageArea().size() * scale).toSize();
    if (size.isEmpty())
        return;
    pictures_ = std::make_unique<SharedPictures>(size);
    scale_ = scale;
    isDrawn_ = false;
    tell("fit", {QString::number(size.width()), QString::number(size.height()), QString::number(scale),
                 pictures_->path()});
}

void WebView::paintContent(QPainter &painter) {
    // It can be seen. What that brings up waits until the frame is made.
    if (wanted_ || !isShown_ || (page_ && !fits()))
        RunLoop::onMain({weak(this), [this] {
                             if (wanted_)
                                 begin();
                             fit();
                             if (!std::exchange(isShown_, true))
                                 tell("shown");
                         }});
    if (!picture_.isNull())
        paintOnPixels(painter, {pagePlace(), QSizeF(picture_.size()) / pictureScale_}, picture_);
}

// The user's hand

void WebView::touchesEnded(const UITouch &touch) {
    if (!touch.travelled)
        tap(touch.locationIn(*this), touch.tapCount);
}

void WebView::tap(QPointF point, int count) {
    if (!hasPage_)
        return;
    becomeFirstResponder();
    const auto place = (point - pagePlace()) * pictureScale_;
    tell("tap", {word(place.x()), word(place.y()), QString::number(count)});
}

bool WebView::becomeFirstResponder() {
    if (typing_ || !window())
        return typing_ != nullptr;
    const auto self = shared_from_this();
    TextEditing::endCurrent();
    keyboard_ = new PageKeyboard([this](const Words &words) { tell(words.first(), words.mid(1)); });
    typing_ = std::make_unique<TextEditing>(*this, keyboard_, [] {});
    keyboard_->watchKeys();
    return true;
}

bool WebView::resignFirstResponder() {
    if (std::exchange(typing_, nullptr))
        tell("leave");
    keyboard_ = nullptr;
    return true;
}

void WebView::didMoveToWindow() {
    if (!window())
        resignFirstResponder();
}
