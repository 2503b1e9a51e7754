/*
 * Shows a web page that another program loads and draws, and talks with it in lists of words:
 * orders go out through tell, news comes in through hear, which picks the method for it. A load is
 * only noted at first; painting the view leads to begin, which starts the page if need be and
 * sends the order. The finished pictures arrive by way of SharedPictures, made anew by fit when
 * size or scale change. wanted_, isAwaited_ and isLoading_ follow a load from the wish to its end,
 * and the delegate hears how it goes.
 */
#include "platform/ui/views/WebView.h"

#include "platform/core/RunLoop.h"
#include "platform/net/HttpRules.h"
#include "platform/net/Reachability.h"
#include "platform/net/WebAddress.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/drawing/PaintBitmap.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/web/PageFile.h"
#include "platform/ui/web/PageKeyboard.h"
#include "platform/ui/web/SharedPictures.h"
#include "platform/ui/web/WebPage.h"
#include "platform/ui/window/UIWindow.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMimeDatabase>
#include <algorithm>

namespace {

constexpr double EdgeWidth = 20; // points
constexpr auto TimeOut = std::chrono::seconds(60);
// The page scrolls itself, so the scroll view around it gets content far larger than any drag and
// starts in its middle, with 5,000,000 points before it on both axes.
constexpr double Endless = 1e7; // points

// Many servers give a song no name, or that of their script. Then the type tells what it is.
QString fileNameOf(const QUrl &url, const QString &given, const QString &type) {
    const QMimeDatabase types;
    const auto name = given.isEmpty() ? url.fileName() : given;
    const auto stated = types.mimeTypeForName(type),
               named = types.mimeTypeForFile(name, QMimeDatabase::MatchExtension);
    const auto isSound = [](const QMimeType &mime) { return mime.name().startsWith(u"audio/"); };
    // A name that already stands for a sound is kept, even if the type names another kind.
    // Otherwise "get.php" sent as audio/mpeg becomes "get.mp3", while a name without a known
    // ending, such as "play", keeps all of it and becomes "play.mp3".
    if (!isSound(stated) || isSound(named))
        return name;
    return (named.isDefault() ? name : QFileInfo(name).completeBaseName()) + u'.' + stated.preferredSuffix();
}

QString word(double value) {
    return QString::number(value, 'f', 2);
}

// The page's program has a network of its own. Where it goes, the same must hold as for all requests.
std::optional<WebFailure> obstacleTo(const QUrl &url) {
    if (!isWebAddress(url) || !Reachability::reaches(url))
        return WebFailure::Unreachable;
    const auto &rule = httpRules().refusal;
    // The rule objects by returning something that is not null; with no rule set, nothing is
    // refused.
    return rule && !rule(*HttpRequest::create(url)).isNull() ? std::optional(WebFailure::Refused)
                                                             : std::nullopt;
}

// The words from 1 on are the number for PageFile, the address, the name and the type. value()
// gives an empty string for a word that is absent.
WebFile fileOf(const QStringList &words) {
    const QUrl url(words.value(2));
    return {url, fileNameOf(url, words.value(3), words.value(4)),
            std::make_shared<PageFile>(words.value(1).toInt())};
}

} // namespace

// A mouse has a button for it, and may rest while it selects text.
class WebView::PressRules : public UIGestureRecognizerDelegate {
public:
    bool shouldReceiveTouch(UIGestureRecognizer &, const UITouch &touch) override {
        return touch.finger != GestureArena::Mouse;
    }
};

WebView::WebView() = default;
WebView::~WebView() = default;

void WebView::init() {
    UIScrollView::init();
    setBackground(QColor(Qt::white));
    setShowsIndicators(false, false); // the page has its own
    setContentSize({Endless, Endless});
    setContentOffset(QPointF(Endless, Endless) / 2);
    gestureRecognizers().front()->setCancelsTouches(false); // the drag only keeps others from one
    const auto longPress = std::make_shared<UIGestureRecognizer>(UIGestureRecognizer::LongPress, weak(this),
                                                                 [this](UIGestureRecognizer &press) {
                                                                     if (press.state() == GestureState::Began)
                                                                         openMenu(press.locationIn(*this));
                                                                 });
    pressRules_ = std::make_shared<PressRules>();
    longPress->setDelegate(pressRules_);
    addGestureRecognizer(longPress);
}

// Without a page the order is dropped, not kept. What has to hold for a later page must therefore
// be stored and told again in begin.
void WebView::tell(const QString &order, const Words &words) {
    if (page_)
        page_->tell(Words{order} + words);
}

void WebView::tellDelegate(void (WebViewDelegate::*notice)(WebView &)) {
    if (const auto delegate = delegate_.lock())
        std::invoke(notice, *delegate, *this);
}

// Loading

void WebView::load(const QUrl &url) {
    stop();
    // While a page is still shown, url_ remains its address until the new one has arrived.
    if (!hasPage_)
        url_ = url;
    wanted_ = url;
    ++lastLoad_;
    isLoading_ = isAwaited_ = true;
    // This asks for a new frame, and painting that frame is what gets the wanted address loaded. A
    // view that isn't painted leaves it waiting.
    contentChanged();
    tellDelegate(&WebViewDelegate::didStartLoad);
}

void WebView::stop() {
    wanted_.reset();
    patience_ = {};
    isAwaited_ = false;
    // The order goes out only if something was loading. The delegate isn't told of a stop.
    if (std::exchange(isLoading_, false))
        tell("stop");
}

void WebView::begin() {
    // wanted_ must be set, or value() throws; paintContent checks it just before the call.
    const auto url = std::exchange(wanted_, {}).value();
    if (const auto obstacle = obstacleTo(url))
        return fail(*obstacle);
    if (!page_) {
        // The page gets a copy of the taker and nothing of this view, hence Unowned. A taker set
        // later reaches only a page made after that.
        const auto takeFile = [take = fileTaker_](const Words &words) {
            if (const auto file = fileOf(words); take)
                take(file);
        };
        page_ =
            std::make_unique<WebPage>(WebPage::Heard{weak(this), [this](const Words &words) { hear(words); }},
                                      WebPage::Heard{Unowned, takeFile});
        // Whatever was set before there was a page went nowhere, so the network and the rules are
        // told now, ahead of the first load.
        setMayUseNetwork(mayUseNetwork_);
        tellRules();
        isRead_ = false;
    }
    fit();
    // The number comes back with "started" and tells this load from a former one.
    tell("load", {url.toString(QUrl::FullyEncoded), QString::number(lastLoad_)});
    patience_ = RunLoop::after(TimeOut, [this] {
        stop();
        fail(WebFailure::Unreachable);
    });
}

// A former page and its picture stay on the screen; lose is for the case where they must go.
void WebView::fail(WebFailure reason) {
    isLoading_ = isAwaited_ = false;
    patience_ = {};
    failure_ = reason;
    tellDelegate(&WebViewDelegate::didFailLoad);
}

// There is nothing left to show.
void WebView::lose(WebFailure reason) {
    resignFirstResponder();
    asked_.clear();
    hasPage_ = false;
    text_.clear();
    title_.clear();
    marks_.clear();
    picture_ = {};
    // All is emptied before fail tells the delegate, so that it finds no remains of the page.
    contentChanged();
    fail(reason);
}

void WebView::setFileEndings(const QStringList &endings) {
    fileEndings_ = endings;
    tellRules();
}

void WebView::setFollowsLinks(bool follows) {
    followsLinks_ = follows;
    tellRules();
}

void WebView::tellRules() {
    // The word on links comes first and the endings follow it in the same order, so each of the
    // two setters sends both.
    tell("rules", QStringList(followsLinks_ ? "links" : "") + fileEndings_);
}

void WebView::setMayUseNetwork(bool may) {
    mayUseNetwork_ = may;
    tell("network", {may ? "yes" : "no"});
}

// What the page says

void WebView::hear(const Words &words) {
    using Listener = void (WebView::*)(const Words &);
    static const std::map<QString, Listener> listeners{
        {"started", &WebView::started},    {"arrived", &WebView::arrived}, {"finished", &WebView::finished},
        {"ready", &WebView::finished},     {"failed", &WebView::failed},   {"ended", &WebView::ended},
        {"picture", &WebView::drawn},      {"place", &WebView::placed},    {"content", &WebView::contentTold},
        {"cursor", &WebView::cursorMoved}, {"leaves", &WebView::left},     {"refused", &WebView::refused},
    };
    const auto &news = words.first();
    // Listeners get the words without the first and count from 0; the code below still counts from
    // 1.
    if (const auto listener = listeners.find(news); listener != listeners.end())
        return std::invoke(listener->second, *this, words.mid(1));
    // Only a view that holds the keyboard can show the menu; openMenu sees to that before it asks
    // the page for one.
    if (news == u"menu")
        return keyboard_ ? keyboard_->showMenu(words.mid(1), pressed_) : void();
    if (news == u"copied") {
        QGuiApplication::clipboard()->setText(words.value(1));
        return tell(news, {words.value(2)});
    }
    if (news == u"gone" || news == u"missing") {
        // With page_ gone, the next begin makes a new one. The pictures must go as well: if they
        // still fitted, fit would do nothing and the new page would never learn its size.
        page_.reset();
        pictures_.reset();
        return lose(news == u"gone" ? WebFailure::Broken : WebFailure::NeedsBrowser);
    }

    // Whatever is left counts as a question: its number in word 1, the site in word 2, then what
    // is asked. A word not known here ends up as an Alert.
    WebQuestion question{.site = words.value(2)};
    if (news == u"choose") {
        question.kind = WebQuestion::Choice;
        // The first sign of an option is a mark and is cut off: "*Red" becomes Red, true, true and
        // "-Red" becomes Red, false, false.
        for (const auto &option : words.mid(3))
            question.options.append({option.mid(1), !option.startsWith(u'-'), option.startsWith(u'*')});
    } else if (news == u"day") {
        question.kind = WebQuestion::Day;
        question.day = {words.value(3).toInt(), words.value(4).toInt(), words.value(5).toInt()};
    } else {
        question.kind = news == u"prompt"    ? WebQuestion::Prompt
                        : news == u"confirm" ? WebQuestion::Confirm
                                             : WebQuestion::Alert;
        question.text = words.value(3);
        question.suggestion = words.value(4);
    }
    asks(std::move(question), words.value(1));
}

// Looking for it costs the page some time, so that begins when somebody wants to know.
QString WebView::readableText() const {
    // The order goes out once for each page made. This call returns the text known so far; the
    // rest comes later through contentTold.
    if (page_ && !std::exchange(isRead_, true))
        page_->tell({"read"});
    return text_;
}

AccessibleElement WebView::accessibleElement() {
    if (!hasPage_)
        return {};
    auto marks = marks_;
    // Marks are kept in the page's own coordinates. One at 900 in a page scrolled by 800 lies 100
    // below the place where the page begins in this view.
    for (auto &mark : marks)
        mark.frame.translate(pagePlace() - pageOffset_);
    return {.role = QAccessible::WebDocument,
            .name = title_.isEmpty() ? url_.host() : title_,
            .value = readableText(),
            .marks = std::move(marks)};
}

void WebView::started(const Words &words) {
    // After two loads in a row, numbered 7 and 8, a late "started" of 7 must not pass for the
    // second.
    if (isAwaited_ && words.value(0).toInt() != lastLoad_)
        return; // that was the former one
    isAwaited_ = false;
    // A load asked for here was announced by load already, so this tells only of one that the page
    // began by itself.
    if (!std::exchange(isLoading_, true))
        tellDelegate(&WebViewDelegate::didStartLoad);
}

void WebView::arrived(const Words &words) {
    // If a newer load is still awaited, this is the former page arriving, and the newer one keeps
    // its time limit.
    if (!isAwaited_)
        patience_ = {};
    url_ = QUrl(words.value(0));
    hasPage_ = isNew_ = true;
    pageOffset_ = {};
    asked_.clear();
    site_ = words.value(1);
    tellDelegate(&WebViewDelegate::didArrive);
}

void WebView::finished(const Words &) {
    // As long as the new load hasn't started, the end of a load belongs to the former one. The
    // same holds in failed.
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
    // Unlike after "gone", page_ stays here, so a later load goes to the same one.
    lose(words.value(0) == u"greedy"   ? WebFailure::Greedy
         : words.value(0) == u"silent" ? WebFailure::Silent
                                       : WebFailure::Broken);
}

void WebView::drawn(const Words &words) {
    if (!pictures_ || pictures_->size() != QSize(words.value(1).toInt(), words.value(2).toInt()))
        return; // of the former size
    picture_ = pictures_->picture(words.value(0).toInt());
    // The scale is kept with the picture, because scale_ may already belong to the next size while
    // this picture is still shown and pointed at.
    pictureScale_ = scale_;
    isDrawn_ = true;
    // The next painting answers with "shown", once for each picture.
    isShown_ = false;
    contentChanged();
}

void WebView::placed(const Words &words) {
    const auto place = QJsonDocument::fromJson(words.value(0).toUtf8()).array();
    pageOffset_ = {place.at(0).toDouble(), place.at(1).toDouble()};
}

void WebView::contentTold(const Words &words) {
    const auto content = QJsonDocument::fromJson(words.value(0).toUtf8()).object();
    text_ = content["text"].toString();
    title_ = content["title"].toString();
    marks_.clear();
    // Both lists count from 0 in the page's own order. The number of a link is what follow sends
    // back, so it is fixed before the marks are sorted.
    for (const bool isText : {true, false})
        for (int number = 0; const auto &entry : content[isText ? "lines" : "links"].toArray()) {
            const auto mark = entry.toArray();
            const auto value = [&](qsizetype index) { return mark.at(index).toDouble(); };
            marks_.push_back({mark.at(0).toString().simplified(),
                              {value(1), value(2), value(3), value(4)},
                              isText,
                              {weak(this), [this, link = number++] { follow(link); }}});
        }
    // Sorted from top to bottom by the lower edge, then from the left. The sort is stable, so a
    // text line stays ahead of a link at the same place.
    std::ranges::stable_sort(marks_, {}, [](const AccessibleElement::Mark &mark) {
        return std::pair(mark.frame.bottom(), mark.frame.left());
    });
    contentChanged(); // the picture may have come before, or stay the same
    if (std::exchange(isNew_, false))
        ScreenReader::goOnIn(*this);
}

void WebView::cursorMoved(const Words &words) {
    if (!keyboard_ || !window())
        return;
    // The page counts in pixels of its picture. At a scale of 2 and a zoom of 1.5, and with no
    // inset, 200 becomes 100 points and then 150 on the desktop.
    const auto value = [&](qsizetype index) { return words.value(index).toDouble() / pictureScale_; };
    const auto place = QRectF(value(0), value(1), value(2), value(3)).translated(pageArea().topLeft());
    const auto toDesktop = QTransform::fromScale(window()->zoom(), window()->zoom());
    keyboard_->setCursor(words.isEmpty() ? QRect() : toDesktop.mapRect(place).toAlignedRect(),
                         words.value(4) == u"secret");
}

void WebView::left(const Words &words) {
    if (const auto delegate = delegate_.lock())
        delegate->didLeave(*this, QUrl(words.value(0)), words.value(1) == u"link");
}

void WebView::refused(const Words &words) {
    // Only the address is told, so the reason is worked out here; if nothing stands in the way by
    // now, no failure is reported.
    if (const auto obstacle = obstacleTo(QUrl(words.value(0))))
        fail(*obstacle);
}

void WebView::asks(WebQuestion question, const QString &number) {
    asked_.push_back({std::move(question), number});
    contentChanged(); // it comes with the next frame that shows the page
}

void WebView::askUser() {
    // The list is emptied first, so that a question which comes in while the delegate is being
    // asked waits for its own turn and doesn't disturb the loop.
    for (const auto &[question, number] : std::exchange(asked_, {})) {
        // The answer may come late, so it holds the view only weakly and does nothing once that is
        // gone. No text means "no".
        const WebAnswer answer = [self = weak(this), number = number](const std::optional<QString> &text) {
            if (const auto view = self.lock())
                view->tell("answer", {number, text ? "yes" : "no", text.value_or(QString())});
        };
        if (const auto delegate = delegate_.lock())
            delegate->didAsk(*this, question, answer);
        else
            answer({});
    }
}

// Its place and its picture

QRectF WebView::pageArea() const {
    // Counted from the corner of the view as it is seen; pagePlace adds the scroll offset, which
    // touches and painting contain.
    return QRectF({}, bounds().size()).marginsRemoved(contentInset());
}

QPointF WebView::pagePlace() const {
    return contentOffset() + pageArea().topLeft();
}

WebView::Words WebView::inPicture(QPointF point) const {
    // A point 10 to the right of and 20 below the page's corner becomes "20.00" and "40.00" at a
    // scale of 2.
    const auto place = (point - pagePlace()) * pictureScale_;
    return {word(place.x()), word(place.y())};
}

// Only the page knows what follows a finger to the side. So the screens around it leave it all fingers but
// those that come from its left edge.
bool WebView::canScroll(QPointF distance, bool pulling) const {
    // The content moves against the finger, so a finger going right has a negative x: (-30, 10) is
    // a way back, (-10, 30) is not.
    const bool isBack = pulling && goesBack_ && -distance.x() > std::abs(distance.y());
    return hasPage_ && !isBack && UIScrollView::canScroll(distance, pulling);
}

bool WebView::fits() const {
    const double scale = window() ? window()->scale() : scale_;
    return pictures_ && scale_ == scale && pictures_->size() == (pageArea().size() * scale).toSize();
}

// One size at a time: while the user drags the window's edge, the page can't follow each.
void WebView::fit() {
    // A size that was ordered but not yet drawn holds up the next. When its picture arrives, drawn
    // asks for a frame, and painting that leads here again, so the last size is reached in the
    // end.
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
    if (wanted_ || !isShown_ || (page_ && !fits()) || !asked_.empty())
        RunLoop::onMain({weak(this), [this] {
                             // The wish may have been withdrawn since the frame was painted. begin
                             // comes before fit, which needs the page that begin makes.
                             if (wanted_)
                                 begin();
                             fit();
                             askUser();
                             if (!std::exchange(isShown_, true))
                                 tell("shown");
                         }});
    if (!picture_.isNull())
        paintOnPixels(painter, {pagePlace(), QSizeF(picture_.size()) / pictureScale_}, picture_);
}

// The user's hand

void WebView::point(const QString &what, const UITouch &touch) {
    const bool isMouse = touch.finger == GestureArena::Mouse;
    if (hasPage_ && touch.finger != GestureArena::MenuButton)
        tell(isMouse ? "mouse" : "finger",
             Words{what} + inPicture(touch.locationIn(*this)) +
                 Words{QString::number(touch.time.count()), QString::number(touch.tapCount)});
}

void WebView::touchesBegan(const UITouch &touch) {
    if (!hasPage_)
        return;
    const bool isMouse = touch.finger == GestureArena::Mouse;
    // Decided once, where the finger comes down; canScroll relies on it for the rest of the drag.
    goesBack_ = !isMouse && (touch.locationIn(*this) - pagePlace()).x() < EdgeWidth;
    if (isMouse)
        becomeFirstResponder();
    point("begins", touch);
}

void WebView::touchesMoved(const UITouch &touch) {
    if (touch.travelled) // else it may tremble
        point("moves", touch);
}

void WebView::touchesEnded(const UITouch &touch) {
    // A finger takes the keyboard only with a tap, so dragging the page doesn't move the focus. A
    // mouse takes it as soon as it is pressed.
    if (!touch.travelled)
        becomeFirstResponder();
    point(touch.travelled ? "leaves" : "taps", touch);
}

void WebView::touchesCancelled(const UITouch &touch) {
    point("is lost", touch);
}

void WebView::scrollByWheel(QPointF position, QPointF distance, bool smooth) {
    const auto way = distance * pictureScale_;
    // The position is one in the window. Taking away where this view's zero point lies there gives
    // the view's own coordinates, scroll offset included.
    tell("wheel",
         inPicture(position - convertPoint({}, nullptr)) + Words{word(way.x()), word(way.y()), word(smooth)});
}

void WebView::bringIntoView(const QRectF &part) {
    // What is sent is the way from the middle of the visible page to the middle of the part: in an
    // area 400 high, a part centred 500 below its top gives 300.
    const auto way = part.center() - pagePlace() - QRectF({}, pageArea().size()).center();
    tell("show", {word(way.x()), word(way.y())});
}

void WebView::openMenu(QPointF point) {
    if (!hasPage_)
        return;
    becomeFirstResponder();
    // Kept until the page answers with "menu", since the menu opens where the press was.
    pressed_ = ((point - contentOffset()) * window()->zoom()).toPoint();
    tell("menu", inPicture(point));
}

// Chosen by its name, wherever it stands.
void WebView::follow(int link) {
    becomeFirstResponder();
    tell("follow", {QString::number(link)});
}

bool WebView::becomeFirstResponder() {
    if (typing_ || !window())
        return typing_ != nullptr;
    // Ending the editing elsewhere can run code that lets go of this view, so it is held until the
    // end.
    const auto self = shared_from_this();
    TextEditing::endCurrent();
    keyboard_ =
        new PageKeyboard([this](const Words &words) { tell(words.first(), words.mid(1)); },
                         [this](const QKeyEvent &press) { return ScreenReader::keyPressed(press, *this); });
    typing_ = std::make_unique<TextEditing>(*this, keyboard_, [] {});
    keyboard_->watchKeys();
    return true;
}

bool WebView::resignFirstResponder() {
    // typing_ is already null when the old editing is destroyed, so a second call finds nothing to
    // end and "leave" is sent only once.
    if (std::exchange(typing_, nullptr))
        tell("leave");
    keyboard_ = nullptr;
    return true;
}

void WebView::didMoveToWindow() {
    // Without a window the cursor has no place on the desktop, so typing ends when the view leaves
    // it.
    if (!window())
        resignFirstResponder();
}
