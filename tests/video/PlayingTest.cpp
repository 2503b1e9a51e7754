/*
 * Plays films from a local server through RaAVPlayer and Mp4Backend, and checks which pictures are
 * shown, what sound is taken and when. Film time moves only when a test moves it: step() settles
 * the run loop, takes 10 ms of sound and advances the manual clock by as much. The server runs in
 * real time, so tests wait for it with RunLoop::runUntil. Pictures carry a number that repeats
 * every 2 seconds, which is read back into `numbers`. A test calls open() first, because that
 * makes the viewer and waits for the first picture or a failure.
 */
#include "platform/core/Home.h"
#include "platform/core/ManualClock.h"
#include "stand-in/MusicVideo.h"
#include "support/AacSession.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"
#include "support/TestAudio.h"
#include "video/Mp4Backend.h"
#include "video/RaAVPlayer.h"

#include <QtEndian>
#include <array>
#include <gmock/gmock.h>

using namespace std::chrono_literals;
using stand_in::MusicVideo;

namespace {

// A sound output that takes a block when the test says so, and is heard some blocks later.
struct Ear {
    // Samples for 10 ms in two channels, as much as step() moves the clock. At a rate of 44,100 it
    // would be 441 * 2 = 882.
    static constexpr std::size_t Block = MusicVideo::SampleRate / 100 * 2;
    static constexpr auto Latency = 60ms;

    struct Output : AudioOutput {
        explicit Output(Ear &of) : ear(of) {}
        RaResult open(AudioFormat, RenderCallback render) override { return ear.render = render, RaKErrNone; }
        RaResult start() override {
            // Looks at the count before it is lowered, so with one failure left this start still
            // fails and the next succeeds.
            ear.runs = ear.failures == 0;
            return ear.failures > 0 ? --ear.failures, RaKErrAccessFailed : RaKErrNone;
        }
        void stop() override { ear.runs = false; }
        void setVolume(float volume) override { ear.volume = volume; }
        void setPan(float) override {}
        std::chrono::milliseconds latency() const override { return Latency; }
        Ear &ear;
    };

    void take() {
        std::vector<std::int16_t> block(Block);
        // Keeps only as many samples as the callback says it has written; a stopped output asks
        // for none.
        if (runs)
            taken.insert(taken.end(), block.begin(), block.begin() + std::ptrdiff_t(render(block)));
    }
    // Taken samples as seconds, less the latency of 60 ms. It is below 0 until the first sound is
    // heard: after 7 blocks it is 0.07 - 0.06 = 0.01.
    double heardSeconds() const { return double(taken.size()) / 2 / MusicVideo::SampleRate - 0.06; }

    RenderCallback render;
    bool runs = false;
    int failures = 0; // of the next starts
    float volume = 0;
    std::vector<std::int16_t> taken;
};

// Does what the screen does.
struct Viewer : RaAVPlayerDelegate {
    explicit Viewer(RaAVPlayer &of) : player(of) {}
    void playerReadyToPlay() override { player.play(); }
    void playerDidPlay() override {}
    void playerDidPause() override {}
    void playerPlaybackProgress(double) override {}
    void playerLoadProgress(float seconds) override { loaded = seconds; }
    // The player leaves it to its delegate to pause and go on around a wait; `waits` also tells
    // step() to give the server some time.
    void playerAssetLoading() override { player.pause(), waits = true; }
    void playerAssetLoadFinish() override { player.play(), waits = false; }
    void playerDidFinish() override { hasEnded = true; }
    void playerDidFail(const VideoError &error) override { failure = error.description; }

    RaAVPlayer &player;
    double loaded = 0;
    bool waits = false;
    bool hasEnded = false;
    QString failure;
};

class Playing : public testing::Test {
protected:
    void open(LocalServer::Answer answer) {
        server.answer("/a.mp4", std::move(answer));
        open();
    }
    void open() {
        // Ends the film before, so that none of its pictures or samples get into the cleared
        // lists. This lets one test open several films in turn.
        player.stop();
        numbers.clear();
        ear.taken.clear();
        viewer = std::make_shared<Viewer>(player);
        player.setPlayerDelegate(viewer);
        player.setPictureTarget({Unowned, [this](const QImage &shown) {
                                     numbers.push_back(MusicVideo::numberOn(picture = shown));
                                 }});
        player.prepareToPlay(QUrl(QString::fromStdString(server.url("/a.mp4"))));
        // A failure also ends the wait, so callers that expect a picture find `numbers` filled
        // only if there was none.
        ASSERT_TRUE(RunLoop::runUntil([&] { return !numbers.empty() || !viewer->failure.isEmpty(); }));
    }
    void waitForAll() {
        // The loaded seconds come as a float. The duration is narrowed in the same way, or
        // rounding could keep it larger for ever.
        ASSERT_TRUE(RunLoop::runUntil([&] { return viewer->loaded >= float(player.playerItemDuration()); }));
    }
    void step() {
        RunLoop::settle();
        ear.take();
        if (viewer->waits) // for the server, which has a time of its own
            std::ignore = RunLoop::runUntil([&] { return !viewer->waits; }, 2ms);
        clock.advance(10ms);
    }
    template <class Condition>
    void playUntil(Condition condition) {
        // At most 30 seconds of film, so a player that is stuck fails the test instead of hanging
        // it. The assertion leaves only this helper, not the test that called it.
        for (int steps = 0; steps < 3000 && !condition(); ++steps)
            step();
        ASSERT_TRUE(condition());
    }
    // The farthest that the picture was from the sound, in seconds.
    double play(double from, double seconds) {
        double worst = 0;
        for (int steps = 0; steps < seconds * 100; ++steps) {
            step();
            // A picture stands for a stretch of time, so its middle is compared with the sound.
            const double middle = (numbers.back() + 0.5) / MusicVideo::PicturesASecond;
            const double heard = from + std::max(ear.heardSeconds(), 0.0);
            // Numbers repeat after 2 seconds, so whole loops are taken out. Picture 3 at 30 a
            // second has its middle at 0.117; with 2.12 seconds heard the difference is -2.003,
            // which becomes -0.003.
            worst = std::max(worst, std::abs(std::remainder(middle - heard, 2)));
        }
        return worst;
    }
    // Holds if each number follows the one before, with 0 after the last of the loop. A picture
    // shown twice breaks it as well.
    bool noPictureWasDropped() const {
        return std::ranges::adjacent_find(
                   numbers,
                   [](int one, int next) { return (one + 1) % MusicVideo::PicturesInLoop != next; }) ==
               numbers.end();
    }

    TemporaryHome home;
    ManualClock clock;
    LocalServer server;
    Ear ear;
    // Declared after the ear and the clock and thus destroyed before them, as its sound output
    // keeps a reference to the ear.
    RaAVPlayer player{std::make_unique<Mp4Backend>([this] { return std::make_unique<Ear::Output>(ear); })};
    std::shared_ptr<Viewer> viewer;
    std::vector<int> numbers;
    QImage picture;
};

std::string fileOf(const MusicVideo &video) {
    return video.file().toStdString();
}

TEST_F(Playing, PictureAndSoundStayTogetherAlsoAfterEverySeek) {
    AacSession reference;
    const auto song = readFile(testAudioPath(MusicVideo::Song));
    // The film repeats its song, so the song decoded over and over in one session is what should
    // be heard.
    for (int loop = 0; loop < 12; ++loop)
        reference.play(MusicVideo::Song, song);

    open({.body = fileOf({.seconds = 12})});
    waitForAll();
    EXPECT_EQ(ear.volume, 1);
    EXPECT_EQ(picture.size(), QSize(160, 90));
    const QColor sea = picture.pixelColor(150, 70);
    EXPECT_GT(sea.blue(), sea.red() + 40);

    for (const double from : {0.0, 7.31, 1.99, 4.0, 0.02}) {
        SCOPED_TRACE(from);
        if (from > 0) {
            player.seekToTime(from);
            // Cleared after the seek but before the run loop goes on, so that what remains comes
            // from the new place.
            numbers.clear();
            ear.taken.clear();
            RunLoop::settle();
        }
        // Exactly one picture, the one at that time: 7.31 * 30 is 219.3, and 219 % 60 is 39.
        ASSERT_THAT(numbers, testing::ElementsAre(int(from * 30) % MusicVideo::PicturesInLoop));
        // Half a picture, about 0.017 seconds, can be off even in perfect step; the rest is the
        // play allowed.
        EXPECT_LT(play(from, 2.5), 0.04);
        EXPECT_TRUE(noPictureWasDropped());

        // Rounded to whole moments before doubling, so the comparison starts on the first channel;
        // an odd start would compare left with right.
        const auto first = std::size_t(std::llround(from * MusicVideo::SampleRate)) * 2;
        ASSERT_GT(ear.taken.size(), 2u * MusicVideo::SampleRate * 2);
        ASSERT_LT(first + ear.taken.size(), reference.samples.size());
        double sound = 0, error = 0;
        for (std::size_t at = 0; at < ear.taken.size(); ++at) {
            sound += std::abs(reference.samples[first + at]);
            error += std::abs(reference.samples[first + at] - ear.taken[at]);
        }
        // The difference may be a twentieth of the song's own loudness, which leaves room for
        // small rounding but not for a shift in time.
        EXPECT_LT(error, sound / 20);
    }
    player.stop();
    EXPECT_FALSE(ear.runs);
    // The player must leave nothing of the film in the caches once it has stopped.
    EXPECT_FALSE(QDir(Home::caches() + "/Video").exists());
}

std::string sampleFilm(const std::string &name) {
    const auto file = readFile(testAudioPath("../video/samples/" + name));
    return {file.begin(), file.end()};
}

// Two seconds as most encoders make them: pictures are coded after later ones, scenes are cut, and key
// pictures follow others that refer to them. Its pixels are 4:3, and its colours those of larger videos.
std::string reorderedFilm() {
    return sampleFilm("video-reordered.mp4");
}

TEST_F(Playing, PicturesThatAreCodedOutOfOrderAreShownInOrder) {
    open({.body = reorderedFilm()});
    waitForAll();
    for (const int first : {0, 8, 12, 16, 41, 55}) {
        SCOPED_TRACE(first);
        // The viewer stays the same for all rounds, so its flag from the last end would stop
        // playUntil at once.
        viewer->hasEnded = false;
        numbers.clear();
        // Half a picture in, so that rounding cannot fall on a neighbour: picture 8 is sought at
        // 8.5 / 30 seconds.
        player.seekToTime((first + 0.5) / MusicVideo::PicturesASecond);
        player.play();
        playUntil([&] { return viewer->hasEnded; });
        EXPECT_EQ(numbers.front(), first);
        EXPECT_EQ(numbers.back(), 59);
        EXPECT_TRUE(noPictureWasDropped());
    }
}

TEST_F(Playing, TheStreamTellsTheirOrderWhereTheFileTellsNoTimes) {
    // Renaming the boxes with the time offsets and the edit list to "free" makes a reader skip
    // them. The names are equally long, so no position in the file moves.
    open({.body = QByteArray::fromStdString(reorderedFilm())
                      .replace("ctts", "free")
                      .replace("edts", "free")
                      .toStdString()});
    playUntil([&] { return viewer->hasEnded; });
    EXPECT_EQ(numbers.size(), 60u);
    EXPECT_TRUE(noPictureWasDropped());
}

TEST_F(Playing, PicturesAreUprightAndHaveTheShapeAndTheColorsThatTheFileTells) {
    const QSize wide(160, 96), high(96, 160);
    const struct {
        const char *name;
        std::array<int, 4> turn; // of the track's header
        bool hasBoxes;           // for shape and colours, or else the stream tells them
        QSize size;
        QPoint red, white; // the ends of the bar at the top
        double pixelWidth; // for a height of 1
    } cases[] = {
        {"as it is", {1, 0, 0, 1}, true, wide, {8, 8}, {152, 8}, 4.0 / 3},
        {"told by the stream", {1, 0, 0, 1}, false, wide, {8, 8}, {152, 8}, 4.0 / 3},
        {"lying on its left side", {0, 1, -1, 0}, true, high, {88, 8}, {88, 152}, 3.0 / 4},
        {"lying on its right side", {0, -1, 1, 0}, false, high, {8, 152}, {8, 8}, 3.0 / 4},
        {"upside down", {-1, 0, 0, -1}, true, wide, {152, 88}, {8, 88}, 4.0 / 3},
        {"mirrored", {-1, 0, 0, 1}, true, wide, {152, 8}, {8, 8}, 4.0 / 3},
        {"no turn at all", {0, 0, 0, 0}, true, wide, {8, 8}, {152, 8}, 4.0 / 3},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.name);
        QByteArray film = QByteArray::fromStdString(reorderedFilm());
        // The matrix begins 40 bytes into a version 0 track header, after the 4 letters of its
        // name.
        const auto matrix = film.indexOf("tkhd") + 4 + 40;
        for (const int cell : {0, 1, 2, 3})
            qToBigEndian(one.turn[cell] * 0x10000, film.data() + matrix + std::array{0, 4, 12, 16}[cell]);
        if (!one.hasBoxes)
            film.replace("pasp", "free").replace("colr", "free");
        open({.body = film.toStdString()});
        EXPECT_EQ(picture.size(), one.size);
        // More dots to the metre upwards than across means that a pixel is wider than high.
        EXPECT_NEAR(double(picture.dotsPerMeterY()) / picture.dotsPerMeterX(), one.pixelWidth, 0.001);
        for (const auto &[place, color] :
             {std::pair(one.red, qRgb(255, 0, 0)), {one.white, qRgb(255, 255, 255)}}) {
            const QRgb seen = picture.pixel(place);
            EXPECT_NEAR(qRed(seen), qRed(color), 4);
            EXPECT_NEAR(qGreen(seen), qGreen(color), 4);
            EXPECT_NEAR(qBlue(seen), qBlue(color), 4);
        }
    }
}

TEST_F(Playing, AFilmWithoutColorsIsBlackAndWhite) {
    open({.body = sampleFilm("video-black-and-white.mp4")});
    playUntil([&] { return viewer->hasEnded; });
    ASSERT_EQ(numbers.size(), 2u);
    for (const auto &[across, level] : {std::pair(10, 255), {70, 150}, {150, 0}}) { // a bar grows darker
        const QRgb seen = picture.pixel(across, 28);
        EXPECT_NEAR(qGreen(seen), level, 4);
        // The level may be off a little, but the three channels must be exactly alike, or the
        // picture has a tint.
        EXPECT_EQ(seen, qRgb(qGreen(seen), qGreen(seen), qGreen(seen)));
    }
}

TEST_F(Playing, EveryKindOfFileAndServerPlaysToTheEnd) {
    const struct {
        const char *name;
        LocalServer::Answer answer;
    } cases[] = {
        {"silent", {.body = fileOf({.seconds = 2, .hasSound = false})}},
        {"movie box last", {.body = fileOf({.seconds = 2, .beginsWithMovieBox = false})}},
        {"no ranges", {.body = fileOf({.seconds = 2, .beginsWithMovieBox = false}), .ranges = false}},
        {"no length", {.body = fileOf({.seconds = 2}), .length = false}},
        {"cut again and again", {.body = fileOf({.seconds = 2}), .cutAfter = 9000}},
        {"pictures later than the sound", {.body = fileOf({.seconds = 2, .picturesDelay = 0.5})}},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.name);
        open(one.answer);
        ASSERT_EQ(viewer->failure, "");
        waitForAll();
        playUntil([&] { return viewer->hasEnded; });
        EXPECT_EQ(numbers.size(), 60u);
        // The silent film has to fill 2 seconds as well, since the sound output goes on without a
        // song. The film with late pictures lasts 0.5 longer; it is known by its place, so the
        // index must change if the list does.
        EXPECT_NEAR(ear.heardSeconds(), &one == &cases[5] ? 2.5 : 2, 0.04);
    }
}

TEST_F(Playing, WaitsWhereTheFileEndsAndGoesOnEvenInTheLastSeconds) {
    const auto file = fileOf({.seconds = 3});
    // The server keeps back the last quarter until release(), so the film has to stop in its
    // midst.
    open({.body = file, .holdAfter = file.size() * 3 / 4});
    ASSERT_TRUE(RunLoop::runUntil([&] { return viewer->loaded > 1.2; }));
    playUntil([&] { return viewer->waits; });
    EXPECT_FALSE(ear.runs);
    server.release();
    ASSERT_TRUE(RunLoop::runUntil([&] { return !viewer->waits; }));
    playUntil([&] { return viewer->hasEnded; });
    EXPECT_EQ(numbers.size(), 90u);
}

TEST_F(Playing, GoesOnWhenItsSoundCouldNotBeStartedAtOnce) {
    open({.body = fileOf({.seconds = 2})});
    waitForAll();
    player.pause();
    // The test asks to play only once, with everything loaded, so the player has to get past the
    // three failed starts itself.
    ear.failures = 3;
    player.play();
    playUntil([&] { return viewer->hasEnded; });
}

TEST_F(Playing, KeepsItsPlaceHoweverLongItsServerIsAway) {
    const auto file = fileOf({.seconds = 12});
    open({.body = file, .holdAfter = file.size() / 4});
    ASSERT_TRUE(RunLoop::runUntil([&] { return viewer->loaded > 2; }));
    server.stop();
    playUntil([&] { return viewer->waits; });
    // A long absence alone must not become a failure, nor lose the place in the film.
    clock.advance(1min);
    const std::string page = "<html><body>Log in to this network</body></html>";
    const std::vector<std::pair<std::string, std::string>> isPage = {{"Content-Type", "text/html"}};
    // Once a film has begun, none of these answers may end it, not even a 404, which is a failure
    // at the start, nor a login page sent with status 200.
    for (const int status : {503, 200, 403, 404}) {
        server.answer("/a.mp4", {.status = status, .body = page, .headers = isPage});
        server.start();
        const auto requests = server.requests().size();
        ASSERT_TRUE(RunLoop::runUntil([&] {
            // The pause between attempts goes by the manual clock, so it has to move while the
            // real server is awaited. Three more requests show that the player keeps trying after
            // it has seen this answer.
            clock.advance(100ms);
            return server.requests().size() >= requests + 3;
        }));
        ASSERT_EQ(viewer->failure, "") << status;
    }
    server.answer("/a.mp4", {.body = file});
    playUntil([&] { return !viewer->waits; });
    waitForAll();
    playUntil([&] { return viewer->hasEnded; });
    EXPECT_EQ(viewer->failure, "");
    // All 12 seconds at 30 a second: nothing was skipped or shown again after the break.
    EXPECT_EQ(numbers.size(), 360u);
}

TEST_F(Playing, FetchesWhatIsFarAheadWithoutWaitingForAllBefore) {
    const auto file = fileOf({.seconds = 120, .beginsWithMovieBox = false});
    server.answer("/a.mp4", [&](const LocalServer::Request &request) {
        LocalServer::Answer answer{.body = file};
        const auto range = request.headers.find("range");
        // Skips the 6 letters of "bytes=" and reads the first position. Requests for the first
        // half stall after 100,000 bytes, while those for the second half, where the movie box is
        // too, get everything.
        if (range == request.headers.end() || std::stoul(range->second.substr(6)) < file.size() / 2)
            answer.holdAfter = 100'000;
        return answer;
    });
    open();
    player.seekToTime(101);
    numbers.clear();
    ASSERT_TRUE(RunLoop::runUntil([&] { return !numbers.empty(); }));
    // 101 * 30 = 3030, and 3030 % 60 = 30. It can only be shown if the player asked for that part
    // anew instead of waiting for the stalled one.
    EXPECT_EQ(numbers.front(), 30);
    player.stop();
    // The answer refers to the local `file`, so the server has to stop before the test returns;
    // the fixture would stop it too late.
    server.stop();
}

TEST_F(Playing, WhatCannotBePlayedSaysSo) {
    const QByteArray good = MusicVideo{.seconds = 2}.file();
    const auto with = [&](const char *what, const char *instead) {
        // Both names have four letters, so only the kind of track changes and all positions stay
        // right.
        return QByteArray(good).replace(what, instead).toStdString();
    };
    const auto song = readFile(testAudioPath(MusicVideo::Song));
    // From here on the film's data is overwritten with one value. The movie box comes first and
    // stays whole, so the film can be read and fails only when decoding.
    const auto data = good.indexOf("mdat") + 4;
    const QString unplayable = "无法播放此视频";
    const struct {
        const char *name;
        LocalServer::Answer answer;
        QString failure;
    } cases[] = {
        {"a page", {.body = "<html><body>Please log in to the hotel's network</body></html>"}, unplayable},
        {"empty", {}, unplayable},
        {"missing", {.status = 404, .body = "no"}, unplayable},
        {"other pictures", {.body = with("avc1", "hvc1")}, unplayable},
        {"other sound", {.body = with("mp4a", "ac-3")}, unplayable},
        {"a song", {.body = std::string(song.begin(), song.end())}, unplayable},
        {"no pictures in it",
         {.body = (good.left(data) + QByteArray(good.size() - data, 7)).toStdString()},
         unplayable},
        {"never further", {.body = good.toStdString(), .ranges = false, .cutAfter = 100}, "网络不可用"},
    };
    for (const auto &one : cases) {
        open(one.answer);
        EXPECT_EQ(viewer->failure, one.failure) << one.name;
    }
}

} // namespace
