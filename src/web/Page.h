#pragma once

#include "web/PageInput.h"
#include "web/PageWatch.h"
#include "web/PageWays.h"
#include "web/Words.h"

#include <array>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// One web page, drawn where nobody sees it. The player shows the picture, has the hand and the keyboard, and
// decides where the page may go.
class Page : PageInput::Listener {
public:
    struct Engine {
        WebKitWebContext *context;
        WebKitUserContentFilter *noNetwork; // lets nothing be loaded
    };
    Page(std::string number, const Engine &engine);
    ~Page() override;
    Page(const Page &) = delete;
    Page &operator=(const Page &) = delete;

    void obey(const std::string &order, const Words &words);
    [[nodiscard]] bool shows(WebKitWebView *view) const { return view == view_; }
    void downloadBegan(WebKitDownload *download);
    void downloadArrived(WebKitDownload *download, const char *name);
    void downloadFailed(WebKitDownload *download, const GError *error);
    void look(); // whether it still answers, as it was asked the last time
    void copied(const std::string &text);
    [[nodiscard]] gint64 touched() const { return touched_; } // when the user last did anything to it

private:
    struct Freed {
        void operator()(gpointer object) const { g_object_unref(object); }
        void operator()(cairo_surface_t *surface) const { cairo_surface_destroy(surface); }
        void operator()(cairo_region_t *region) const { cairo_region_destroy(region); }
    };
    template <class Object>
    using Owned = std::unique_ptr<Object, Freed>;
    using Answer = std::function<void(const Words &)>;

    using Way = PageWays::Way;

    struct Picture {
        Owned<cairo_surface_t> surface;
        Owned<cairo_region_t> outdated;
    };
    struct Scroll {
        double right, down; // pixels
    };
    // Something that the user does to the page.
    struct Step {
        std::function<void()> take;
        std::optional<Scroll> scroll = {};
    };

    template <class Function>
    void on(gpointer object, const char *signal, Function function);
    void connect();
    void refuseWindows(gpointer view);
    void say(const std::string &news, Words words = {}) const;
    void ask(const std::string &question, Words words, Answer answer);

    void hearScript(const std::string &news, const std::string &text);

    void load(Way way, const std::string &referrer = {});
    void loadChanged(WebKitLoadEvent event);
    void ended();
    bool decide(WebKitPolicyDecision *decision, WebKitPolicyDecisionType type);
    bool decideOnAnswer(WebKitResponsePolicyDecision *decision);
    void openWindow(WebKitNavigationAction *action);
    GtkWidget *makeWindow();
    bool staysInPage(WebKitNavigationAction *action) const;
    void heardBy(const std::string &site);
    void askWhetherItMay(const std::string &address, const std::optional<Way> &way, std::function<void()> go);
    void passedBy(const std::string &address);
    void lookBeside(const std::string &address, const std::string &document);
    void reachedFile(const std::string &document, WebKitURIResponse *response, const char *name);

    void complain(const std::string &text);
    bool askFor(WebKitScriptDialog *dialog);
    bool offer(WebKitOptionMenu *menu);

    void fit(int width, int height, double scale, const std::string &memory);
    void setSeen(bool isSeen);
    void showAgain();
    void outdate(cairo_t *cairo);
    void draw();

    void addScript(const char *text, WebKitUserContentInjectedFrames frames); // to each page
    void run(const std::string &script, std::function<void(const std::string &answer)> then);
    std::string inPage(double x, double y) const;
    void add(Step step);
    void takeNext();
    void forgetSteps();
    void scroll(Scroll by);
    void turnWheel(const Scroll &by);
    void lookWhetherItMoved();
    void follow(int link);
    void setFocus(bool has);
    void tap(double x, double y, int count); // -1: a long press
    void press(unsigned key, unsigned modifiers);
    void edit(const std::string &command, const std::string &text);
    void send(GdkEvent *event, GdkDevice *device);

    void cursorMoved(const GdkRectangle &place, bool isSecret) override;
    void editingEnded() override;
    void frameMoved(const std::string &place);

    const std::string number_;
    const Engine &engine_;
    GtkWidget *const window_ = gtk_offscreen_window_new();
    const Owned<WebKitUserContentManager> content_{webkit_user_content_manager_new()};
    const Owned<WebKitInputMethodContext> input_{PageInput::create(*this)};
    Owned<GCancellable> life_{g_cancellable_new()}; // of the page
    WebKitWebView *view_ = nullptr;

    PageWatch watch_;
    std::string reason_; // for which it was ended

    std::string wanted_;   // an address that the player has asked for, until the engine goes there
    std::string lastLoad_; // the player's number for it
    std::string load_;     // the last one that the engine has gone for
    PageWays ways_;
    std::deque<Owned<GtkWidget>> windows_; // that wait for their addresses
    bool isThere_ = false;                 // a page, since its process has started
    gint64 touched_ = 0;
    int dialogsSinceTouch_ = 0;
    std::map<std::string, Answer> questions_;
    int questionCount_ = 0;

    std::shared_ptr<void> memory_;    // of the pictures
    std::array<Picture, 2> pictures_; // the player shows one while the other is drawn
    std::size_t next_ = 0;
    bool isShown_ = true;  // the last one, by the player
    bool isBlank_ = false; // the engine has nothing of it
    int unseenLooks_ = 0;  // at the pages, while one waits to be shown

    std::string copied_; // the last time
    int copies_ = 0, knownCopies_ = 0;
    std::optional<GdkRectangle> cursor_; // in the text of the frame that is edited
    bool isSecret_ = false;
    std::array<double, 2> frame_{}; // where that text begins, in the picture

    std::deque<Step> steps_; // that wait
    bool isTaking_ = false;
    std::array<double, 2> held_{};    // the place in the picture where the hand moves it
    gint64 scrolled_ = 0, moved_ = 0; // when it was last to, and when it did
    bool isAsked_ = false;            // for a sign of life
};
