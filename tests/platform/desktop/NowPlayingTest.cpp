/*
 * Runs a NowPlaying player on a bus and looks at it from the desktop's side. What the test sets on
 * the player is read back through the panel as properties, and what the panel orders comes back
 * through the four callbacks into the fixture's members. Times are chrono values on the player's
 * side and microseconds on the bus.
 */
#include "platform/desktop/NowPlaying.h"
#include "support/DesktopPanel.h"

#include <QDBusObjectPath>
#include <QFile>
#include <QUrl>
#include <gmock/gmock.h>

namespace {

using namespace std::chrono_literals;
using Command = NowPlaying::Command;

// A player on a bus of its own, and the desktop at the other end.
class Desktop : public testing::Test {
protected:
    // Members are built in the order they stand and destroyed in reverse, so the panel is there
    // before the player and outlives it.
    const DesktopPanel panel{};
    std::vector<Command> commands;
    std::vector<Milliseconds> seeks;
    // The callback reads this at each call. Seeks are merely recorded and do not move it, so it
    // stays at 10 s.
    Milliseconds position = 10s;
    int timesShown = 0;
    NowPlaying player{{.command = [this](Command command) { commands.push_back(command); },
                       .position = [this] { return position; },
                       .seek = [this](Milliseconds time) { seeks.push_back(time); },
                       .show = [this] { ++timesShown; }}};
};

TEST_F(Desktop, SeesTheSong) {
    player.setSong(NowPlaying::Song{"Blue", "Anna", "First", 200s});
    player.setState(NowPlaying::State::Playing);
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    player.setPicture(picture);

    const QVariantMap song = panel.song();
    EXPECT_EQ(song["xesam:title"], "Blue");
    EXPECT_EQ(song["xesam:artist"], QStringList("Anna"));
    EXPECT_EQ(song["xesam:album"], "First");
    // 200 s are 200'000'000 microseconds.
    EXPECT_EQ(song["mpris:length"], 200'000'000);
    EXPECT_EQ(QImage(QUrl(song["mpris:artUrl"].toString()).toLocalFile()).size(), picture.size());
    // The copy is another QImage with equal pixels, so pictures have to be compared by content and
    // not by identity.
    player.setPicture(picture.copy());
    EXPECT_EQ(panel.song(), song) << "the same picture is no news";
    picture.fill(Qt::red);
    player.setPicture(picture);
    // A new picture needs a new address, or a desktop that remembers pictures by address would go
    // on showing the old one.
    EXPECT_NE(panel.song()["mpris:artUrl"], song["mpris:artUrl"]);
    EXPECT_EQ(panel.property("PlaybackStatus"), "Playing");
    EXPECT_EQ(panel.property("Position"), 10'000'000);

    player.setSong({});
    EXPECT_EQ(panel.song().size(), 1);
    EXPECT_EQ(panel.property("CanSeek"), false);
}

TEST_F(Desktop, SingsAlong) {
    player.setSong(NowPlaying::Song{"Blue", "Anna", "First", 200s});
    const auto before = panel.song();
    player.setLyric("La la");
    auto song = panel.song();
    // The lyric takes the album's place, but the track's id must stay, or each line would look
    // like a new song.
    EXPECT_EQ(song["mpris:trackid"], before["mpris:trackid"]);
    EXPECT_EQ(song["xesam:title"], "Blue");
    EXPECT_EQ(song["xesam:album"], "La la");
    EXPECT_EQ(song["xesam:artist"], QStringList("Anna"));
    player.setLyric({});
    EXPECT_EQ(panel.song(), before);
}

TEST_F(Desktop, SteersThePlayer) {
    for (const char *method : {"Play", "Pause", "PlayPause", "Stop", "Next", "Previous"})
        panel.order(method);
    EXPECT_THAT(commands, testing::ElementsAre(Command::Play, Command::Pause, Command::PlayOrPause,
                                               Command::Stop, Command::Next, Command::Previous));
}

TEST_F(Desktop, BringsTheWindowToTheFront) {
    EXPECT_EQ(panel.property("CanRaise", "org.mpris.MediaPlayer2"), true);
    panel.raise();
    EXPECT_EQ(timesShown, 1);
}

TEST_F(Desktop, SeeksWithinTheSong) {
    player.setSong(NowPlaying::Song{"Blue", {}, {}, 200s});
    const auto song = panel.song()["mpris:trackid"];
    panel.order("Seek", {5'000'000LL});
    panel.order("Seek", {-50'000'000LL});
    panel.order("SetPosition", {song, 60'000'000LL});
    // From 10 s, 5 s forward is 15 s, and 50 s back would be -40 s and stops at 0 s. SetPosition
    // is absolute and gives 60 s.
    EXPECT_THAT(seeks, testing::ElementsAre(15s, 0s, 60s));

    // Beyond the end is the next song; what is meant for another song does nothing.
    panel.order("SetPosition", {song, 201'000'000LL});
    player.setSong(NowPlaying::Song{"Red", {}, {}, 200s});
    // The id in song belongs to "Blue", which is no longer playing.
    panel.order("SetPosition", {song, 60'000'000LL});
    EXPECT_EQ(seeks.size(), 3);
    // 10 s + 190 s reaches the end of the 200 s song. Together with the 201 s asked for above,
    // Next is expected just once.
    panel.order("Seek", {190'000'000LL});
    EXPECT_THAT(commands, testing::ElementsAre(Command::Next));
}

} // namespace
