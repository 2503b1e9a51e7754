#include "platform/ui/drawing/PageTrial.h"
#include "platform/ui/views/WebView.h"
#include "support/LocalServer.h"

#include <gtest/gtest.h>

namespace {

std::string times(int count, const std::string &text) {
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

struct Loaded : WebViewDelegate {
    void didFinishLoad(WebView &) override { ++count; }
    int count = 0;
};

} // namespace

// The real program tries them, and can be ended where the text layout would go on for hours.
TEST(HostilePages, AreLeftToTheBrowserAndOrdinaryOnesAreShown) {
    PageTrial::setProgram(ORVAN);
    const std::string row = "<tr><td>歌手<td>歌曲";
    const std::string table = "<table>" + row + "</table>";
    struct Page {
        const char *what;
        std::string html;
        bool isShown;
    };
    const Page pages[] = {
        {"a news page",
         "<h1>新歌首发</h1>" + times(300, "<div><p>正文 <a href=a>更多</a></p>" + table + "</div>"), true},
        {"an old page in tables", times(6, "<table><tr><td>") + times(300, "<p>正文</p>"), true},
        {"tables in tables", times(40, "<table><tr><td>"), false},
        {"thousands of them", times(3000, "<table><tr><td>"), false},
        {"letters in letters", times(20'000, "<b><i>"), false},
        {"a table with wide margins", "<table cellpadding=99999>" + times(100, row), false},
    };
    LocalServer server;
    const auto loaded = std::make_shared<Loaded>();
    const auto web = make<WebView>({0, 0, 320, 440});
    web->setDelegate(loaded);
    for (const auto &page : pages) {
        server.answer("/", {.body = page.html, .headers = {{"Content-Type", "text/html; charset=utf-8"}}});
        const int before = loaded->count;
        web->load(QUrl(server.url("/").c_str()));
        ASSERT_TRUE(RunLoop::runUntil([&] { return loaded->count > before; }, std::chrono::minutes(2)));
        EXPECT_EQ(!web->readableText().contains("在浏览器中打开"), page.isShown) << page.what;
    }
    PageTrial::setProgram({});
}
