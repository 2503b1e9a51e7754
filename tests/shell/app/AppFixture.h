/*
 * Prepares the ground for tests of the whole application: Wi-Fi and three silent songs are there
 * before a test launches. The helpers then act on the shared player and return after it has
 * arrived at the wanted state, so that a test can go on from a settled point.
 */
#pragma once

#include "foundation/storage/SettingsDictionary.h"
#include "library/lists/ListManager.h"
#include "platform/net/Reachability.h"
#include "playback/player/AuMusicPlayer.h"
#include "support/TaggedSong.h"
#include "support/WholeApplication.h"

#include <QDataStream>
#include <gmock/gmock.h>

// The whole application over three songs of five minutes: "A", "B" and "C".
class AppFixture : public testing::Test, protected WholeApplication {
protected:
    AppFixture() {
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        for (const char *name : {"/A.wav", "/B.wav", "/C.wav"})
            writeSilence(Home::documents() + name, 300);
    }

    // Writes a WAV file of 16-bit mono samples. For 300 seconds that is 300 * 8000 * 2 = 4,800,000
    // bytes of sound after a header of 44.
    static void writeSilence(const QString &path, quint32 seconds) {
        constexpr quint32 Rate = 8000;
        const quint32 bytes = seconds * Rate * 2;
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        QDataStream out(&file);
        out.setByteOrder(QDataStream::LittleEndian);
        out.writeRawData("RIFF", 4);
        out << bytes + 36;
        out.writeRawData("WAVEfmt ", 8);
        out << quint32{16} << quint16{1} << quint16{1} << Rate << Rate * 2 << quint16{2} << quint16{16};
        out.writeRawData("data", 4);
        out << bytes;
        // Lengthens the file without writing the samples. The added bytes are zeros, which is
        // silence.
        file.resize(44 + bytes);
    }

    static AuMusicPlayer &player() { return AuMusicPlayer::sharedMusicPlayer(); }
    static QString currentTitle() {
        return player().currentMediaItem() ? player().currentMediaItem()->title() : QString();
    }
    static int second() { return static_cast<int>(player().currentTime()); }
    [[nodiscard]] bool reaches(PlaybackStatus status, const QString &title) {
        const bool isThere =
            until([&] { return player().playbackStatus() == status && currentTitle() == title; });
        hand->wait(0); // its notices
        return isThere;
    }
    // Takes the default list first, since the index counts within the player's current collection.
    void play(int index) {
        player().playDefaultSong();
        const MediaItemPtr song = player().playCollection().mediaItemAtIndex(index);
        player().playMediaItem(song);
        ASSERT_TRUE(reaches(PlaybackStatus::Playing, song->title()));
    }
    // Pauses before seeking, as a playing song could run past the exact second that is waited for.
    void pauseAt(int seconds) {
        player().pause();
        ASSERT_TRUE(reaches(PlaybackStatus::Paused, currentTitle()));
        player().seek(seconds);
        ASSERT_TRUE(until([&] { return second() == seconds; }));
    }
};
