#include "platform/ui/views/WebView.h"
#include "platform/ui/drawing/PageTrial.h"
#include "support/Hand.h"
#include "support/LocalServer.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Log : WebViewDelegate {
    void didFinishLoad(WebView &) override { ends << "finished"; }
    void didFailLoad(WebView &) override { ends << "failed"; }
    QStringList ends;
};

QImage plate(const QColor &color, int width) {
    QImage image(width, 60, QImage::Format_RGB32);
    image.fill(color);
    return image;
}

class WebViews : public testing::Test {
protected:
    ~WebViews() override { PageTrial::setProgram({}); }
    WebViews() {
        web->setDelegate(log);
        window->makeKeyAndVisible();
    }
    void page(const std::string &path, const std::string &html, const std::string &type = "text/html") {
        server.answer(path, {.body = html, .headers = {{"Content-Type", type}}});
    }
    void afterLoad(const std::function<void()> &start) {
        const auto ends = log->ends.size();
        start();
        ASSERT_TRUE(RunLoop::runUntil([&] { return log->ends.size() > ends; }));
    }
    void load(const std::string &path) {
        afterLoad([&] { web->load(QUrl(server.url(path).c_str())); });
    }
    bool shows(const QColor &color) {
        const auto picture = hand.picture();
        for (int y = 0; y < picture.height(); y += 4)
            for (int x = 0; x < picture.width(); x += 4)
                if (picture.pixelColor(x, y) == color)
                    return true;
        return false;
    }

    static constexpr QPointF FirstWord{20, 66};
    LocalServer server;
    std::shared_ptr<Log> log = std::make_shared<Log>();
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 320, 480});
    std::shared_ptr<WebView> web = window->add<WebView>({0, 40, 320, 440});
    Hand hand{*window};
};

} // namespace

TEST_F(WebViews, ShowsTextAndPicturesAndFollowsLinks) {
    QBuffer png;
    plate(Qt::darkCyan, 900).save(&png, "PNG");
    server.answer("/a/wide.png", {.body = png.data().toStdString()});
    server.answer("/start", {.status = 302, .headers = {{"Location", "/a/one"}}});
    page("/a/one",
         "<a href=two>下一页</a><h2>新歌首发</h2><p><img src=wide.png></p><p>正文<script>hidden()</script>");
    page("/a/two", "<meta charset=gbk>\xb5\xda\xb6\xfe\xd2\xb3");
    load("/start");
    EXPECT_TRUE(RunLoop::runUntil([&] { return shows(Qt::darkCyan); }));
    hand.save("web");
    EXPECT_EQ(web->contentSize().width(), 320);
    EXPECT_FALSE(web->readableText().contains("hidden"));
    afterLoad([&] { hand.tap(FirstWord); });
    EXPECT_TRUE(hand.sees("第二页"));
    EXPECT_EQ(web->url().path(), "/a/two");
}

TEST_F(WebViews, ReadsNoLocalFile) {
    const QTemporaryDir folder;
    const auto path = folder.filePath("secret").toStdString();
    ASSERT_TRUE(plate(Qt::red, 60).save((path + ".png").c_str()));
    QFile style((path + ".css").c_str());
    ASSERT_TRUE(style.open(QFile::WriteOnly) && style.write("p { background-color: #ff0000 }") > 0);
    style.close();
    page("/", "<head><link rel=stylesheet type=text/css href='file://" + path +
                  ".css'></head><a href='file://" + path + ".css'>link</a><p><img src='file://" + path +
                  ".png'><img src='" + path + ".png'></p><table background='file://" + path +
                  ".png' width=99><tr><td>cell</table>");
    load("/");
    EXPECT_FALSE(shows(Qt::red));
    hand.tap(FirstWord);
    afterLoad([&] { web->load(QUrl::fromLocalFile(style.fileName())); });
    EXPECT_THAT(log->ends, ElementsAre("finished", "failed"));
    EXPECT_TRUE(web->readableText().startsWith("link"));
}

TEST_F(WebViews, WhatIsNoPageFailsAndLeavesTheOldOne) {
    page("/old", "old");
    page("/song", "ID3", "audio/mpeg");
    page("/endless", std::string(3'000'000, 'x'));
    for (const auto *path : {"/old", "/song", "/endless"})
        load(path);
    EXPECT_THAT(log->ends, ElementsAre("finished", "failed", "failed"));
    EXPECT_TRUE(hand.sees("old"));
}

TEST_F(WebViews, APageOfScriptsIsOfferedForTheBrowser) {
    page("/", "<div id=app></div><script>start()</script>");
    load("/");
    hand.save("web-scripts");
    EXPECT_TRUE(web->readableText().contains("在浏览器中打开"));
}

TEST_F(WebViews, WhatTheLayoutCannotCopeWithIsLeftToTheBrowser) {
    page("/", "正文");
    PageTrial::setProgram("/bin/false");
    load("/");
    EXPECT_TRUE(web->readableText().contains("在浏览器中打开"));
    PageTrial::setProgram("/bin/true");
    load("/");
    EXPECT_EQ(web->readableText(), "正文");
    PageTrial::setProgram("/nowhere");
    load("/");
    EXPECT_TRUE(web->readableText().contains("在浏览器中打开"));
}

TEST_F(WebViews, MayGoWhileItLoads) {
    server.answer("/late.png", {.silent = true});
    page("/", "<img src=late.png>");
    load("/");
    web->load(QUrl(server.url("/late.png").c_str()));
    ASSERT_TRUE(RunLoop::runUntil([&] { return server.requests().size() == 3; }));
    std::exchange(web, nullptr)->removeFromSuperview();
    server.release();
    RunLoop::settle();
    EXPECT_THAT(log->ends, ElementsAre("finished"));
}

TEST_F(WebViews, APictureAfterAParagraphLeavesNoGapAroundIt) {
    page("/", "<p>正文</p><img src=none.png width=290 height=300>");
    load("/");
    EXPECT_NEAR(web->contentSize().height(), 370, 40);
}
