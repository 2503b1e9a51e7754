#include "web/PageNavigation.h"

#include "web/Texts.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int LongestName = 200; // letters
constexpr std::size_t LongestAddress = 50000;

std::string addressOf(WebKitNavigationAction *action) {
    return textOf(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)));
}

// Made by the page itself.
bool isOwn(const std::string &address) {
    return address.starts_with("data:") || address.starts_with("blob:");
}

bool isWeb(const std::string &address) {
    return address.starts_with("http:") || address.starts_with("https:");
}

// The engine would play a sound, and show much that is offered.
bool isFile(WebKitURIResponse *response) {
    auto *headers = webkit_uri_response_get_http_headers(response);
    const auto type = textOf(webkit_uri_response_get_mime_type(response)),
               offer =
                   textOf(headers ? soup_message_headers_get_one(headers, "Content-Disposition") : nullptr);
    return type.starts_with("audio/") || type.starts_with("video/") || offer.starts_with("attachment");
}

Owned<WebKitURIRequest> requestOf(const PageWays::Way &way) {
    Owned<WebKitURIRequest> request(webkit_uri_request_new(way.address.c_str()));
    auto *headers = webkit_uri_request_get_http_headers(request.get());
    if (headers && way.document.empty()) // the player asks for what is there now
        soup_message_headers_replace(headers, "Cache-Control", "no-cache");
    if (headers && !way.referrer.empty())
        soup_message_headers_replace(headers, "Referer", way.referrer.c_str());
    return request;
}

// One that is never answered has an end, too.
std::shared_ptr<WebKitPolicyDecision> keep(WebKitPolicyDecision *decision) {
    return {WEBKIT_POLICY_DECISION(g_object_ref(decision)),
            [](WebKitPolicyDecision *unanswered) {
                webkit_policy_decision_ignore(unanswered);
                g_object_unref(unanswered);
            }};
}

bool isRepeatable(WebKitNavigationAction *action) {
    return textOf(webkit_uri_request_get_http_method(webkit_navigation_action_get_request(action))) == "GET";
}

} // namespace

void PageNavigation::go(const std::string &address, const std::string &number) {
    lastLoad_ = number;
    ways_.stop();
    load({.address = address});
}

void PageNavigation::stop() {
    ways_.stop();
    webkit_web_view_stop_loading(view_.web());
}

void PageNavigation::setRules(const Words &rules) {
    followsLinks_ = rules.at(0) == "links";
    songs_ = {rules.begin() + 1, rules.end()};
}

void PageNavigation::load(Way way) {
    const auto request = requestOf(way);
    wanted_ = way.address = textOf(webkit_uri_request_get_uri(request.get())); // as the engine writes it
    ways_.begin(std::move(way));
    watch_.start([&] { webkit_web_view_load_request(view_.web(), request.get()); });
}

void PageNavigation::loadChanged(WebKitLoadEvent event) {
    if (event == WEBKIT_LOAD_STARTED) {
        view_.say("started", {load_});
    } else if (event == WEBKIT_LOAD_COMMITTED) {
        for (auto &way : ways_.end([](const Way &other) { return !other.beside && other.file.empty(); }))
            if (way.begun && way.canRepeat)
                lookBeside(std::move(way));
        ways_.leave();
        std::erase_if(windows_, [this](const auto &window) { return !ways_.find(window.get()); });
        auto *page = webkit_web_view_get_main_resource(view_.web()); // the view may name the next one already
        const auto address = textOf(page ? webkit_web_resource_get_uri(page) : nullptr);
        view_.say("arrived", {address, siteNameOf(address)});
    } else if (event == WEBKIT_LOAD_FINISHED) {
        view_.say("finished");
    }
}

void PageNavigation::ended(const std::string &reason) {
    windows_.clear();
    const bool wasInTheWay = isInTheWay();
    view_.isThere = false;
    if (wasInTheWay && !reason.empty())
        load({.address = wanted_});
    else
        view_.say("ended", {reason});
}

bool PageNavigation::staysInPage(WebKitNavigationAction *action) const {
    const auto address = addressOf(action), page = textOf(webkit_web_view_get_uri(view_.web()));
    const auto part = address.find('#');
    return part != std::string::npos && !webkit_navigation_action_is_redirect(action) &&
           address.substr(0, part) == page.substr(0, page.find('#')) &&
           webkit_navigation_action_get_navigation_type(action) != WEBKIT_NAVIGATION_TYPE_FORM_SUBMITTED;
}

bool PageNavigation::isNamedSong(const std::string &address) const {
    const auto path = address.substr(0, address.find_first_of("?#"));
    const auto name = path.substr(path.rfind('/') + 1), server = path.substr(0, path.rfind('/'));
    char *ending = g_ascii_strdown(name.substr(name.rfind('.') + 1).c_str(), -1);
    const bool isSong = isWeb(address) && !server.ends_with('/') && songs_.contains(ending);
    g_free(ending);
    return isSong;
}

bool PageNavigation::decide(WebKitPolicyDecision *decision, WebKitPolicyDecisionType type) {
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
        const bool isOurs = isRepeatable(action);
        if (isOurs) {
            openWindow(action);
            webkit_policy_decision_ignore(decision);
        }
        return isOurs;
    }
    if (address.starts_with("about:") || staysInPage(action))
        return false;
    if (webkit_navigation_action_get_mouse_button(action)) // one without scripts has told nothing
        ways_.heardBy("");
    auto way = ways_.nextWay(action);
    if (!allow(address, way)) {
        webkit_policy_decision_ignore(decision);
    } else if (way && way->file.empty() && way->canRepeat) { // once it is known what the last tap asks for
        way->showPage = [kept = keep(decision)] { webkit_policy_decision_use(kept.get()); };
        hand_.addFirst([this, way = std::move(*way)]() mutable {
            if (ways_.asksForOthers(way))
                return lookBeside(std::move(way));
            way.showPage();
            way.showPage = {};
            ways_.begin(std::move(way));
        });
    } else {
        (way && !way->file.empty() ? webkit_policy_decision_download : webkit_policy_decision_use)(decision);
        if (way)
            ways_.begin(std::move(*way));
    }
    return true;
}

bool PageNavigation::allow(const std::string &address, std::optional<Way> &way) {
    if (isOwn(address))
        return true;
    if (isNamedSong(address)) {
        const bool isWanted = way && ways_.takeFile(*way);
        if (isWanted)
            way->file = offer(address);
        return isWanted && view_.mayUseNetwork();
    }
    if (!isWeb(address) && way)
        view_.say("leaves", {address, way->isLink ? "link" : ""});
    if (!isWeb(address) || address.size() > LongestAddress || (way && way->isLink && !followsLinks_))
        return false;
    if (!view_.mayUseNetwork() && way)
        view_.say("refused", {address});
    return view_.mayUseNetwork();
}

GtkWidget *PageNavigation::create(WebKitNavigationAction *action) {
    const auto address = addressOf(action);
    if (address.empty() || address.starts_with("about:"))
        return makeWindow(); // some pages say later where to
    if (isRepeatable(action)) {
        openWindow(action);
        return nullptr;
    }
    auto way = ways_.nextWay(action);
    auto *window = way && allow(address, way) ? makeWindow() : nullptr;
    if (window) {
        way->beside = window;
        way->showPage = [this, way = *way] { load(way); };
        ways_.begin(*way);
    }
    return window;
}

// There is but one, which goes there once the tap is over: it may have hit a link, too.
void PageNavigation::openWindow(WebKitNavigationAction *action, bool isLate) {
    const auto address = addressOf(action);
    auto way = ways_.nextWay(action);
    if (!way || address.starts_with("about:") || isOwn(address))
        return;
    way->showPage = [this, way = *way] { load(way); };
    hand_.addFirst([this, way, isLate]() mutable {
        if ((!way->isLink && !isLate && ways_.hasHitLink()) || !allow(way->address, way))
            return;
        if (!way->file.empty() || ways_.asksForOthers(*way))
            lookBeside(std::move(*way));
        else
            way->showPage();
    });
}

// Nobody sees it.
GtkWidget *PageNavigation::makeWindow() {
    constexpr std::size_t MostWindows = 50;
    auto *window = webkit_web_view_new_with_related_view(view_.web());
    windows_.emplace_back(GTK_WIDGET(g_object_ref_sink(window)));
    if (windows_.size() > MostWindows)
        windows_.pop_front();
    on(window, "decide-policy", this,
       [](WebKitWebView *shown, WebKitPolicyDecision *decision, WebKitPolicyDecisionType type,
          PageNavigation *page) -> gboolean { return page->decideInWindow(shown, decision, type); });
    PageView::refuseWindows(window);
    return window;
}

bool PageNavigation::hasWindow(gconstpointer view) const {
    return std::ranges::count(windows_, view, &Owned<GtkWidget>::get) > 0;
}

bool PageNavigation::decideInWindow(WebKitWebView *window, WebKitPolicyDecision *decision,
                                    WebKitPolicyDecisionType type) {
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE)
        return decideOnAnswer(WEBKIT_RESPONSE_POLICY_DECISION(decision), window);
    if (const auto *way = ways_.find(window)) {
        (way->file.empty() ? webkit_policy_decision_use : webkit_policy_decision_download)(decision);
    } else {
        openWindow(webkit_navigation_policy_decision_get_navigation_action(
                       WEBKIT_NAVIGATION_POLICY_DECISION(decision)),
                   true);
        webkit_policy_decision_ignore(decision);
    }
    return true;
}

bool PageNavigation::decideOnAnswer(WebKitResponsePolicyDecision *decision, gconstpointer window) {
    const auto address =
        textOf(webkit_uri_request_get_uri(webkit_response_policy_decision_get_request(decision)));
    auto way = window ? ways_.end(window) : ways_.end(address);
    hand_.goOn();
    auto *response = webkit_response_policy_decision_get_response(decision);
    if (webkit_response_policy_decision_is_mime_type_supported(decision) && !isFile(response)) {
        if (window && way && way->showPage)
            way->showPage();
        if (window)
            webkit_policy_decision_ignore(WEBKIT_POLICY_DECISION(decision));
        else if (hand_.isWaiting()) // what the user has tapped meanwhile may lead elsewhere
            hand_.add(
                [kept = keep(WEBKIT_POLICY_DECISION(decision))] { webkit_policy_decision_use(kept.get()); });
        else
            return false;
        return true;
    }
    const bool isWanted =
        way &&
        (!way->isForPage ||
         (!window && webkit_response_policy_decision_is_main_frame_main_resource(decision))) &&
        ways_.takeFile(*way);
    if (isWanted) {
        way->address = address;
        way->beside = nullptr;
        way->file = offer(beginningOf(webkit_uri_response_get_uri(response), LongestAddress),
                          webkit_uri_response_get_suggested_filename(response),
                          textOf(webkit_uri_response_get_mime_type(response)));
        ways_.begin(std::move(*way));
    }
    (isWanted ? webkit_policy_decision_download
              : webkit_policy_decision_ignore)(WEBKIT_POLICY_DECISION(decision));
    return true;
}

void PageNavigation::loadFailed(const std::string &address, const GError *error) {
    const bool isFaultOfEngine = textOf(g_quark_to_string(error->domain)) == "WebKitErrorDomain";
    const bool isGivenUp =
        error->domain == WEBKIT_POLICY_ERROR || // so it calls what a next tap has ended, too
        g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
    auto way = ways_.end(address);
    if (way && isFaultOfEngine) {
        askAgain(std::move(*way));
    } else if (!isGivenUp) {
        view_.say("failed");
    } else if (way && way->canRepeat && !way->document.empty()) {
        way->isForPage = false;      // it was the page itself that went there
        lookBeside(std::move(*way)); // for a song, which the user still wants
    }
    hand_.goOn();
}

// The engine, also in 2.52, tells nobody when the page has turned elsewhere before it heard that it may go.
void PageNavigation::look() {
    const auto longAgo = g_get_monotonic_time() - G_USEC_PER_SEC;
    for (auto &way : ways_.end([=](const Way &other) {
             return !other.beside && !other.isAsked && other.canRepeat && other.begun &&
                    other.begun < longAgo;
         }))
        lookBeside(std::move(way));
    hand_.goOn();
}

void PageNavigation::loseNetwork() {
    for (auto &way : ways_.end([](const Way &other) { return other.beside; }))
        askAgain(std::move(way));
}

// It may itself be the cause of the engine's fault.
void PageNavigation::askAgain(Way way) {
    constexpr int MostTries = 3;
    if (!way.canRepeat || ++way.tries == MostTries)
        view_.say("failed");
    else if (way.beside)
        lookBeside(std::move(way));
    else
        load(std::move(way));
}

void PageNavigation::lookBeside(Way way) {
    const auto address = way.address;
    way.isAsked = true;
    if (isOwn(address)) { // which only its page can take
        ways_.begin(std::move(way));
        return g_object_unref(webkit_web_view_download_uri(view_.web(), address.c_str()));
    }
    auto *window = makeWindow();
    const auto request = requestOf(way);
    way.beside = window;
    ways_.begin(std::move(way));
    webkit_web_view_load_request(WEBKIT_WEB_VIEW(window), request.get());
}

std::string PageNavigation::offer(const std::string &address, const char *name, const std::string &type) {
    static int count = 0;
    const auto number = std::to_string(--count); // pages have those above
    auto &engine = view_.engine();
    if (view_.mayUseNetwork())
        engine.files[number] = std::make_unique<PageFile>(number, engine.folder);
    char *unique = g_uuid_string_random();
    view_.say("file", {number, address.starts_with("data:") ? "data:," + std::string(unique) : address,
                       beginningOf(name, LongestName), type});
    g_free(unique);
    return number;
}

bool PageNavigation::downloadBegan(WebKitDownload *download) {
    const auto address = textOf(webkit_uri_request_get_uri(webkit_download_get_request(download)));
    auto way = ways_.end(address, true);
    if (!way)
        way = ways_.end(webkit_download_get_web_view(download));
    if (!way)
        way = ways_.end(address);
    if (way && way->file.empty()) { // its server says what it is
        way->beside = download;
        ways_.begin(std::move(*way));
        return false;
    }
    auto &files = view_.engine().files;
    const auto file = way ? files.find(way->file) : files.end();
    if (file != files.end())
        file->second->begin(download);
    return file != files.end();
}

bool PageNavigation::downloadArrived(WebKitDownload *download, const char *name) {
    const auto way = ways_.end(download);
    auto *response = webkit_download_get_response(download);
    if (!way || !ways_.takeFile(*way))
        return false;
    const auto number = offer(beginningOf(webkit_uri_response_get_uri(response), LongestAddress), name,
                              textOf(webkit_uri_response_get_mime_type(response)));
    auto &file = *view_.engine().files.at(number);
    file.begin(download);
    file.arrive();
    return true;
}

// When its server sends it to another one, the engine gives it up and goes there as if to a page.
void PageNavigation::downloadFailed(WebKitDownload *download, const GError *error) {
    const auto way = ways_.end(download);
    if (g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED))
        hand_.addFirst([] {}); // which the next tap leaves time for
    else if (way)
        view_.say("failed");
}
