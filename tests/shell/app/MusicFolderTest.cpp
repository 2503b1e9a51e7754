/*
 * Tests the choice of another music folder through the settings, as a user makes it, and the
 * message about songs whose names can't be read. Helpers tap through the screens and answer the
 * file dialogue, and the titles in the library then show which folder is in use. Whether a change
 * is allowed depends on the documents folder: it may be a link to the user's folder, or a real one
 * with songs in it.
 */
#include "AppFixture.h"
#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "shell/frames/UserAvatarView.h"
#include "support/FileDialogue.h"
#include "support/OpenedAddresses.h"

#include <filesystem>

namespace {

// The three songs lie in the user's folder "Music"; another one, "D", in "Other".
class MusicFolder : public AppFixture {
protected:
    MusicFolder() {
        QDir().mkpath(home.path("Other"));
        writeSilence(home.path("Other/D.wav"), 300);
    }
    // Renames the documents folder and puts a link to it in its place. It has to come before the
    // launch, so that the application starts with a linked folder.
    void moveSongsToMusic() const {
        ASSERT_TRUE(QDir().rename(Home::documents(), home.path("Music")));
        ASSERT_TRUE(Home::linkDocuments(home.path("Music")));
    }
    void tap(const char *textKey) {
        hand->tap(Bundle::text(textKey));
        settle();
    }
    void openSettings() {
        // The button for the settings has no text to tap by, so it is found as the button beside
        // the user's picture.
        for (const auto &view : hand->find<UserAvatarView>()->superview()->subviews())
            if (const auto gear = std::dynamic_pointer_cast<UIButton>(view))
                hand->tap(*gear);
        settle();
        tap("sidebarmenu setting");
    }
    // By its row in the settings.
    void choose(const QString &folder) {
        // An empty folder stands for a dialogue that was cancelled.
        tap("Music folder");
        hand->save("music-folder");
        tap("Choose other folder");
        answerFileDialogue(window(), folder);
        settle();
    }
    static QStringList titles(PermanentList which = PermanentList::AllSong) {
        const auto &library = ListManager::sharedListManager();
        QStringList all;
        for (const auto &song :
             library.listDataOfMediaList(*library.permanentListByPermanentListType(which))->mediaCollection())
            all.append(song->title());
        return all;
    }
    [[nodiscard]] bool hasSongs(const QStringList &expected) {
        return until([&] { return titles() == expected; });
    }
};

TEST_F(MusicFolder, ChangesWhileASongPlaysOnAndLosesNoList) {
    moveSongsToMusic();
    launchAndReadSongs();
    auto &library = ListManager::sharedListManager();
    const auto favorites = library.permanentListByPermanentListType(PermanentList::Favorite);
    play(1);
    ASSERT_TRUE(library.addMediaItem(player().playCollection().items(), favorites));
    openSettings();
    hand->save("settings-music-folder");
    // Neither cancelling nor choosing the present folder again may change the list.
    choose({});
    choose(home.path("Music"));
    EXPECT_EQ(titles(), QStringList({"A", "B", "C"}));

    choose(home.path("Other"));
    EXPECT_TRUE(hand->sees(home.path("Other")));
    EXPECT_TRUE(hasSongs({"D"}));
    settle();
    hand->wait(5000);
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "B")) << "its file is still there";
    // B has left the library, but its file can still be opened from the start again. The song
    // after it comes from the new folder: D.
    player().playMediaItem(player().currentMediaItem());
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "B"));
    player().playNextByForce(true);
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "D"));

    choose(home.path("Music"));
    EXPECT_TRUE(hasSongs({"A", "B", "C"}));
    // The favorites come back along with their songs, so they were kept while the other folder was
    // in use.
    EXPECT_EQ(titles(PermanentList::Favorite), QStringList({"A", "B", "C"}));

    player().playMediaItem(player().playCollection().items()[1]);
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "B"));
    ASSERT_TRUE(QDir().rename(home.path("Music"), home.path("Moved"))); // by other means
    // The folder has a new path now. The current song must be found there and not under its old
    // one.
    choose(home.path("Moved"));
    player().playMediaItem(player().currentMediaItem());
    EXPECT_TRUE(reaches(PlaybackStatus::Playing, "B"));
    quit();
}

TEST_F(MusicFolder, StaysWhereItHasSongsOfItsOwn) {
    const OpenedAddresses opened;
    launchAndReadSongs();
    openSettings();
    // The songs lie in the documents folder itself here. The change is refused with a message, and
    // the list stays as it was.
    choose(home.path("Other"));
    EXPECT_TRUE(hand->sees(Bundle::text("Music folder has songs")));
    tap("Open music folder");
    EXPECT_EQ(opened, QList<QUrl>{QUrl::fromLocalFile(Home::documents())});
    EXPECT_EQ(titles(), QStringList({"A", "B", "C"}));
    quit();
}

// As an archive leaves them that was made on another computer.
TEST_F(MusicFolder, TellsOnceHowManySongsItCannotOpenForTheirNames) {
    // A path of the standard library keeps the bytes of a name as they are. The names below aren't
    // valid UTF-8 and wouldn't survive a QString.
    const std::filesystem::path folder = Home::documents().toStdString();
    const auto copySong = [&](const char *name) {
        create_directories((folder / name).parent_path());
        copy_file(folder / "A.wav", folder / name);
    };
    const auto lookLong = [this] { // until all that there is to tell is told
        for (int second = 0; second < 15; ++second) {
            hand->wait(1000);
            EXPECT_TRUE(RunLoop::settle());
        }
    };
    const auto tellsOf = [this](int songs) {
        return hand->sees(stringWithFormat(Bundle::text("Songs Out Of Reach"), {QString::number(songs)}));
    };
    copySong("\xd6\xdc\xbd\xdc\xc2\xd7/\xc6\xdf\xc0\xef\xcf\xe3.wav");
    // This name is readable, but it lies in a folder whose name isn't. It counts as out of reach
    // too, which makes 3 with the two others.
    copySong("\xd6\xdc\xbd\xdc\xc2\xd7/Plain.wav");
    copySong("Bj\xf6rk.wav");
    launchAndReadSongs();
    lookLong();
    EXPECT_TRUE(tellsOf(3));
    // Two songs arrive while the application runs. The readable one joins the list, which shows
    // that the folder was read again, while the other must not put a second message over the
    // first.
    copySong("Bj\xf6rn.wav");
    copySong("Björn.wav");
    EXPECT_TRUE(until([&] {
        hand->wait(1000);
        return titles() == QStringList({"A", "B", "Björn", "C"});
    }));
    lookLong();
    tap("Sure");
    EXPECT_FALSE(hand->sees(Bundle::text("Sure"))) << "one at a time";
    quit();

    launchAndReadSongs();
    lookLong();
    // The new name brings the message back, and it gives the total of 4 and not just the one that
    // was added.
    EXPECT_TRUE(tellsOf(4));
    tap("Sure");
    quit();

    const auto artist = folder / "\xd6\xdc\xbd\xdc\xc2\xd7";
    const std::filesystem::path away = home.path("Away").toStdString();
    rename(artist, away); // as a disk goes and comes
    copySong("Bj\xf6rg.wav");
    launchAndReadSongs();
    lookLong();
    // Two of the 4 are away with their folder and one has come: 4 - 2 + 1 = 3.
    EXPECT_TRUE(tellsOf(3)) << "one is new";
    tap("Sure");
    quit();
    // Now 5 are out of reach, but each of them has been told of before. The songs that were away
    // must not count as new, so no message comes.
    rename(away, artist);
    launchAndReadSongs();
    lookLong();
    EXPECT_FALSE(hand->sees(Bundle::text("Sure"))) << "once is enough";
    quit();
    remove_all(folder); // Qt can't
}

} // namespace
