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

// After a fault of the engine, which it may be the cause of.
bool mayTryAgain(PageWays::Way &way) {
    constexpr int MostTries = 3;
    return way.canRepeat && ++way.tries < MostTries;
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

void PageNavigation::load(Way way, const std::string &referrer) {
    const Owned<WebKitURIRequest> request(webkit_uri_request_new(way.address.c_str()));
    if (auto *headers = webkit_uri_request_get_http_headers(request.get()); headers && !referrer.empty())
        soup_message_headers_replace(headers, "Referer", referrer.c_str());
    wanted_ = way.address = textOf(webkit_uri_request_get_uri(request.get())); // as the engine writes it
    ways_.begin(std::move(way));
    watch_.start([&] { webkit_web_view_load_request(view_.web(), request.get()); });
}

void PageNavigation::loadChanged(WebKitLoadEvent event) {
    if (event == WEBKIT_LOAD_STARTED) {
        view_.say("started", {load_});
    } else if (event == WEBKIT_LOAD_COMMITTED) {
        lookForForgotten(true);
        ways_.leave();
        windows_.clear();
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
    return part != std::string::npos && address.substr(0, part) == page.substr(0, page.find('#')) &&
           webkit_navigation_action_get_navigation_type(action) != WEBKIT_NAVIGATION_TYPE_FORM_SUBMITTED;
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
        webkit_policy_decision_use(kept.get());
    });
    return true;
}

void PageNavigation::heardBy(const std::string &site) {
    if (const auto document = ways_.heardBy(site))
        view_.say("heard", {*document});
}

void PageNavigation::askWhetherItMay(const std::string &address, const std::optional<Way> &way,
                                     std::function<void()> go) {
    questions_.ask(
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

GtkWidget *PageNavigation::create(WebKitNavigationAction *action) {
    const auto address = addressOf(action);
    if (address.empty() || address.starts_with("about:"))
        return makeWindow();
    openWindow(action);
    return nullptr;
}

// There is but one, which goes there once the tap is over: it may have hit a link, too.
void PageNavigation::openWindow(WebKitNavigationAction *action) {
    const auto address = addressOf(action);
    const auto way = ways_.wayOf(action);
    if (!way || address.starts_with("about:") || isOwn(address) || address.size() > LongestAddress)
        return;
    auto *headers = webkit_uri_request_get_http_headers(webkit_navigation_action_get_request(action));
    const auto referrer = textOf(headers ? soup_message_headers_get_one(headers, "Referer") : nullptr);
    askWhetherItMay(address, way, [this, way = *way, referrer] {
        hand_.add([this, way, referrer] {
            if (way.isLink || !ways_.isBesideLink(way))
                load(way, referrer);
        });
    });
}

// Some pages open a window first, and say later where to.
GtkWidget *PageNavigation::makeWindow() {
    constexpr std::size_t MostWindows = 5;
    auto *window = webkit_web_view_new_with_related_view(view_.web());
    windows_.emplace_back(GTK_WIDGET(g_object_ref_sink(window)));
    if (windows_.size() > MostWindows)
        windows_.pop_front();
    on(window, "decide-policy", this,
       [](WebKitWebView *, WebKitPolicyDecision *decision, WebKitPolicyDecisionType type,
          PageNavigation *page) -> gboolean {
           if (type != WEBKIT_POLICY_DECISION_TYPE_RESPONSE)
               page->openWindow(webkit_navigation_policy_decision_get_navigation_action(
                   WEBKIT_NAVIGATION_POLICY_DECISION(decision)));
           webkit_policy_decision_ignore(decision);
           return TRUE;
       });
    PageView::refuseWindows(window);
    return window;
}

bool PageNavigation::decideOnAnswer(WebKitResponsePolicyDecision *decision) {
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
void PageNavigation::passedBy(const std::string &address) {
    auto way = ways_.end(address);
    if (!way)
        ways_.interrupt(address);
    else
        lookBeside(std::move(*way));
}

void PageNavigation::lookForForgotten(bool isLeaving) {
    bool isLate = !isLeaving && ways_.look();
    for (auto &download : downloads_)
        isLate |= download.way.look();
    // Some engines leave a request alone when one to the same server is given up, until they get another one,
    // and may do so again where it is sent on. This one leads nowhere.
    if (isLate)
        const Owned<WebKitDownload> nudge(webkit_web_view_download_uri(view_.web(), "http://127.0.0.1:2/"));
    for (const auto &address : ways_.forgotten(isLeaving))
        passedBy(address);
}

bool PageNavigation::repeat(const std::string &address) {
    auto way = ways_.end(address);
    if (!way || !mayTryAgain(*way))
        return false;
    load(std::move(*way));
    return true;
}

void PageNavigation::lookForLost() {
    while (watch_.hasLostNetwork()) // what is asked for starts the next process, which may end as well
        for (auto &[engines, way, mayBePage] : std::exchange(downloads_, {}))
            if (mayTryAgain(way))
                lookBeside(std::move(way), mayBePage);
            else
                view_.say("failed");
}

void PageNavigation::lookBeside(Way way, bool mayBePage) {
    if (!way.canRepeat || way.document.empty())
        return;
    Owned<WebKitDownload> download(webkit_web_view_download_uri(view_.web(), way.address.c_str()));
    way.looks = 0;
    downloads_.push_back({std::move(download), std::move(way), mayBePage});
}

// Several can be on their way, and the page may go on meanwhile.
void PageNavigation::downloadBegan(WebKitDownload *download) {
    if (std::ranges::count(downloads_, download, &Download::get))
        return;
    const auto way = ways_.end(textOf(webkit_uri_request_get_uri(webkit_download_get_request(download))));
    if (!way)
        return;
    ways_.beginDownload(way->document);
    downloads_.push_back({Owned<WebKitDownload>(WEBKIT_DOWNLOAD(g_object_ref(download))), *way});
}

std::optional<PageNavigation::Download> PageNavigation::end(WebKitDownload *download) {
    const auto found = std::ranges::find(downloads_, download, &Download::get);
    if (found == downloads_.end())
        return {};
    auto ended = std::move(*found);
    downloads_.erase(found);
    return ended;
}

void PageNavigation::downloadArrived(WebKitDownload *download, const char *name) {
    auto *response = webkit_download_get_response(download);
    const auto ended = end(download);
    if (!ended ||
        (ended->mayBePage && !isSound(response) && !isOffered(response) &&
         webkit_web_view_can_show_mime_type(view_.web(), webkit_uri_response_get_mime_type(response))))
        return;
    reachedFile(ended->way.document, response, name);
}

// When its server sends it to another one, the engine gives it up and goes there as if to a page, which we
// hear of sooner or later than of this.
void PageNavigation::downloadFailed(WebKitDownload *download, const GError *error) {
    auto ended = end(download);
    if (!ended || ended->mayBePage)
        return;
    if (!g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED))
        view_.say("failed");
    else if (!ways_.goesOn(ended->way.document, webkit_download_get_request(download)))
        lookBeside(std::move(ended->way));
}

void PageNavigation::reachedFile(const std::string &document, WebKitURIResponse *response, const char *name) {
    view_.say("file", {document, beginningOf(webkit_uri_response_get_uri(response), LongestAddress),
                       beginningOf(name, LongestName), textOf(webkit_uri_response_get_mime_type(response))});
}
