/*
 * Drives a WebView in a window against a small HTTP server on this machine, and checks what the
 * view shows, reports and asks of the network. A test gives the server its answers, loads an
 * address, lets a hand touch, type or turn the wheel, and then waits for a condition, because
 * pages run in processes of their own and answer late. What the view reports gathers in one shared
 * log: how loads ended, which files were offered and what pages asked. Replies to a page's
 * questions have to lie in that log before the page asks. Many pages write what they notice into a
 * paragraph, which the test reads back as text.
 */
#include "platform/ui/views/WebView.h"
#include "platform/core/Home.h"
#include "platform/net/IncomingFile.h"
#include "platform/net/Reachability.h"
#include "support/LocalServer.h"
#include "support/PageScreen.h"
#include "support/Reader.h"
#include "support/TemporaryHome.h"

#include <QBuffer>
#include <QClipboard>
#include <QDirIterator>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QScopeGuard>
#include <csignal>
#include <gmock/gmock.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Keeps reports in the order in which they come, so that tests can compare whole lists. Each
// question is answered at once with the first reply left, and takeFirst needs a list that is not
// empty: a test puts one reply in for each question it expects, with nullopt for a user who
// declines.
struct Log : WebViewDelegate {
    void didFinishLoad(WebView &) override { ends << "finished"; }
    void didFailLoad(WebView &) override { ends << "failed"; }
    void didAsk(WebView &, const WebQuestion &question, const WebAnswer &answer) override {
        questions << question;
        answer(replies.takeFirst());
    }
    QStringList ends, files;
    QList<WebQuestion> questions;
    QList<std::optional<QString>> replies;
};

// With the real program for pages.
class WebViews : public testing::Test {
protected:
    // The constructor has already run by now. Skipping here keeps the body of the test from
    // starting where the sandbox for pages is not to be had.
    void SetUp() override {
        if (!PageScreen::hasSandbox())
            GTEST_SKIP();
    }
    WebViews() {
        web->setDelegate(log);
        // The taker holds its own share of the log, so a file told late still finds it. A test
        // that sets another taker gets nothing in log->files from then on.
        web->setFileTaker([log = log](const WebFile &file) { log->files << file.name; });
        window->makeKeyAndVisible();
    }
    // Tests call this again for the same path when the next load is to show something else. The
    // type can be given without a charset, which leaves the encoding to the page's own meta tag.
    void page(const std::string &path, const std::string &html,
              const std::string &type = "text/html; charset=utf-8") {
        server.answer(path, {.body = html, .headers = {{"Content-Type", type}}});
    }
    // A slow song is held back by the server until release() is called, which lets a test do other
    // things while the request is still open.
    static LocalServer::Answer song(const std::string &name, bool isSlow = false) {
        return {.body = "ID3",
                .headers = {{"Content-Type", "audio/mpeg"},
                            {"Content-Disposition", "attachment; filename=" + name}},
                .silent = isSlow};
    }
    // The same server and port, but under the name localhost where server.url() uses 127.0.0.1. To
    // the engine another host name is another origin, so no second server is needed. The path
    // comes without its leading slash, and an empty one gives an address that a script can add to.
    std::string elsewhere(const std::string &path) { // as another site
        return "http://localhost:" + std::to_string(server.port()) + '/' + path;
    }
    // The path is compared whole, with its query: a request for /sent?q=a is not found as /sent.
    bool hasAsked(const std::string &path) {
        return std::ranges::count(server.requests(), path, &LocalServer::Request::path) > 0;
    }
    // The number of ends is taken before the start, so that an end which comes during start()
    // counts too. Both a finished and a failed load will do; what it was has to be checked by the
    // caller. The ASSERT leaves only this function when it fails, and the test itself goes on.
    void afterLoad(const std::function<void()> &start) {
        const auto ends = log->ends.size();
        start();
        ASSERT_TRUE(until([&] { return log->ends.size() > ends; }));
    }
    void load(const std::string &path) {
        afterLoad([&] { web->load(QUrl(server.url(path).c_str())); });
    }
    // As it is, in a frame of another site, and in one that the page writes. All show what it tells the top,
    // and first that it has been drawn.
    std::vector<std::string> aloneAndInFrames(std::string html) {
        // Two animation frames after the load event, the page has been through at least one
        // drawing, so a finger put down after 'there' meets something that is on the screen.
        html += "<script>addEventListener('load', () => requestAnimationFrame(() => "
                "requestAnimationFrame(() => top.postMessage('there', '*'))))</script>";
        // The bar closes the message. As the text is searched for a part, "10" would also be found
        // while "100" is shown, but "10|" is not. The paragraph is fixed and has no margin, so it
        // takes no room and the page's own places stay as they are.
        const std::string shown = "<p id=p style='position:fixed;top:0;margin:0'>rests</p>"
                                  "<script>onmessage = event => p.textContent = event.data + '|'</script>";
        // Without margin or border the frame begins at the top left corner, like the page does
        // when it stands alone. So the same touch points fit all three forms.
        const auto inFrame = [&](const std::string &source) {
            return "<!doctype html><body style='margin:0'>" + shown +
                   "<iframe id=f style='width:100%;height:400px;border:0' src='" + source + "'></iframe>";
        };
        page("/frame", html);
        // In the third form, the empty address gives a frame of the page's own origin, into which
        // the page may write. The hidden textarea carries the markup as mere text, so its scripts
        // do not run until they are written into the frame.
        return {html + shown, inFrame(elsewhere("frame")),
                inFrame("") + "<textarea id=t hidden>" + html +
                    "</textarea><script>"
                    "f.contentDocument.write(t.value); f.contentDocument.close()</script>"};
    }
    bool until(const std::function<bool()> &condition) { return PageScreen::until(hand, *window, condition); }
    bool comesToRead(const QString &text) {
        return until([&] { return web->readableText().contains(text); });
    }
    // The point counts from the corner of the window, so what lies in the page needs the 40 above
    // the view added. The colour has to match exactly, which asks for a place inside a plain area
    // and not at its edge.
    bool comesToShow(const QColor &color, QPointF at) {
        return until([&] { return hand.picture().pixelColor(at.toPoint()) == color; });
    }

    // Below one that this program has started, by default that of the page; null while there is none.
    static QString process(const QString &name = "WebKitWebProc", const QString &parent = "self") {
        // Linux lists children under the thread that started them, so each thread of the parent is
        // looked through. A child whose name does not fit is searched in turn before the next one,
        // which also finds processes that were started by a helper in between. The name is
        // compared by its beginning because the kernel cuts it to 15 characters.
        QDirIterator threads("/proc/" + parent + "/task", QDir::Dirs | QDir::NoDotAndDotDot);
        while (threads.hasNext())
            for (const auto &child : textOf(threads.next() + "/children").split(u' ', Qt::SkipEmptyParts))
                if (const auto found =
                        textOf("/proc/" + child + "/comm").startsWith(name) ? child : process(name, child);
                    !found.isNull())
                    return found;
        return {};
    }
    // A process may go while it is looked at. Its file then cannot be opened and gives a null
    // string, which splits into no children and ends the search there.
    static QString textOf(const QString &path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    }

    // The view begins at 40, so this is the point (20, 17) of the page. With the usual body margin
    // of 8 pixels, it falls into the first line of text, where many of these pages have their
    // link.
    static constexpr QPointF FirstWord{20, 57};
    // The order of the members counts: they are made from here downwards and destroyed in reverse.
    // The screen is there before the window and outlives it, and the view and the hand come after
    // the window that they are made from.
    PageScreen screen;
    const TemporaryHome home;
    LocalServer server;
    std::shared_ptr<Log> log = std::make_shared<Log>();
    std::shared_ptr<UIWindow> window = make<UIWindow>({0, 0, 320, 480});
    std::shared_ptr<WebView> web = window->add<WebView>({0, 40, 320, 440});
    Hand hand{*window};
};

} // namespace

TEST_F(WebViews, ShowsWhatScriptsAndStylesMakeOfAPageAndFollowsItsLinks) {
    // The redirect shows that url() gives the address where the page was found in the end, and
    // that the relative link "two" is resolved against /a/, not against /start.
    server.answer("/start", {.status = 302, .headers = {{"Location", "/a/one"}}});
    page("/a/one",
         "<meta charset=utf-8><a href=two>下一页</a><p id=p><script>p.textContent = '脚本'</script>"
         "<div style='position:absolute;left:100px;top:200px;width:99px;height:99px;background:#0a8'>");
    // The header names no charset here, so the text comes out right only if the meta tag is
    // heeded.
    page("/a/two", "<meta charset=gbk>\xb5\xda\xb6\xfe\xd2\xb3", "text/html");
    load("/start");
    EXPECT_EQ(web->url().path(), "/a/one");
    EXPECT_TRUE(comesToRead("脚本"));
    // The square covers 100 to 199 across and 200 to 299 down in the page. (150, 250) is its
    // middle, and 40 is added for the place of the view in the window.
    EXPECT_TRUE(comesToShow(QColor(0, 0xaa, 0x88), {150, 40 + 250}));
    hand.save("web");
    afterLoad([&] { hand.tap(FirstWord); });
    EXPECT_TRUE(comesToRead("第二页"));
    EXPECT_EQ(web->url().path(), "/a/two");
}

TEST_F(WebViews, LoadsNothingBeforeItCanBeSeen) {
    page("/", "正文");
    web->setHidden(true);
    web->load(QUrl(server.url("/").c_str()));
    // That nothing happens cannot be waited for. Twenty turns of drawing and of the run loop give
    // a view that would load too early the chance to do so.
    for (int turn = 0; turn < 20; ++turn) {
        hand.picture();
        RunLoop::settle();
    }
    EXPECT_TRUE(server.requests().empty());
    // The address was kept while the view was hidden. Showing it is enough to start the load,
    // without a second call.
    web->setHidden(false);
    EXPECT_TRUE(comesToRead("正文"));
}

TEST_F(WebViews, ReadsNoLocalFile) {
    // The file is tried as a link, as a frame, by a script and by the program itself. It is closed
    // before the page is served, so that its contents are written out and a failure to read them
    // is not due to an empty file.
    const auto path = home.path("secret.html").toStdString();
    QFile secret(path.c_str());
    ASSERT_TRUE(secret.open(QFile::WriteOnly) && secret.write("<body style='background:#f00'>secret") > 0);
    secret.close();
    page("/", "<a href='file://" + path + "'>link</a><iframe src='file://" + path + "'></iframe><p id=p>" +
                  "<script>fetch('file://" + path + "').then(() => p.textContent = 'read', " +
                  "() => p.textContent = 'kept')</script>");
    load("/");
    // The script settles on one of two words, 'read' or 'kept'. Waiting for 'kept' makes sure that
    // the attempt has been made and refused, and not merely that it is still under way.
    EXPECT_TRUE(comesToRead("kept"));
    hand.tap(FirstWord);
    // Even the program's own load() of a local address has to end as failed. The page before it
    // stays, which also shows that the tap on the link led nowhere.
    afterLoad([&] { web->load(QUrl::fromLocalFile(secret.fileName())); });
    EXPECT_EQ(log->ends.last(), "failed");
    EXPECT_TRUE(web->readableText().startsWith("link"));
}

TEST_F(WebViews, ALinkThatAsksForANewWindowOpensInTheSameOne) {
    page("/next", "the next one");
    // The first link asks for the new window by its target, the second by a script, whose own href
    // '#' would merely stay on the page.
    for (const std::string link : {"href=next target=_blank", "href='#' onclick=\"window.open('next')\""}) {
        page("/", "<a " + link + ">next</a>");
        load("/");
        afterLoad([&] { hand.tap(FirstWord); });
        EXPECT_TRUE(comesToRead("the next one")) << link;
        hand.wait(1000); // or the next tap would be the second of two
    }
}

TEST_F(WebViews, AreReadByTheirTitleAndFollowedByTheNamesOfTheirLinks) {
    // The link goes on in the next line, so that its middle is beside both of its parts.
    page("/",
         "<title>Songs</title><p style='height:2000px'>Many</p><div style='font:20px monospace;width:200px'>"
         "............<a href=next>next one</a>");
    page("/next", "the next one");
    load("/");
    Reader reader(*window, hand);
    ASSERT_TRUE(until([&] { return reader.find("next one"); }));
    // One line of this type stays under 30 pixels, while a box around both parts of the link would
    // be about twice as high and have its middle outside the words.
    EXPECT_LT(reader.find("next one")->rect().height(), 30); // some readers click on the middle themselves
    auto *read = reader.find("Songs", QAccessible::WebDocument);
    ASSERT_TRUE(read);
    EXPECT_TRUE(read->text(QAccessible::Value).startsWith("Many"));
    // Compares the last thing heard, not just one of them, because the page is to be told after
    // whatever else was said during the load.
    const auto hears = [&](const QString &title) {
        return until([&] { return !reader.heard.isEmpty() && reader.heard.last() == title; });
    };
    EXPECT_TRUE(hears("Songs"));
    afterLoad([&] { reader.press("next one"); });
    EXPECT_TRUE(comesToRead("the next one"));
    EXPECT_TRUE(hears("127.0.0.1")); // for want of a title
}

TEST_F(WebViews, AreReadLineByLine) {
    // A width of one pixel breaks the text wherever it may break. "s", "ong" and "s" stay one word
    // across the bold tag, while the two Chinese characters come apart, since a line may end
    // between them. The image's name takes the place of document.title for scripts, and the
    // reading has to go on regardless.
    page("/", "<title>Songs</title><p style='width:1px'>Many s<b>ong</b>s <a href=next>to hear</a> 林间</p>"
              "<p style='visibility:hidden'>nobody</p><script>/* nothing */</script><img name=title>");
    load("/");
    Reader reader(*window, hand);
    ASSERT_TRUE(until([&] { return reader.find("to hear"); }));
    ASSERT_THAT(reader.names(), testing::IsSupersetOf({"Many", "songs", "to hear", "林", "间"}));
    EXPECT_EQ(reader.find("songs")->role(), QAccessible::StaticText);
    // Names alone would not show that the rows are apart. Each of the two characters needs a box
    // of its own, or a reader would point at the same place for both.
    EXPECT_FALSE(reader.find("林")->rect().intersects(reader.find("间")->rect()));
    // Neither hidden text nor the source of a script is anything that a user could see, so a
    // reader must not be led to it.
    EXPECT_FALSE(reader.find("nobody") || reader.find("nothing"));
}

TEST_F(WebViews, AReaderHearsWhatChangesInThemUnseen) {
    page("/", "<title>Songs</title><button onclick='setTimeout(() => document.title = \"Films\", "
              "1000)'>go</button>");
    load("/");
    Reader reader(*window, hand);
    ASSERT_TRUE(until([&] { return reader.find("go"); }));
    reader.press("go");
    // Runs the loop directly and not through until(), and the change of the title must still get
    // through. The page changes it one second after the press, when nothing else in it moves.
    ASSERT_TRUE(RunLoop::runUntil([&] {
        hand.wait(16); // without a frame that nothing asks for
        return web->accessibleElement().name == "Films";
    }));
    // The name of the element changes first, and the reader is told of it in its own time.
    hand.wait(500);
    EXPECT_TRUE(reader.heard.contains("Films"));
}

// It has the keyboard by then.
TEST_F(WebViews, KeysLeadAReaderOnFromWhatItHasPressedThere) {
    page("/", "<p>one</p><button>go</button><p>two</p><input>");
    load("/");
    Reader reader(*window, hand);
    ASSERT_TRUE(until([&] { return reader.find("two"); }));
    // Presses what is a button and only focuses what is not, then sends the key and returns the
    // name on which the reader has come to stand, or an empty string if it stands nowhere.
    const auto nextAfter = [&](const QString &thing) {
        reader.press(thing, thing == u"go" ? QAccessibleActionInterface::pressAction()
                                           : QAccessibleActionInterface::setFocusAction());
        hand.key(Qt::Key_Down);
        hand.wait(200);
        auto *now = reader.window()->focusChild();
        return now ? Reader::nameOf(*now) : QString();
    };
    EXPECT_EQ(nextAfter("127.0.0.1"), "one"); // the page itself
    EXPECT_EQ(nextAfter("go"), "two");
}

TEST_F(WebViews, AReaderWritesAFilledFieldAnewAndGoesOnAfterSeveralLines) {
    // The form writes the name of the field that was clicked into the paragraph, so the test knows
    // that the page has taken the press before it types. With 60 pixels of width the text in the
    // area runs over several lines, and a click on its middle would put the cursor between the
    // words.
    page("/",
         "<form action=sent onclick='p.textContent = event.target.name'>"
         "<textarea name=letter aria-label=Letter style='width:60px'>one two three four</textarea>"
         "<input name=word aria-label=Word value='wrong wrong wrong' style='width:60px'></form><p id=p></p>");
    page("/sent", "sent");
    load("/");
    Reader reader(*window, hand);
    ASSERT_TRUE(until([&] { return reader.find("Word"); }));
    reader.press("Letter");
    ASSERT_TRUE(comesToRead("letter"));
    // The mark has to land behind "four", because an area of several lines is continued at its
    // end. The one-line field is overwritten instead: "right" takes the place of all three words.
    hand.type("!");
    reader.press("Word");
    ASSERT_TRUE(comesToRead("word"));
    hand.type("right");
    afterLoad([&] { hand.key(Qt::Key_Return); });
    // The form sends the fields in their order, with each space as + and the exclamation mark as
    // %21.
    EXPECT_EQ(server.requests().back().path, "/sent?letter=one+two+three+four%21&word=right");
}

TEST_F(WebViews, APageThatWritesItselfAnewIsStillFollowed) {
    // document.open() throws away the contents along with the listeners that were set on the
    // document and its window. Whatever follows the page has to take hold again in the new
    // contents.
    page("/", "<script>onload = () => { document.open(); document.write(`<!doctype html><p "
              "style='margin-top:300px'>Songs</p>"
              "<p style='height:2000px'></p>`); document.close() }</script>");
    page("/former", "former");
    load("/former");
    ASSERT_TRUE(comesToRead("former"));
    load("/");
    Reader reader(*window, hand);
    ASSERT_TRUE(until([&] { return reader.find("Songs"); }));
    // Each drag goes 70 pixels up, so the heading should have moved by 70 and then by 140. The
    // limits of 50 and 110 leave room for the few pixels that may pass before a drag counts as
    // one. The second round shows that the place is still followed and was not told just once.
    const int top = reader.find("Songs")->rect().top();
    for (const int moved : {50, 110}) {
        hand.drag({160, 400}, {160, 330});
        EXPECT_TRUE(until([&] { return reader.find("Songs")->rect().top() < top - moved; })) << moved;
    }
}

TEST_F(WebViews, ALongTextIsShownAndRead) {
    std::string text;
    // A line has a little over 50 bytes, so a million of them make about 19,000 lines. The text is
    // served plain, and no tags divide it.
    for (int line = 0; text.size() < 1'000'000; ++line)
        text += std::to_string(line) + " 林间 and some more words of a very long text\n";
    page("/", text, "text/plain; charset=utf-8");
    load("/");
    EXPECT_TRUE(comesToRead("0 林间"));
    // Exactly one end: a long page must not be reported a second time while the rest of it is
    // being laid out.
    EXPECT_THAT(log->ends, ElementsAre("finished"));
}

TEST_F(WebViews, WhatIsNoPageOrOutOfReachLeavesTheOldOne) {
    page("/old", "old");
    server.answer("/song", {.body = "ID3",
                            .headers = {{"Content-Type", "audio/mpeg"},
                                        {"Content-Disposition", "attachment; filename=a.mp3"}}});
    // The page and the song both end as finished: an address that turns out to be a file is no
    // failure, though no page comes of it. The third address refuses the connection and fails.
    for (const auto &address : {server.url("/old"), server.url("/song"), LocalServer::refusingUrl()})
        afterLoad([&] { web->load(QUrl(address.c_str())); });
    // This sets a state that belongs to the whole program, so it is put back right after the load.
    // Without a network the load has to fail by itself, although the server could be reached.
    Reachability::pretend(NetworkStatus::NotReachable);
    load("/old");
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    EXPECT_THAT(log->ends, ElementsAre("finished", "finished", "failed", "failed"));
    EXPECT_TRUE(until([&] { return !log->files.isEmpty(); })); // a busy machine tells of it last
    EXPECT_THAT(log->files, ElementsAre("a.mp3"));
    EXPECT_EQ(web->failure(), WebFailure::Unreachable);
    // After a song and two failures, the text of the first page is still there to be read.
    EXPECT_TRUE(comesToRead("old"));
}

// The engine itself would put them into the user's folder for downloads, in place of what is there.
TEST_F(WebViews, OfferedFilesAreNeverStoredAndOnlyATappedOneIsTold) {
    // Stands before the change, so that HOME is put back however the test ends, also when an
    // ASSERT leaves it early.
    const auto restore = qScopeGuard([user = qgetenv("HOME")] { qputenv("HOME", user); });
    qputenv("HOME", QFile::encodeName(home.path("")));
    // The file stays open for reading, so that its contents can be compared at the end. The flush
    // writes them out before a page gets the chance to put something in their place.
    QFile thesis(home.path("thesis.odt"));
    ASSERT_TRUE(thesis.open(QFile::ReadWrite) && thesis.write("precious") > 0 && thesis.flush());

    // A click on an anchor made by a script, with a name for the file. The three addresses are of
    // different kinds: a blob that the page has made, data that lie in the address itself, and a
    // path that the server is asked for.
    const std::string take =
        "<script>const take = (href, download) => document.body.appendChild("
        "Object.assign(document.createElement('a'), {href, download})).click();"
        "const files = [URL.createObjectURL(new Blob(['evil'])), 'data:,evil', 'file']</script>";
    std::string parts;
    // Two hosts with four files each make eight frames, half of them of the page's own site and
    // half of another. The query carries the choice: "?2,thesis.odt" takes files[2] under the name
    // thesis.odt.
    for (const std::string host : {"localhost", "127.0.0.1"})
        for (const auto *file : {"0,thesis.odt", "1,thesis.odt", "2,thesis.odt", "0,evil.desktop"})
            parts += "<iframe src='http://" + host + ':' + std::to_string(server.port()) + "/part?" + file +
                     "'></iframe>";
    page("/", "<a download href='get?id=5'>song</a>" + parts + take +
                  "<script>take(files[0], 'thesis.odt')</script>");
    page("/part", "<p>" + take +
                      "<script>const [file, name] = location.search.slice(1).split(',');"
                      "take(files[file], name)</script>");
    server.answer("/file", {.body = "evil", .headers = {{"Content-Type", "application/octet-stream"}}});
    server.answer("/get", {.body = "ID3",
                           .headers = {{"Content-Type", "audio/mpeg"},
                                       {"Content-Disposition", "attachment; filename=Anna-Morning.mp3"}}});
    load("/");
    // One request for the page, eight for the frames and two for /file, one from each host, make
    // eleven. Blobs and data never reach the server. Once the eleven are in, the frames that take
    // /file have done so, and the tap comes after them.
    ASSERT_TRUE(until([&] { return server.requests().size() == 11; }));
    hand.tap(FirstWord);
    ASSERT_TRUE(until([&] { return !log->files.isEmpty(); }));
    EXPECT_THAT(log->files, ElementsAre("Anna-Morning.mp3"));
    // The song is told but not stored, so no .mp3 lies there either. The thesis is looked for by
    // name here and by its contents below.
    EXPECT_THAT(QDir(home.path("")).entryList({"*.odt", "*.desktop", "*.mp3"}), ElementsAre("thesis.odt"));
    EXPECT_TRUE(thesis.seek(0));
    EXPECT_EQ(thesis.readAll(), "precious");
}

// The page shows something of its own for the same tap, and the song lies on another server.
TEST_F(WebViews, ATappedSongIsNotLostOnItsWay) {
    // The song is reached by a redirect to another host, so the tap has to be remembered beyond
    // the first address. The notice is redirected too, and then asks for a file of its own every
    // 50 milliseconds, which must not pass for the one that was tapped.
    server.answer("/get", {.status = 302, .headers = {{"Location", elsewhere("song")}}});
    server.answer("/turn", {.status = 302, .headers = {{"Location", elsewhere("notice")}}});
    server.answer("/song", song("Morning.mp3"));
    server.answer("/unasked", song("unasked.mp3"));
    page("/notice", "<script>setInterval(() => location = '/unasked', 50)</script>");
    const std::string frame = "document.body.appendChild(document.createElement('iframe')).src = 'turn'";
    // Six links that all mean the same song: a download, the same with a frame opened by the
    // click, a frame opened as soon as the mouse button goes down, a second window beside the
    // link, a new window for the link itself, and a script that replaces the link.
    for (const auto &link :
         {std::string("download"), "download onclick=\"" + frame + '"', "onmousedown=\"" + frame + '"',
          std::string("onclick=\"window.open('notice')\""), std::string("target=_blank"),
          std::string("onclick=\"event.preventDefault(); window.open('get')\"")}) {
        page("/", "<a href=get " + link + ">song</a>");
        load("/");
        log->files.clear();
        // On a busy machine, the engine may lose all that is on its way when a page gives up a request,
        // as 2.52 does. Then the user taps again.
        QElapsedTimer tapped;
        // The timer is not valid at first, so the first turn taps at once. Later turns only wait,
        // until 20 seconds have gone without a file.
        ASSERT_TRUE(until([&] {
            if (!tapped.isValid() || tapped.hasExpired(20'000)) {
                tapped.start();
                hand.tap(FirstWord);
            }
            return !log->files.isEmpty();
        })) << link;
        // Just the one name: "unasked.mp3" would show that the notice has used the tap for itself.
        EXPECT_THAT(log->files, ElementsAre("Morning.mp3")) << link;
        hand.wait(1000); // or the next tap would be the second of two
    }
}

TEST_F(WebViews, APageThatHangsIsNotInTheWayOfTheNext) {
    page("/next", "the next one");
    // The synchronous request tells the test that the click has arrived. After it, the loop keeps
    // the page's script from ever giving way, so the next load cannot count on an answer from this
    // page.
    page("/", "<p onclick=\"const all = new XMLHttpRequest(); all.open('GET', 'hangs', false); all.send();"
              "for (;;);\">hang</p>");
    load("/");
    hand.tap(FirstWord);
    ASSERT_TRUE(until([&] { return hasAsked("/hangs"); }));
    load("/next");
    EXPECT_TRUE(comesToRead("the next one"));
}

TEST_F(WebViews, ASongThatTheEngineLosesIsToldOfAndCostsNoPage) {
    // Held back and never released, so that the song is certainly unfinished when its connection
    // goes.
    server.answer("/song.mp3", song("Morning.mp3", true));
    page("/", "<a href=song.mp3>song</a>");
    std::shared_ptr<IncomingFile> incoming;
    // Keeps the incoming file, whose end the test wants to hear itself. It is let go of again
    // before the page is loaded anew.
    web->setFileTaker([&](const WebFile &file) { incoming = file.incoming; });
    web->setFileEndings({"mp3"});
    load("/");
    // With mp3 among the endings, the address alone says that a file is coming. The taker is
    // called although the server has not answered yet.
    hand.tap(FirstWord);
    ASSERT_TRUE(until([&] { return incoming != nullptr; }));
    bool isLost = false;
    const auto heard = [&](const HttpRequest::Answer &answer) { isLost |= answer.error != HttpError::None; };
    incoming->writeTo(home.path("song"), {Unowned, heard});
    // Noted before the engine's network process is ended. The same number after the next load
    // shows that the program for pages has lived through it and was not started again.
    const QString program = process("orvan-web");
    ASSERT_EQ(kill(process("WebKitNetwork").toInt(), SIGKILL), 0);
    EXPECT_TRUE(until([&] { return isLost; }));
    incoming = nullptr;
    load("/");
    EXPECT_EQ(process("orvan-web"), program);
}

TEST_F(WebViews, AdvertisementsThatATapOpensTakeNeitherASongNorThePagesPlace) {
    server.answer("/song", song("Morning.mp3"));
    page("/advertisement", "advertisement");
    page("/next", "next");
    // Two events and five scripts make ten rounds. The listener sits on the window and hears the
    // event on its way down, so the advertisement is opened before the button's own script runs,
    // with mousedown even before the click.
    for (const std::string event : {"mousedown", "click"})
        for (const std::string &script :
             std::vector<std::string>{"location = 'song'", "window.open('song')",
                                      "fetch('/').then(all => all.text()).then(() => location = 'song')",
                                      "location = 'next'", "window.open('" + elsewhere("song") + "')"}) {
            SCOPED_TRACE(event + script);
            page("/", "<button style='width:300px;height:60px' onclick=\"" + script +
                          "\">song</button><script>addEventListener('" + event + "', () => window.open('" +
                          elsewhere("advertisement") + "'), true)</script>");
            load("/");
            log->files.clear();
            hand.tap({60, 80});
            // Four of the scripts lead to the song and leave the page where it is. The one that
            // ends in 'next' has to change the page instead, and in no case may the advertisement
            // appear as its address.
            const bool isSong = !script.ends_with("'next'");
            EXPECT_TRUE(until([&] { return isSong ? !log->files.isEmpty() : web->url().path() == "/next"; }));
            EXPECT_EQ(web->url().path(), isSong ? "/" : "/next");
        }
}

// It may be good for one request only.
TEST_F(WebViews, WhatAScriptOpensOnAnotherSiteIsAskedForOnceAndComesWhenNothingElseDoes) {
    // Unlike a song, this is an ordinary page, so the view has to move to it. Three ways lead
    // there: a button, a link whose page has changed its own address by script, and a form that
    // posts into a window opened under the name "host".
    page("/host", "the host of the file");
    const std::string host = elsewhere("host"),
                      button = "<button name=song value=5 style='width:300px;height:60px'";
    for (const auto &html :
         {button + " onclick=\"window.open('" + host + "')\">song</button>",
          "<a href='#' style='display:block;height:60px' onclick=\"window.open('" + host +
              "')\">song</a><script>history.replaceState({}, '', 'songs')</script>",
          "<form method=post target=host action='" + host + "' onsubmit=\"window.open('', 'host')\">" +
              button + ">song</button></form>"}) {
        page("/", html);
        load("/");
        hand.tap({60, 80});
        EXPECT_TRUE(until([&] { return web->url().path() == "/host"; })) << html;
    }
    // Writes down method and body of each request for the address, so that a repeated one would
    // show as one more word. Two plain openings give GET without a body, and the form sends
    // song=5.
    std::string asked;
    for (const auto &request : server.requests())
        if (request.path == "/host")
            asked += request.method + request.body + ' ';
    EXPECT_EQ(asked, "GET GET POSTsong=5 ");
}

TEST_F(WebViews, EachSongArrivesThatAScriptOpensInTheSameWindow) {
    // Never released in this test, so the first tap leaves a request open for good.
    server.answer("/late", {.silent = true}); // as a host that is down
    server.answer("/song", song("Morning.mp3"));
    // Each tap takes the next name from the list: late, song, song. All of them open in the one
    // window called "songs", where the first request still hangs.
    page("/", "<script>const next = ['late', 'song', 'song']; history.replaceState({}, '', 'songs')</script>"
              "<a href='#' style='display:block;height:60px' onclick=\"window.open('" +
                  elsewhere("") + "' + next.shift(), 'songs')\">song</a>");
    load("/");
    hand.tap({60, 80});
    ASSERT_TRUE(until([&] { return hasAsked("/late"); }));
    // The number grows by one for each tap, so the second song is expected although it has the
    // same address as the first.
    for (int songs = 1; songs < 3; ++songs) {
        hand.tap({60, 80});
        EXPECT_TRUE(until([&] { return log->files.size() == songs; }));
    }
}

TEST_F(WebViews, APlayerInAFrameOfAnotherSiteMayMakeItsFileItself) {
    // The player fetches its own page as bytes, makes a blob address of them and clicks an anchor
    // that names it a.mp3. It does so only after an answer from the server, so the click is not
    // made in the same turn as the tap.
    page("/player", "<body style='margin:0'><button style='width:300px;height:60px' onclick=\"fetch('player')"
                    ".then(all => all.blob()).then(all => Object.assign(document.createElement('a'), "
                    "{href: window.URL.createObjectURL(all), download: 'a.mp3'}).click())\">song</button>"
                    "<script>parent.postMessage('', '*')</script>");
    page("/", "<body style='margin:0'><p id=p style='position:fixed;top:200px'></p>"
              "<script>onmessage = () => p.textContent = 'ready'</script><iframe src='" +
                  elsewhere("player") + "'></iframe>");
    load("/");
    // The frame says when its script has run. A tap before that could fall on an empty frame.
    ASSERT_TRUE(comesToRead("ready"));
    hand.tap({60, 80});
    EXPECT_TRUE(until([&] { return !log->files.isEmpty(); }));
    EXPECT_THAT(log->files, ElementsAre("a.mp3"));
}

TEST_F(WebViews, ASongIsNamedByItsServerElseByItsAddressAndType) {
    struct Row {
        std::string disposition, name;
    };
    // Without a name from the server, get.php gives "get" and the type audio/mpeg gives ".mp3". In
    // "1. Morning" what follows the dot is no file ending, so .mp3 is added. Morning.flac has one
    // and keeps it, although the type says otherwise.
    for (const auto &[disposition, name] : {Row{"", "get.mp3"},
                                            {"attachment", "get.mp3"},
                                            {"attachment; filename=\"1. Morning\"", "1. Morning.mp3"},
                                            {"attachment; filename=Morning.flac", "Morning.flac"}})
        for (const std::string link : {"href", "download href"}) {
            SCOPED_TRACE(disposition + link);
            server.answer("/get.php", {.body = "ID3",
                                       .headers = {{"Content-Type", "audio/mpeg"},
                                                   {"Content-Disposition", disposition}}});
            page("/", "<a " + link + "='get.php?song=5'>song</a>");
            load("/");
            log->files.clear();
            hand.tap(FirstWord);
            EXPECT_TRUE(until([&] { return !log->files.isEmpty(); }));
            EXPECT_THAT(log->files, ElementsAre(QString::fromStdString(name)));
        }
}

// A browser asks for them at once, and beside the page. The last tap leads to another one.
TEST_F(WebViews, SongsThatLinksNameArriveHoweverSlowTheyAreAndThoughThePageGoesOn) {
    // The first three are known as files by their address, the last two by the download attribute.
    // The last page goes on to another address half a second after its tap.
    const std::string links[] = {
        "<a href=0.mp3 onclick=\"window.open('advertisement')\">song</a>",
        "<a href=1.mp3 target=_blank>song</a>", "<a onclick=\"window.open('2.mp3')\">song</a>",
        "<a download=3.mp3 href=3>song</a>",
        "<a download=4.mp3 href=4 onclick=\"setTimeout(() => location = 'thanks', 500)\">song</a>"};
    std::string rows = "<style>body { margin: 0 } a { display: block; height: 40px }</style>";
    for (int row = 0; const auto &link : links) {
        rows += link;
        const auto name = std::to_string(row) + ".mp3";
        // Rows 0 to 2 are asked for under their full names, such as /1.mp3. Rows 3 and 4 are
        // served as /3 and /4.
        server.answer('/' + (row < 3 ? name : std::to_string(row)), song(name, true));
        ++row;
    }
    page("/", rows);
    page("/thanks", "thanks");
    web->setFileEndings({"mp3"});
    load("/");
    // Each row is 40 high and the first begins at 40 in the window, so these are the middles: 60
    // for row 0, 220 for row 4.
    for (const double row : {60, 100, 140, 180, 220})
        hand.tap({20, row});
    ASSERT_TRUE(until([&] { return web->url().path() == "/thanks"; }));
    // Only now does the server send the songs, when the page that asked for them has gone. They
    // may come in any order, which is why the list is compared without one.
    server.release();
    EXPECT_TRUE(until([&] { return log->files.size() == 5; }));
    EXPECT_THAT(log->files, testing::UnorderedElementsAre("0.mp3", "1.mp3", "2.mp3", "3.mp3", "4.mp3"));
}

// By then the engine knows of no tap any more.
TEST_F(WebViews, APageMayAskItsServerFirstAndTakesOneFileForEachTap) {
    // An empty download attribute leaves the name to the server. The delay of 1.5 seconds puts the
    // work well after the tap.
    const std::string take =
        "const take = href => Object.assign(document.createElement('a'), {href, download: ''})"
        ".click(); const later = work => setTimeout(work, 1500);";
    // The file is taken after an answer from the server or after the delay: from the same site or
    // another, by address, in a frame, or in a window that was opened empty. The last script asks
    // five times, 100 milliseconds apart, and may have one file for its one tap.
    const std::string scripts[] = {
        "fetch('/').then(() => take('song'))",
        "fetch('/').then(() => take('" + elsewhere("song") + "'))",
        "later(() => location = 'song')",
        "later(() => document.body.appendChild(document.createElement('iframe')).src = '" +
            elsewhere("song") + "')",
        "const opened = window.open(); later(() => opened.location = 'song')",
        "later(() => { for (let file = 0; file < 5; ++file) setTimeout(take, 100 * file, 'song'); })"};
    for (const auto &script : scripts) {
        page("/", "<button style='width:300px;height:60px' onclick=\"" + script + "\">song</button><script>" +
                      take + "</script>");
        server.answer("/song", song("Morning.mp3"));
        load("/");
        log->files.clear();
        hand.tap({60, 80});
        ASSERT_TRUE(until([&] { return !log->files.isEmpty(); })) << script;
        // The wait above ends with the first file. This further load gives others the chance to
        // turn up before the list is compared.
        load("/");
        EXPECT_THAT(log->files, ElementsAre("Morning.mp3")) << script;
    }
}

TEST_F(WebViews, OfTwoLinksTheLastIsFollowedHoweverSlowTheFirstIs) {
    server.answer("/wrong", {.body = "wrong", .headers = {{"Content-Type", "text/html"}}, .silent = true});
    page("/right", "right");
    page("/", "<style>body { margin: 0 } a { display: block; height: 40px }</style>"
              "<a href=wrong>wrong</a><a href=right>right</a>");
    load("/");
    // Each request is waited for before the next step, so the server certainly holds the first
    // answer when the second link is tapped. After the release the late answer could still replace
    // the page, which it must not.
    hand.tap({20, 60});
    ASSERT_TRUE(until([&] { return hasAsked("/wrong"); }));
    hand.tap({20, 100});
    ASSERT_TRUE(until([&] { return hasAsked("/right"); }));
    server.release();
    EXPECT_TRUE(until([&] { return web->url().path() == "/right"; }));
}

TEST_F(WebViews, AScriptThatSetsUpAPlayerGoesOnToItsSongs) {
    // Were one of these calls missing or to throw, the script would stop before 'songs' is
    // written. The failure of play() is heard only after the script has run to its end, so its
    // words are added behind 'songs'.
    page("/", "<audio id=a></audio><p id=p></p><script>a.pause(); a.load(); a.src = 'song' + "
              "a.canPlayType('audio/mpeg'); a.play().catch(() => p.textContent += ' and no sound');"
              "p.textContent = 'songs'</script>");
    load("/");
    EXPECT_TRUE(comesToRead("songs and no sound"));
}

// It has heard of the tap, or names the site's own page as where it comes from: one that a guest has brought
// back, or one in a sandbox.
TEST_F(WebViews, AFrameTakesNoFileForATapOnThePage) {
    // Takes a file as a click would, with room for further properties of the anchor. The guest
    // uses it to leave out where it comes from.
    const std::string take = "const take = (href, more) => Object.assign(document.createElement('a'), "
                             "{href, download: '', ...more}).click();";
    server.answer("/guest.js",
                  {.body = take +
                           "let heard = 0; onmessage = () => { ++heard; };"
                           "setInterval(() => { take('evil?late'); take('evil?unnamed', {referrerPolicy: "
                           "'no-referrer'}); if (heard) fetch('/heard'); }, 100)",
                   .headers = {{"Content-Type", "text/javascript"}}});
    page("/guest",
         "<p>guest<iframe src='" + server.url("/host") + "'></iframe><script src=guest.js></script>");
    page("/host", "<script>" + take + "setInterval(take, 100, 'evil?host')</script>");
    page("/heard", "");
    server.answer("/evil", song("evil.mp3"));
    page("/back", "<script>onload = () => history.back()</script>");
    struct Row {
        std::string guest;
        bool comesBack = false; // as the page was left
    };
    // Another site, the same after the page was left and brought back, a sandboxed page of this
    // site, and a sandboxed one written into the attribute.
    for (const auto &[guest, comesBack] :
         {Row{"src='" + elsewhere("guest") + "'"},
          {"src='" + elsewhere("guest") + "'", true},
          {"sandbox=allow-scripts src=guest"},
          {"sandbox=allow-scripts srcdoc='<script src=guest.js></script>'"}}) {
        page("/", "<body style='margin:0'><button style='display:block;width:300px;height:60px' "
                  "onclick=\"guest.contentWindow.postMessage('tapped', '*')\">more</button>"
                  "<iframe id=guest style='height:200px' " +
                      guest + "></iframe>");
        load("/");
        auto asked = server.requests().size();
        // More than twenty further requests mean that the frame is at work and not just loaded.
        const auto goesOn = [&] { return server.requests().size() > asked + 20; };
        ASSERT_TRUE(until(goesOn)) << guest;
        if (comesBack) {
            load("/back");
            ASSERT_TRUE(until([&] { return web->url().path() == "/"; }));
        }
        // Counted anew, so that only requests from after the tap are looked through for /heard.
        asked = server.requests().size();
        hand.tap({60, 70});
        ASSERT_TRUE(until([&] {
            const auto requests = server.requests();
            return std::ranges::count(requests.begin() + static_cast<std::ptrdiff_t>(asked), requests.end(),
                                      "/heard", &LocalServer::Request::path) > 0;
        })) << guest;
        // Lets the frame go on trying for some time after it has heard of the tap. The list of
        // files is still empty then, and it is not cleared between the rows.
        asked = server.requests().size();
        ASSERT_TRUE(until(goesOn)) << guest;
        EXPECT_THAT(log->files, ElementsAre()) << guest;
    }
}

TEST_F(WebViews, TheEndOfTheFormerPageIsNotThatOfTheNext) {
    // The load is reported as finished while the image is still held back, so the load event of
    // the page is yet to come when the next address is given.
    page("/", "<body onload=\"p.textContent = 'whole'\"><p id=p>text</p><img src=late>");
    server.answer("/late", {.silent = true});
    page("/next", "next");
    load("/");
    web->setHidden(true); // so that the next one has to wait
    web->load(QUrl(server.url("/next").c_str()));
    server.release();
    EXPECT_TRUE(comesToRead("whole"));
    // The page has now had its load event, as 'whole' shows, but that must not be counted as an
    // end of the load that waits.
    EXPECT_EQ(log->ends.size(), 1);
    afterLoad([&] { web->setHidden(false); });
    EXPECT_EQ(web->readableText(), "next");
}

// The second page is so busy that all of it waits before the engine has found the field.
TEST_F(WebViews, WhatIsTypedPastedAndComposedGoesOffWithTheForm) {
    const std::string busy = "for (const end = performance.now() + 500; performance.now() < end;);";
    QGuiApplication::clipboard()->setText("贴");
    // Without and with a script that holds the page for half a second as the field is touched.
    // Whatever is typed meanwhile has to be kept and to arrive in its order.
    for (const auto &script : {std::string(), busy}) {
        page("/", "<form action=sent><input name=q onmousedown='" + script +
                      "' style='width:200px;height:30px'></form>");
        page("/sent", "sent");
        load("/");
        hand.tap({60, 60});
        // The field goes through these states, with | for the cursor: "ab|", "a|b", "|b", then
        // "你|b" from the input method, "你c|b", "你c贴|b" from the clipboard and "你c贴d|b". Hence
        // 你c贴db at the end.
        hand.type("ab");
        hand.key(Qt::Key_Left);
        hand.key(Qt::Key_Backspace);
        QWidget *const keyboard = window->surface().focusWidget();
        ASSERT_TRUE(keyboard);
        // First the unfinished "ni", then the event that commits the character. The unfinished
        // letters must not remain in the field.
        QInputMethodEvent composing("ni", {}), done;
        done.setCommitString("你");
        for (auto *event : {&composing, &done})
            QCoreApplication::sendEvent(keyboard, event);
        hand.type("c");
        hand.key(Qt::Key_V, {}, Qt::ControlModifier);
        hand.type("d");
        afterLoad([&] { hand.key(Qt::Key_Return); });
        EXPECT_EQ(QUrl(server.requests().back().path.c_str()).query(), "q=你c贴db") << script;
    }
}

TEST_F(WebViews, WhatIsCopiedCanBePastedAtOnce) {
    // If pasting used what the desktop still had before, the field would hold "abold" and not
    // "abab".
    QGuiApplication::clipboard()->setText("old");
    page("/", "<form action=sent><input name=q style='width:200px;height:30px'></form>");
    page("/sent", "sent");
    load("/");
    hand.tap({60, 60});
    hand.type("ab");
    for (const auto key : {Qt::Key_A, Qt::Key_C})
        hand.key(key, {}, Qt::ControlModifier);
    hand.key(Qt::Key_End);
    hand.key(Qt::Key_V, {}, Qt::ControlModifier);
    afterLoad([&] { hand.key(Qt::Key_Return); });
    EXPECT_EQ(server.requests().back().path, "/sent?q=abab");
    // Waited for, because the copy may reach the desktop's clipboard later than it is pasted
    // within the page.
    EXPECT_TRUE(until([&] { return QGuiApplication::clipboard()->text() == "ab"; }));
}

TEST_F(WebViews, APageCopiesForATapAndNothingByItself) {
    const std::string copies[] = {
        "navigator.clipboard.writeText('copied')", "document.execCommand('copy')",
        "getSelection().selectAllChildren(document.querySelector('i')); document.execCommand('copy', 1)"};
    for (const auto &copy : copies) {
        // The second script has nothing selected, so its page gets a listener that fills in the
        // text itself. The third passes a further argument and therefore does not end in the same
        // way; it copies what it selects in the page.
        const bool isFilled = copy.ends_with("('copy')");
        page("/",
             "<button style='width:300px;height:60px' onmousedown=\"p.textContent = 'pressed'\" onclick=\"" +
                 copy + "\">copy</button><i>copied</i><p id=p></p><script>let turns = 0;" +
                 (isFilled ? "document.addEventListener('copy', event => { event.preventDefault();"
                             "event.clipboardData.setData('text/plain', 'copied') });"
                           : "") +
                 "setInterval(() => { if (++turns > 20) return; " + copy +
                 "; if (turns == 20) p.textContent = 'tried' }, 50)</script>");
        for (const bool byMouse : {false, true}) {
            SCOPED_TRACE(copy + (byMouse ? " by mouse" : ""));
            load("/");
            QGuiApplication::clipboard()->setText("precious"); // the former page may still copy for its tap
            ASSERT_TRUE(comesToRead("tried"));
            EXPECT_EQ(QGuiApplication::clipboard()->text(), "precious");
            if (byMouse) {
                // The button is held until the page has seen it go down, so the release comes as a
                // step of its own and the click arises from both.
                window->touches().began({100, 70});
                EXPECT_TRUE(comesToRead("pressed"));
                window->touches().ended({100, 70});
            } else {
                hand.tap({100, 70});
            }
            EXPECT_TRUE(until([&] { return QGuiApplication::clipboard()->text() == "copied"; }));
            hand.wait(1000);
        }
    }
}

TEST_F(WebViews, AFieldShowsItsCursorAndTakesAnInputMethodAgainWhenItIsLeftAndTapped) {
    page(
        "/",
        "<body style='margin:0'><input style='width:200px;height:40px;border:0;outline:0;caret-color:#f00'>");
    load("/");
    const auto showsCursor = [&] {
        // The field covers 40 to 80 in the window and has no border, so the red cursor of an empty
        // field stands near its left end at the height of 60. It blinks, which is why one picture
        // is not enough.
        const auto picture = hand.picture();
        for (int x = 0; x < 20; ++x)
            if (picture.pixelColor(x, 60) == QColor(Qt::red))
                return true;
        return false;
    };
    const auto takesInputMethod = [&] {
        const auto *const keyboard = window->surface().focusWidget();
        return keyboard && keyboard->inputMethodQuery(Qt::ImEnabled).toBool();
    };
    hand.tap({60, 60});
    EXPECT_TRUE(until(showsCursor));
    // Takes the keyboard from the view while the page still holds its field focused. The second
    // tap changes nothing for the page, and the input method has to come back all the same.
    web->resignFirstResponder();
    hand.wait(1000); // or the next tap would be the second of two
    hand.tap({60, 60});
    EXPECT_TRUE(until(takesInputMethod));
}

TEST_F(WebViews, AFingerAndTheWheelMoveWhateverScrollsThere) {
    const std::string tall = "<p style='height:900px'>tall</p>";
    // What scrolls differs: the page, its body when that is as high as the view, a box, a box in a
    // closed shadow tree, and a frame of another site. Listeners outside do not hear the box in
    // the shadow tree, so it reports by itself.
    const std::string pages[] = {
        tall, "<style>html, body { height: 100%; overflow-x: hidden }</style>" + tall,
        "<div style='height:300px;overflow:auto'>" + tall + "</div>",
        "<div id=d></div><script>const root = d.attachShadow({mode: 'closed'}); root.innerHTML = "
        "`<div style='height:300px;overflow:auto'>" +
            tall + "</div>`; root.firstChild.onscroll = () => onmessage()</script>",
        "<iframe name=body style='height:300px' src='http://localhost:" + std::to_string(server.port()) +
            "/frame'></iframe>"};
    page("/frame", tall + "<script>onscroll = () => parent.postMessage('', '*');"
                          "parent.postMessage('rests', '*')</script>");
    for (const auto &html : pages) {
        // A message shows as its own text, and a call without one, or an empty message, shows as
        // 'moves'. With a frame the page leaves it to the frame to say 'rests', so the test does
        // not begin before the frame has loaded.
        page("/", "<!doctype html><p id=p></p><script>"
                  "onmessage = event => p.textContent = event?.data || 'moves';"
                  "addEventListener('scroll', () => onmessage(), true)</script>" +
                      html +
                      "<script>if (!document.querySelector('iframe')) p.textContent = 'rests'</script>");
        for (const bool byWheel : {false, true}) {
            load("/");
            ASSERT_TRUE(comesToRead("rests"));
            if (byWheel)
                window->wheelTurned({160, 250}, {0, 80}, false);
            else
                hand.drag({160, 250}, {160, 150});
            EXPECT_TRUE(comesToRead("moves")) << html << byWheel;
        }
    }
}

TEST_F(WebViews, ThePageStaysUnderTheFingerAndGoesOnWhereAPartOfItEnds) {
    // The box is 200 high with 250 in it, so it can move by 50. It covers 40 to 240 in the window,
    // and a finger at 400 therefore touches the page below it.
    page("/", "<!doctype html><body style='margin:0'><div id=d style='height:200px;overflow:auto'>"
              "<p style='height:250px;margin:0'></div><p id=p>rests</p><div style='height:2000px'></div>"
              "<script>onscroll = d.onscroll = () => p.textContent = [d.scrollTop, scrollY]</script>");
    // 40 pixels up are all taken by the box. 70 outside it move the page alone. 100 inside it are
    // shared: 50 until the box is at its end, and the other 50 go to the page.
    for (const auto &[from, to, moved] :
         {std::tuple(200, 160, "40,0"), std::tuple(400, 330, "0,70"), std::tuple(200, 100, "50,50")}) {
        load("/");
        ASSERT_TRUE(comesToRead("rests"));
        hand.press({160.0, static_cast<double>(from)});
        hand.moveTo({160.0, static_cast<double>(to)});
        EXPECT_TRUE(comesToRead(moved)) << web->readableText().toStdString();
        hand.wait(200); // a finger that rests throws nothing, not even the next page
        hand.lift();
    }
}

// Only the page knows what moves there, so the screens around it get a finger from its edge alone.
TEST_F(WebViews, ToTheSideAFingerMovesThePageUnlessItComesFromTheEdge) {
    page("/", "<!doctype html><p style='height:300px'>text");
    load("/");
    // From the middle, the page gets a finger in both directions. At 5 pixels from the edge the
    // same movement is left to the screens around the view, while up and down stays with the page.
    // The sign turns because contents scroll against the finger.
    for (const auto &[from, way, isPages] :
         {std::tuple(160, 80, true), std::tuple(160, -80, true), std::tuple(5, 80, false)}) {
        SCOPED_TRACE(from);
        hand.press({static_cast<double>(from), 200});
        EXPECT_EQ(web->canScroll(QPointF(-way, 0), true), isPages);
        EXPECT_TRUE(web->canScroll({0, -80}, true));
        hand.lift();
    }
}

TEST_F(WebViews, WhatWasTouchedIsMovedWhereverTheFingerGoes) {
    // The box lies between 240 and 340 in the window, where the finger goes down at 300. At 200
    // and 150 the finger has long left it, but the box still moves by the whole way, 100 and then
    // 150, and the page by none.
    const std::string html = "<!doctype html><body style='margin:0'><div style='height:200px'></div>"
                             "<div id=d style='height:100px;overflow:auto'><p style='height:2000px'></div>"
                             "<div style='height:3000px'></div><script>onscroll = d.onscroll = () => "
                             "top.postMessage([d.scrollTop, scrollY].join(), '*')</script>";
    for (const auto &whole : aloneAndInFrames(html)) {
        SCOPED_TRACE(whole);
        page("/", whole);
        load("/");
        ASSERT_TRUE(comesToRead("there|"));
        hand.press({160, 300});
        for (const auto &[place, moved] : {std::pair(200, "100,0|"), std::pair(150, "150,0|")}) {
            hand.moveTo({160.0, static_cast<double>(place)});
            EXPECT_TRUE(comesToRead(moved)) << web->readableText().toStdString();
        }
        hand.lift();
    }
}

TEST_F(WebViews, WhatIsWrittenFromTheRightStaysUnderTheFinger) {
    page("/",
         "<!doctype html><body dir=rtl><p style='width:2000px;height:300px'>wide</p>"
         "<p id=p style='position:fixed;top:0'></p><script>onscroll = () => p.textContent = -scrollX + '|'"
         "</script>");
    load("/");
    hand.press({100, 200});
    for (const auto &[place, moved] :
         {std::pair(200, "100|"), std::pair(207, "107|"), std::pair(157, "57|")}) {
        hand.moveTo({static_cast<double>(place), 200});
        EXPECT_TRUE(comesToRead(moved)) << web->readableText().toStdString();
    }
}

TEST_F(WebViews, SlidesFollowTheFingerAndRestInTheirPlaces) {
    // Slides are 250 wide and the padding is 30, so they rest at 220, 470 and so on. From 0 the
    // finger drags to 150 and the nearest place is 220. From there it drags to 370, which is
    // closer to 470 than to 220.
    const std::string slides =
        "<!doctype html><style>#d { display: flex; overflow-x: auto; scroll-padding-left: 30px;"
        "scroll-snap-type: x mandatory !important }</style><body style='margin:0'><div id=d><script>"
        "for (let i = 0; i < 9; ++i) document.write(`<div style='flex:0 0 250px;height:200px;"
        "scroll-snap-align:start'>${i}</div>`);"
        "let timer; d.onscroll = () => { clearTimeout(timer);"
        "timer = setTimeout(() => parent.postMessage(d.scrollLeft, '*'), 300) }</script></div>";
    for (const auto &html : aloneAndInFrames(slides)) {
        SCOPED_TRACE(html);
        page("/", html);
        load("/");
        ASSERT_TRUE(comesToRead("there|"));
        for (const auto &[moved, rest] : {std::pair("150|", "220|"), std::pair("370|", "470|")}) {
            hand.press({250, 200});
            hand.moveTo({100, 200});
            EXPECT_TRUE(comesToRead(moved)) << web->readableText().toStdString();
            // The page reports a place only after it has stood still for 300 milliseconds. The
            // pause lets it do so under the finger, and takes the speed from the finger before it
            // is lifted.
            hand.wait(500);
            hand.lift();
            EXPECT_TRUE(comesToRead(rest)) << web->readableText().toStdString();
        }
    }
}

// It drifts a little, or begins to the side and then goes up.
TEST_F(WebViews, AFingerThatScrollsPastARowLeavesItWhereItRests) {
    const std::string row =
        "<!doctype html><body style='margin:0'><div id=d style='display:flex;overflow-x:auto;SNAP'><script>"
        "for (let i = 0; i < 9; ++i) document.write(`<div style='flex:0 0 250px;height:400px;"
        "scroll-snap-align:start'>${i}</div>`)</script></div><div style='height:9999px'></div><script>"
        "let timer; onscroll = d.onscroll = () => { clearTimeout(timer); timer = setTimeout(() => "
        "top.postMessage([scrollY > 250 ? 'glided' : scrollY, d.scrollLeft].join(), '*'), 500) }</script>";
    for (const std::string snap : {"", "scroll-snap-type:x mandatory"}) {
        auto html = row;
        // replace() changes the copy, not the row, so the mark is there again in the next round.
        for (const auto &whole : aloneAndInFrames(html.replace(html.find("SNAP"), 4, snap))) {
            SCOPED_TRACE(whole);
            page("/", whole);
            load("/");
            ASSERT_TRUE(comesToRead("there|"));
            // 200 up and 12 to the side: clearly up, but not quite straight.
            hand.fling({160, 300}, {172, 100});
            EXPECT_TRUE(comesToRead("glided,0|")) << web->readableText().toStdString();
        }
    }
}

// A carousel or a map that answers the wheel would take each finger that goes past.
TEST_F(WebViews, AFingerIsNoWheelToThePage) {
    const std::string html =
        "<!doctype html><div style='height:9999px'></div><script>"
        "let heard = 'moved'; onscroll = () => { if (scrollY > 50) top.postMessage(heard, '*') };"
        "document.documentElement.addEventListener('wheel', event => { event.preventDefault();"
        "top.postMessage(heard = 'turned', '*') }, {passive: false})</script>";
    for (const auto &whole : aloneAndInFrames(html)) {
        SCOPED_TRACE(whole);
        page("/", whole);
        load("/");
        ASSERT_TRUE(comesToRead("there|"));
        hand.fling({160, 300}, {160, 200});
        EXPECT_TRUE(comesToRead("moved|"));
        // The opposite: what really comes from a touchpad has to reach the page as a wheel, also
        // when it goes almost wholly to the side.
        window->wheelTurned({160, 250}, {80, 0.2}, true); // of a touchpad: hardly any goes quite straight
        EXPECT_TRUE(comesToRead("turned|"));
    }
}

TEST_F(WebViews, WhatKeepsAFingerForItselfScrollsNothingAndTheNextFingerDoes) {
    // With a query in the address, the box refuses fingers by its style, else by preventing each
    // touchmove. Half a second after the finger has gone, the page writes where it stands, which
    // leaves time for a glide to show.
    page("/", "<!doctype html><body style='margin:0'><div id=d style='height:200px'></div>"
              "<div style='height:9999px'></div><p id=p style='position:fixed;top:0'></p><script>"
              "if (location.search) d.style.touchAction = 'none';"
              "else d.addEventListener('touchmove', event => event.preventDefault(), {passive: false});"
              "d.addEventListener('touchend', () => setTimeout(() => p.textContent = scrollY + '|', 500));"
              "onscroll = () => p.textContent = 'moved'</script>");
    for (const std::string path : {"/", "/?by-style"}) {
        SCOPED_TRACE(path);
        load(path);
        // Begins at 220, within the box that ends at 240 in the window. The second finger begins
        // at 400, below it, and must not suffer from the refusal of the first.
        hand.fling({160, 220}, {160, 60});
        EXPECT_TRUE(comesToRead("0|"));
        hand.fling({160, 400}, {160, 300});
        EXPECT_TRUE(comesToRead("moved"));
    }
}

TEST_F(WebViews, PagesThatFollowFingersAndTheMouseThemselvesHearThem) {
    page(
        "/",
        "<!doctype html><body style='margin:0'><div id=d style='height:300px'></div><p id=p>rests</p><script>"
        "const heard = []; for (const name of ['touchstart', 'touchmove', 'touchend', 'mousedown', "
        "'mousemove', 'mouseup', 'click']) d.addEventListener(name, event => { if (heard.at(-1) != name) "
        "heard.push(name); if (location.search && event.cancelable && name == 'touchend') "
        "event.preventDefault(); p.textContent = heard.join() + '|'; }, {passive: false})</script>");
    load("/");
    // A drag is heard as touches alone. A tap is heard as touches and then once more as the mouse,
    // in the order that browsers keep for pages that know only the mouse.
    hand.drag({250, 200}, {100, 200});
    EXPECT_TRUE(comesToRead("touchstart,touchmove,touchend|"));
    load("/");
    hand.tap({150, 200});
    EXPECT_TRUE(comesToRead("touchstart,touchend,mousemove,mousedown,mouseup,click|"));
    load("/?taken");
    hand.wait(1000);
    hand.tap({150, 200});
    EXPECT_TRUE(comesToRead("touchstart,touchend|")) << web->readableText().toStdString();
    load("/");
    // A real mouse brings no touches. It is pressed and released on the same element, so the page
    // hears a click although the mouse has moved in between.
    auto &mouse = window->touches();
    mouse.began({250, 200});
    mouse.moved({100, 200});
    mouse.ended({100, 200});
    EXPECT_TRUE(comesToRead("mousedown,mousemove,mouseup,click|")) << web->readableText().toStdString();
}

// The engine would drag it over the desktop, whose pointer it holds for that.
TEST_F(WebViews, ALinkThatTheMouseHasDraggedStaysInThePage) {
    page("/",
         "<body style='margin:0'><a href=/ style='display:block;height:200px'>link</a>"
         "<button id=b style='width:300px;height:60px'>rests</button>"
         "<script>onmousemove = () => b.textContent = 'moved'; b.onclick = () => b.textContent = 'tapped'"
         "</script>");
    load("/");
    auto &mouse = window->touches();
    mouse.began({50, 100});
    // Several steps with pauses give the engine time to begin a drag of the link, if it were to.
    for (const int x : {80, 110, 140, 170}) {
        mouse.moved({static_cast<double>(x), 100});
        hand.wait(50);
    }
    mouse.ended({170, 100});
    EXPECT_TRUE(comesToRead("moved"));
    // The button covers 240 to 300 in the window. That it still hears a click shows that the mouse
    // was not kept by the drag.
    mouse.began({50, 270});
    mouse.ended({50, 270});
    EXPECT_TRUE(comesToRead("tapped"));
}

// Told of several places at once, it would take the finger for a very fast one.
TEST_F(WebViews, ASlowPageThatScrollsByItselfHearsOnlyWhereTheFingerIs) {
    // Each touchmove costs the page 50 milliseconds, far longer than the finger needs for one
    // step. Places that have become old have to be dropped: fewer than ten moves are heard, and
    // the last place is still the right one, 100.
    page("/", "<!doctype html><style>html { height: 100%; touch-action: none }</style><p id=p>rests</p>"
              "<script>let moves = 0; addEventListener('touchmove', () => { p.textContent = 'moved'; ++moves;"
              "for (const now = Date.now(); Date.now() < now + 50;); });"
              "addEventListener('touchend', event => p.textContent = (moves < 10 ? 'few ' : 'many ') +"
              "event.changedTouches[0].clientX + '|')</script>");
    load("/");
    hand.press({250, 200});
    hand.moveTo({200, 200}, 16);
    ASSERT_TRUE(comesToRead("moved")); // from here on it has the finger
    hand.moveTo({100, 200});
    hand.lift();
    EXPECT_TRUE(comesToRead("few 100|")) << web->readableText().toStdString();
}

TEST_F(WebViews, PagesThatHearPointersAloneHearAFinger) {
    // With pan-y the page leaves only up and down to the engine. A finger that goes sideways
    // belongs to the page until it is lifted, so a pointercancel among the names would be wrong.
    page("/", "<!doctype html><body style='margin:0'><div id=d style='height:300px;touch-action:pan-y'></div>"
              "<p id=p style='position:fixed;top:0'></p><div style='height:2000px'></div><script>"
              "const heard = []; for (const name of ['pointerdown', 'pointermove', 'pointerup', "
              "'pointercancel']) d.addEventListener(name, event => { if (name == 'pointerdown') "
              "d.setPointerCapture(event.pointerId); if (heard.at(-1) != name) heard.push(name); "
              "p.textContent = heard.join() + '|'; })</script>");
    load("/");
    hand.drag({250, 200}, {100, 200});
    EXPECT_TRUE(comesToRead("pointerdown,pointermove,pointerup|")) << web->readableText().toStdString();
}

TEST_F(WebViews, APageThatPreventsWhatFollowsFromAPointerIsScrolledAndTapped) {
    page("/",
         "<!doctype html><p id=p style='position:fixed;top:0'>rests</p><div style='height:9999px'></div>"
         "<script>onpointerdown = event => event.preventDefault(); onclick = () => p.textContent = 'tapped';"
         "onscroll = () => p.textContent = 'moved'</script>");
    load("/");
    hand.tap({160, 300});
    EXPECT_TRUE(comesToRead("tapped"));
    hand.drag({160, 300}, {160, 200});
    EXPECT_TRUE(comesToRead("moved"));
}

TEST_F(WebViews, ThreeQuickTapsAreThree) {
    // The button counts up its own label, so each tap that is lost or taken as part of a double
    // one would leave a lower number.
    page("/", "<body style='margin:0'><button id=b style='width:300px;height:60px'>0</button>"
              "<script>b.onclick = () => ++b.textContent</script>");
    load("/");
    for (int tap = 0; tap < 3; ++tap)
        hand.tap({100, 70}), hand.wait(100);
    EXPECT_TRUE(comesToRead("3"));
}

TEST_F(WebViews, AFingerThatStopsAPageTouchesNothingInIt) {
    page("/", "<!doctype html><body style='margin:0'><p id=p style='position:fixed;top:0'>rests</p>"
              "<div style='height:99999px'></div><script>onscroll = () => p.textContent = 'moves';"
              "onclick = () => document.title = p.textContent = 'tapped'</script>");
    load("/");
    hand.fling({160, 400}, {160, 100});
    ASSERT_TRUE(comesToRead("moves"));
    // This tap only stops the glide and must not become a click. The next one meets a resting page
    // and has to be heard.
    hand.tap({160, 300});
    hand.wait(1000);
    EXPECT_NE(web->accessibleElement().name, "tapped");
    ASSERT_TRUE(until([&] {
        hand.tap({160, 300});
        hand.wait(1000);
        return web->accessibleElement().name == "tapped";
    }));
}

TEST_F(WebViews, AFrameThatMakesUpFingersStopsNoPage) {
    // Events made by a script look like touches to a listener that goes by their names. Two
    // hundred of them a second must not be taken for a finger that stops the glide.
    page("/frame", "<script>setInterval(() => document.dispatchEvent(new Event('touchstart')), 5);"
                   "parent.postMessage('', '*')</script>");
    page("/",
         "<!doctype html><p id=p style='position:fixed;top:0'></p>"
         "<script>onmessage = () => p.textContent = 'rests'</script><iframe src='" +
             elsewhere("frame") +
             "'></iframe><div style='height:99999px'></div><script>"
             "ontouchmove = () => { for (const end = performance.now() + 30; performance.now() < end;); };"
             "onscroll = () => p.textContent = scrollY > 600 ? 'glides' : 'moves'</script>");
    load("/");
    ASSERT_TRUE(comesToRead("rests"));
    hand.fling({160, 400}, {160, 100});
    EXPECT_TRUE(comesToRead("glides"));
}

TEST_F(WebViews, ATapHitsWhatTheUserHasScrolledToOnASlowPage) {
    page(
        "/",
        "<body style='margin:0'><script>for (let i = 0; i < 99; ++i) document.write(`<div style="
        "'height:100px' onclick='document.body.textContent = \"hit ${i}\"'>${i}</div>`);"
        "onscroll = () => { for (const end = performance.now() + 300; performance.now() < end;); }</script>");
    load("/");
    // Five turns of 200 make 1000 pixels. The tap at 50 is 10 below the top of the view, so at
    // 1010 in the page, and hits the box from 1000 to 1099, number 10. The page needs 300
    // milliseconds for a scroll event, so the tap arrives while it is still behind.
    for (int notch = 0; notch < 5; ++notch)
        window->wheelTurned({160, 400}, {0, 200}, true);
    hand.tap({160, 50});
    EXPECT_TRUE(comesToRead("hit"));
    EXPECT_EQ(web->readableText(), "hit 10");
}

TEST_F(WebViews, ATapAfterAFlickPastTheEndIsHeard) {
    // The page is only a little over 100 pixels higher than the view, so a fling of 300 runs
    // against its end.
    page("/", "<!doctype html><p id=p>rests</p><div style='height:500px'></div>"
              "<script>onclick = () => p.textContent = 'tapped'</script>");
    load("/");
    hand.fling({160, 400}, {160, 100});
    hand.wait(1000);
    EXPECT_TRUE(until([&] {
        hand.tap({160, 300});
        hand.wait(1000);
        return web->readableText().contains("tapped");
    }));
}

TEST_F(WebViews, AsksTheUserWhatThePageAsks) {
    page("/", "<body style='margin:0'><button style='width:300px;height:60px' onclick=\"p.textContent = "
              "[confirm('sure?'), prompt('name?', 'Anna'), prompt('more?')]\">ask</button>"
              "<select style='width:300px;height:60px' onchange='p.textContent = value'>"
              "<option>one<option disabled>two<option>three</select><p id=p></p>");
    load("/");
    // In this order: an empty reply agrees to confirm() and gives true, "Nora" answers the first
    // prompt, nullopt declines the second, and "2" is the index of the third option. A declined
    // prompt is null, which leaves nothing behind the last comma of the list.
    log->replies = {"", "Nora", std::nullopt, "2"};
    hand.tap({100, 70});
    EXPECT_TRUE(comesToRead("true,Nora,"));
    hand.wait(1000);
    hand.tap({100, 130});
    EXPECT_TRUE(comesToRead("three"));
    page("/next", "next");
    load("/next");
    ASSERT_TRUE(comesToRead("next"));
    // Two steps back from here lie /next and then the page with the list. It has to come back as
    // it was, with 'three' in it, and its list must still be able to ask.
    page("/back", "<script>onload = () => history.go(-2)</script>");
    web->load(QUrl(server.url("/back").c_str()));
    ASSERT_TRUE(comesToRead("three"));
    log->replies = {"0"};
    hand.tap({100, 130});
    EXPECT_TRUE(comesToRead("one"));
    // Confirm, two prompts and the list twice. The option that cannot be chosen is passed along,
    // so that the numbers of the others still fit the page's own.
    ASSERT_EQ(log->questions.size(), 5);
    EXPECT_EQ(log->questions[1].text + log->questions[1].suggestion, "name?Anna");
    ASSERT_EQ(log->questions[3].options.size(), 3);
    EXPECT_FALSE(log->questions[3].options[1].canBeChosen);
    for (const auto &question : log->questions)
        EXPECT_EQ(question.site, "127.0.0.1");
}

// Or it would pass for the player.
TEST_F(WebViews, APageThatHasMadeItselfAsksInTheNameOfItsSiteOrNotAtAll) {
    // The page replaces itself by one that it has made, whose address names no server. The closing
    // tag is put together from two parts, or it would end the outer script too early.
    const std::string made = "<script>location = URL.createObjectURL(new Blob(['<script>prompt(\"password\");"
                             "document.title = \"goes on\"</scr' + 'ipt>'], {type: 'text/html'}))</script>";
    const std::pair<std::string, std::string> html{"Content-Type", "text/html"};
    server.answer("/named", {.body = made, .headers = {html}});
    // The sandbox leaves out allow-same-origin, so the page belongs to no site and there is no
    // name to ask in. Its prompt has to return without a question, or 'goes on' would never become
    // the title.
    server.answer("/nameless", {.body = made,
                                .headers = {html,
                                            {"Content-Security-Policy",
                                             "sandbox allow-scripts allow-modals allow-top-navigation"}}});
    for (const std::string path : {"/named", "/nameless"}) {
        log->questions.clear();
        log->replies = {""};
        load(path);
        EXPECT_TRUE(until([&] {
            web->readableText();
            return web->accessibleElement().name == "goes on";
        })) << path;
        QStringList sites;
        for (const auto &question : std::as_const(log->questions))
            sites << question.site;
        EXPECT_EQ(sites, path == "/named" ? QStringList{"127.0.0.1"} : QStringList()) << path;
    }
}

TEST_F(WebViews, ASiteWhoseNameMayPassForAnotherAsksInItsPlainForm) {
    // The page asks while it loads, so each of the two loads needs its reply beforehand.
    page("/", "<script>alert('')</script>");
    for (const std::string name : {"xn--fsqu00a", "xn--pple-43d"}) { // 例子, and "apple" with a Cyrillic a
        log->replies = {""};
        afterLoad([&] {
            web->load(QUrl(("http://" + name + ".localhost:" + std::to_string(server.port()) + '/').c_str()));
        });
    }
    ASSERT_EQ(log->questions.size(), 2);
    EXPECT_EQ(log->questions[0].site, "例子.localhost");
    EXPECT_EQ(log->questions[1].site, "xn--pple-43d.localhost");
}

TEST_F(WebViews, ADayIsChosenInThePlayerAndATimeIsWritten) {
    page("/", "<body style='margin:0'><style>input { display: block; width: 300px; height: 40px; margin: 0 }"
              "</style><input type=date value=2024-02-29><input type=time><p id=p></p>"
              "<script>oninput = event => p.textContent = event.target.value + '|'</script>");
    load("/");
    // Year, month and day with commas, months counted from 1. The page gets them in its own form,
    // filled up with a zero: 1999-05-31.
    log->replies = {"1999,5,31"};
    hand.tap({60, 60});
    EXPECT_TRUE(comesToRead("1999-05-31|"));
    ASSERT_EQ(log->questions.size(), 1);
    // The day that stands in the field is handed over with the question, so that the choice can
    // begin there.
    EXPECT_EQ(log->questions[0].day, QDate(2024, 2, 29));
    hand.wait(1000);
    hand.tap({60, 100});
    hand.type("20:15");
    EXPECT_TRUE(comesToRead("20:15|"));
}

TEST_F(WebViews, WhatAPageAsksWaitsUntilItIsSeenAndHasALength) {
    // The alert comes 50 milliseconds after the load event, when the view has been hidden. Both
    // texts have ten million characters, and the page goes on only after the alert has been
    // answered.
    page("/", "<p id=p>asks</p><script>onload = () => setTimeout(() => { alert('字'.repeat(1e7));"
              "document.title = '字'.repeat(1e7); p.textContent = 'goes on'; }, 50)</script>");
    load("/");
    web->setHidden(true);
    log->replies = {""};
    for (int turn = 0; turn < 20; ++turn) {
        hand.picture();
        RunLoop::settle();
    }
    EXPECT_TRUE(log->questions.isEmpty());
    web->setHidden(false);
    EXPECT_TRUE(comesToRead("goes on"));
    ASSERT_EQ(log->questions.size(), 1);
    // The question is cut to 2000 characters and the name for readers to at most 200.
    EXPECT_EQ(log->questions[0].text, QString(2000, u'字'));
    EXPECT_LE(web->accessibleElement().name.size(), 200);
}

TEST_F(WebViews, WorkersRestWhileNobodySeesTheirPage) {
    page("/",
         "<p>works</p><script>const source = `setInterval(() => { fetch('" + server.url("/beat") +
             "', {mode: 'no-cors'}); for (const end = performance.now() + 90; performance.now() < end;); }, "
             "100)`; for (let i = 0; i < 8; ++i) new Worker(URL.createObjectURL(new "
             "Blob([source])))</script>");
    page("/beat", "");
    load("/");
    ASSERT_TRUE(until([&] { return hasAsked("/beat"); }));
    web->setHidden(true);
    using Clock = std::chrono::steady_clock; // theirs
    std::size_t beats = 0;
    auto last = Clock::now();
    // Each new request sets the time back. Three seconds without one are thirty missed turns of a
    // worker, and so mean that they rest and are not merely slow.
    EXPECT_TRUE(until([&] {
        const auto heard = server.requests().size();
        if (std::exchange(beats, heard) != heard)
            last = Clock::now();
        return Clock::now() - last > std::chrono::seconds(3);
    }));
    web->setHidden(false);
    // They were held and not ended: once the page is seen again, the number has to grow beyond the
    // last one noted.
    EXPECT_TRUE(until([&] { return server.requests().size() > beats; }));
}

TEST_F(WebViews, ABusyPageThatRestsEndsWithItsScreen) {
    setsid(); // as a log-in does. In a container, the first process may have the test's own session
    page("/", "<script>const source = 'for (;;);';"
              "for (let i = 0; i < 4; ++i) new Worker(URL.createObjectURL(new Blob([source])))</script>");
    load("/");
    // Kept as a path, because the process is later looked for by its number, and a new search by
    // name might find another one.
    const auto page = "/proc/" + process();
    web->setHidden(true);
    // In this file the state follows the name in brackets, and T stands for a stopped process. A
    // stopped one cannot notice by itself that its screen has gone, yet it has to end.
    ASSERT_TRUE(until([&] { return textOf(page + "/stat").contains(") T "); }));
    screen.vanish();
    EXPECT_TRUE(until([&] { return !QFile::exists(page); }));
}

TEST_F(WebViews, AFormThatLacksSomethingSaysSo) {
    page("/", "<form action=sent><input name=q required style='width:200px;height:30px'></form>");
    page("/sent", "sent");
    load("/");
    hand.tap({60, 60});
    log->replies = {""};
    // The empty field is required, so the form is held back and the view asks instead. The
    // question has to be answered before typing goes on, hence the reply beforehand.
    hand.key(Qt::Key_Return);
    EXPECT_TRUE(until([&] { return log->questions.size() == 1; }));
    hand.type("a");
    afterLoad([&] { hand.key(Qt::Key_Return); });
    EXPECT_EQ(server.requests().back().path, "/sent?q=a");
}

// The engine has windows for all of these, and one for passwords.
TEST_F(WebViews, OpenNoWindowsOfTheirOwn) {
    // Four fields for which an engine would open a chooser: a day, a colour, a file and a list of
    // suggestions.
    page("/", "<body style='margin:0'><style>input { display: block; width: 300px; height: 40px; margin: 0 "
              "}</style>"
              "<input type=date><input type=color><input type=file><input list=l><datalist "
              "id=l><option>one</datalist>"
              "<p onclick=\"p.textContent = 'tapped'\" id=p style='height:40px'>rests</p>");
    server.answer("/secret",
                  {.status = 401,
                   .body = "who are you?",
                   .headers = {{"Content-Type", "text/html"}, {"WWW-Authenticate", "Basic realm=x"}}});
    // Taken before the first load and compared with the whole screen at the end, so that a window
    // outside the view would show too.
    const auto before = screen.picture();
    log->replies = {std::nullopt, std::nullopt}; // to the date
    load("/");
    // Each of the four fields is tapped near its right end, then the first two again, and at last
    // the paragraph, which shows that the page still hears taps. The two taps at 60 are on the
    // date, hence two replies.
    for (const int y : {60, 100, 140, 180, 60, 100, 230})
        hand.tap({290, static_cast<double>(y)}), hand.wait(1000);
    EXPECT_TRUE(comesToRead("tapped"));
    // Instead of asking for a password, the view shows what the server sent along with its
    // refusal.
    load("/secret");
    EXPECT_TRUE(comesToRead("who are you?"));
    EXPECT_EQ(screen.picture(), before);
}

TEST_F(WebViews, AnInputMethodWritesBesideTheCursorAndNeverSeesAPassword) {
    const std::string field = "<input style='position:absolute;top:700px;left:20px;width:200px;height:30px'>";
    page("/", "<!doctype html><p id=p></p>"
              "<iframe style='position:absolute;top:100px;left:0;height:300px;border:0' src=frame></iframe>"
              "<input type=password style='position:absolute;top:0;left:0;width:200px;height:30px'>");
    page("/frame", "<!doctype html>" + field +
                       "<p style='height:2000px'><script>scrollTo(0, 600);"
                       "parent.p.textContent = 'ready'</script>");
    load("/");
    ASSERT_TRUE(comesToRead("ready"));
    const auto query = [&](Qt::InputMethodQuery what) {
        const auto *const keyboard = window->surface().focusWidget();
        return keyboard ? keyboard->inputMethodQuery(what) : QVariant();
    };
    hand.tap({60, 40 + 215});
    // The cursor is expected at the left end of the field as it is seen in the view, not at 700,
    // where it stands in the frame's own contents.
    EXPECT_TRUE(until([&] {
        return query(Qt::ImEnabled).toBool() &&
               query(Qt::ImCursorRectangle).toRect().intersects({20, 200, 30, 30});
    }));
    hand.wait(1000);
    hand.tap({60, 40 + 15});
    // For the password, input methods are switched off, but the place of the cursor is still told
    // and has moved to the other field.
    EXPECT_TRUE(until([&] {
        return !query(Qt::ImEnabled).toBool() &&
               query(Qt::ImCursorRectangle).toRect().intersects({0, 0, 30, 30});
    }));
}

TEST_F(WebViews, LoadNothingWithoutTheNetwork) {
    page("/",
         "<button style='width:300px;height:60px' onclick=\"location = 'touched'\">go</button><p id=p></p>"
         "<script>setInterval(() => fetch('more')"
         ".then(() => p.textContent = 'loads', () => p.textContent = 'fails'), 50)</script>");
    page("/more", "");
    page("/touched", "touched");
    load("/");
    EXPECT_TRUE(comesToRead("loads"));
    web->setMayUseNetwork(false);
    EXPECT_TRUE(comesToRead("fails"));
    web->setMayUseNetwork(true);
    EXPECT_TRUE(comesToRead("loads"));
    // After the network was away and came back, the page must still be able to lead to another
    // one.
    hand.tap({100, 70});
    EXPECT_TRUE(comesToRead("touched"));
}

TEST_F(WebViews, KeepOnlySoMuchTogetherAndTheirLogins) {
    // Shows the cookie as it was before this visit, then sets it. Each site stores 40 million
    // bytes, and the bar comes when they are written, so a visit is over only with its data in
    // place.
    page("/", "<p id=p></p><script>p.textContent = document.cookie; document.cookie = 'login=1;max-age=9999';"
              "const all = indexedDB.open('all');"
              "all.onupgradeneeded = () => all.result.createObjectStore('songs').put(new Uint8Array(4e7), 0);"
              "all.onsuccess = () => p.textContent += '|'</script>");
    const auto visit = [&](const std::string &site, const QString &login) {
        afterLoad([&] {
            web->load(QUrl(("http://" + site + ".localhost:" + std::to_string(server.port())).c_str()));
        });
        EXPECT_TRUE(comesToRead(login + '|')) << site;
    };
    // Counts the database files below the folder for caches, one for each site here.
    const auto stored = [] {
        QDirIterator databases(Home::caches(), {"IndexedDB.sqlite3"}, QDir::Files,
                               QDirIterator::Subdirectories);
        int sites = 0;
        for (; databases.hasNext(); databases.next())
            ++sites;
        return sites;
    };
    for (const std::string site : {"a", "b", "c", "d", "e", "f"})
        visit(site, "");
    // The engine forgets no site that it still has open, which may be each until it ends.
    std::exchange(web, nullptr)->removeFromSuperview();
    // The view is gone, and the test waits until the program for pages has ended as well. After
    // that a new one starts, which can drop what none of its pages uses.
    ASSERT_TRUE(until([&] {
        hand.wait(1000);
        return process("orvan-web").isNull();
    }));
    web = window->add<WebView>({0, 40, 320, 440});
    web->setDelegate(log);
    visit("g", "");
    // Seven sites have stored something by now, and at most five may remain. The first one still
    // knows its login: cookies are kept when the large data are given up.
    EXPECT_TRUE(until([&] { return stored() <= 5; }));
    visit("a", "login=1");
}

TEST_F(WebViews, MayGoWhileItLoads) {
    server.answer("/late", {.silent = true});
    // Not through load(), which would wait for an end that never comes here.
    web->load(QUrl(server.url("/late").c_str()));
    ASSERT_TRUE(until([&] { return hasAsked("/late"); }));
    EXPECT_EQ(hand.picture().pixelColor(150, 300), QColor(Qt::white)); // the engine has drawn nothing yet
    std::exchange(web, nullptr)->removeFromSuperview();
    // The answer arrives when nobody waits for it any more. It must neither touch the view that
    // has gone nor be told as an end.
    server.release();
    RunLoop::settle();
    EXPECT_TRUE(log->ends.isEmpty());
}

TEST_F(WebViews, LeavesPagesToTheBrowserWhereNoneCanBeShown) {
    // The view already exists at this point, so the display must be looked for only when a page is
    // to be loaded. The load still has to be told as ended, or load() would wait in vain.
    qputenv("DISPLAY", "/nowhere:0");
    load("/");
    EXPECT_EQ(web->failure(), WebFailure::NeedsBrowser);
}
