#pragma once

#include "engine/http/HttpErrorDetail.h"

#include <functional>
#include <netinet/in.h>
#include <string>

namespace engine {

struct HostAnswer {
    int error = 0; // 0, or an HttpErrorDetail
    in_addr address{};
    bool fromNetwork = false; // it wasn't known before
};

// DNS look-up. Answers are kept for a short time, since a network that wants a log-in first answers every
// name with a machine of its own. The wait can be cancelled.
[[nodiscard]] HostAnswer ResolveHostAddress(const std::string &host, const std::function<bool()> &givesUp);
void forgetHostAddress(const std::string &host); // after a failure: it may have been a wrong one

} // namespace engine
