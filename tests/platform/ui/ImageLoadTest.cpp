/*
 * Loads pictures from a local server into image views and checks what the view shows, what its
 * callback is told and how many requests arrive. The server can answer wrongly, refuse, or hold an
 * answer back until it is released, which lets a test act while a load is under way. Counting
 * requests shows whether a picture was shared, kept or asked for again. Where retries matter, a
 * manual clock is advanced by a second at each turn of the wait, so the pauses between them pass
 * quickly.
 */
#include "platform/core/ManualClock.h"
#include "platform/net/HttpRequest.h"
#include "platform/ui/views/UIImageView.h"
#include "support/LocalServer.h"

#include <QBuffer>
#include <QUrl>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Gives the bytes of a PNG file in one colour. The buffer needs no opening here, since
// QImage::save opens a closed device for writing. The usual 8 by 6 differs from the 4 by 4
// placeholder, so the size tells which of them a view shows.
std::string pictureFile(QColor color, QSize size = {8, 6}) {
    QImage image(size, QImage::Format_RGB32);
    image.fill(color);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    image.save(&buffer, "PNG");
    return bytes.toStdString();
}

QUrl address(const LocalServer &server, const std::string &path) {
    return QUrl(QString::fromStdString(server.url(path)));
}

} // namespace

TEST(ImageLoad, ThePlaceholderStandsInOnlyUntilThePictureIsThere) {
    LocalServer server;
    server.answer("/red.png", {.body = pictureFile(Qt::red)});
    server.answer("/bad.png", {.body = "no picture"});
    const UIImage placeholder(QImage(4, 4, QImage::Format_RGB32));
    const auto view = make<UIImageView>({0, 0, 40, 40});
    std::vector<bool> results;
    const auto note = [&](bool ok) { results.push_back(ok); };

    view->setImageUrl(address(server, "/red.png"), placeholder, note);
    EXPECT_EQ(view->image(), placeholder);
    ASSERT_TRUE(server.waitForRequests(1));
    // The callback marks the end of the load, so the picture's size is looked at after it has run.
    while (results.empty())
        RunLoop::settle();
    EXPECT_EQ(view->image().size(), QSizeF(8, 6));

    view->setImageUrl(address(server, "/red.png"), placeholder, note); // known and shown by now
    EXPECT_EQ(view->image().size(), QSizeF(8, 6));
    // Gives a needless second request the chance to reach the server before the count is read.
    RunLoop::settle();
    EXPECT_EQ(server.requests().size(), 1u);
    // The body can't be read as a picture, so the callback gets false and the placeholder stays
    // instead of the red picture shown before.
    view->setImageUrl(address(server, "/bad.png"), placeholder, note);
    while (results.size() < 3)
        RunLoop::settle();
    EXPECT_EQ(view->image(), placeholder);
    EXPECT_THAT(results, ElementsAre(true, true, false));
}

TEST(ImageLoad, IsTriedAgainWhenTheNetworkIsBack) {
    ManualClock clock;
    LocalServer server;
    // A network that wants a login answers with a page of its own. No refusing status is set, so
    // what counts is that the body is no picture, and that leads to another try.
    server.answer("/blue.png", {.body = "<html>Log in to this network</html>"});
    const auto view = make<UIImageView>({0, 0, 40, 40});
    view->setImageUrl(address(server, "/blue.png"));
    // The view has to stay empty up to the third request. Each pass advances the clock until one
    // more request has come.
    for (std::size_t requests = 1; requests <= 3; ++requests) {
        EXPECT_TRUE(view->image().isNull());
        ASSERT_TRUE(RunLoop::runUntil([&] {
            clock.advance(std::chrono::seconds(1));
            return server.requests().size() == requests;
        }));
    }
    // From here on a later try finds the real picture, with no new call to setImageUrl.
    server.answer("/blue.png", {.body = pictureFile(Qt::blue)});
    EXPECT_TRUE(RunLoop::runUntil([&] {
        clock.advance(std::chrono::seconds(1));
        return !view->image().isNull();
    }));
}

TEST(ImageLoad, IsNotTriedAgainWhenTheServerHasRefusedIt) {
    ManualClock clock;
    LocalServer server;
    server.answer("/away.png", {.status = 503});
    server.answer("/missing.png", {.status = 404});
    const auto missing = make<UIImageView>({0, 0, 40, 40});
    const auto same = make<UIImageView>({0, 0, 40, 40});
    const auto away = make<UIImageView>({0, 0, 40, 40});
    bool isAnswered = false;
    missing->setImageUrl(address(server, "/missing.png"));
    // Both views ask for the same missing picture and share one request, as the count of 1 at the
    // end shows. The callback is on the second, so its answer proves that the shared failure has
    // reached it too.
    same->setImageUrl(
        address(server, "/missing.png"), {}, [&](bool) { isAnswered = true; });
    ASSERT_TRUE(RunLoop::runUntil([&] { return isAnswered; }));
    away->setImageUrl(address(server, "/away.png"));
    const auto requests = [&](const std::string &path) {
        return std::ranges::count(server.requests(), path, &LocalServer::Request::path);
    };
    // A 503 is asked for again until five requests have come. The clock that drives those tries
    // would equally have driven some for the 404, whose count stays at 1.
    ASSERT_TRUE(RunLoop::runUntil([&] {
        clock.advance(std::chrono::seconds(1));
        return requests("/away.png") == 5;
    }));
    EXPECT_EQ(requests("/missing.png"), 1);
}

TEST(ImageLoad, AnotherPictureCallsItOff) {
    LocalServer server;
    server.answer("/slow.png", {.body = pictureFile(Qt::blue), .silent = true});
    auto view = make<UIImageView>({0, 0, 40, 40});
    int ended = 0;
    view->setImageUrl(address(server, "/slow.png"), {}, [&](bool) { ++ended; });
    ASSERT_TRUE(server.waitForRequests(1));
    // Setting a picture by hand calls off the first load, and dropping the last pointer to the
    // view calls off the second. Neither callback may run after the server answers, not even with
    // false.
    view->setImage({});
    view->setImageUrl(address(server, "/slow.png"), {}, [&](bool) { ++ended; });
    view.reset();
    server.release();
    RunLoop::settle();
    EXPECT_EQ(ended, 0);
}

TEST(ImageLoad, OnePictureIsFetchedOnceAndHoldsNothingElseUp) {
    LocalServer server;
    server.answer("/slow.png", {.body = pictureFile(Qt::blue), .silent = true});
    server.answer("/words", {.body = "words"});
    std::vector<std::shared_ptr<UIImageView>> tiles;
    for (int tile = 0; tile < 12; ++tile) {
        tiles.push_back(make<UIImageView>({0, 0, 40, 40}));
        // The remainder by 6 gives twelve tiles six addresses, each wanted by two: tiles 0 and 6
        // both ask for "?0".
        tiles.back()->setImageUrl(address(server, "/slow.png?" + std::to_string(tile % 6)));
    }
    // At least four pictures now hang on the silent server. The plain request below must still be
    // answered, so waiting pictures may not take up everything that requests need.
    ASSERT_TRUE(server.waitForRequests(4));
    const auto request = HttpRequest::create(address(server, "/words"));
    bool isAnswered = false;
    request->finished = {Unowned, [&](HttpRequest &) { isAnswered = true; }};
    request->start();
    ASSERT_TRUE(RunLoop::runUntil([&] { return isAnswered; }));

    tiles.erase(tiles.begin()); // another one still wants its picture
    server.release();
    ASSERT_TRUE(RunLoop::runUntil([&] {
        return std::ranges::none_of(tiles, [](const auto &tile) { return tile->image().isNull(); });
    }));
    // Six different pictures and "/words" make seven, though twelve tiles asked and one of them is
    // gone.
    EXPECT_EQ(server.requests().size(), 7u);
}

TEST(ImageLoad, APictureHasThePixelsThatItsViewNeeds) {
    LocalServer server;
    server.answer("/large.png", {.body = pictureFile(Qt::red, {800, 600})});
    // Fitted to a width of 100, 800 by 600 becomes 75 high, and 150 is twice that; 300 gives 225
    // and 450 in the same way. A side of 40 would need less but gets the 150 at hand, so it has to
    // come after 100. A side of 0 gives nothing to fit to, so all 600 are kept.
    for (const auto &[side, pixels] : {std::pair{100, 150}, {40, 150}, {300, 450}, {0, 600}}) {
        const auto view = make<UIImageView>(QRectF(0, 0, side, side));
        view->setImageUrl(address(server, "/large.png"));
        ASSERT_TRUE(RunLoop::runUntil([&] { return !view->image().isNull(); }));
        EXPECT_EQ(view->image().pixels().height(), pixels) << side;
        // The size in points stays that of the file however many pixels are kept, so layout
        // doesn't depend on the view that loaded it.
        EXPECT_EQ(view->image().size(), QSizeF(800, 600));
    }
    EXPECT_EQ(server.requests().size(), 1u);
}
