#include "platform/desktop/NowPlaying.h"
#include "platform/core/RunLoop.h"
#include "support/PrivateBus.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusPendingCall>
#include <QDBusReply>
#include <QFile>
#include <QUrl>
#include <gmock/gmock.h>

namespace {

using namespace std::chrono_literals;
using Command = NowPlaying::Command;

// A player on a bus of its own, and the desktop at the other end.
class Desktop : public testing::Test {
protected:
    const PrivateBus bus;
    const QDBusConnection other = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");

    std::vector<Command> commands;
    std::vector<Milliseconds> seeks;
    Milliseconds position = 10s;
    NowPlaying player{{.command = [this](Command command) { commands.push_back(command); },
                       .position = [this] { return position; },
                       .seek = [this](Milliseconds time) { seeks.push_back(time); }}};

    QVariantList call(const QString &interface, const char *method,
                      const QVariantList &arguments = {}) const {
        auto message =
            QDBusMessage::createMethodCall("org.mpris.MediaPlayer2.orvan", "/org/mpris/MediaPlayer2",
                                           interface, QString::fromLatin1(method));
        message.setArguments(arguments);
        const QDBusPendingCall answer = other.asyncCall(message);
        EXPECT_TRUE(RunLoop::runUntil([&] { return answer.isFinished(); }));
        EXPECT_FALSE(answer.isError()) << method << qPrintable(answer.error().message());
        return answer.reply().arguments();
    }
    void order(const char *method, const QVariantList &arguments = {}) const {
        call("org.mpris.MediaPlayer2.Player", method, arguments);
    }
    QVariant property(const char *name) const {
        const auto answer = call("org.freedesktop.DBus.Properties", "Get",
                                 {"org.mpris.MediaPlayer2.Player", QString::fromLatin1(name)});
        return answer.value(0).value<QDBusVariant>().variant();
    }
    QVariantMap metadata() const { return qdbus_cast<QVariantMap>(property("Metadata")); }
};

TEST_F(Desktop, SeesTheSong) {
    player.setSong(NowPlaying::Song{"Blue", "Anna", "First", 200s});
    player.setState(NowPlaying::State::Playing);
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    player.setPicture(picture);

    const QVariantMap song = metadata();
    EXPECT_EQ(song["xesam:title"], "Blue");
    EXPECT_EQ(song["xesam:artist"], QStringList("Anna"));
    EXPECT_EQ(song["xesam:album"], "First");
    EXPECT_EQ(song["mpris:length"], 200'000'000);
    EXPECT_EQ(QImage(QUrl(song["mpris:artUrl"].toString()).toLocalFile()).size(), picture.size());
    EXPECT_EQ(property("PlaybackStatus"), "Playing");
    EXPECT_EQ(property("Position"), 10'000'000);

    player.setSong({});
    EXPECT_EQ(metadata().size(), 1);
    EXPECT_EQ(property("CanSeek"), false);
}

TEST_F(Desktop, SteersThePlayer) {
    for (const char *method : {"Play", "Pause", "PlayPause", "Stop", "Next", "Previous"})
        order(method);
    EXPECT_THAT(commands, testing::ElementsAre(Command::Play, Command::Pause, Command::PlayOrPause,
                                               Command::Stop, Command::Next, Command::Previous));
}

TEST_F(Desktop, SeeksWithinTheSong) {
    player.setSong(NowPlaying::Song{"Blue", {}, {}, 200s});
    const auto song = metadata()["mpris:trackid"];
    order("Seek", {5'000'000LL});
    order("Seek", {-50'000'000LL});
    order("SetPosition", {song, 60'000'000LL});
    EXPECT_THAT(seeks, testing::ElementsAre(15s, 0s, 60s));

    // Beyond the end is the next song; what is meant for another song does nothing.
    order("SetPosition", {song, 201'000'000LL});
    player.setSong(NowPlaying::Song{"Red", {}, {}, 200s});
    order("SetPosition", {song, 60'000'000LL});
    EXPECT_EQ(seeks.size(), 3);
    order("Seek", {190'000'000LL});
    EXPECT_THAT(commands, testing::ElementsAre(Command::Next));
}

} // namespace
