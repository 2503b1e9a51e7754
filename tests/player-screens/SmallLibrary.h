/*
 * Sets a stage with a small music library, and gives its tests helpers that start, seek and wait
 * for the real player. Songs are written as files, read back as media items, entered in the
 * library and kept in songs, whose index the helpers take. The helpers return once the player has
 * reached the wanted state, so a test can look at the screen straight after them.
 */
#pragma once

#include "library/lists/ListManager.h"
#include "playback/player/AuMusicPlayer.h"
#include "support/SongWithCover.h"
#include "support/Stage.h"
#include "themes/ThemeManage.h"

#include <QBuffer>
#include <QPainter>
#include <gmock/gmock.h>

// A stage with three songs of some minutes in the real player's queue. The first has a cover.
class SmallLibrary : public testing::Test, public Stage {
protected:
    explicit SmallLibrary(Idiom idiom = Idiom::Pad) : Stage(idiom) {
        ListManager::sharedListManager().ensureDBExecutable();
        QImage picture(300, 300, QImage::Format_RGB32);
        QLinearGradient dawn(0, 0, 300, 300);
        dawn.setStops({{0, QColor(255, 170, 90)}, {1, QColor(190, 50, 130)}});
        // The painter is a temporary, so painting has ended before the picture is saved.
        QPainter(&picture).fillRect(picture.rect(), dawn);
        QBuffer cover;
        picture.save(&cover, "PNG");
        addSong({"Morning", "Anna", "Days"}, cover.data());
        addSong({"清晨的海", "林小雨", "Days"});
        addSong({"A title that is far too long for any bar or row", "Carl", "Nights"});
        player().setPlayerList(nullptr, songs);
    }

    static AuMusicPlayer &player() { return AuMusicPlayer::sharedMusicPlayer(); }
    bool until(const std::function<bool()> &condition) {
        return RunLoop::runUntil([&] {
            hand.wait(0);
            return condition();
        });
    }
    // Waits for song and status together, then lets the screens catch up. When the wait fails,
    // ASSERT_TRUE leaves only this helper, and the test itself goes on.
    void await(int song, PlaybackStatus status) {
        ASSERT_TRUE(until([&] {
            return player().currentMediaItem() == songs[song] && player().playbackStatus() == status;
        }));
        hand.wait(0);
        RunLoop::settle();
    }
    void play(int song) {
        player().playMediaItem(songs[song]);
        await(song, PlaybackStatus::Playing);
    }
    void seek(int seconds) {
        bool hasJumped = false;
        // Observed before the seek starts, so that a jump reported at once is not missed.
        const auto told = Notices::PlayPositionJumped.observe([&] { hasJumped = true; });
        ASSERT_TRUE(player().seek(seconds));
        // Accepts from half a second before the target to 8.5 seconds after it, as a playing song
        // moves on meanwhile: for 65, anything between 64.5 and 73.5.
        ASSERT_TRUE(until([&] { return hasJumped && std::abs(player().currentTime() - seconds - 4) < 4.5; }));
    }
    void useNightSkin() {
        ThemeManage::shared().replaceThemeWithThemeName("Night", SkinType::BuiltIn);
        settle();
    }

    void addSong(const TaggedSong &tags, const QByteArray &cover = {}) {
        const auto path = Home::documents() + u'/' + tags.title + ".mp3";
        static_cast<void>(songWithCover(tags, cover));
        auto bytes = contentsOf(path);
        // An ID3v1 tag fills the last 128 bytes of a file and starts with "TAG". It is cut off so
        // that it does not end up between the sounds that are appended to make the song long.
        if (bytes.right(128).startsWith("TAG"))
            bytes.chop(128);
        writeFile(path, bytes + testSound().repeated(59));
        const auto song = ConcreteMediaItem::concreteMediaItemWithFilePath(path, {});
        // The item takes the id under which the library has stored it.
        song->setSongId(ListManager::sharedListManager().addNewMediaItem(song));
        songs.append(song);
    }

    QList<MediaItemPtr> songs;
};
