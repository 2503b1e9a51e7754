#pragma once

#include <optional>
#include <string>
#include <string_view>

// An http or https address, in the form in which a server is asked for it.
struct HttpAddress {
    bool secure = false;
    std::string host;
    int port = 80;
    std::string path; // with the query, fit for a request line
    bool operator==(const HttpAddress &) const = default;
};

// Nothing for an address of another kind, or one that would inject something into the request.
[[nodiscard]] std::optional<HttpAddress> ParseUrl(std::string_view url);

namespace engine {
// The target of a redirect: an absolute address, or a path on the same server.
[[nodiscard]] std::optional<HttpAddress> redirectedFrom(const HttpAddress &address,
                                                        std::string_view location);
} // namespace engine
