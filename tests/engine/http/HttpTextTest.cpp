/*
 * Checks the text side of HTTP without a connection: how a URL is split into an HttpAddress, how a
 * redirect is resolved against the address that was asked, and which part of a file an answer's
 * head announces. The tables of bad input matter as much as the good ones, since they pin down
 * what has to be refused.
 */
#include "engine/http/HttpAddress.h"
#include "engine/http/HttpHead.h"

#include <gtest/gtest.h>

using engine::HttpHead;
using engine::redirectedFrom;

TEST(HttpAddress, isTakenApart) {
    // A missing scheme means http, a missing port 80 or 443, a missing path "/", even when a query
    // follows the host directly. The fragment is cut off. Spaces and non-ASCII bytes are
    // percent-encoded, so c3 becomes %C3, but an existing %20 stays as it is.
    const struct {
        std::string_view url;
        HttpAddress address;
    } good[] = {
        {"http://host/a.mp3", {false, "host", 80, "/a.mp3"}},
        {"HTTP://host:8080/a.mp3?b=/c#d", {false, "host", 8080, "/a.mp3?b=/c"}},
        {"https://my-host.example", {true, "my-host.example", 443, "/"}},
        {"host/a.mp3", {false, "host", 80, "/a.mp3"}},
        {"http://[2001:db8::1]/a.mp3", {false, "[2001:db8::1]", 80, "/a.mp3"}},
        {"http://[::1]:8080/a.mp3", {false, "[::1]", 8080, "/a.mp3"}},
        {"http://host?a=http://b", {false, "host", 80, "/?a=http://b"}},
        {"http://host/a b/\xc3\xa4%20", {false, "host", 80, "/a%20b/%C3%A4%20"}},
    };
    for (const auto &[url, address] : good)
        EXPECT_EQ(ParseUrl(url), address) << url;

    // A port has to lie between 1 and 65535 and can't be left empty after the colon. Line breaks
    // are refused rather than encoded, because they would end a line of the request. IPv6
    // addresses need their brackets.
    for (const std::string_view url :
         {"", "http://", "ftp://host/a", "http://host:/a", "http://host:0/a", "http://host:65536/a",
          "http://host:-1/a", "http://a b/c", "http://host\r\nX: y/a", "http://host/a HTTP/1.1\r\nX: y",
          "http://host/\x7f", "http://user@host/a", "http://[::1/a", "http://[]/a", "http://::1/a"})
        EXPECT_FALSE(ParseUrl(url)) << url;
}

TEST(HttpAddress, isFollowedWhereAnAnswerSendsOn) {
    // The port and the slash in the query are there on purpose: the port shows when it is kept,
    // and the slash must not be taken for the end of the folder.
    const HttpAddress open{false, "host", 8080, "/music/a.mp3?b=/c"};
    const HttpAddress secure{true, "host", 443, "/a"};
    EXPECT_EQ(redirectedFrom(open, "http://other/b"), (HttpAddress{false, "other", 80, "/b"}));
    // The scheme is inherited but the port isn't: another host starts from the default 80, not
    // from 8080.
    EXPECT_EQ(redirectedFrom(open, "//other/b"), (HttpAddress{false, "other", 80, "/b"}));
    // The "://" inside a query doesn't make this a full URL.
    EXPECT_EQ(redirectedFrom(open, "/b?c=http://d"), (HttpAddress{false, "host", 8080, "/b?c=http://d"}));
    // The query goes first, then what follows the last slash. The other way round, the result
    // would be /music/a.mp3?b=/b.mp3.
    EXPECT_EQ(redirectedFrom(open, "b.mp3"), (HttpAddress{false, "host", 8080, "/music/b.mp3"}));
    EXPECT_EQ(redirectedFrom(open, "https://host/b"), (HttpAddress{true, "host", 443, "/b"}));
    EXPECT_EQ(redirectedFrom(secure, "/b"), (HttpAddress{true, "host", 443, "/b"}));
    EXPECT_EQ(redirectedFrom(secure, "http://other/b"), (HttpAddress{false, "other", 80, "/b"}));
    EXPECT_FALSE(redirectedFrom(open, "file:///etc/passwd"));
}

TEST(HttpHead, tellsWhatTheBodyBrings) {
    const auto partOf = [](const std::string &head) {
        // Adds the blank line that ends a head. A head that can't be parsed and one without a
        // usable part both come out as nullopt.
        const auto parsed = HttpHead::parse(head + "\r\n\r\n");
        return parsed ? parsed->part() : std::nullopt;
    };
    using Part = HttpHead::Part;
    EXPECT_EQ(partOf("HTTP/1.1 200 OK\r\nServer: a\r\nContent-Length: 1000"), (Part{0, 1000, 1000}));
    // Neither the case of a name, nor the spaces around a value, nor a missing reason phrase
    // matters.
    EXPECT_EQ(partOf("HTTP/1.0 200\r\ncontent-length:1000 "), (Part{0, 1000, 1000}));
    // Content-Range names the last byte itself while Part ends behind it, so 100-999 becomes 100
    // to 1000, which matches the length of 900.
    EXPECT_EQ(partOf("HTTP/1.1 206 Part\r\nCONTENT-RANGE: bytes 100-999/1000\r\nContent-Length: 900"),
              (Part{100, 1000, 1000}));
    // Identity leaves the body as it is, so the length still holds. With chunked, below, it
    // doesn't.
    EXPECT_EQ(partOf("HTTP/1.1 200 OK\r\nContent-Length: 5\r\nTransfer-Encoding: Identity"), (Part{0, 5, 5}));
    // The length has to be known, positive and well below the 64-bit limit: even
    // 9223372036854775807, which would just fit, is refused. A 206 needs a complete Content-Range,
    // and in 100-1000/1000 the last byte lies one beyond the end, since the bytes count from 0.
    for (const std::string head : {
             "",
             "HTTP/1.1",
             "ICY 200 OK\r\nContent-Length: 5",
             "HTTP/1.1 2000 OK\r\nContent-Length: 5",
             "HTTP/1.1 200 OK",
             "HTTP/1.1 200 OK\r\nX-Content-Length: 5\r\nContent-Lengths: 5",
             "HTTP/1.1 200 OK\r\nContent-Length: 0",
             "HTTP/1.1 200 OK\r\nContent-Length: -5",
             "HTTP/1.1 200 OK\r\nContent-Length: 5 bytes",
             "HTTP/1.1 200 OK\r\nContent-Length: 99999999999999999999",
             "HTTP/1.1 200 OK\r\nContent-Length: 9223372036854775807",
             "HTTP/1.1 206 OK\r\nContent-Range: bytes 0-999/9223372036854775807",
             "HTTP/1.1 200 OK\r\nContent-Length: 5\r\nTransfer-Encoding: chunked",
             "HTTP/1.1 206 OK\r\nContent-Length: 5",
             "HTTP/1.1 206 OK\r\nContent-Range: bytes 100-999/*",
             "HTTP/1.1 206 OK\r\nContent-Range: bytes 100-999",
             "HTTP/1.1 206 OK\r\nContent-Range: bytes 100-1000/1000",
             "HTTP/1.1 206 OK\r\nContent-Range: bytes 100-99/1000",
         })
        EXPECT_FALSE(partOf(head)) << head;
}
