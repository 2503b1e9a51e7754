/*
 * Serves five pages from a local server, one after another, to one web view, and checks how each
 * ends: by the kind of failure its row names, or by loading. A second view in the same window runs
 * a busy script all the while and must not fail along with the first. A delegate counts what
 * became of each load, and the run loop turns until the count of the awaited end rises.
 */
#include "platform/ui/views/WebView.h"
#include "support/Hand.h"
#include "support/LocalServer.h"
#include "support/PageScreen.h"
#include "support/TemporaryHome.h"

#include <gtest/gtest.h>

namespace {

struct Loaded : WebViewDelegate {
    void didFinishLoad(WebView &) override { ++finished; }
    void didFailLoad(WebView &) override { ++failed; }
    int finished = 0, failed = 0;
};

} // namespace

TEST(HostilePages, AreEndedAloneAndTheNextOneComes) {
    struct Page {
        const char *html;
        // Empty for a page that has to load; this also decides which of the two counts is awaited.
        std::optional<WebFailure> failure;
    };
    const Page pages[] = {
        {"<script>onload = () => setTimeout(() => { for (;;); }, 50)</script>", WebFailure::Silent},
        {"<script>const all = []; setInterval(() => all.push(new Uint8Array(5e7).fill(7)), 20)</script>",
         WebFailure::Greedy},
        {"<script>onload = () => setTimeout(() => { for (;;) alert(); }, 50)</script>", WebFailure::Broken},
        {"<iframe src=file></iframe>", WebFailure::Broken}, // the engine ends the whole page for it
        {"<p>正文", {}},
    };
    if (!PageScreen::hasSandbox())
        GTEST_SKIP();
    const PageScreen screen;
    const TemporaryHome home;
    LocalServer server;
    const auto loaded = std::make_shared<Loaded>();
    const auto window = make<UIWindow>({0, 0, 320, 480});
    const auto web = window->add<WebView>({0, 0, 320, 480});
    const auto innocent = window->add<WebView>({0, 460, 320, 20});
    const auto loadedBeside = std::make_shared<Loaded>();
    window->makeKeyAndVisible();
    web->setDelegate(loaded);
    innocent->setDelegate(loadedBeside);
    // Each turn keeps its script busy for 200 of 250 ms but does end, unlike the endless loops in
    // the list of pages.
    server.answer("/busy", {.body = "<script>setInterval(() => { for (const end = performance.now() + 200; "
                                    "performance.now() < end;); }, 250)</script>",
                            .headers = {{"Content-Type", "text/html"}}});
    innocent->load(QUrl(server.url("/busy").c_str()));
    // The frame's relative address "file" leads here from "/", and on from here to a local file.
    server.answer("/file", {.status = 302, .headers = {{"Location", "file:///etc/passwd"}}});
    for (const auto &[html, failure] : pages) {
        server.answer("/",
                      {.body = html,
                       .headers = {{"Content-Type", "text/html; charset=utf-8"},
                                   {"Cross-Origin-Opener-Policy", "same-origin"}}}); // a process of its own
        *loaded = {};
        web->load(QUrl(server.url("/").c_str()));
        ASSERT_TRUE(RunLoop::runUntil([&] { return failure ? loaded->failed > 0 : loaded->finished > 0; },
                                      std::chrono::minutes(4)))
            << html;
        // For a page without an expected failure both sides are Silent, so web->failure() is asked
        // only after a failure.
        EXPECT_EQ(failure ? web->failure() : WebFailure::Silent, failure.value_or(WebFailure::Silent))
            << html;
    }
    EXPECT_EQ(loadedBeside->failed, 0);
}
