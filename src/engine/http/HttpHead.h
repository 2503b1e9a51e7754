#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

// What a server says before the body of its answer: the status line and the headers.
class HttpHead {
public:
    // Of text that ends with the empty line. Nothing when it isn't an answer at all.
    [[nodiscard]] static std::optional<HttpHead> parse(std::string text);

    [[nodiscard]] int status() const { return statusCode_; }
    // In whatever case the server writes the name; empty when it is missing.
    [[nodiscard]] std::string_view header(std::string_view name) const;

    // The bytes of the resource that the body brings. Nothing when the server doesn't say it clearly.
    struct Part {
        std::int64_t begin;
        std::int64_t end;
        std::int64_t total; // of the whole resource
        bool operator==(const Part &) const = default;
    };
    [[nodiscard]] std::optional<Part> part() const;

private:
    HttpHead(int status, std::string lines) : statusCode_(status), text_(std::move(lines)) {}

    int statusCode_;
    std::string text_;
};

} // namespace engine
