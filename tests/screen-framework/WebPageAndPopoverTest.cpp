/*
 * Runs the web screen against a local server and checks which taps become downloads, how they are
 * fetched and named, and which leave the page alone. The fixture's open() serves a page with one
 * link, pushes the screen and waits for it; tests then tap the link and watch the server's
 * requests, the download queue and the files that arrive. Separate tests cover reading a song from
 * an address and the popover that holds a stack of screens. Web tests wait on conditions, since
 * page and server work at their own pace.
 */
#include "downloads/DownloadQueue.h"
#include "library/synchronization/SongFiles.h"
#include "platform/core/Home.h"
#include "platform/ui/controls/UIDatePicker.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "screen-framework/JoinScreenFramework.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/RaWebViewController.h"
#include "screen-framework/SongLink.h"
#include "support/LocalServer.h"
#include "support/OpenedAddresses.h"
#include "support/PageScreen.h"
#include "support/Stage.h"
#include "support/TestAudio.h"
#include "themes/ThemeManage.h"
#include "ui-kit/menus/PopoverControllerQueue.h"

#include <QDir>
#include <gmock/gmock.h>

namespace {

class Titled : public NBaseFrameController {
public:
    explicit Titled(QString title) : title_(std::move(title)) {}
    NavigationItemPtr navigationBarDescription() override { return defaultNavigationDescription(title_); }

private:
    QString title_;
};

class WebPageScreen : public testing::Test {
protected:
    WebPageScreen() { stage.show(make<Titled>("root")); }
    // Skipping here, and not in the constructor, keeps the body of the test from running.
    void SetUp() override {
        if (!PageScreen::hasSandbox())
            GTEST_SKIP();
    }

    // With one link, which is its first word.
    void open(const std::string &link, const std::string &more = {}) {
        // The link goes between single quotes as it is, so a caller can end the quote and add
        // attributes: "get?id=5' download='" makes a link with an empty download attribute.
        server.answer("/", {.body = "<meta charset=utf-8><a href='" + link + "'>链接</a>" + more,
                            .headers = {{"Content-Type", "text/html"}}});
        page->requestURLString = server.url("/").c_str();
        stage.push(page);
        waitForLoad();
    }
    QPointF inWindow(QPointF placeInPage) {
        const auto &web = page->webView();
        // The page begins below the bars, so the upper inset is added before the place is turned
        // into window coordinates.
        return web.convertPoint(web.bounds().topLeft() + QPointF(0, web.contentInset().top()) + placeInPage,
                                nullptr);
    }
    void tapLink() { stage.hand.tap(inWindow({20, 17})); }
    bool until(const std::function<bool()> &condition) {
        return PageScreen::until(stage.hand, *stage.window, condition);
    }
    void waitForLoad() {
        // Loading counts as over when no spinner can be found, whether the page came or failed.
        EXPECT_TRUE(until([&] { return !stage.hand.find<UIActivityIndicatorView>(); }));
    }
    static DownloadQueue::Tasks downloads() {
        return DownloadQueue::shared().getDownloadRequestInfo(DownloadPriority::User);
    }

    static QFileInfoList arrived() {
        // A song still being written ends in .mp3tmp and does not match, so only finished files
        // are counted.
        return QDir(library::downloadDirectory()).entryInfoList({"*.mp3"}, QDir::Files);
    }

    // Members are destroyed from last to first: the page goes before the stage, and the stage
    // before the server that it talks to.
    const PageScreen screen;
    LocalServer server;
    Stage stage{Stage::Idiom::Phone};
    std::shared_ptr<RaWebViewController> page = make<RaWebViewController>();
};

} // namespace

TEST(SongLinks, TellTitleArtistAndFormat) {
    // Expected are title, artist and format, or "" where the address is no song. A name in the
    // query goes before the path, so a.mp3?name=Singer-Song.flac gives flac. One hyphen parts
    // artist from title; A-B-C leaves both empty. The path itself must end like a song:
    // page?name=Singer-Song.mp3, a.mp3/page and the bare host music.wav do not count, nor does a
    // local file.
    const std::pair<const char *, const char *> cases[] = {
        {"http://h/a.mp3?name=Singer-Song.flac", "Song|Singer|flac"},
        {"http://h/a-b/Singer-Song.MP3", "Song|Singer|mp3"},
        {"https://h/%E6%AD%8C%E6%89%8B-%E6%AD%8C.m4a?t#top", "歌|歌手|m4a"},
        {"http://h/a.mp3?name=Song.mp3", "||mp3"},
        {"http://h/A-B-C.ape", "||ape"},
        {"http://h/play.mp3?id=12", "play||mp3"},
        {"http://h/page?name=Singer-Song.mp3", ""},
        {"http://h/a.mp3/page", ""},
        {"http://music.wav", ""},
        {"file:///music/Singer-Song.mp3", ""}};
    for (const auto &[address, expected] : cases) {
        const auto song = SongLink::from(QUrl(address));
        EXPECT_EQ(song ? QStringList({song->title, song->artist, song->format}).join(u'|').toStdString() : "",
                  expected)
            << address;
    }
}

TEST_F(WebPageScreen, TheWheelsForADayStandBeforeThePlayersBar) {
    open("/more", "<input type=date style='position:absolute; left:0; top:60px; width:300px; height:60px'>");
    // The field reaches from 60 to 120, so 90 is its middle.
    stage.hand.tap(inWindow({100, 90}));
    ASSERT_TRUE(until([this] { return stage.hand.find<UIDatePicker>() != nullptr; }));
    stage.settle();
    const auto wheels = stage.hand.find<UIDatePicker>();
    // One point above the lower edge of the wheels, where the player's bar would take the touch if
    // it lay in front.
    const QPointF foot(wheels->bounds().center().x(), wheels->bounds().bottom() - 1);
    EXPECT_TRUE(stage.window->hitTest(wheels->convertPoint(foot, nullptr))->isDescendantOf(*wheels));
}

TEST_F(WebPageScreen, OnlyATapOnAMusicLinkStartsADownloadAndThePageStays) {
    // Requests for songs get no answer, so a download that has begun stays in the queue to be
    // counted.
    server.answerOthers([](const auto &) { return LocalServer::Answer{.silent = true}; });
    page->isThirdSearch = true;
    // The page goes to a.mp3 by itself and its frame to b.mp3. Neither comes from a tap, so
    // neither may start a download.
    open("Singer-Song.mp3", "<meta http-equiv=refresh content='0;url=a.mp3'><iframe src=b.mp3></iframe>");
    stage.hand.save("web-screen");
    EXPECT_TRUE(stage.hand.sees("来源：127.0.0.1"));
    // The line that names the source adds 44 below the bars.
    EXPECT_EQ(inWindow({}).y(), 64 + 44);
    EXPECT_TRUE(downloads().isEmpty());
    tapLink();
    ASSERT_TRUE(until([&] { return !downloads().isEmpty(); }));
    EXPECT_EQ(downloads()[0]->title + downloads()[0]->artist + downloads()[0]->downloadTaskFrom,
              "SongSingerthirdso");
    EXPECT_EQ(page->webView().url().path(), "/");
    EXPECT_TRUE(RunLoop::runUntil([&] { return server.requests().back().path == "/Singer-Song.mp3"; }));
    EXPECT_EQ(downloads().size(), 1);
}

// It may ask for a password.
TEST_F(WebPageScreen, OverASearchedPageStandsWhoseItIsThoughItNeverFinishes) {
    server.answer("/late", {.silent = true});
    server.answer("/next",
                  {.body = "next<script src=late></script>", .headers = {{"Content-Type", "text/html"}}});
    page->isThirdSearch = true;
    open("http://localhost:" + std::to_string(server.port()) + "/next");
    // The script of the next page is never answered, so the name must not wait for the end of
    // loading.
    tapLink();
    EXPECT_TRUE(until([&] { return stage.hand.sees("来源：localhost"); }));
}

TEST_F(WebPageScreen, ALinkThatTheServerSendsOnToASongDownloadsItToo) {
    server.answer("/play", {.status = 302, .headers = {{"Location", "/Singer-Song.mp3"}}});
    server.answer("/Singer-Song.mp3", {.silent = true}); // so that it stays among the running ones
    open("play");
    tapLink();
    ASSERT_TRUE(until([&] { return !downloads().isEmpty(); }));
    // The queue holds the address at the end of the redirect, not the one that was tapped.
    EXPECT_EQ(downloads()[0]->urlString.toStdString(), server.url("/Singer-Song.mp3"));
    EXPECT_EQ(page->webView().url().path(), "/");
}

TEST_F(WebPageScreen, ASongThatOnlyItsServerNamesIsDownloadedByThatName) {
    // The address says nothing of a song; only the type and the file name in the answer do. Half
    // of the 20000 bytes are held back.
    server.answer("/get", {.body = std::string(20000, 'a'),
                           .headers = {{"Content-Type", "audio/mpeg"},
                                       {"Content-Disposition", "attachment; filename=\"Anna-Morning.mp3\""}},
                           .holdAfter = 10000}); // so that it stays among the running ones
    // Meanwhile a part of the page goes about by itself.
    server.answer("/part", {.body = "<script>setTimeout(() => location.reload(), 10)</script>",
                            .headers = {{"Content-Type", "text/html"}}});
    open("get?id=5' download='", "<iframe src=part></iframe>");
    tapLink();
    ASSERT_TRUE(until([&] { return !downloads().isEmpty(); }));
    EXPECT_EQ(downloads()[0]->urlString.toStdString(), server.url("/get?id=5"));
    const auto song = downloads()[0];
    // "Anna-Morning" is parted at the hyphen: the title is Morning and the artist Anna.
    EXPECT_EQ(song->title + song->artist, "MorningAnna");

    // Some bytes must have come before the pause, or there would be nothing to go on from and no
    // reason to ask for a range.
    ASSERT_TRUE(until([&] { return song->downloadedFileSize > 0; }));
    auto &queue = DownloadQueue::shared();
    queue.pauseRequest(*song, DownloadPriority::User);
    queue.resumeRequest(*song, DownloadPriority::User);
    EXPECT_TRUE(until([&] {
        return std::ranges::any_of(server.requests(),
                                   [](const auto &request) { return request.headers.contains("range"); });
    }));
}

// With its session, as its own page and by its form. Some servers give a song but once.
TEST_F(WebPageScreen, SongsThatOnlyThePageMayFetchComeByItsOwnRequest) {
    const auto sound = readFile(testAudioPath("mp3-320-48000.mp3"));
    const std::string song(sound.begin(), sound.end());
    // The server gives the song only to a request with the cookie and the referring page, and to a
    // form only with its field. A download that asked on its own account would get 403.
    const auto isFromPage = [](const LocalServer::Request &request) {
        return request.headers.contains("cookie") && request.headers.contains("referer") &&
               (request.method == "GET" || request.body == "id=5");
    };
    open("x");
    // Takes the names file-1 to file-19 in the folder of the page's downloads, so that new ones
    // have to get past them.
    for (int file = 1; file < 20; ++file) // as a power cut leaves them
        QFile::link(stage.home.path("former"),
                    Home::caches() + QStringLiteral("/WebPages/file-%1.wkdownload").arg(file));
    const std::string links[] = {
        "<a href='/0/Anna-Song.mp3'>song</a>",
        "<a href='/1/get?id=5'>song</a>",
        "<a href='/2/get?id=5' download>song</a>",
        "<a href='/3/get?id=5' target=_blank>song</a>",
        "<form method=post action='/4/get'><button name=id value=5>song</button></form>",
        "<b onclick=\"fetch('/5/get?id=5').then(answer => answer.blob()).then(own => "
        "Object.assign(document.createElement('a'), {href: window.URL.createObjectURL(own), "
        "download: 'Anna-Own.mp3'}).click())\">song</b>"};
    // The row is at once the number in the path and, once raised, the number of files that must
    // have arrived by then.
    for (int row = 0; const auto &link : links) {
        SCOPED_TRACE(link);
        const auto path = '/' + std::to_string(row) + (row == 0 ? "/Anna-Song.mp3" : "/get");
        server.answer(path, [=](const LocalServer::Request &request) {
            return isFromPage(request)
                       ? LocalServer::Answer{.body = song, .headers = {{"Content-Type", "audio/mpeg"}}}
                       : LocalServer::Answer{.status = 403};
        });
        server.answer("/", {.body = "<body style='margin:0'>" + link,
                            .headers = {{"Content-Type", "text/html"}, {"Set-Cookie", "session=7; Path=/"}}});
        page->webView().load(QUrl(server.url("/").c_str()));
        waitForLoad();
        stage.hand.tap(inWindow({10, 10}));
        ++row;
        EXPECT_TRUE(until([&] { return arrived().size() == row; }));
        // A second request would mean that the song was fetched once by the page and again by the
        // queue.
        EXPECT_EQ(std::ranges::count_if(server.requests(),
                                        [&](const auto &request) { return request.path.starts_with(path); }),
                  1);
        stage.hand.wait(1000); // or the next tap would be the second of two
    }
    for (const auto &file : arrived())
        EXPECT_EQ(file.size(), static_cast<qint64>(song.size())) << file.fileName().toStdString();
}

TEST_F(WebPageScreen, ATappedSongComesThoughThePageIsClosedBeforeItsServerAnswers) {
    const auto sound = readFile(testAudioPath("mp3-320-48000.mp3"));
    server.answer(
        "/get",
        {.body = {sound.begin(), sound.end()}, .headers = {{"Content-Type", "audio/mpeg"}}, .silent = true});
    open("get?id=5");
    tapLink();
    // The page and the song have been asked for; the answer to the song is held until release().
    ASSERT_TRUE(until([&] { return server.requests().size() == 2; }));
    stage.stack()->popViewController(*page, false);
    // Gives up the fixture's own hold on the screen after the stack's, so that the download has to
    // live without it.
    page.reset();
    stage.settle();
    server.release();
    EXPECT_TRUE(until([&] { return arrived().size() == 1; }));
}

TEST_F(WebPageScreen, ASongThatCannotBeWrittenSaysSo) {
    // A folder with something in it stands where the unfinished song would be written, so the file
    // can be neither opened nor put in its place.
    ASSERT_TRUE(QDir().mkpath(library::downloadDirectory() + "/-1_Song - Anna.mp3tmp/in its place"));
    server.answer("/Anna-Song.mp3",
                  {.body = std::string(200000, 'a'), .headers = {{"Content-Type", "audio/mpeg"}}});
    open("Anna-Song.mp3");
    tapLink();
    ASSERT_TRUE(until([&] { return !downloads().isEmpty(); }));
    const auto song = downloads()[0];
    EXPECT_TRUE(until([&] { return song->state == DownloadState::Failed; }));
    EXPECT_EQ(song->errorCodeForFail(), DownloadFailure::NotWritten);
    // One request for the page and one for the song.
    EXPECT_EQ(server.requests().size(), 2U); // it isn't asked for again
}

TEST_F(WebPageScreen, ASongThatWasRefusedComesWhenItIsTappedAgainAfterALogIn) {
    const auto sound = readFile(testAudioPath("mp3-320-48000.mp3"));
    server.answer("/Anna-Song.mp3", {.status = 403});
    open("Anna-Song.mp3");
    tapLink();
    ASSERT_TRUE(until([&] { return !downloads().isEmpty() && downloads()[0]->isMissing(); }));
    server.answer("/Anna-Song.mp3", {.body = {sound.begin(), sound.end()}});
    // The refused entry is still in the queue; the second tap must start it again and not pass it
    // over as known.
    page->webView().load(QUrl(server.url("/").c_str()));
    waitForLoad();
    tapLink();
    EXPECT_TRUE(until([&] { return arrived().size() == 1; }));
}

TEST_F(WebPageScreen, FollowsLinksUnlessToldNotTo) {
    server.answer("/itms-appss", {.body = "next", .headers = {{"Content-Type", "text/html"}}});
    page->disableInnerLink = true;
    // The script shows that the tap reached the page, so that a missing request means the link was
    // held back and not the tap missed.
    open("itms-appss", "<script>onclick = () => document.body.append('tapped')</script>");
    tapLink();
    EXPECT_TRUE(until([&] { return page->webView().readableText().contains("tapped"); }));
    page->webView().setFollowsLinks(true);
    tapLink();
    EXPECT_TRUE(until([&] { return stage.hand.sees("next"); }));
    // The page and the next one, so the first tap has sent nothing.
    EXPECT_EQ(server.requests().size(), 2);
}

TEST_F(WebPageScreen, ASwipeClosesItOnlyFromItsLeftEdge) {
    open("x");
    // From 80 to the right starts too far in, from 300 to the left goes the wrong way; only the
    // last, from 5, may close the screen. Each round first checks that the one before left it
    // open.
    for (const auto &[from, to] : {std::pair(80, 300), std::pair(300, 80), std::pair(5, 225)}) {
        EXPECT_EQ(stage.stack()->topViewController(), page) << from;
        stage.hand.fling({static_cast<double>(from), 300}, {static_cast<double>(to), 300});
        stage.settle();
    }
    EXPECT_NE(stage.stack()->topViewController(), page);
}

TEST_F(WebPageScreen, LeavesAMailLinkToTheMailProgram) {
    const OpenedAddresses opened;
    open("mailto:anna@example.org?subject=Song");
    tapLink();
    ASSERT_TRUE(until([&] { return !opened.isEmpty(); }));
    EXPECT_EQ(opened, QList{QUrl("mailto:anna@example.org?subject=Song")});
}

TEST_F(WebPageScreen, DoesNotSpinForAnAddressThatLeadsNowhere) {
    joinScreenFramework();
    // One address refuses the connection and the other is empty. Both screens stay open over the
    // root, which makes three on the stack.
    for (const auto &address : {LocalServer::refusingUrl(), std::string()}) {
        ControllerUtility::popWebviewController(nullptr, address.c_str(), {});
        stage.settle();
        waitForLoad();
    }
    EXPECT_EQ(stage.stack()->viewControllers().size(), 3u);
}

TEST(NavigationPopover, ItsScreensFitItAndCanCloseIt) {
    Stage stage;
    stage.show(make<Titled>("root"));
    const auto first = make<Titled>("设置");
    const auto second = make<Titled>("定时关闭");
    // Held only weakly, so that the test does not keep the popover alive: it lives on while
    // presented and must be gone after the key.
    std::weak_ptr<UIPopoverController> popover;
    {
        const auto made = NavigationPopoverController::popoverControllerWithRootController(first);
        made->present({500, 30, 30, 30}, *stage.window, Arrow::Up, true);
        popover = made;
    }
    stage.settle();
    first->push(second);
    stage.settle();
    stage.hand.save("navigation-popover");
    EXPECT_TRUE(second->navigationBar()->isDescendantOf(*popover.lock()->content()->view()));
    // Within the popover the bar starts at 0 and is 44 high, and the canvas takes the whole 320 by
    // 480.
    EXPECT_EQ(second->navigationBar()->frame(), QRectF(0, 0, 320, 44));
    EXPECT_EQ(second->canvasFrame(), QRectF(0, 0, 320, 480));
    EXPECT_EQ(PopoverControllerQueue::shared().controllers().size(), 1u);
    // Two screens are open inside, yet one key closes the whole popover.
    stage.hand.key(Qt::Key_Escape);
    stage.settle();
    EXPECT_TRUE(popover.expired());
}

TEST(NavigationPopover, ItsArrowFollowsItsScreensAndTheSkin) {
    Stage stage;
    stage.show(make<Titled>("root"));
    const auto screen = make<Titled>("皮肤");
    NavigationPopoverController::popoverControllerWithRootController(screen)->present(
        {200, 300, 30, 30}, *stage.window, Arrow::Left, false);
    const auto arrow = [&] {
        const auto picture = stage.hand.picture();
        // The picture may have more pixels than the window has points: at a width of 2048 the
        // point (238, 315) is read at (476, 630). It lies 8 right of the anchor's edge, 200 + 30,
        // and at its middle, 300 + 15, which is on the arrow.
        return picture.pixelColor((QPointF(238, 315) * picture.width() / 1024).toPoint());
    };
    for (const char *skin : {"Day", "Night"}) {
        ThemeManage::shared().replaceThemeWithThemeName(skin, SkinType::BuiltIn);
        stage.settle();
        stage.hand.save(QString("popover-") + skin);
        EXPECT_EQ(arrow(), SkinColors::current().ground) << skin;
    }
}
