#include "web/Page.h"

#include "web/PageScript.h"

#include <algorithm>
#include <cmath>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

// Until the user touches the page again. One that asks on and on gets no more answers, and is ended at last.
constexpr int MostDialogs = 5, EndlessDialogs = 100;

// What a page makes up has any length. The player has to show it.
constexpr int LongestText = 2000, LongestName = 200, MostOptions = 2000, LongestCopy = 1000000; // letters
constexpr std::size_t LongestAddress = 50000;

constexpr gint64 ScrollPause = 300000; // µs. After that there is nothing left to scroll

// Here the engine would reach into the desktop by itself: for its pointer, its loudspeaker and its devices,
// and with windows of its own. For the last one it would leave the process that is watched.
constexpr const char *Unwanted[] = {"FullScreen",        "Gamepads",           "InteractiveFormValidation",
                                    "MediaDevices",      "PointerLock",        "ScreenCapture",
                                    "ScreenWakeLockAPI", "SpeechSynthesisAPI", "CrossOriginOpenerPolicy"};

WebKitSettings *makeSettings() {
    auto *settings = webkit_settings_new();
    g_object_set(settings, "enable-smooth-scrolling", FALSE, "enable-media", FALSE, "enable-webaudio", FALSE,
                 "enable-webgl", FALSE, "hardware-acceleration-policy",
                 WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER, nullptr);
    auto *features = webkit_settings_get_all_features();
    for (gsize index = 0; index < webkit_feature_list_get_length(features); ++index) {
        auto *feature = webkit_feature_list_get(features, index);
        if (std::ranges::find(Unwanted, std::string_view(webkit_feature_get_identifier(feature))) !=
            std::end(Unwanted))
            webkit_settings_set_feature_enabled(settings, feature, FALSE);
    }
    webkit_feature_list_unref(features);
    return settings;
}

std::string textOf(const char *text) {
    return text ? text : "";
}

// The player's memory, and not what may have come in its place meanwhile: a file of the user has no seals.
void *mapMemory(const std::string &path, std::size_t size) {
    const int file = open(path.c_str(), O_RDWR | O_CLOEXEC);
    const int seals = fcntl(file, F_GET_SEALS);
    struct stat memory {};
    const bool isRight = seals >= 0 && (seals & F_SEAL_SHRINK) && fstat(file, &memory) == 0 &&
                         static_cast<std::size_t>(memory.st_size) == size;
    void *const pixels =
        isRight ? mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0) : MAP_FAILED;
    close(file);
    return pixels;
}

std::string addressOf(WebKitNavigationAction *action) {
    return textOf(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)));
}

// Or a key that does the same.
bool isTap(const GdkEvent &event) {
    constexpr guint Keys[] = {GDK_KEY_Return, GDK_KEY_KP_Enter, GDK_KEY_space};
    return event.type == GDK_KEY_PRESS
               ? std::ranges::count(Keys, event.key.keyval) > 0
               : event.type == GDK_BUTTON_RELEASE && event.button.button == GDK_BUTTON_PRIMARY;
}

// Made by the page itself.
bool isOwn(const std::string &address) {
    return address.starts_with("data:") || address.starts_with("blob:");
}

// What a download carries: the document that it is for, and nobody's has none; and that it may still be a
// page.
constexpr char Document[] = "document", MayBePage[] = "page";

void note(WebKitDownload *download, const char *name, const std::string &text) {
    g_object_set_data_full(G_OBJECT(download), name, g_strdup(text.c_str()), g_free);
}

const char *noteOf(WebKitDownload *download, const char *name) {
    return static_cast<const char *>(g_object_get_data(G_OBJECT(download), name));
}

// The engine would play it.
bool isSound(WebKitURIResponse *response) {
    const auto type = textOf(webkit_uri_response_get_mime_type(response));
    return type.starts_with("audio/") || type.starts_with("video/");
}

bool isOffered(WebKitURIResponse *response) {
    auto *headers = webkit_uri_response_get_http_headers(response);
    return headers &&
           textOf(soup_message_headers_get_one(headers, "Content-Disposition")).starts_with("attachment");
}

std::string beginningOf(const char *text, int letters) {
    const char *end = text ? text : "";
    while (*end && letters-- > 0)
        end = g_utf8_next_char(end);
    return text ? std::string(text, end) : "";
}

// As scripts write them: "1.5,2".
std::vector<double> numbersOf(const std::string &text) {
    std::vector<double> numbers;
    for (const char *at = text.c_str(); *at;) {
        char *end = nullptr;
        numbers.push_back(g_ascii_strtod(at, &end));
        if (end == at)
            return {};
        at = *end == ',' ? end + 1 : end;
    }
    return numbers;
}

// Of a wheel, by which the engine scrolls. It makes so many pixels of one in a view of this length, and cuts
// off what is missing to a whole one.
float notchesOf(double pixels, int length) {
    const auto notch = static_cast<float>(std::max(std::floor(std::pow(length, 2.0 / 3)), 1.0));
    const auto wanted = static_cast<float>(pixels), notches = wanted / notch;
    return notches * notch == wanted ? notches : std::nextafter(notches, HUGE_VALF);
}

std::string wordOf(double number) {
    std::array<char, G_ASCII_DTOSTR_BUF_SIZE> text{};
    return g_ascii_dtostr(text.data(), text.size(), number);
}

} // namespace

Page::Page(std::string number, const Engine &engine) : number_(std::move(number)), engine_(engine) {
    webkit_user_content_manager_register_script_message_handler_in_world(content_.get(), "player", PageWorld);
    char *secret = g_uuid_string_random();
    addScript((PageScript + ("('" + textOf(secret)) + "')").c_str(), WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES);
    g_free(secret);

    const Owned<WebKitSettings> settings(makeSettings());
    view_ = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", engine.context,
                                         "user-content-manager", content_.get(), "settings", settings.get(),
                                         nullptr));
    webkit_web_view_set_input_method_context(view_, input_.get());
    connect();
    gtk_container_add(GTK_CONTAINER(window_), GTK_WIDGET(view_));
    gtk_widget_show(GTK_WIDGET(view_));
    watch_.start([this] { run("0", [](const std::string &) {}); });
}

Page::~Page() {
    g_cancellable_cancel(life_.get());
    g_signal_handlers_disconnect_by_data(view_, this);
    g_signal_handlers_disconnect_by_data(content_.get(), this);
    webkit_web_view_terminate_web_process(view_); // one that is busy doesn't end by itself
    gtk_widget_destroy(window_);
}

// Between the player and the engine

void Page::say(const std::string &news, Words words) const {
    words.insert(words.begin(), {news, number_});
    tellPlayer(words);
}

void Page::ask(const std::string &question, Words words, Answer answer) {
    const auto number = std::to_string(++questionCount_);
    questions_[number] = std::move(answer);
    words.insert(words.begin(), number);
    say(question, std::move(words));
}

void Page::obey(const std::string &order, const Words &words) {
    const auto word = [&](std::size_t index) { return index < words.size() ? words[index] : std::string(); };
    const auto number = [&](std::size_t index) { return g_ascii_strtod(word(index).c_str(), nullptr); };
    const auto whole = [&](std::size_t index) { return static_cast<int>(number(index)); };
    if (order == "load") {
        lastLoad_ = word(1);
        ways_.stop();
        load({.address = word(0)});
    } else if (order == "stop") {
        ways_.stop();
        webkit_web_view_stop_loading(view_);
    } else if (order == "network") {
        webkit_user_content_manager_remove_all_filters(content_.get());
        if (word(0) == "no" && engine_.noNetwork)
            webkit_user_content_manager_add_filter(content_.get(), engine_.noNetwork);
    } else if (order == "fit") {
        fit(whole(0), whole(1), number(2), word(3));
    } else if (order == "shown") {
        isShown_ = true;
        unseenLooks_ = 0;
        setSeen(true);
        draw();
    } else if (order == "scroll") {
        scroll({number(0), number(1)});
    } else if (order == "hold") { // this is what it scrolls from now on
        add({[this, x = number(0), y = number(1)] {
            held_ = {x, y};
            run(
                "hold(" + inPage(x, y) + ')', [](const std::string &) {});
        }});
    } else if (order == "release") {
        add({[this] {
            run(
                "letGo()", [](const std::string &) {});
        }});
    } else if (order == "read") { // from now on it tells what there is to read and to touch
        addScript("hear()", WEBKIT_USER_CONTENT_INJECT_TOP_FRAME);
        run("hear()", [](const std::string &) {});
    } else if (order == "reach") { // with a finger, that may go on to the side
        run(
            "reach(" + inPage(number(0), number(1)) + ')',
            [this, touch = word(2)](const std::string &sides) {
                say("sideways", {touch, beginningOf(sides.c_str(), LongestName)});
            });
    } else if (order == "follow") {
        follow(whole(0));
    } else if (order == "tap") {
        tap(number(0), number(1), whole(2));
    } else if (order == "press") {
        press(static_cast<unsigned>(whole(0)), static_cast<unsigned>(whole(1)));
    } else if (order == "compose") {
        add({[this, text = PageInput::Text{word(0), word(1), static_cast<unsigned>(whole(2))}] {
            PageInput::prepare(input_.get(), text);
        }});
        press(PageInput::Key, 0);
    } else if (order == "edit") { // "Copy", "InsertText" with the text, and the like
        edit(word(0), word(1));
    } else if (order == "copied") { // the player has what was copied, and pastes that from now on
        knownCopies_ = whole(0);
    } else if (order == "leave") { // what is typed is for others
        add({[this] { setFocus(false); }});
    } else if (order == "answer") {
        if (const auto question = questions_.extract(word(0)))
            question.mapped()({words.begin() + 1, words.end()});
    }
}

template <class Function>
void Page::on(gpointer object, const char *signal, Function function) {
    g_signal_connect(object, signal, G_CALLBACK(+function), this);
}

void Page::connect() {
    on(view_, "load-changed",
       [](WebKitWebView *, WebKitLoadEvent event, Page *page) { page->loadChanged(event); });
    on(view_, "load-failed",
       [](WebKitWebView *, WebKitLoadEvent, char *address, GError *error, Page *page) -> gboolean {
           if (g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED))
               page->passedBy(address);
           else if (error->domain != WEBKIT_POLICY_ERROR)
               page->say("failed");
           return TRUE;
       });
    on(
        view_, "load-failed-with-tls-errors",
        [](WebKitWebView *, char *, GTlsCertificate *, GTlsCertificateFlags, Page *page) -> gboolean {
            page->say("failed");
            return TRUE;
        });
    on(
        view_, "web-process-terminated",
        [](WebKitWebView *, WebKitWebProcessTerminationReason, Page *page) { page->ended(); });
    on(view_, "decide-policy",
       [](WebKitWebView *, WebKitPolicyDecision *decision, WebKitPolicyDecisionType type,
          Page *page) -> gboolean { return page->decide(decision, type); });
    on(
        view_, "create",
        [](WebKitWebView *, WebKitNavigationAction *action, Page *page) -> GtkWidget * {
            const auto address = addressOf(action);
            if (address.empty() || address.starts_with("about:"))
                return page->makeWindow();
            page->openWindow(action);
            return nullptr;
        });
    on(
        view_, "script-dialog",
        [](WebKitWebView *, WebKitScriptDialog *dialog, Page *page) -> gboolean {
            return page->askFor(dialog);
        });
    on(view_, "show-option-menu",
       [](WebKitWebView *, WebKitOptionMenu *menu, GdkEvent *, GdkRectangle *, Page *page) -> gboolean {
           return page->offer(menu);
       });
    on(view_, "draw", [](GtkWidget *, cairo_t *cairo, Page *page) -> gboolean {
        page->outdate(cairo);
        return TRUE;
    });
    on(content_.get(), "script-message-received::player",
       [](WebKitUserContentManager *, WebKitJavascriptResult *result, Page *page) {
           auto *message = jsc_value_to_string(webkit_javascript_result_get_js_value(result));
           const auto text = textOf(message);
           const auto blank = text.find(' ');
           page->hearScript(text.substr(0, blank), text.substr(blank + 1));
           g_free(message);
       });
    on(view_, "context-menu",
       [](WebKitWebView *, WebKitContextMenu *, GdkEvent *, WebKitHitTestResult *place,
          Page *page) -> gboolean {
           page->say("menu", {webkit_hit_test_result_context_is_editable(place) ? "editable" : "fixed",
                              webkit_hit_test_result_context_is_selection(place) ? "selected" : ""});
           return TRUE;
       });
    on(view_, "authenticate", [](WebKitWebView *, WebKitAuthenticationRequest *request) -> gboolean {
        webkit_authentication_request_authenticate(request, nullptr); // the server says what it needs
        return TRUE;
    });
    refuseWindows(view_);
}

// All of these would open a window of the desktop.
void Page::refuseWindows(gpointer view) {
    for (const auto *signal :
         {"permission-request", "print", "run-file-chooser", "show-notification", "script-dialog"})
        on(
            view, signal, []() -> gboolean { return TRUE; });
}

void Page::hearScript(const std::string &news, const std::string &text) {
    if (news == "moved")
        moved_ = g_get_monotonic_time();
    else if (news == "incomplete")
        complain(text);
    else if (news == "frame")
        frameMoved(text);
    else if (news == "drawn")
        showAgain();
    else if (news == "heard")
        heardBy(text);
    else if (news == "guest")
        ways_.meetGuest(text);
    else
        say(news, {text});
}

// By the user or for a touch: the engine lets a page copy nothing by itself.
void Page::copied(const std::string &text) {
    copied_ = beginningOf(text.c_str(), LongestCopy);
    say("copied", {copied_, std::to_string(++copies_)});
}

// Where it goes

void Page::load(Way way, const std::string &referrer) {
    const Owned<WebKitURIRequest> request(webkit_uri_request_new(way.address.c_str()));
    if (auto *headers = webkit_uri_request_get_http_headers(request.get()); headers && !referrer.empty())
        soup_message_headers_replace(headers, "Referer", referrer.c_str());
    wanted_ = way.address = textOf(webkit_uri_request_get_uri(request.get())); // as the engine writes it
    ways_.turn();
    ways_.begin(std::move(way));
    watch_.start([&] { webkit_web_view_load_request(view_, request.get()); });
}

void Page::loadChanged(WebKitLoadEvent event) {
    isThere_ |= event == WEBKIT_LOAD_COMMITTED;
    if (event == WEBKIT_LOAD_COMMITTED) {
        forgetSteps(); // they were meant for the former page
        ways_.leave();
        windows_.clear();
        showAgain();
    }
    if (event == WEBKIT_LOAD_STARTED)
        say("started", {load_});
    else if (event == WEBKIT_LOAD_COMMITTED)
        say("arrived", {textOf(webkit_web_view_get_uri(view_))});
    else if (event == WEBKIT_LOAD_FINISHED)
        say("finished");
}

void Page::ended() {
    questions_.clear();
    windows_.clear();
    dialogsSinceTouch_ = 0;
    forgetSteps();
    const auto reason = std::exchange(reason_, {});
    const bool wasInTheWay = std::exchange(isThere_, false) && !wanted_.empty();
    if (wasInTheWay && !reason.empty())
        load({.address = wanted_});
    else
        say("ended", {reason});
}

bool Page::staysInPage(WebKitNavigationAction *action) const {
    const auto address = addressOf(action), page = textOf(webkit_web_view_get_uri(view_));
    const auto part = address.find('#');
    return part != std::string::npos && address.substr(0, part) == page.substr(0, page.find('#')) &&
           webkit_navigation_action_get_navigation_type(action) != WEBKIT_NAVIGATION_TYPE_FORM_SUBMITTED;
}

bool Page::decide(WebKitPolicyDecision *decision, WebKitPolicyDecisionType type) {
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE)
        return decideOnAnswer(WEBKIT_RESPONSE_POLICY_DECISION(decision));
    auto *action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const auto address = addressOf(action);
    if (address == wanted_) {
        wanted_.clear();
        load_ = lastLoad_;
        return false;
    }
    if (type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION) {
        openWindow(action);
        webkit_policy_decision_ignore(decision);
        return true;
    }
    if (address.starts_with("about:") || staysInPage(action))
        return false;
    if (address.size() > LongestAddress && !address.starts_with("data:")) {
        webkit_policy_decision_ignore(decision);
        return true;
    }
    if (webkit_navigation_action_get_mouse_button(action)) // one without scripts has told nothing
        heardBy("");
    const auto way = ways_.wayOf(action);
    if (isOwn(address)) {
        if (way)
            ways_.begin(*way);
        return false;
    }
    // One that is never answered has an end too.
    const std::shared_ptr<WebKitPolicyDecision> kept(WEBKIT_POLICY_DECISION(g_object_ref(decision)),
                                                     [](WebKitPolicyDecision *unanswered) {
                                                         webkit_policy_decision_ignore(unanswered);
                                                         g_object_unref(unanswered);
                                                     });
    askWhetherItMay(address, way, [this, kept, way] {
        if (way)
            ways_.begin(*way);
        if (way && ways_.isPassedBy(*way))
            passedBy(way->address);
        else
            webkit_policy_decision_use(kept.get());
    });
    return true;
}

void Page::heardBy(const std::string &site) {
    if (const auto document = ways_.heardBy(site))
        say("heard", {*document});
}

void Page::askWhetherItMay(const std::string &address, const std::optional<Way> &way,
                           std::function<void()> go) {
    ask(
        "may",
        {!way          ? "page"
         : way->isLink ? "link"
                       : "touch",
         address, way ? way->document : ""},
        [go = std::move(go)](const Words &answer) {
            if (answer.at(0) == "yes")
                go();
        });
}

// There is but one, which goes there once the tap is over: it may have hit a link, too.
void Page::openWindow(WebKitNavigationAction *action) {
    const auto address = addressOf(action);
    const auto way = ways_.wayOf(action);
    if (!way || address.starts_with("about:") || isOwn(address) || address.size() > LongestAddress)
        return;
    auto *headers = webkit_uri_request_get_http_headers(webkit_navigation_action_get_request(action));
    const auto referrer = textOf(headers ? soup_message_headers_get_one(headers, "Referer") : nullptr);
    askWhetherItMay(address, way, [this, way = *way, referrer] {
        add({[this, way, referrer] {
            if (way.isLink || !ways_.isBesideLink(way))
                load(way, referrer);
        }});
    });
}

// Some pages open a window first, and say later where to.
GtkWidget *Page::makeWindow() {
    constexpr std::size_t MostWindows = 5;
    auto *window = webkit_web_view_new_with_related_view(view_);
    windows_.emplace_back(GTK_WIDGET(g_object_ref_sink(window)));
    if (windows_.size() > MostWindows)
        windows_.pop_front();
    on(window, "decide-policy",
       [](WebKitWebView *, WebKitPolicyDecision *decision, WebKitPolicyDecisionType type,
          Page *page) -> gboolean {
           if (type != WEBKIT_POLICY_DECISION_TYPE_RESPONSE)
               page->openWindow(webkit_navigation_policy_decision_get_navigation_action(
                   WEBKIT_NAVIGATION_POLICY_DECISION(decision)));
           webkit_policy_decision_ignore(decision);
           return TRUE;
       });
    refuseWindows(window);
    return window;
}

bool Page::decideOnAnswer(WebKitResponsePolicyDecision *decision) {
    auto *response = webkit_response_policy_decision_get_response(decision);
    const auto way =
        ways_.end(textOf(webkit_uri_request_get_uri(webkit_response_policy_decision_get_request(decision))));
    if (!isSound(response) && !isOffered(response) &&
        webkit_response_policy_decision_is_mime_type_supported(decision))
        return false;
    if (way && (!way->isForPage || webkit_response_policy_decision_is_main_frame_main_resource(decision)))
        reachedFile(way->document, response, webkit_uri_response_get_suggested_filename(response));
    webkit_policy_decision_ignore(WEBKIT_POLICY_DECISION(decision));
    return true;
}

// The page goes elsewhere before there was an answer. It may be a song, which the user still wants.
void Page::passedBy(const std::string &address) {
    if (const auto way = ways_.end(address); way && way->canRepeat && !way->document.empty())
        lookBeside(address, way->document);
}

void Page::lookBeside(const std::string &address, const std::string &document) {
    const Owned<WebKitDownload> download(webkit_web_view_download_uri(view_, address.c_str()));
    note(download.get(), Document, document);
    note(download.get(), MayBePage, "yes");
}

// Several can be on their way, and the page may go on meanwhile.
void Page::downloadBegan(WebKitDownload *download) {
    const auto way = ways_.end(textOf(webkit_uri_request_get_uri(webkit_download_get_request(download))));
    if (!way)
        return;
    note(download, Document, way->document);
    ways_.beginDownload(way->document);
}

void Page::downloadArrived(WebKitDownload *download, const char *name) {
    auto *response = webkit_download_get_response(download);
    const auto *document = noteOf(download, Document);
    const bool isPage =
        noteOf(download, MayBePage) && !isSound(response) && !isOffered(response) &&
        webkit_web_view_can_show_mime_type(view_, webkit_uri_response_get_mime_type(response));
    if (document && !isPage)
        reachedFile(document, response, name);
}

// When its server sends it to another one, the engine gives it up and goes there as if to a page, which we
// hear of sooner or later than of this.
void Page::downloadFailed(WebKitDownload *download, const GError *error) {
    const auto *document = noteOf(download, Document);
    if (!document || noteOf(download, MayBePage) ||
        g_error_matches(error, WEBKIT_DOWNLOAD_ERROR, WEBKIT_DOWNLOAD_ERROR_CANCELLED_BY_USER))
        return;
    auto *request = webkit_download_get_request(download);
    if (!g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED))
        say("failed");
    else if (!ways_.goesOn(document, request))
        lookBeside(textOf(webkit_uri_request_get_uri(request)), document);
}

void Page::reachedFile(const std::string &document, WebKitURIResponse *response, const char *name) {
    say("file", {document, beginningOf(webkit_uri_response_get_uri(response), LongestAddress),
                 beginningOf(name, LongestName)});
}

// What it asks

// A form lacks something. The engine would say so in a window of its own.
void Page::complain(const std::string &text) {
    if (++dialogsSinceTouch_ <= MostDialogs)
        ask(
            "alert", {beginningOf(text.c_str(), LongestText), ""}, [](const Words &) {});
}

bool Page::askFor(WebKitScriptDialog *dialog) {
    const auto type = webkit_script_dialog_get_dialog_type(dialog);
    if (type == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM)
        webkit_script_dialog_confirm_set_confirmed(dialog, TRUE);
    if (type == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM || ++dialogsSinceTouch_ > MostDialogs) {
        if (dialogsSinceTouch_ == EndlessDialogs)
            webkit_web_view_terminate_web_process(view_);
        return true;
    }
    const bool isPrompt = type == WEBKIT_SCRIPT_DIALOG_PROMPT;
    const std::shared_ptr<WebKitScriptDialog> kept(webkit_script_dialog_ref(dialog),
                                                   webkit_script_dialog_unref);
    ask(isPrompt                               ? "prompt"
        : type == WEBKIT_SCRIPT_DIALOG_CONFIRM ? "confirm"
                                               : "alert",
        {beginningOf(webkit_script_dialog_get_message(dialog), LongestText),
         isPrompt ? beginningOf(webkit_script_dialog_prompt_get_default_text(dialog), LongestText) : ""},
        [kept, type](const Words &answer) {
            const bool isYes = answer.at(0) == "yes";
            if (type == WEBKIT_SCRIPT_DIALOG_CONFIRM)
                webkit_script_dialog_confirm_set_confirmed(kept.get(), isYes);
            else if (type == WEBKIT_SCRIPT_DIALOG_PROMPT && isYes)
                webkit_script_dialog_prompt_set_text(kept.get(), answer.at(1).c_str());
            webkit_script_dialog_close(kept.get());
        });
    return true;
}

bool Page::offer(WebKitOptionMenu *menu) {
    Words options;
    for (guint index = 0; index < std::min<guint>(webkit_option_menu_get_n_items(menu), MostOptions);
         ++index) {
        auto *item = webkit_option_menu_get_item(menu, index);
        const bool canBeChosen =
            webkit_option_menu_item_is_enabled(item) && !webkit_option_menu_item_is_group_label(item);
        auto &option = options.emplace_back(1, !canBeChosen                                ? '-'
                                               : webkit_option_menu_item_is_selected(item) ? '*'
                                                                                           : '+');
        option += beginningOf(webkit_option_menu_item_get_label(item), LongestName);
    }
    const std::shared_ptr<WebKitOptionMenu> kept(WEBKIT_OPTION_MENU(g_object_ref(menu)), g_object_unref);
    ask("choose", std::move(options), [kept](const Words &answer) {
        if (answer.at(0) == "yes")
            webkit_option_menu_activate_item(kept.get(), static_cast<guint>(std::stoi(answer.at(1))));
        webkit_option_menu_close(kept.get());
    });
    return true;
}

// Its picture

void Page::fit(int width, int height, double scale, const std::string &memory) {
    pictures_ = {};
    const std::size_t size =
        std::size_t{4} * static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    void *const pixels = mapMemory(memory, 2 * size);
    if (pixels == MAP_FAILED)
        return;
    memory_ = {pixels, [size](void *mapped) { munmap(mapped, 2 * size); }};
    const cairo_rectangle_int_t whole{0, 0, width, height};
    auto *bytes = static_cast<unsigned char *>(pixels);
    for (auto &picture : pictures_) {
        picture.surface.reset(
            cairo_image_surface_create_for_data(bytes, CAIRO_FORMAT_RGB24, width, height, 4 * width));
        picture.outdated.reset(cairo_region_create_rectangle(&whole));
        bytes += size;
    }
    next_ = 0;
    isShown_ = true;
    webkit_web_view_set_zoom_level(view_, scale);
    gtk_window_set_default_size(GTK_WINDOW(window_), width, height);
    gtk_window_resize(GTK_WINDOW(window_), width, height);
    gtk_widget_show(window_);
    gtk_widget_queue_draw(window_);
}

// What nobody sees doesn't move, and its scripts run but once a second. The engine forgets what it has drawn
// of it: until it has that again, the player goes on with the last picture.
void Page::setSeen(bool isSeen) {
    if (!memory_ || isSeen == static_cast<bool>(gtk_widget_get_visible(window_)))
        return;
    gtk_widget_set_visible(window_, isSeen);
    isBlank_ = isThere_;
    if (isSeen)
        run("requestAnimationFrame(() => requestAnimationFrame(() => tell('drawn', '')))",
            [](const std::string &) {});
}

void Page::showAgain() {
    isBlank_ = false;
    draw();
}

void Page::outdate(cairo_t *cairo) {
    GdkRectangle area;
    if (!gdk_cairo_get_clip_rectangle(cairo, &area))
        return;
    for (const auto &picture : pictures_)
        if (picture.outdated)
            cairo_region_union_rectangle(picture.outdated.get(), &area);
    draw();
}

// Only when the last picture is shown: a slow player slows the page, and not itself.
void Page::draw() {
    const auto &[surface, outdated] = pictures_.at(next_);
    if (isBlank_ || !isShown_ || !surface || cairo_region_is_empty(outdated.get()))
        return;
    auto *cairo = cairo_create(surface.get());
    gdk_cairo_region(cairo, outdated.get());
    cairo_clip(cairo);
    cairo_set_source_rgb(cairo, 1, 1, 1); // where the engine has nothing yet
    cairo_paint(cairo);
    GTK_WIDGET_GET_CLASS(view_)->draw(GTK_WIDGET(view_), cairo);
    cairo_destroy(cairo);
    cairo_surface_flush(surface.get());
    cairo_region_subtract(outdated.get(), outdated.get());
    isShown_ = false;
    say("picture", {std::to_string(next_), std::to_string(cairo_image_surface_get_width(surface.get())),
                    std::to_string(cairo_image_surface_get_height(surface.get()))});
    next_ = 1 - next_;
}

// What the player does to it

void Page::addScript(const char *text, WebKitUserContentInjectedFrames frames) {
    auto *script = webkit_user_script_new_for_world(text, frames, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START,
                                                    PageWorld, nullptr, nullptr);
    webkit_user_content_manager_add_script(content_.get(), script);
    webkit_user_script_unref(script);
}

// A place in the picture, as scripts know it.
std::string Page::inPage(double x, double y) const {
    const double zoom = webkit_web_view_get_zoom_level(view_);
    return wordOf(x / zoom) + ',' + wordOf(y / zoom);
}

// Waits for what it promises, too.
void Page::run(const std::string &script, std::function<void(const std::string &answer)> then) {
    using Then = decltype(then);
    webkit_web_view_call_async_javascript_function(
        view_, ("return " + script).c_str(), -1, nullptr, PageWorld, nullptr, life_.get(),
        [](GObject *view, GAsyncResult *result, gpointer data) {
            const std::unique_ptr<Then> next(static_cast<Then *>(data));
            GError *error = nullptr;
            const Owned<JSCValue> value(
                webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, &error));
            const bool isOver = g_error_matches(error, G_IO_ERROR, G_IO_ERROR_CANCELLED); // the page is gone
            g_clear_error(&error);
            char *answer = value ? jsc_value_to_string(value.get()) : nullptr;
            if (!isOver)
                (*next)(textOf(answer));
            g_free(answer);
        },
        new Then(std::move(then)));
}

void Page::look() {
    if (!isShown_ && ++unseenLooks_ > 1)
        setSeen(false);
    const bool isInTheWay = isThere_ && !wanted_.empty();
    reason_ = watch_.faultOf(!isAsked_    ? PageWatch::Page::Answers
                             : isInTheWay ? PageWatch::Page::IsInTheWay
                                          : PageWatch::Page::IsSilent);
    if (!reason_.empty())
        return webkit_web_view_terminate_web_process(view_);
    if (!std::exchange(isAsked_, true))
        run("0", [this](const std::string &) { isAsked_ = false; });
}

// Keys, taps, texts and scripts each have a way of their own through the engine, and on a busy page one would
// overtake the other. So each step waits until the page has taken the last.
void Page::add(Step step) {
    steps_.push_back(std::move(step));
    takeNext();
}

// Nor does the former page answer any more.
void Page::forgetSteps() {
    g_cancellable_cancel(life_.get());
    life_.reset(g_cancellable_new());
    steps_.clear();
    isTaking_ = isAsked_ = false;
}

void Page::takeNext() {
    if (isTaking_ || steps_.empty())
        return;
    isTaking_ = true;
    const auto script = steps_.front().scroll ? "placeOfHeld(" + inPage(held_[0], held_[1]) + ')' : "0";
    run(script, [this](const std::string &answer) {
        isTaking_ = false;
        if (steps_.empty())
            return; // there is another page
        const auto step = std::move(steps_.front());
        steps_.pop_front();
        const double zoom = webkit_web_view_get_zoom_level(view_);
        if (const auto place = numbersOf(answer); step.scroll && place.size() == 2)
            held_ = {place[0] * zoom, place[1] * zoom};
        step.take();
        if (step.scroll)
            lookWhetherItMoved();
        takeNext();
    });
}

void Page::lookWhetherItMoved() {
    const auto now = g_get_monotonic_time();
    if (now - std::exchange(scrolled_, now) > ScrollPause)
        moved_ = now; // the first one is on its way
    else if (now - moved_ > ScrollPause)
        say("still");
}

// A slow page takes several at once.
void Page::scroll(Scroll by) {
    if (!steps_.empty() && steps_.back().scroll) {
        by.right += steps_.back().scroll->right;
        by.down += steps_.back().scroll->down;
        steps_.pop_back();
    }
    add({[this, by] { turnWheel(by); }, by});
}

// The engine finds what lies there and can move: a part of the page, a frame or the page itself.
void Page::turnWheel(const Scroll &by) {
    auto *event = gdk_event_new(GDK_SCROLL);
    auto &scroll = event->scroll;
    scroll.time = static_cast<guint32>(g_get_monotonic_time() / 1000);
    scroll.x = scroll.x_root = held_[0];
    scroll.y = scroll.y_root = held_[1];
    scroll.direction = GDK_SCROLL_SMOOTH;
    scroll.delta_x = notchesOf(by.right, gtk_widget_get_allocated_width(GTK_WIDGET(view_)));
    scroll.delta_y = notchesOf(by.down, gtk_widget_get_allocated_height(GTK_WIDGET(view_)));
    send(event, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
}

// Wherever it has gone meanwhile.
void Page::follow(int link) {
    const auto tapThere = [this](const std::string &answer) {
        const auto place = numbersOf(answer);
        const double zoom = webkit_web_view_get_zoom_level(view_);
        if (place.size() == 2)
            tap(place[0] * zoom, place[1] * zoom, 1);
    };
    add({[this, link, tapThere] { run("placeOf(" + std::to_string(link) + ')', tapThere); }});
}

void Page::send(GdkEvent *event, GdkDevice *device) {
    if (event->type != GDK_BUTTON_RELEASE && event->type != GDK_KEY_RELEASE && event->type != GDK_SCROLL) {
        touched_ = g_get_monotonic_time();
        dialogsSinceTouch_ = 0;
    }
    if (isTap(*event) && !(cursor_ && event->type == GDK_KEY_PRESS && event->key.keyval == GDK_KEY_space))
        ways_.tap();
    if (auto *window = gtk_widget_get_window(GTK_WIDGET(view_))) {
        event->any.window = GDK_WINDOW(g_object_ref(window));
        gdk_event_set_device(event, device);
        gtk_widget_event(GTK_WIDGET(view_), event);
    }
    gdk_event_free(event);
}

// A window that nobody sees gets no focus by itself, and a page without it shows no cursor.
void Page::setFocus(bool has) {
    if (has)
        gtk_widget_grab_focus(GTK_WIDGET(view_));
    if (has == gtk_widget_has_focus(GTK_WIDGET(view_)))
        return;
    auto *event = gdk_event_new(GDK_FOCUS_CHANGE);
    event->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(GTK_WIDGET(view_))));
    event->focus_change.in = has;
    gtk_widget_send_focus_change(GTK_WIDGET(view_), event);
    gdk_event_free(event);
}

void Page::tap(double x, double y, int count) {
    constexpr GdkEventType Presses[] = {GDK_BUTTON_PRESS, GDK_2BUTTON_PRESS, GDK_3BUTTON_PRESS};
    for (const auto type : {Presses[(std::max(count, 1) - 1) % 3], GDK_BUTTON_RELEASE})
        add({[this, x, y, count, type] {
            setFocus(true);
            auto *event = gdk_event_new(type);
            auto &button = event->button;
            button.time = static_cast<guint32>(g_get_monotonic_time() / 1000);
            button.x = button.x_root = x;
            button.y = button.y_root = y;
            button.button = count < 0 ? GDK_BUTTON_SECONDARY : GDK_BUTTON_PRIMARY;
            button.state = type != GDK_BUTTON_RELEASE ? 0 : count < 0 ? GDK_BUTTON3_MASK : GDK_BUTTON1_MASK;
            send(event, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
        }});
}

void Page::press(unsigned key, unsigned modifiers) {
    for (const auto type : {GDK_KEY_PRESS, GDK_KEY_RELEASE})
        add({[this, key, modifiers, type] {
            auto *display = gdk_display_get_default();
            GdkKeymapKey *keys = nullptr;
            int count = 0;
            gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(display), key, &keys, &count);
            auto *event = gdk_event_new(type);
            event->key.time = static_cast<guint32>(g_get_monotonic_time() / 1000);
            event->key.keyval = key;
            event->key.state = modifiers;
            event->key.hardware_keycode = count ? static_cast<guint16>(keys[0].keycode) : 0;
            g_free(keys);
            send(event, gdk_seat_get_keyboard(gdk_display_get_default_seat(display)));
        }});
}

void Page::edit(const std::string &command, const std::string &text) {
    add({[this, command, text, known = knownCopies_] {
        touched_ = g_get_monotonic_time();
        const bool isNewer = command == "InsertText" && known < copies_;
        webkit_web_view_execute_editing_command_with_argument(view_, command.c_str(),
                                                              (isNewer ? copied_ : text).c_str());
    }});
}

// The engine counts from where the frame's text begins, however far it is scrolled.
void Page::cursorMoved(const GdkRectangle &place, bool isSecret) {
    cursor_ = place;
    say("cursor", {wordOf(place.x + frame_[0]), wordOf(place.y + frame_[1]), std::to_string(place.width),
                   std::to_string(place.height), isSecret ? "secret" : ""});
    isSecret_ = isSecret;
}

void Page::editingEnded() {
    cursor_.reset();
    say("cursor");
}

void Page::frameMoved(const std::string &place) {
    const auto points = numbersOf(place); // the same in the picture and in the text
    if (points.size() != 4)
        return;
    const double zoom = webkit_web_view_get_zoom_level(view_);
    frame_ = {points[0] - points[2] * zoom, points[1] - points[3] * zoom};
    if (cursor_)
        cursorMoved(GdkRectangle(*cursor_), isSecret_);
}
