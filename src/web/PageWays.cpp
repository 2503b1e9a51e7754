#include "web/PageWays.h"

#include "web/Texts.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

// Scripts may ask their server first, or count down.
constexpr gint64 LongestDelay = 10000000; // µs, from the tap
constexpr unsigned MostLooks = 2;

std::string siteOf(const std::string &address) {
    const auto host = address.find("://");
    return host == std::string::npos ? "" : address.substr(0, address.find('/', host + 3));
}

// Of the document that wants to go there. It may keep that to itself, but can't name another one.
std::string siteOf(WebKitURIRequest *request) {
    constexpr std::string_view Made = "blob:";
    const auto address = textOf(webkit_uri_request_get_uri(request));
    auto *headers = webkit_uri_request_get_http_headers(request);
    return address.starts_with(Made) ? siteOf(address.substr(Made.size()))
           : headers                 ? siteOf(textOf(soup_message_headers_get_one(headers, "Referer")))
                                     : "";
}

} // namespace

std::string PageWays::documentOf(const std::string &site) const {
    return std::to_string(pages_) + ' ' + site;
}

void PageWays::tap() {
    isTapped_ = true;
    hasHitLink_ = false;
    beforeTap_ = count_;
}

std::optional<std::string> PageWays::heardBy(const std::string &site) {
    if (!std::exchange(isTapped_, false))
        return {};
    lastDocument_ = documentOf(site);
    heard_[lastDocument_] = g_get_monotonic_time();
    return lastDocument_;
}

std::optional<PageWays::Way> PageWays::wayOf(WebKitNavigationAction *action) {
    auto *request = webkit_navigation_action_get_request(action);
    const auto address = textOf(webkit_uri_request_get_uri(request)), site = siteOf(request);
    const bool isTrusted = !distrusted_.contains(site);
    const bool isRedirect = webkit_navigation_action_is_redirect(action);
    const bool isClick =
        webkit_navigation_action_get_navigation_type(action) == WEBKIT_NAVIGATION_TYPE_LINK_CLICKED;
    const bool isLink = isClick && webkit_navigation_action_get_mouse_button(action); // by no script
    const bool isMeant = isClick || webkit_navigation_action_is_user_gesture(action) ||
                         (!isRedirect && siteOf(address) == site); // and no advertisement that is due
    Way way{.document = site.empty() && isTrusted ? lastDocument_ : documentOf(site),
            .address = address,
            .isLink = isLink,
            .isForPage = !isLink && !(isTrusted && isMeant),
            .canRepeat = textOf(webkit_uri_request_get_http_method(request)) == "GET",
            .number = ++count_,
            .isUnderWay = isRedirect}; // it goes on with what it has begun
    if (isRedirect) {
        const auto from = std::ranges::find_if(ways_.rbegin(), ways_.rend(), [&](const Way &other) {
            return isLink ? other.isLink : site.empty() || other.document == way.document;
        });
        if (from == ways_.rend())
            return {};
        way.document = from->document;
    } else if (isLink) {
        hasHitLink_ = true;
        way.document = lastDocument_;
    } else {
        const auto heard = heard_.find(way.document);
        if (!isTrusted || heard == heard_.end() ||
            (g_get_monotonic_time() - heard->second > LongestDelay && !loading_.contains(way.document)))
            return {};
    }
    return way;
}

void PageWays::begin(Way way) {
    way.isUnderWay &= interrupted_.erase(way.address) == 0;
    ways_.push_back(std::move(way));
}

std::optional<PageWays::Way> PageWays::end(const std::string &address) {
    const auto found = std::ranges::find(ways_, address, &Way::address);
    if (found == ways_.end())
        return {};
    auto way = std::move(*found);
    ways_.erase(found);
    return way;
}

void PageWays::goes(const std::string &address) {
    for (auto &way : ways_)
        way.isUnderWay |= way.address == address;
}

std::vector<std::string> PageWays::forgotten(bool isLeaving) {
    std::vector<std::string> found;
    for (const auto &way : ways_)
        if (!way.isUnderWay && !way.document.empty() && (isLeaving || way.looks > MostLooks))
            found.push_back(way.address);
    return found;
}

bool PageWays::Way::look() {
    return std::has_single_bit(++looks) && looks >= MostLooks;
}

bool PageWays::look() {
    bool isLate = false;
    for (auto &way : ways_)
        isLate |= way.look() && way.isUnderWay;
    return isLate;
}

bool PageWays::goesOn(const std::string &document, WebKitURIRequest *request) const {
    return heard_.contains(document) && !distrusted_.contains(siteOf(request));
}

void PageWays::leave() {
    loading_.clear();
    interrupted_.clear();
    ways_.clear();
    heard_.clear();
    distrusted_.clear();
    ++pages_;
}
