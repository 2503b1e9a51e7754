#pragma once

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/scrolling/UIScrollView.h"

#include <QUrl>
#include <vector>

class IncomingFile;
class PageKeyboard;
class SharedPictures;
class TextEditing;
class WebPage;
class WebView;

// Why a page isn't there.
enum class WebFailure {
    Unreachable, // there is no network, no answer, or no certificate that is trusted
    Refused,     // by the rules for all requests, see HttpRules
    Silent,      // it worked on and on without an answer, and was ended
    Greedy,      // so was this one, for the memory that it took
    Broken,      // it ended by itself, or made the engine end it
    NeedsBrowser // no page can be shown here
};

// What a page asks the user.
struct WebQuestion {
    enum Kind { Alert, Confirm, Prompt, Choice, Day };
    struct Option {
        QString title;
        bool canBeChosen = true;
        bool isChosen = false;
    };

    Kind kind = Alert;
    QString site = {}; // of the page, as it is shown
    QString text = {};
    QString suggestion = {};    // of a prompt
    QList<Option> options = {}; // of a choice
    QDate day = {};             // that is suggested
};
// Nothing when the user declines; else what has been written, the number of the option, or the day as year,
// month and day with commas between them.
using WebAnswer = std::function<void(const std::optional<QString> &)>;

// That the user has asked a page for.
struct WebFile {
    QUrl url;
    QString name; // by which the server, or its address, calls it
    std::shared_ptr<IncomingFile> incoming;
};

class WebViewDelegate {
public:
    virtual ~WebViewDelegate() = default;
    virtual void didStartLoad(WebView &) {}
    virtual void didArrive(WebView &) {}     // a page takes the place of the former one, and may never finish
    virtual void didFinishLoad(WebView &) {} // the text is there; pictures follow
    virtual void didFailLoad(WebView &) {}   // see failure; the former page stays if it can
    // The user has touched what another program is for, as a link to a mail.
    virtual void didLeave(WebView &, const QUrl &, bool isLink) { Q_UNUSED(isLink) }
    virtual void didAsk(WebView &, const WebQuestion &, const WebAnswer &answer) { answer({}); }
};

// Shows a page of the web. Another program runs and draws it, so whatever a page does, this one goes on. It
// is loaded once the view can be seen, and asks nothing while it can't.
//
// Fingers, mouse and wheel go on to the page, where the engine scrolls what lies under them. So this view
// itself never moves, and has no end: a screen reader may ask for whatever lies around it.
class WebView : public UIScrollView {
public:
    WebView();
    ~WebView() override;
    void init() override;
    void setDelegate(std::weak_ptr<WebViewDelegate> delegate) { delegate_ = std::move(delegate); }

    // These hold from the first load on. A file may come when the view has long gone.
    void setFileTaker(std::function<void(const WebFile &)> taker) { fileTaker_ = std::move(taker); }
    void setFileEndings(const QStringList &endings); // of names that tell by themselves that there is one
    void setFollowsLinks(bool follows);
    void load(const QUrl &url);       // never from a cache
    void stop();                      // nobody is told
    QUrl url() const { return url_; } // of the page that is shown; before the first, of the one on its way
    const QString &site() const { return site_; } // whose page is shown, as the user may read it
    bool hasPage() const { return hasPage_; }
    WebFailure failure() const { return failure_; } // the last one
    void setMayUseNetwork(bool may);                // else what the page asks for doesn't come
    UIScrollView &scrollView() { return *this; }

    QString readableText() const override;
    AccessibleElement accessibleElement() override;
    bool canScroll(QPointF distance, bool pulling = false) const override;
    void bringIntoView(const QRectF &part) override;
    void scrollByWheel(QPointF position, QPointF distance, bool smooth) override;
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &touch) override;
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &touch) override;
    bool becomeFirstResponder() override;
    bool resignFirstResponder() override;
    void didMoveToWindow() override;

protected:
    void paintContent(QPainter &painter) override;
    void dragged(UIGestureRecognizer &) override {} // the page follows the finger itself

private:
    using Words = QStringList;

    void tell(const QString &order, const Words &words = {});
    void tellDelegate(void (WebViewDelegate::*notice)(WebView &));
    void begin();
    void tellRules();
    void fail(WebFailure reason);
    void lose(WebFailure reason);

    // What the page says
    void hear(const Words &words);
    void started(const Words &words);
    void arrived(const Words &words);
    void finished(const Words & = {});
    void failed(const Words &);
    void ended(const Words &words);
    void drawn(const Words &words);
    void placed(const Words &words);
    void contentTold(const Words &words);
    void cursorMoved(const Words &words);
    void left(const Words &words);
    void refused(const Words &words);
    void asks(WebQuestion question, const QString &number);
    void askUser();

    void point(const QString &what, const UITouch &touch);
    void openMenu(QPointF point);
    void follow(int link);
    QRectF pageArea() const;   // what the insets leave of the view
    QPointF pagePlace() const; // where it begins
    Words inPicture(QPointF point) const;
    bool fits() const;
    void fit();

    std::weak_ptr<WebViewDelegate> delegate_;
    std::unique_ptr<WebPage> page_;
    QUrl url_;
    QString site_;
    std::optional<QUrl> wanted_; // until the view can be seen
    int lastLoad_ = 0;           // the number of the last order
    bool isLoading_ = false;
    bool isAwaited_ = false; // what the page says is still about the former one
    bool isNew_ = false;     // nobody has heard yet what it says
    bool hasPage_ = false;
    bool mayUseNetwork_ = true;
    std::function<void(const WebFile &)> fileTaker_;
    QStringList fileEndings_;
    bool followsLinks_ = true;
    WebFailure failure_ = WebFailure::Unreachable;
    Timer patience_;
    mutable bool isRead_ = false; // then the page tells what it says
    QString text_;
    QString title_;
    std::vector<AccessibleElement::Mark> marks_; // links and lines of text

    std::unique_ptr<SharedPictures> pictures_;
    double scale_ = 0;     // pixels a point, in them
    bool isDrawn_ = false; // there is one of them
    bool isShown_ = true;  // the last one
    QImage picture_;
    double pictureScale_ = 1;

    QPointF pageOffset_;    // of the page itself
    bool goesBack_ = false; // a finger that moves to the right

    struct Asked {
        WebQuestion question;
        QString number;
    };
    std::vector<Asked> asked_; // until they can be seen

    std::unique_ptr<TextEditing> typing_;
    PageKeyboard *keyboard_ = nullptr;
    QPoint pressed_; // there, for long
    class PressRules;
    std::shared_ptr<PressRules> pressRules_;
};
