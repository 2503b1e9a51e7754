/*
 * Splits a URL into the parts that a request needs, and refuses what would not fit into one.
 * ParseUrl cuts off the scheme, the fragment and the port in turn, then checks the host and
 * encodes the path. A redirect is first written out as a full URL and then goes through ParseUrl
 * too, so its target has to pass the same checks.
 */
#include "engine/http/HttpAddress.h"

#include "engine/core/AsciiText.h"

#include <algorithm>

using namespace engine;

namespace {

constexpr std::string_view SchemeEnd = "://";

// A name, or an address in numbers; one of IPv6 stands in brackets.
bool isHost(std::string_view host) {
    const bool isInBrackets = host.starts_with('[') && host.ends_with(']');
    if (isInBrackets)
        host = host.substr(1, host.size() - 2);
    // Colons count only within brackets. An @ is in neither set, so user@host is refused.
    const std::string_view marks = isInBrackets ? ".:" : ".-_";
    return !host.empty() && std::ranges::all_of(host, [&](char letter) {
        const char lower = lowerCase(letter);
        return (lower >= 'a' && lower <= 'z') || isDigit(letter) || marks.find(letter) != marks.npos;
    });
}

// Percent-encodes spaces and letters beyond ASCII.
// Nothing when control characters are among them.
std::optional<std::string> encoded(std::string_view path) {
    constexpr char Digits[] = "0123456789ABCDEF";
    std::string result;
    for (const char letter : path) {
        const auto byte = static_cast<unsigned char>(letter);
        // A line break in the path would end the request line early.
        if (byte < ' ' || byte == 0x7f)
            return std::nullopt;
        // The percent sign stays as it is, so a path that is encoded already isn't encoded twice.
        // The two bytes C3 A9 become %C3%A9.
        if (byte > ' ' && byte < 0x7f)
            result += letter;
        else
            result += {'%', Digits[byte >> 4], Digits[byte & 15]};
    }
    return result;
}

} // namespace

std::optional<HttpAddress> ParseUrl(std::string_view url) {
    HttpAddress address;
    if (const auto scheme = url.find(SchemeEnd); scheme < url.find_first_of("/?#")) {
        address.secure = equalsIgnoringCase(url.substr(0, scheme), "https");
        if (!address.secure && !equalsIgnoringCase(url.substr(0, scheme), "http"))
            return std::nullopt;
        address.port = address.secure ? 443 : 80;
        url.remove_prefix(scheme + SchemeEnd.size());
    }
    url = url.substr(0, url.find('#'));
    auto host = url.substr(0, url.find_first_of("/?"));
    const auto path = encoded(url.substr(host.size()));
    // Skips the colons of an IPv6 address: in [::1]:8080 the search starts behind the bracket.
    // Without a bracket, npos + 1 wraps to 0, the start of the host.
    if (const auto colon = host.find(':', host.find(']') + 1); colon != std::string_view::npos) {
        const auto port = wholeNumber(host.substr(colon + 1));
        if (!port || *port < 1 || *port > 65535)
            return std::nullopt;
        address.port = static_cast<int>(*port);
        host = host.substr(0, colon);
    }
    if (!isHost(host) || !path)
        return std::nullopt;
    address.host = host;
    address.path = path->starts_with('/') ? *path : '/' + *path;
    return address;
}

std::optional<HttpAddress> engine::redirectedFrom(const HttpAddress &address, std::string_view location) {
    std::string target = address.secure ? "https:" : "http:";
    if (location.find(SchemeEnd) < location.find_first_of("/?#")) {
        target = location;
    } else if (location.starts_with("//")) {
        target += location;
    } else {
        // The port is always written out, or a server on 8080 would be asked on the default port.
        target += "//" + address.host + ':' + std::to_string(address.port);
        if (!location.starts_with('/')) {
            // The query goes first, since it may contain slashes. From /a/b.mp3?x=/1, the location
            // c.mp3 leads to /a/c.mp3.
            const auto path = address.path.substr(0, address.path.find('?'));
            target += path.substr(0, path.rfind('/') + 1);
        }
        target += location;
    }
    return ParseUrl(target);
}
