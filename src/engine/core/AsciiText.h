#pragma once

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <string_view>

// ASCII helpers for URLs, headers and names, independent of the locale.
namespace engine {

constexpr bool isDigit(char letter) {
    return letter >= '0' && letter <= '9';
}

constexpr char lowerCase(char letter) {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
}

constexpr bool equalsIgnoringCase(std::string_view one, std::string_view other) {
    return std::ranges::equal(one, other, {}, lowerCase, lowerCase);
}

// Of a path or an address, up to the first comma.
constexpr std::string_view extensionOf(std::string_view source) {
    const auto at = source.find_last_of("./\\");
    if (at == source.npos || source[at] != '.')
        return {};
    const auto extension = source.substr(at + 1);
    return extension.substr(0, extension.find(','));
}

// Nothing unless the text is digits alone, and the number doesn't overflow.
inline std::optional<std::int64_t> wholeNumber(std::string_view text) {
    std::int64_t number = 0;
    const char *const end = text.data() + text.size();
    const auto [parsedTo, error] = std::from_chars(text.data(), end, number);
    return text.empty() || !isDigit(text.front()) || error != std::errc() || parsedTo != end
               ? std::nullopt
               : std::optional(number);
}

} // namespace engine
