/*
 * Turns the C strings of the engine's libraries into strings of ours, with null as an empty one,
 * and converts numbers and site names.
 */
#include "web/Texts.h"

#include <array>
#include <webkit2/webkit2.h>

std::string textOf(const char *text) {
    return text ? text : "";
}

std::string textOf(SoupMessageHeaders *headers, const char *name) {
    return textOf(headers ? soup_message_headers_get_one(headers, name) : nullptr);
}

std::string beginningOf(const char *text, int letters) {
    const char *end = text ? text : "";
    // Whole UTF-8 characters are counted, so the cut falls between two of them.
    while (*end && letters-- > 0)
        end = g_utf8_next_char(end);
    return text ? std::string(text, end) : "";
}

std::vector<double> numbersOf(const std::string &text) {
    std::vector<double> numbers;
    for (const char *at = text.c_str(); *at;) {
        char *end = nullptr;
        numbers.push_back(g_ascii_strtod(at, &end));
        // Nothing was read here, and without this the loop might never end. "1,x" gives an empty
        // list, not just 1.
        if (end == at)
            return {};
        at = *end == ',' ? end + 1 : end;
    }
    return numbers;
}

std::string wordOf(double number) {
    std::array<char, G_ASCII_DTOSTR_BUF_SIZE> text{};
    return g_ascii_dtostr(text.data(), text.size(), number);
}

std::string siteNameOf(const std::string &address) {
    constexpr std::string_view Made = "blob:", Scheme = "http://"; // the first by a page of that site
    auto *origin =
        webkit_security_origin_new_for_uri(address.c_str() + (address.starts_with(Made) ? Made.size() : 0));
    const auto host = textOf(webkit_security_origin_get_host(origin));
    webkit_security_origin_unref(origin);
    // The display function wants a whole address, so a scheme goes in front and is cut off again
    // below.
    char *shown = webkit_uri_for_display((std::string(Scheme) + host).c_str());
    const auto name = textOf(shown).substr(Scheme.size());
    g_free(shown);
    return name;
}
