#pragma once

#include <algorithm>
#include <string_view>

// A network that wants a log-in answers in every server's place, with this status or with a page of its own.
// That says nothing about what was asked for.
inline constexpr int NetworkWantsLogIn = 511;

// Whether a page or a message has come where a song was asked for: no kind of sound begins like markup or
// JSON.
[[nodiscard]] inline bool isTextInPlaceOfSong(std::string_view beginning) {
    if (beginning.starts_with("\xEF\xBB\xBF")) // a byte-order mark
        beginning.remove_prefix(3);
    beginning.remove_prefix(std::min(beginning.find_first_not_of(" \t\r\n"), beginning.size()));
    return beginning.starts_with('<') || beginning.starts_with('{');
}
