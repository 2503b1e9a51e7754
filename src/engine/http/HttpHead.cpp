/*
 * Reads the head of an HTTP answer: the status, single headers, and which bytes of the resource
 * the body holds. parse takes off the status line and keeps the rest as text, which header
 * searches anew at each call and on which part relies. Malformed input gives an empty optional
 * rather than an exception.
 */
#include "engine/http/HttpHead.h"

#include "engine/core/AsciiText.h"

namespace engine {
namespace {

constexpr std::string_view LineEnd = "\r\n";
constexpr std::int64_t MostBytes =
    INT32_MAX; // no real song is larger; this keeps a server from filling the disk

std::string_view trimmed(std::string_view text) {
    const auto isSpace = [](char letter) { return letter == ' ' || letter == '\t'; };
    while (!text.empty() && isSpace(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isSpace(text.back()))
        text.remove_suffix(1);
    return text;
}

// The text up to the mark, which is taken off together with it; all of it when the mark isn't there.
std::string_view take(std::string_view &text, std::string_view mark) {
    const auto taken = text.substr(0, text.find(mark));
    // Without the mark, the sum would exceed what is left; the limit then leaves the text empty.
    text.remove_prefix(std::min(taken.size() + mark.size(), text.size()));
    return taken;
}

} // namespace

std::optional<HttpHead> HttpHead::parse(std::string text) {
    std::string_view rest = text;
    // After the version and the status are taken, the reason phrase remains in this line and is
    // ignored, so it may be missing.
    std::string_view line = take(rest, LineEnd);
    const auto version = take(line, " ");
    const auto status = wholeNumber(take(line, " "));
    if (!version.starts_with("HTTP/") || !status || *status < 100 || *status > 999)
        return std::nullopt;
    return HttpHead(static_cast<int>(*status), std::string(rest));
}

// Empty when the header is missing or blank; of several with the same name, the last one counts.
// The result points into this head's text and must not outlive it.
std::string_view HttpHead::header(std::string_view name) const {
    std::string_view value;
    for (std::string_view rest = text_; !rest.empty();) {
        auto line = take(rest, LineEnd);
        if (line.find(':') != std::string_view::npos && equalsIgnoringCase(trimmed(take(line, ":")), name))
            value = trimmed(line);
    }
    return value;
}

std::optional<HttpHead::Part> HttpHead::part() const {
    if (const auto coding = header("Transfer-Encoding");
        !coding.empty() && !equalsIgnoringCase(coding, "identity"))
        return std::nullopt; // the body isn't the plain bytes
    // Other statuses aren't judged here: an error page with a length gives a part as well, so the
    // status needs its own check.
    if (status() != 206) {
        const auto length = wholeNumber(header("Content-Length"));
        return length && *length > 0 && *length <= MostBytes ? std::optional(Part{0, *length, *length})
                                                             : std::nullopt;
    }
    // The last byte is included in the header but the end of a Part is not: bytes 100-199/1000
    // gives 100, 200 and 1000. A total of * is refused, since the size must be known.
    auto range = header("Content-Range");
    const auto unit = take(range, " ");
    const auto first = wholeNumber(take(range, "-"));
    const auto last = wholeNumber(take(range, "/"));
    const auto total = wholeNumber(range);
    return equalsIgnoringCase(unit, "bytes") && first && last && total && *first <= *last && *last < *total &&
                   *total <= MostBytes
               ? std::optional(Part{*first, *last + 1, *total})
               : std::nullopt;
}

} // namespace engine
