/*
 * Passes the player's orders to the parts of one web page, and the engine's signals and the page's
 * script messages to those parts or back to the player. Orders come in through obey(), while
 * connect() ties the signals to this object. look() is meant to be called repeatedly: it judges
 * whether the question of an earlier call was answered, and then asks anew. When the watch finds a
 * fault, the web process is ended, and ended() clears what was left open.
 */
#include "web/Page.h"

#include "web/Texts.h"

#include <utility>

Page::Page(std::string number, PageEngine &engine) : view_(std::move(number), engine) {
    connect();
    watch_.start([this] { view_.run("0"); });
}

Page::~Page() {
    // Members are destroyed after this body, so a signal that came in between would reach parts
    // that are gone.
    g_signal_handlers_disconnect_by_data(view_.web(), this);
    g_signal_handlers_disconnect_by_data(view_.content(), this);
}

// What the player says

void Page::obey(const std::string &order, const Words &words) {
    // A missing word reads as empty and so as 0, so a short order never reads past the end.
    // whole() cuts towards zero: 2.9 becomes 2.
    const auto word = [&](std::size_t index) { return index < words.size() ? words[index] : std::string(); };
    const auto number = [&](std::size_t index) { return g_ascii_strtod(word(index).c_str(), nullptr); };
    const auto whole = [&](std::size_t index) { return static_cast<int>(number(index)); };
    watch_.goOn(); // to hear it
    if (order == "load") {
        navigation_.go(word(0), word(1));
    } else if (order == "stop") {
        navigation_.stop();
    } else if (order == "network") {
        // Anything but "no" allows it, even a missing word.
        view_.setMayUseNetwork(word(0) != "no");
    } else if (order == "rules") {
        navigation_.setRules(words);
    } else if (order == "fit") {
        picture_.fit(whole(0), whole(1), number(2), word(3));
    } else if (order == "shown") {
        picture_.shown();
        watch_.seen();
    } else if (order == "finger") {
        hand_.finger(word(0), number(1), number(2), static_cast<unsigned>(number(3)));
    } else if (order == "mouse") {
        hand_.mouse(word(0), number(1), number(2), whole(4));
    } else if (order == "wheel") {
        hand_.wheel(number(0), number(1), number(2), number(3), number(4) != 0);
    } else if (order == "menu") {
        hand_.openMenu(number(0), number(1));
    } else if (order == "read") { // from now on it tells what there is to read and to touch
        // The added script serves pages that load later, the one run next the page that is there
        // already.
        view_.addScript("hear()", WEBKIT_USER_CONTENT_INJECT_TOP_FRAME);
        view_.run("hear()");
    } else if (order == "show") { // what lies so far away
        // The words go through number() first, so that only numbers get into the script.
        view_.run("scrollBy({left: " + wordOf(number(0)) + ", top: " + wordOf(number(1)) +
                  ", behavior: 'instant'})");
    } else if (order == "follow") {
        hand_.follow(whole(0));
    } else if (order == "press") {
        fields_.press(static_cast<unsigned>(whole(0)), static_cast<unsigned>(whole(1)));
    } else if (order == "compose") {
        fields_.compose({word(0), word(1), static_cast<unsigned>(whole(2))});
    } else if (order == "edit") {
        fields_.edit(word(0), word(1));
    } else if (order == "copied") {
        fields_.copyArrived(whole(0));
    } else if (order == "leave") {
        hand_.leave();
    } else if (order == "answer") {
        questions_.answered(words);
    } else if (order == "close") {
        isClosed_ = true;
    }
}

// What the engine says

void Page::connect() {
    auto *const web = view_.web();
    on(web, "load-changed", this, [](WebKitWebView *, WebKitLoadEvent event, Page *page) {
        if (event == WEBKIT_LOAD_COMMITTED)
            page->arrived();
        page->navigation_.loadChanged(event);
    });
    on(
        web, "load-failed", this,
        [](WebKitWebView *, WebKitLoadEvent, char *, GError *error, Page *page) -> gboolean {
            // A load that was refused or cancelled, as when another takes its place, is no failure
            // of the page.
            const bool isGivenUp =
                error->domain == WEBKIT_POLICY_ERROR || // for a file, too
                g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
            if (!isGivenUp)
                page->navigation_.fail();
            // TRUE keeps the engine from showing its own error page.
            return TRUE;
        });
    on(
        web, "web-process-terminated", this,
        [](WebKitWebView *, WebKitWebProcessTerminationReason, Page *page) { page->ended(); });
    on(
        web, "decide-policy", this,
        [](WebKitWebView *, WebKitPolicyDecision *decision, WebKitPolicyDecisionType type,
           Page *page) -> gboolean { return page->navigation_.decide(decision, type); });
    on(
        web, "create", this,
        [](WebKitWebView *, WebKitNavigationAction *, Page *page) -> GtkWidget * {
            return page->navigation_.makeWindow();
        });
    on(
        web, "script-dialog", this,
        [](WebKitWebView *, WebKitScriptDialog *dialog, Page *page) -> gboolean {
            return page->questions_.askFor(dialog);
        });
    on(web, "show-option-menu", this,
       [](WebKitWebView *, WebKitOptionMenu *menu, GdkEvent *, GdkRectangle *, Page *page) -> gboolean {
           return page->questions_.offer(menu);
       });
    on(web, "draw", this, [](GtkWidget *, cairo_t *cairo, Page *page) -> gboolean {
        page->picture_.outdate(cairo);
        return TRUE;
    });
    on(view_.content(), "script-message-received::player", this,
       [](WebKitUserContentManager *, WebKitJavascriptResult *result, Page *page) {
           auto *message = jsc_value_to_string(webkit_javascript_result_get_js_value(result));
           const auto text = textOf(message);
           // The first blank parts the news from its text: "frame 1 2 3 4" gives "frame" and "1 2
           // 3 4". Without a blank, npos + 1 is 0, and the single word serves as both.
           const auto blank = text.find(' ');
           page->hearScript(text.substr(0, blank), text.substr(blank + 1));
           g_free(message);
       });
    on(web, "context-menu", this,
       [](WebKitWebView *, WebKitContextMenu *, GdkEvent *, WebKitHitTestResult *place,
          Page *page) -> gboolean {
           page->view_.say("menu", {webkit_hit_test_result_context_is_editable(place) ? "editable" : "fixed",
                                    webkit_hit_test_result_context_is_selection(place) ? "selected" : ""});
           // TRUE suppresses the engine's own menu; the player is told what kind of place was hit.
           return TRUE;
       });
    on(web, "authenticate", this,
       [](WebKitWebView *, WebKitAuthenticationRequest *request, Page *) -> gboolean {
           webkit_authentication_request_authenticate(request, nullptr); // the server says what it needs
           return TRUE;
       });
    PageView::refuseWindows(web);
}

// News without a branch here goes on to the player as it is, with its text as the one word.
void Page::hearScript(const std::string &news, const std::string &text) {
    if (news == "spare")
        hand_.spare(text);
    else if (news == "incomplete")
        questions_.complain(text.substr(0, text.find(' ')), text.substr(text.find(' ') + 1));
    else if (news == "frame")
        fields_.frameMoved(text);
    else if (news == "doubled")
        navigation_.beDoubled();
    else if (news == "heard")
        navigation_.heardBy(text);
    else if (news == "drawn")
        picture_.showAgain();
    else
        view_.say(news, {text});
}

void Page::arrived() {
    view_.isThere = true;
    hand_.forget();
    // The former page may never answer its question, and look() would hold that against the new
    // one.
    isAsked_ = false;
    picture_.showAgain();
}

void Page::ended() {
    questions_.forget();
    hand_.forget();
    isAsked_ = false;
    // The reason is taken and emptied at once, so that a later crash isn't put down to it. It is
    // empty when the process went without look() ending it.
    navigation_.ended(std::exchange(reason_, {}));
    view_.isThere = false;
}

void Page::look() {
    picture_.look();
    // A page is stopped only when noteWork() returns true and nobody sees its picture. The next
    // order wakes it.
    if (!watch_.noteWork())
        watch_.goOn();
    else if (picture_.isUnseen())
        watch_.stop();
    else
        picture_.drawAgain(); // nothing in it need have changed since somebody saw it
    // If the last question is still unanswered, isAsked_ is true here, so this must come before a
    // new question is asked.
    reason_ = watch_.faultOf(isAsked_, navigation_.isInTheWay());
    // Ending the process raises the signal that leads to ended(), which picks up reason_.
    if (!reason_.empty())
        return webkit_web_view_terminate_web_process(view_.web());
    // While one question is open no second is asked; the answer clears the way for the next.
    if (!std::exchange(isAsked_, true))
        view_.whenTaken([this] { isAsked_ = false; });
}
