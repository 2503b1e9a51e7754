/*
 * Decides which navigations and files of a page are owed to a tap of the user. tap comes first,
 * and heardBy then records which document heard it and when. nextWay describes a navigation that
 * such a tap, a hit link or a redirect allows; begin keeps it, and the end methods hand it back.
 * takeFile uses a tap up. Meanwhile asks collects the page's requests, from which asksForOthers
 * tells whether leaving would cut off what another tap waits for.
 */
#include "web/PageWays.h"

#include "web/Texts.h"

#include <algorithm>
#include <utility>

namespace {

// From the tap. Scripts may ask their server first, or count down.
constexpr gint64 LongestDelay = 10 * G_USEC_PER_SEC;
constexpr gint64 LongestWait = 120 * G_USEC_PER_SEC; // for an answer
constexpr char Over[] = "over";                      // a request: all of its answer has come, or nothing will

std::string siteOf(const std::string &address) {
    const auto host = address.find("://");
    return host == std::string::npos ? "" : address.substr(0, address.find('/', host + 3));
}

std::string referrerOf(WebKitURIRequest *request) {
    auto *headers = webkit_uri_request_get_http_headers(request);
    return textOf(headers ? soup_message_headers_get_one(headers, "Referer") : nullptr);
}

// Of the document that wants to go there. It may keep that to itself, but can't name another one.
std::string siteOf(const std::string &address, const std::string &referrer) {
    constexpr std::string_view Made = "blob:";
    return siteOf(address.starts_with(Made) ? address.substr(Made.size()) : referrer);
}

} // namespace

// The count keeps a site's documents apart from those of an earlier page. Even without a site the
// name isn't empty, as that would stand for the player itself.
std::string PageWays::documentOf(const std::string &site) const {
    return std::to_string(pages_) + ' ' + site;
}

bool PageWays::isOpen(const Tap &tap) const {
    const bool isUnderWay = std::ranges::count(ways_, tap.document, &Way::document) > 0;
    return g_get_monotonic_time() - tap.time < (isUnderWay ? LongestWait : LongestDelay);
}

void PageWays::tap() {
    isTapped_ = true;
    hasHitLink_ = false;
}

void PageWays::heardBy(const std::string &site) {
    if (!std::exchange(isTapped_, false))
        return;
    std::erase_if(taps_, [this](const Tap &tap) { return !isOpen(tap); });
    if (taps_.empty())
        asked_.clear();
    // Requests before this place are older than the new tap. Whoever empties asked_ has to set
    // this anew, or asksForOthers would read past the end.
    askedBefore_ = static_cast<std::ptrdiff_t>(asked_.size());
    lastDocument_ = documentOf(site);
    taps_.push_back({lastDocument_, g_get_monotonic_time()});
}

bool PageWays::takeFile(const Way &way) {
    // The oldest tap of the document pays for the file, so a second file needs another tap.
    const auto tap = std::ranges::find(taps_, way.document, &Tap::document);
    if (tap != taps_.end())
        taps_.erase(tap);
    else
        return way.document.empty();
    return true;
}

std::optional<PageWays::Way> PageWays::nextWay(WebKitNavigationAction *action) {
    auto *request = webkit_navigation_action_get_request(action);
    const auto address = textOf(webkit_uri_request_get_uri(request)), referrer = referrerOf(request),
               site = siteOf(address, referrer);
    const bool isTrusted = !distrusted_.contains(site);
    const bool isRedirect = webkit_navigation_action_is_redirect(action);
    const bool isLink = // by no script
        webkit_navigation_action_get_navigation_type(action) == WEBKIT_NAVIGATION_TYPE_LINK_CLICKED &&
        webkit_navigation_action_get_mouse_button(action);
    Way way{.document = site.empty() && isTrusted ? lastDocument_ : documentOf(site),
            .address = address,
            .referrer = referrer,
            .isLink = isLink,
            .isForPage = !isLink && !isTrusted,
            .canRepeat = textOf(webkit_uri_request_get_http_method(request)) == "GET",
            .isAsked = isRedirect,
            .begun = g_get_monotonic_time()};
    if (isRedirect) {
        // The newest fitting way goes on under this address and hands down its document, so a
        // redirect needs no open tap of its own.
        const auto from = std::ranges::find_if(ways_.rbegin(), ways_.rend(), [&](const Way &other) {
            return isLink ? other.isLink : site.empty() || other.document == way.document;
        });
        if (from == ways_.rend())
            return {};
        way.document = from->document;
        from->begun = 0; // it goes on here
    } else if (isLink) {
        hasHitLink_ = true;
        way.document = lastDocument_;
    } else if (!isTrusted || std::ranges::none_of(taps_, [&](const Tap &tap) {
                   return tap.document == way.document && isOpen(tap);
               })) {
        // A script gets here without an open tap of its own document, or from a distrusted site.
        return {};
    }
    return way;
}

void PageWays::begin(Way way) {
    ways_.push_back(std::move(way));
}

// The pointer leads into ways_, so it holds only until a way is added or taken out.
const PageWays::Way *PageWays::find(gconstpointer beside) const {
    const auto found = std::ranges::find(ways_, beside, &Way::beside);
    return found == ways_.end() ? nullptr : &*found;
}

std::optional<PageWays::Way> PageWays::end(const std::string &address, bool isFile) {
    return take(std::ranges::find_if(
        ways_,
        [&](const Way &way) { return way.address == address && !way.beside && way.file.empty() != isFile; }));
}

std::optional<PageWays::Way> PageWays::end(gconstpointer beside) {
    return take(std::ranges::find(ways_, beside, &Way::beside));
}

std::optional<PageWays::Way> PageWays::take(std::vector<Way>::iterator found) {
    if (found == ways_.end())
        return {};
    // erase moves later ways into this place, so the content has to leave first.
    auto way = std::move(*found);
    ways_.erase(found);
    return way;
}

std::vector<PageWays::Way> PageWays::end(const std::function<bool(const Way &)> &isMeant) {
    // Ways that stay move to the front, and those that isMeant chose follow, both in their old
    // order.
    const auto found = std::ranges::stable_partition(ways_, std::not_fn(isMeant));
    std::vector<Way> ended(found.begin(), found.end());
    ways_.erase(found.begin(), found.end());
    return ended;
}

void PageWays::leave() {
    asked_.clear();
    askedBefore_ = 0;
    distrusted_.clear();
    // Taps heard so far stay listed, but names made from now on don't match them.
    ++pages_;
}

bool PageWays::isUnderWay() const {
    constexpr gint64 LongestRest = 5 * G_USEC_PER_SEC;
    return std::ranges::any_of(ways_, [](const Way &way) {
        return !way.beside && way.file.empty() && g_get_monotonic_time() - way.begun < LongestRest;
    });
}

void PageWays::asks(WebKitWebResource *resource) {
    const auto address = textOf(webkit_web_resource_get_uri(resource));
    for (auto &way : ways_)
        way.isAsked |= way.address == address;
    if (taps_.empty())
        return;
    on(resource, "finished", resource,
       [](gpointer, WebKitWebResource *over) { g_object_set_data(G_OBJECT(over), Over, over); });
    // Our own reference keeps the mark readable after the engine has dropped the resource.
    asked_.emplace_back(WEBKIT_WEB_RESOURCE(g_object_ref(resource)));
}

bool PageWays::asksForOthers(const Way &way) const {
    // A link belongs to the last tap, whose own requests don't count: with 5 requests, 3 of them
    // before that tap, a link looks at 3 and a script's way at all 5.
    const auto others =
        asked_.begin() + (way.isLink ? askedBefore_ : static_cast<std::ptrdiff_t>(asked_.size()));
    return way.canRepeat && !way.isForPage && !way.isAsked && way.file.empty() &&
           std::ranges::count_if(taps_, [this](const Tap &tap) { return isOpen(tap); }) > 1 &&
           std::any_of(asked_.begin(), others,
                       [](const auto &one) { return !g_object_get_data(G_OBJECT(one.get()), Over); });
}

bool PageWays::isAwaited() const {
    // Taps that have run out stay listed until heardBy removes them, so it isn't enough that the
    // list holds some.
    return std::ranges::any_of(
        taps_, [this](const Tap &tap) { return isOpen(tap); });
}
