#include "web/PageNavigation.h"

#include "web/Texts.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::size_t LongestAddress = 50000;

std::string addressOf(WebKitURIRequest *request) {
    return textOf(webkit_uri_request_get_uri(request));
}

std::string referrerOf(WebKitURIRequest *request) {
    return textOf(webkit_uri_request_get_http_headers(request), "Referer");
}

std::shared_ptr<WebKitURIRequest> keep(WebKitURIRequest *request) {
    return {WEBKIT_URI_REQUEST(g_object_ref(request)), g_object_unref};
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
    const auto type = textOf(webkit_uri_response_get_mime_type(response));
    return type.starts_with("audio/") || type.starts_with("video/") ||
           textOf(webkit_uri_response_get_http_headers(response), "Content-Disposition")
               .starts_with("attachment");
}

} // namespace

void PageNavigation::go(const std::string &address, const std::string &number) {
    const Owned<WebKitURIRequest> request(webkit_uri_request_new(address.c_str()));
    if (auto *headers = webkit_uri_request_get_http_headers(request.get()))
        soup_message_headers_replace(headers, "Cache-Control", "no-cache");
    load_ = number;
    wanted_ = address;
    load(request.get());
}

void PageNavigation::stop() {
    wanted_.clear();
    webkit_web_view_stop_loading(view_.web());
}

void PageNavigation::fail() {
    wanted_.clear();
    view_.say("failed");
}

void PageNavigation::ended(const std::string &reason) {
    if (isInTheWay() && !reason.empty())
        go(std::string(wanted_), load_);
    else
        view_.say("ended", {reason});
}

void PageNavigation::load(WebKitURIRequest *request) {
    watch_.start([&] { webkit_web_view_load_request(view_.web(), request); });
}

bool PageNavigation::isAwaited() const {
    const auto isOurs = [&](const auto &file) { return file.second->isAwaitedBy(view_.number()); };
    return hand_.hasTap() || std::ranges::any_of(view_.engine().files, isOurs);
}

void PageNavigation::setRules(const Words &rules) {
    followsLinks_ = rules.at(0) == "links";
    songs_ = {rules.begin() + 1, rules.end()};
}

void PageNavigation::loadChanged(WebKitLoadEvent event) {
    if (event != WEBKIT_LOAD_REDIRECTED)
        leavesSince_ = event == WEBKIT_LOAD_STARTED ? g_get_monotonic_time() : 0;
    if (event == WEBKIT_LOAD_STARTED) {
        view_.say("started", {load_});
    } else if (event == WEBKIT_LOAD_COMMITTED) {
        wanted_.clear();
        asked_.clear();
        isDoubled_ = false;
        windows_.clear();
        opened_.clear();
        heardBy_.clear();
        auto *page = webkit_web_view_get_main_resource(view_.web()); // the view may name the next one already
        view_.address = textOf(page ? webkit_web_resource_get_uri(page) : nullptr);
        view_.say("arrived", {view_.address, siteNameOf(view_.address)});
    } else if (event == WEBKIT_LOAD_FINISHED) {
        view_.say("finished");
    }
}

// What others have left of their taps isn't for it.
void PageNavigation::heardBy(const std::string &document) {
    if (std::exchange(heardBy_, document) != document)
        hand_.keepLastTap();
}

bool PageNavigation::isNamedSong(const std::string &address) const {
    const auto path = address.substr(0, address.find_first_of("?#"));
    const auto name = path.substr(path.rfind('/') + 1), server = path.substr(0, path.rfind('/'));
    char *ending = g_ascii_strdown(name.substr(name.rfind('.') + 1).c_str(), -1);
    const bool isSong = isWeb(address) && !server.ends_with('/') && songs_.contains(ending);
    g_free(ending);
    return isSong;
}

bool PageNavigation::decide(WebKitPolicyDecision *decision, WebKitPolicyDecisionType type, bool isInWindow) {
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE)
        return decideOnAnswer(decision);
    auto *action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    auto *request = webkit_navigation_action_get_request(action);
    const auto next = addressOf(request);
    const auto kind = webkit_navigation_action_get_navigation_type(action);
    const bool isTapped = webkit_navigation_action_is_user_gesture(action),
               isLink = isTapped && kind == WEBKIT_NAVIGATION_TYPE_LINK_CLICKED,
               isAsked = isTapped || (isAwaited() && isByTapped(action)),
               isSong = isAsked && isNamedSong(next),
               isBeside = isInWindow || type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
    if (isAsked)
        asked_.emplace(next, g_get_monotonic_time());
    if (next.starts_with("about:") || (!isBeside && staysInPage(request)))
        return false;
    const bool isWay = isSong || (isTapped && kind != WEBKIT_NAVIGATION_TYPE_OTHER); // no script's
    if (isWay)
        ledAt_ = g_get_monotonic_time();
    if (isSong && mayTake(next)) {
        webkit_policy_decision_download(decision);
        return true;
    }
    const bool isAllowed = !isSong && mayGo(next, isTapped, isLink),
               isElsewhere = isInWindow && !isWay && siteNameOf(next) != siteNameOf(view_.address);
    if (isAllowed && !isBeside)
        return false;
    if (isAllowed)
        isElsewhere ? openLater(request) : openHere(request);
    webkit_policy_decision_ignore(decision);
    return true;
}

// By a script of the document that has heard the tap, which the engine has forgotten. No other can name its
// site, but a guest may load itself again in the name of the page.
bool PageNavigation::isByTapped(WebKitNavigationAction *action) const {
    auto *request = webkit_navigation_action_get_request(action);
    const auto referrer = referrerOf(request),
               site = siteNameOf(referrer.empty() ? addressOf(request) : referrer);
    return webkit_navigation_action_get_navigation_type(action) != WEBKIT_NAVIGATION_TYPE_RELOAD &&
           !isDoubled_ && !site.empty() && site == siteNameOf(heardBy_);
}

// It may have given itself another address since it came. The view has that unless another page is on its
// way, and so has the referrer unless the page keeps it to itself.
bool PageNavigation::staysInPage(WebKitURIRequest *request) const {
    const auto pageOf = [](const std::string &address) { return address.substr(0, address.find('#')); };
    const auto next = addressOf(request), page = pageOf(next);
    const std::string own[] = {view_.address, textOf(webkit_web_view_get_uri(view_.web())),
                               referrerOf(request)};
    return page != next && siteNameOf(next) == siteNameOf(view_.address) &&
           std::ranges::count(own, page, pageOf) > 0;
}

bool PageNavigation::mayTake(const std::string &song) {
    if (view_.mayUseNetwork())
        return hand_.hasTap();
    if (hand_.spendTap())
        view_.say("file", {std::to_string(--view_.engine().lastFile), song}); // the player asks for it later
    return false;
}

bool PageNavigation::mayGo(const std::string &next, bool isTapped, bool isLink) {
    if (isOwn(next))
        return true;
    if (!isWeb(next) && isTapped)
        view_.say("leaves", {next, isLink ? "link" : ""});
    if (!isWeb(next) || next.size() > LongestAddress || (isLink && !followsLinks_))
        return false;
    if (!view_.mayUseNetwork() && isTapped)
        view_.say("refused", {next});
    return view_.mayUseNetwork();
}

// The player has but one. What a page opens besides where the tap leads, as an advertisement, never comes.
void PageNavigation::openHere(WebKitURIRequest *request) {
    hand_.add([this, kept = keep(request), asked = g_get_monotonic_time()] {
        if (ledAt_ <= asked)
            ledAt_ = g_get_monotonic_time(), load(kept.get());
    });
}

// What a script opens of another site is an advertisement where anything else has come of the tap. That may
// take a moment: the page may ask its server first. Of several, the last is what the user has tapped:
// advertisements hear of a tap before the page does.
void PageNavigation::openLater(WebKitURIRequest *request) {
    opened_[hand_.touched()] = keep(request);
    view_.run("new Promise(done => setTimeout(done, 1000))",
              [this, touched = hand_.touched()](const std::string &) {
                  const auto last = opened_.extract(touched);
                  if (!last.empty() && std::max(ledAt_, leavesSince_) < touched)
                      ledAt_ = touched, load(last.mapped().get());
              });
}

// Nobody sees it, and nothing is loaded there.
GtkWidget *PageNavigation::makeWindow() {
    constexpr std::size_t MostWindows = 10;
    auto *window = webkit_web_view_new_with_related_view(view_.web());
    windows_.emplace_back(GTK_WIDGET(g_object_ref_sink(window)));
    if (windows_.size() > MostWindows)
        windows_.pop_front();
    on(window, "decide-policy", this,
       [](WebKitWebView *, WebKitPolicyDecision *decision, WebKitPolicyDecisionType type,
          PageNavigation *page) -> gboolean { return page->decide(decision, type, true); });
    PageView::refuseWindows(window);
    return window;
}

bool PageNavigation::decideOnAnswer(WebKitPolicyDecision *decision) {
    auto *answer = WEBKIT_RESPONSE_POLICY_DECISION(decision);
    auto *request = webkit_response_policy_decision_get_request(answer);
    const auto next = addressOf(request);
    const bool isSong = !webkit_response_policy_decision_is_mime_type_supported(answer) ||
                        isFile(webkit_response_policy_decision_get_response(answer));
    const bool isPage = webkit_response_policy_decision_is_main_frame_main_resource(answer),
               isWanted = isPage && !std::exchange(wanted_, {}).empty();
    if (!isSong) {
        asked_.erase(next);
        return false;
    }
    if (isWanted)
        hand_.addTap();
    // By the page, or by us: the engine lets no guest take it elsewhere.
    if (isPage && referrerOf(request).empty())
        asked_.emplace(next, g_get_monotonic_time());
    (asked_.contains(next) ? webkit_policy_decision_download : webkit_policy_decision_ignore)(decision);
    return true;
}

bool PageNavigation::take(WebKitDownload *download) {
    const auto asked = asked_.extract(addressOf(webkit_download_get_request(download)));
    if (asked.empty() || !hand_.spendTap())
        return false;
    ledAt_ = std::max(ledAt_, asked.mapped());
    auto &engine = view_.engine();
    const auto number = std::to_string(--engine.lastFile);
    engine.files[number] = std::make_unique<PageFile>(view_.number(), number, engine.folder, download);
    if (isNamedSong(asked.key()))
        engine.files[number]->offer(asked.key());
    return true;
}

// When its server sends one to another, the engine gives it up and goes there as if to a page, for the same
// tap.
void PageNavigation::lose(WebKitDownload *download, const GError *error) {
    if (g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED) &&
        !webkit_download_get_response(download) &&
        !isNamedSong(addressOf(webkit_download_get_request(download))))
        hand_.addTap();
}
