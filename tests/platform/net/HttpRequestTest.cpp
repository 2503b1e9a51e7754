/*
 * Sends whole requests to a local server and checks what arrives at either end. A test scripts the
 * server by path, makes requests whose handlers write each outcome as a line into ends, and then
 * either starts them synchronously or runs the main loop until enough lines are there. Downloads
 * add a temporary folder whose files are compared as one text. The rules and the network's status
 * are shared by all requests, so the tests that change them put them back.
 */
#include "platform/net/HttpForm.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/HttpRules.h"
#include "platform/net/Reachability.h"

#include "platform/core/ManualClock.h"
#include "support/LocalServer.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <thread>

namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Hears how requests end.
class Http : public testing::Test {
protected:
    // The handlers write into this fixture, so no request may report after the test is over.
    // "failed" is followed by the numeric value of the answer's error. A test that sets its own
    // finished or failed replaces the handler given here.
    std::shared_ptr<HttpRequest> request(const std::string &url) {
        auto made = HttpRequest::create(QUrl(QString::fromStdString(url)));
        made->finished = {
            Unowned,
            [this](HttpRequest &one) { ends.push_back("finished " + one.answer().body.toStdString()); }};
        made->failed = {Unowned, [this](HttpRequest &one) {
                            ends.push_back("failed " + std::to_string(static_cast<int>(one.answer().error)));
                        }};
        return made;
    }
    // The ends so far, once there are so many.
    const std::vector<std::string> &endsAfter(std::size_t count) {
        // The count runs from the start of the test or the last clear(), not from the previous
        // call. With >= a surplus end cannot make the wait hang; it shows in the comparison
        // instead.
        EXPECT_TRUE(RunLoop::runUntil([&] { return ends.size() >= count; }));
        return ends;
    }

    LocalServer server;
    std::vector<std::string> ends;
};

TEST_F(Http, AsksAndHearsTheAnswerOnTheMainThread) {
    server.answer("/song", {.status = 404,
                            .body = "\xc4\xe3\xba\xc3", // 你好 in GBK
                            .headers = {{"Content-Type", "text/plain; charset=GBK"}},
                            .lowerCase = true});
    auto asked = request(server.url("/song?id=5"));
    asked->headers["X-Key"] = "7";
    asked->userInfo = {{"requestType", 3}};
    QString text;
    asked->finished = {Unowned,
                       [&](HttpRequest &one) {
                           EXPECT_TRUE(RunLoop::isMain());
                           EXPECT_EQ(one.answer().status, 404);
                           EXPECT_EQ(one.userInfo["requestType"], 3);
                           text = one.text();
                       }};
    // The thread has ended before the main loop turns, so start() must not depend on that loop,
    // and the answer has to find its own way to the main thread.
    std::thread([&] { EXPECT_TRUE(asked->start()); }).join();
    ASSERT_TRUE(RunLoop::runUntil([&] { return !text.isEmpty(); }));
    EXPECT_EQ(text, QStringLiteral("你好"));

    const auto sent = server.requests().at(0);
    EXPECT_EQ(sent.method, "GET");
    EXPECT_EQ(sent.path, "/song?id=5");
    EXPECT_EQ(sent.headers.at("x-key"), "7");
}

TEST_F(Http, BringsTheBodyOfEveryRefusal) {
    for (const int status : {400, 401, 403, 418, 422, 500, 503}) {
        const auto path = '/' + std::to_string(status);
        server.answer(path, {.status = status, .body = R"({"code": 7})"});
        const auto asked = request(server.url(path));
        // A refusal with a status is still an answer: the request succeeds, and the caller reads
        // status and body.
        EXPECT_TRUE(asked->startSynchronous()) << status;
        EXPECT_EQ(asked->answer().status, status);
        EXPECT_EQ(asked->answer().body, R"({"code": 7})");
    }
}

TEST_F(Http, SendsForms) {
    server.answer("/form", {.status = 200});
    auto plain = request(server.url("/form"));
    setForm(*plain, {{"name", "a b&c"}, {"title", "歌"}});
    auto parts = request(server.url("/form"));
    // The file's contents hold a zero byte and a line break, which must pass unchanged; the quote
    // in its name would end the quoted header value and is sent as %22.
    setMultipartForm(*parts, {{"json_data", "{}"}},
                     {{.field = "image", .name = "a\"b.png", .contents = QByteArray("\0\r\n", 3)}});
    EXPECT_TRUE(plain->startSynchronous());
    EXPECT_TRUE(parts->startSynchronous());

    const auto sent = server.requests();
    EXPECT_EQ(sent.at(0).method, "POST");
    EXPECT_EQ(sent.at(0).body, "name=a%20b%26c&title=%E6%AD%8C");
    const auto type = sent.at(1).headers.at("content-type");
    // The boundary is chosen by the sender, so it is read from the header; 9 is the length of
    // "boundary=".
    const auto line = "--" + type.substr(type.find("boundary=") + 9);
    EXPECT_EQ(sent.at(1).body,
              line + "\r\nContent-Disposition: form-data; name=\"json_data\"\r\n\r\n{}\r\n" + line +
                  "\r\nContent-Disposition: form-data; name=\"image\"; filename=\"a%22b.png\"\r\n"
                  "Content-Type: application/octet-stream\r\n\r\n" +
                  std::string("\0\r\n", 3) + "\r\n" + line + "--\r\n");
}

TEST_F(Http, TakesCompressedAnswers) {
    // "a", which takes more bytes this way.
    const std::string bare("\x4b\x04\x00", 3);
    // Lengths are spelled out because the strings contain zero bytes, at which a plain literal
    // would end.
    const std::string gzip = std::string("\x1f\x8b\x08\x00\x00\x00\x00\x00\x02\x03", 10) + bare +
                             std::string("\x43\xbe\xb7\xe8\x01\x00\x00\x00", 8);
    const std::string zlib = "\x78\x9c" + bare + std::string("\x00\x62\x00\x62", 4);
    // Two gzip members in a row are one text, "aa". The first 12 bytes are the 10 of the header
    // and 2 of the 3 that carry data, so that answer is cut short and must fail. Under "deflate"
    // the data may come with or without the zlib wrapping.
    const struct {
        const char *encoding;
        std::string body, meaning;
    } cases[] = {{"gzip", gzip, "finished a"},
                 {"gzip", gzip + gzip, "finished aa"},
                 {"gzip", gzip.substr(0, 12), "failed 1"},
                 {"deflate", zlib, "finished a"},
                 {"deflate", bare, "finished a"}};
    for (const auto &[encoding, body, meaning] : cases) {
        server.answer("/a", {.body = body, .headers = {{"Content-Encoding", encoding}}});
        request(server.url("/a"))->startSynchronous();
        EXPECT_EQ(ends.back(), meaning) << encoding;
    }
}

TEST_F(Http, EveryRequestEndsOnce) {
    server.answer("/cut", {.body = "0123456789", .cutAfter = 4});
    server.answer("/moved", {.status = 302, .headers = {{"Location", "/here"}}});
    server.answer("/here", {.body = "here"});
    // A 304 has no body, whatever length it names, so waiting for five bytes would never end.
    server.answer("/known", {.status = 304, .headers = {{"Content-Length", "5"}}, .length = false});
    server.answer("/mute", {.status = 0});
    // This address leads to itself, so following it must stop at some point.
    server.answer("/round", {.status = 302, .headers = {{"Location", "/round"}}});
    // The server holds back after two bytes and is not released here, so this request has to end
    // without the rest of its body.
    server.answer(
        "/huge",
        {.body = "begins", .headers = {{"Content-Length", "99999999999"}}, .length = false, .holdAfter = 2});
    // Even an address that is no URL starts successfully; its failure arrives through the handler
    // like the others. Nine starts therefore owe nine ends, in no fixed order.
    for (const auto &url :
         {server.url("/moved"), server.url("/known"), server.url("/cut"), server.url("/round"),
          server.url("/mute"), server.url("/huge"), LocalServer::refusingUrl(),
          std::string("file:///etc/hostname"), std::string("nonsense")})
        EXPECT_TRUE(request(url)->start());
    EXPECT_THAT(endsAfter(9),
                testing::UnorderedElementsAre("finished here", "finished ", "failed 1", "failed 1",
                                              "failed 1", "failed 1", "failed 7", "failed 4", "failed 4"));
    // A request that ended twice would add a tenth line once the loop has come to rest.
    EXPECT_TRUE(RunLoop::settle());
    EXPECT_EQ(ends.size(), 9);
}

// Whatever it sends, and however fast: the others are answered meanwhile.
TEST_F(Http, NoServerHoldsTheOthersUp) {
    const std::string head = "HTTP/1.1 200 OK\r\n";
    const std::string chunked = head + "Transfer-Encoding: chunked\r\n\r\n";
    const std::string refusal = "HTTP/1.1 401 No\r\nWWW-Authenticate: Basic realm=\"a\"\r\n\r\n";
    // The server sends begins once and then repeats goesOn without end, each time in a different
    // part of the answer. The last column is how the request must end nevertheless.
    const struct {
        const char *name;
        std::string begins, goesOn, ends;
    } cases[] = {
        {"status", "HTTP/1.1 200 ", "O", "failed 1"},
        {"interim answers", "", "HTTP/1.1 100 Continue\r\n\r\n", "failed 1"},
        {"headers", head, "X: a\r\n", "failed 1"},
        {"one header", head + "X: ", "a", "failed 1"},
        {"chunk's size", chunked, "0", "failed 1"},
        {"chunk's extension", chunked + "5;", "a", "failed 1"},
        {"trailer", chunked + "0\r\n", "X: a\r\n", "failed 1"},
        {"chunks", chunked, "1000\r\n" + std::string(0x1000, 'a') + "\r\n", "failed 7"},
        {"body", head + "\r\n", "a", "failed 7"},
        {"refusal", refusal, "a", "failed 7"},
    };
    server.answer("/other", {.body = "other"});
    for (const auto &one : cases) {
        SCOPED_TRACE(one.name);
        // Emptied so that the two ends awaited below belong to this case.
        ends.clear();
        server.answer("/endless", {.body = one.begins, .head = false, .endless = one.goesOn});
        request(server.url("/endless"))->start();
        server.waitForRequests(1);
        EXPECT_TRUE(request(server.url("/other"))->startSynchronous());
        EXPECT_THAT(endsAfter(2), testing::UnorderedElementsAre("finished other", one.ends));
    }
}

TEST_F(Http, CookiesGoBackToWhomTheyCameFrom) {
    server.answer("/enter", {.status = 302,
                             .headers = {{"Set-Cookie", "a=1; Path=/"},
                                         {"Set-Cookie", "b=2; Path=/inside"},
                                         {"Location", "/inside/page"}}});
    server.answer("/inside/page", {.body = "page"});
    EXPECT_TRUE(request(server.url("/enter"))->startSynchronous());
    EXPECT_TRUE(request(server.url("/outside"))->startSynchronous());
    // Request 0 was /enter, 1 the page it led to and 2 /outside. Cookies set along with a redirect
    // must already be sent to its target, and "b" must stay within /inside.
    EXPECT_THAT(server.requests().at(1).headers.at("cookie"), AllOf(HasSubstr("a=1"), HasSubstr("b=2")));
    EXPECT_THAT(server.requests().at(2).headers.at("cookie"), AllOf(HasSubstr("a=1"), Not(HasSubstr("b=2"))));
}

TEST_F(Http, AServerThatSetsCookiesWithoutEndHoldsNobodyUp) {
    LocalServer::Answer many{.body = "many"};
    for (int cookie = 0; cookie < 10000; ++cookie)
        many.headers.emplace_back("Set-Cookie", std::to_string(cookie) + "=1");
    server.answer("/many", many);
    // The first round can only receive cookies; the later ones show what is sent back.
    for (int time = 0; time < 3; ++time)
        EXPECT_TRUE(request(server.url("/many"))->startSynchronous());
    // All 10000 cookies would take more than 58000 bytes even without separators, so part of them
    // must have been dropped.
    EXPECT_LT(server.requests().back().headers.at("cookie").size(), 10000);
}

TEST_F(Http, AConnectionThatWasKeptMayEndUnderTheNextQuestion) {
    int answered = 0;
    server.answer("/a", [&](const LocalServer::Request &) {
        // Braces are evaluated from left to right, so the body holds the count already raised. The
        // second question gets no proper answer and is asked again, which is why the second
        // request finishes with "3".
        return LocalServer::Answer{.status = ++answered == 2 ? 0 : 200, .body = std::to_string(answered)};
    });
    EXPECT_TRUE(request(server.url("/a"))->startSynchronous());
    EXPECT_TRUE(request(server.url("/a"))->startSynchronous());
    EXPECT_THAT(ends, ElementsAre("finished 1", "finished 3"));
}

TEST_F(Http, OnlyAConnectionThatEndsInOrderEndsAnAnswer) {
    server.answer("/whole", {.body = "0123456789", .length = false});
    // Without a length, the end of the connection is the one sign that the body is whole. After a
    // reset the five bytes may be a part, so the request must fail.
    server.answer("/half", {.body = "01234", .length = false, .reset = true});
    EXPECT_TRUE(request(server.url("/whole"))->startSynchronous());
    EXPECT_FALSE(request(server.url("/half"))->startSynchronous());
}

TEST_F(Http, NothingIsPostedTwice) {
    server.answer("/mute", {.status = 0});
    auto unanswered = request(server.url("/mute"));
    unanswered->body = "count me";
    // Asked again, the same body could take effect twice on the server, so one request must be all
    // it sees.
    EXPECT_FALSE(unanswered->startSynchronous());
    EXPECT_EQ(server.requests().size(), 1);
    EXPECT_THAT(ends, ElementsAre("failed 1"));

    server.answer("/done", {.status = 302, .headers = {{"Location", "/here"}}});
    server.answer("/here", {.body = "here"});
    auto moved = request(server.url("/done"));
    moved->body = QByteArray(1 << 20, 'a');
    EXPECT_TRUE(moved->startSynchronous());
    // Index 0 is the unanswered request above, so 1 is the one that carried the 1048576 bytes.
    EXPECT_EQ(server.requests().at(1).body.size(), 1 << 20);
    EXPECT_THAT(ends, ElementsAre("failed 1", "finished here"));
}

TEST_F(Http, TimesOut) {
    ManualClock clock;
    server.answer("/slow", {.silent = true});
    auto asked = request(server.url("/slow"));
    asked->timeOut = 15s;
    asked->start();
    // The request must be under way before the clock moves, or the 14 s could pass before its time
    // begins to count.
    ASSERT_TRUE(server.waitForRequests(1));
    clock.advance(14s);
    // Gives a time-out that came too early the chance to show; the 15th second must be the one
    // that ends the request.
    RunLoop::settle();
    EXPECT_THAT(ends, IsEmpty());
    clock.advance(1s);
    EXPECT_THAT(endsAfter(1), ElementsAre("failed 2"));
}

TEST_F(Http, ACancelledRequestIsNeverHeardOf) {
    server.answer("/held", {.body = "0123456789", .holdAfter = 5});
    auto asked = request(server.url("/held"));
    int heard = 0;
    asked->bytesReceived = {Unowned, [&](HttpRequest &) { ++heard; }};
    asked->start();
    ASSERT_TRUE(RunLoop::runUntil([&] { return heard == 1; }));
    asked->cancel();
    // The other five bytes are let go after the cancelling, so they arrive for a request that must
    // no longer report them.
    server.release();
    // What comes later comes through the same thread.
    request(server.url("/none"))->start();
    endsAfter(1);
    EXPECT_EQ(heard, 1);
    EXPECT_THAT(ends, ElementsAre("finished no such page"));
}

TEST_F(Http, RulesHoldForEveryRequest) {
    server.answer("/a", {.body = "12345"});
    double bytes = 0;
    // A text that is not empty refuses the request with that text; an empty one lets it pass.
    httpRules().refusal = [](const HttpRequest &one) {
        return one.shouldIgnoreWIFIWarning ? QString() : QStringLiteral("Only wifi");
    };
    httpRules().finished = [&](const HttpRequest &, double, qint64 moved) {
        bytes += static_cast<double>(moved);
    };
    auto refused = request(server.url("/a"));
    auto exempt = request(server.url("/a"));
    exempt->shouldIgnoreWIFIWarning = true;
    exempt->body = "123";
    EXPECT_FALSE(refused->startSynchronous());
    EXPECT_TRUE(exempt->startSynchronous());
    // The rules refer to the local variable bytes, so they must be gone before the test returns.
    httpRules() = {};

    EXPECT_THAT(ends, ElementsAre("failed 1000", "finished 12345"));
    EXPECT_EQ(refused->answer().errorText, "Only wifi");
    // Three bytes sent and five received; the refused request moved none and did not reach the
    // server.
    EXPECT_EQ(bytes, 8);
    EXPECT_EQ(server.requests().size(), 1);
}

TEST_F(Http, WithoutANetworkNothingIsStarted) {
    const auto before = Reachability::status();
    std::vector<NetworkStatus> told;
    const auto watching = Reachability::observe([&](NetworkStatus status) { told.push_back(status); });
    std::shared_ptr<HttpRequest> unsent;
    const auto observing =
        Notices::NotificationNetUnReachable.observe([&](const auto &one) { unsent = one; });

    Reachability::pretend(NetworkStatus::NotReachable);
    // Repeating the same status is no change, so told gets it once.
    Reachability::pretend(NetworkStatus::NotReachable);
    auto asked = request(server.url("/a"));
    EXPECT_FALSE(asked->start());
    EXPECT_EQ(unsent, asked);
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    // The request that was turned away can be started again once there is a network.
    EXPECT_TRUE(asked->start());
    endsAfter(1);
    EXPECT_THAT(told, ElementsAre(NetworkStatus::NotReachable, NetworkStatus::ReachableViaWWAN));
    // The status outlives this test, and later ones need the real one.
    Reachability::pretend(before);
}

TEST_F(Http, AQueueKeepsItsOrderAndItsLimit) {
    server.answer("/held", {.silent = true});
    HttpQueue queue(2);
    std::vector<std::string> heard;
    queue.requestFinished = {
        Unowned, [&](HttpRequest &one) { heard.push_back(one.userInfo["name"].toString().toStdString()); }};
    // Both outcomes go into the same list, so the test sees each request that ends, however it
    // ends.
    queue.requestFailed = queue.requestFinished;
    queue.queueFinished = {Unowned, [&] { heard.push_back("empty"); }};
    QList<std::shared_ptr<HttpRequest>> all;
    for (const char *name : {"a", "b", "c", "d"}) {
        all.append(request(server.url("/held")));
        all.back()->userInfo["name"] = name;
        queue.add(all.back());
    }
    // The queue starts out suspended, so even after the loop has settled nothing may have been
    // sent.
    RunLoop::settle();
    EXPECT_TRUE(server.requests().empty());

    queue.setSuspended(false);
    ASSERT_TRUE(server.waitForRequests(2));
    all[1]->cancel(); // makes room for the next
    ASSERT_TRUE(server.waitForRequests(3));
    EXPECT_EQ(queue.requests(), QList({all[0], all[2], all[3]}));
    // "a" and "c" are already running and go on under the lower limit. "d" has to wait until both
    // are done, so it is the third to be heard, while the order of the first two is open.
    queue.setMaxConcurrentOperationCount(1);
    server.release();
    ASSERT_TRUE(RunLoop::runUntil([&] { return !heard.empty() && heard.back() == "empty"; }));
    EXPECT_THAT(heard, testing::UnorderedElementsAre("a", "c", "d", "empty"));
    EXPECT_EQ(heard[2], "d");
    // The cancelled "b" did reach the server, though it is not among those heard.
    EXPECT_EQ(server.requests().size(), 4);
}

TEST_F(Http, AServerMayGoAndComeBack) {
    server.answer("/held", {.body = "0123456789", .holdAfter = 5});
    auto first = request(server.url("/held"));
    first->start();
    // The server is stopped in the middle of the body, so the first request fails by losing its
    // connection and the second by finding nobody there.
    ASSERT_TRUE(RunLoop::runUntil([&] { return first->answer().bytesRead == 5; }));
    server.stop();
    endsAfter(1);
    request(server.url("/held"))->start();
    endsAfter(2);
    server.start();
    server.release();
    request(server.url("/held"))->start();
    EXPECT_THAT(endsAfter(3), ElementsAre("failed 1", "failed 1", "finished 0123456789"));
}

TEST(HttpDeathTest, TheApplicationMayEndInTheMiddle) {
    // Threads are running here, so the death test starts the program anew instead of going on in a
    // forked copy, where those threads would be missing.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto end = [] {
        LocalServer server;
        server.answer("/slow", {.silent = true});
        const QUrl url(QString::fromStdString(server.url("/slow")));
        HttpRequest::create(url)->start();
        std::thread waiting([&] { HttpRequest::create(url)->startSynchronous(); });
        server.waitForRequests(2);
        // One request is open and another thread is blocked in a synchronous one. The join() below
        // returns only if ending the application also wakes that thread.
        QCoreApplication::instance()->~QCoreApplication();
        waiting.join();
        // Leaves without the usual cleaning up, so the application destroyed by hand is not
        // destroyed again.
        std::_Exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

// Requests that write to a file: bytes gather in the temporary file, which becomes the destination
// when the download is complete. Both lie in a folder of the test's own, so files() shows all that
// is left there.
class Download : public Http {
protected:
    std::shared_ptr<HttpRequest> download(const std::string &path) {
        auto made = request(server.url(path));
        made->destination = folder.filePath("song.mp3");
        made->temporaryFile = folder.filePath("song.mp3tmp");
        return made;
    }
    void put(const QString &name, const QByteArray &contents) const {
        QFile file(folder.filePath(name));
        // A failure here leaves put() but not the test that called it. Opening for writing empties
        // a file that exists.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(contents);
    }
    // All files of the folder and what they hold.
    std::string files() const {
        std::string text;
        // Sorted by name, so the text can be compared as a whole; an empty folder gives "".
        for (const auto &name : QDir(folder.path()).entryList(QDir::Files, QDir::Name)) {
            QFile file(folder.filePath(name));
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            text += name.toStdString() + "=" + file.readAll().toStdString() + ";";
        }
        return text;
    }

    QTemporaryDir folder;
};

TEST_F(Download, GoesOnWhereItWasCutOff) {
    server.answer("/song", {.body = "0123456789", .cutAfter = 4});
    auto first = download("/song");
    EXPECT_FALSE(first->startSynchronous());
    EXPECT_EQ(files(), "song.mp3tmp=0123;");

    server.answer("/song", {.body = "0123456789"});
    put("song.mp3", "old");
    auto second = download("/song");
    // Checked inside the handler too: whoever hears that the download finished must already find
    // the new file in place of the old one.
    second->finished = {Unowned, [&](HttpRequest &) { EXPECT_EQ(files(), "song.mp3=0123456789;"); }};
    EXPECT_TRUE(second->startSynchronous());
    EXPECT_EQ(server.requests().back().headers.at("range"), "bytes=4-");
    EXPECT_EQ(second->answer().partialSize, 4);
    // The length is that of the rest: 4 bytes were there, 6 of the 10 were still to come.
    EXPECT_EQ(second->answer().contentLength, 6);
    EXPECT_EQ(second->answer().bytesRead, 6);
    EXPECT_EQ(files(), "song.mp3=0123456789;");
}

TEST_F(Download, TakesWhatTheTemporaryFileIsWorth) {
    struct Case {
        const char *name;
        QByteArray before;
        LocalServer::Answer answer;
        bool finishes;
        std::string after;
    };
    const std::string whole = "0123456789";
    // A server without ranges sends all ten bytes, which must replace the four and not follow
    // them. A temporary file longer than the song cannot be its beginning. The text of a refusal
    // is not part of the song, so "0123" stays as it was for a later attempt.
    const Case cases[] = {
        {"no ranges here", "0123", {.body = whole, .ranges = false}, true, "song.mp3=0123456789;"},
        {"all there already", "0123456789", {.body = whole}, true, "song.mp3=0123456789;"},
        {"longer than the file", "0123456789abc", {.body = whole}, true, "song.mp3=0123456789;"},
        {"gone", "0123", {.status = 404, .body = "sorry"}, false, "song.mp3tmp=0123;"},
        {"not for us", "0123", {.status = 401, .body = "sorry"}, false, "song.mp3tmp=0123;"},
        {"length unknown", "", {.body = whole, .length = false}, true, "song.mp3=0123456789;"},
        {"empty", "", {}, true, "song.mp3=;"},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.name);
        // An earlier row may have left a finished song, which would show up in this row's files.
        QFile::remove(folder.filePath("song.mp3"));
        put("song.mp3tmp", one.before);
        server.answer("/song", one.answer);
        EXPECT_EQ(download("/song")->startSynchronous(), one.finishes);
        EXPECT_EQ(files(), one.after);
    }
    // Unlike a plain request, a download fails on a refusal; the two refused rows end with
    // different errors.
    EXPECT_THAT(ends, testing::Contains("failed 6"));
    EXPECT_THAT(ends, testing::Contains("failed 3"));
}

TEST_F(Download, LeavesNothingBehindWhenCancelled) {
    server.answer("/song", {.body = "0123456789", .holdAfter = 5});
    auto asked = download("/song");
    asked->start();
    ASSERT_TRUE(RunLoop::runUntil([&] { return asked->answer().bytesRead == 5; }));
    asked->cancel();
    // The file is taken away while five bytes are still to come; they must not create it again.
    QFile::remove(asked->temporaryFile);
    server.release();
    // Ends after the released bytes have had their turn, so the folder can be judged.
    request(server.url("/none"))->startSynchronous();
    EXPECT_EQ(files(), "");
}

TEST_F(Download, LeavesNothingOfAFileThatIsTooLarge) {
    // With a length, the answer's head already shows that 10 bytes exceed the 9 allowed. Without
    // one it shows only as the bytes come in, and what was written by then must be removed.
    for (const bool namesLength : {true, false}) {
        server.answer("/song", {.body = "0123456789", .length = namesLength});
        auto asked = download("/song");
        asked->mostBytes = 9;
        EXPECT_FALSE(asked->startSynchronous());
        EXPECT_EQ(asked->answer().error, HttpError::TooLarge);
        EXPECT_EQ(files(), "");
    }
}

TEST_F(Download, SaysWhenItCannotBeWritten) {
    server.answer("/song", {.body = "0123456789"});
    auto asked = download("/song");
    asked->temporaryFile = folder.filePath("new/song.mp3tmp");
    EXPECT_TRUE(asked->startSynchronous()); // it makes the folder
    asked = download("/song");
    // /dev/null is no folder, so nothing can be made below it.
    asked->temporaryFile = "/dev/null/song.mp3tmp";
    EXPECT_FALSE(asked->startSynchronous());
    // The first text is empty because the body went to the file.
    EXPECT_THAT(ends, ElementsAre("finished ", "failed 5"));
}

} // namespace
