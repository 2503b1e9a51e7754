#pragma once

#include "foundation/network/ReplyEntry.h"

#include <algorithm>

// Whether there are entries, but nobody could name or ask for any of them: something is wrong at the service.
[[nodiscard]] inline bool areAllBlank(const QList<ReplyEntry> &entries, const auto &isNamed) {
    return !entries.isEmpty() && std::ranges::none_of(entries, isNamed);
}
