/*
 * Works lists, folders and the phone's menus through the screens, then checks the result where it
 * must have arrived: on the disk, in the library's lists or in the player. Lists only refer to
 * songs, so deleting from a list must leave the files, while deleting a folder or a file moves it
 * to the trash. Where a message is expected twice or could hide the next one, the tests wait
 * before they go on.
 */
#include "library-screens/LibraryFixture.h"
#include "library-screens/menus/ListChanges.h"
#include "library-screens/menus/ListDialogs.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/bars/TVNavigationBar.h"
#include "ui-kit/scrolling/SectionIndexBar.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

using ListsAndFolders = LibraryFixture;

class PhoneLists : public PhoneLibraryFixture {
protected:
    void openMenu() {
        // The button is found by its place, the first at the right of the bar, and not by a text.
        const auto button = hand.find<TVNavigationBar>()->rightButtons().at(0);
        tapMark(*button, button->bounds());
    }
};

TEST_F(ListsAndFolders, AListIsMadeFilledRenamedAndDeleted) {
    addFourSongs();
    launch();
    tap("歌单");
    tap("新建歌单");
    hand.save("list-new");
    tap("确定");
    tap("我的歌单");
    hand.save("list-empty");
    tap("添加歌曲");
    tap("Morning");
    tap("Zebra");
    hand.save("list-editor");
    tap("完成");
    EXPECT_FALSE(hand.sees("完成"));
    EXPECT_THAT(shownSongs(), ElementsAre("Morning", "Zebra"));
    // The list is played so that the rename further down also has a remembered playback location
    // to bring up to date.
    hand.tap("Zebra");
    ASSERT_TRUE(plays("Zebra"));
    player().pause();
    back();
    EXPECT_TRUE(hand.sees("2首歌曲"));

    tap("重命名");
    // Confirmed with nothing typed, and answered as a name that is already in use.
    tap("确定");
    EXPECT_TRUE(hand.sees("名称已存在，请换一个"));
    // Closes the message; the name field is still open beneath it and takes the typing that
    // follows.
    tap("确定");
    enterName("123456789012345678901234");
    // 24 characters were typed and the first 20 are kept.
    const QString name = "12345678901234567890";
    EXPECT_EQ(LastPlaybackLocation::shared().listTitle, name);

    // After the restart the list can only be found by its new name if that was stored.
    relaunch();
    tap("歌单");
    hand.save("lists");
    tap(name);
    longPress("Morning");
    hand.save("song-menu");
    tap("从歌单中移除");
    EXPECT_THAT(shownSongs(), ElementsAre("Zebra"));
    tap("编辑");
    tap("全选");
    tap("删除");
    EXPECT_THAT(shownSongs(), IsEmpty());
    back();
    tap("删除");
    tap("确定");
    EXPECT_TRUE(hand.sees("0个歌单"));
    // Neither taking songs off the list nor deleting the list has cost the library one of its four
    // songs.
    EXPECT_EQ(library().localSongsCount(), 4);
}

TEST_F(ListsAndFolders, ManySongsAreAddedInTheBackground) {
    for (int number = 0; number < 21; ++number)
        addFile(QString::number(number) + ".mp3", {QString::number(number)});
    launch();
    push(make<NSongsController>(library().addMediaList("Mix")));
    tap("添加歌曲");
    tap("全选");
    // Tapped without settling, since the songs are still being added when the tap returns; the
    // editor closes once that is done.
    hand.tap("完成");
    ASSERT_TRUE(eventually([&] { return !hand.sees("完成"); }));
    settle();
    EXPECT_FALSE(hand.find<ProgressOverlay>());
    EXPECT_EQ(songsScreen()->sections().count(), 21);
}

TEST_F(ListsAndFolders, TheProposedNameIsTheFirstFreeOne) {
    launch();
    library().addMediaList("我的歌单1");
    // The plain name comes first and is free, though the one with 1 is taken. Once the plain one
    // is taken too, 1 is passed over and 2 proposed.
    EXPECT_EQ(ListDialogs::defaultNewListName(), "我的歌单");
    library().addMediaList("我的歌单");
    EXPECT_EQ(ListDialogs::defaultNewListName(), "我的歌单2");
}

TEST_F(ListsAndFolders, AnAddThatFailsSaysSo) {
    addFourSongs();
    launch();
    library().addMediaList("Mix");
    tapMark(*row("Morning"), row("Morning")->addToListFrame());
    tap("Mix");
    EXPECT_TRUE(hand.sees("已添加到列表"));
    EXPECT_THAT(songsIn("Mix"), ElementsAre("Morning"));
    // A tap on the mark that adds to a list must not also count as a tap on the row, which would
    // play the song.
    EXPECT_EQ(player().playbackStatus(), PlaybackStatus::Idle);
    hand.wait(3000);

    tapMark(*row("Zebra"), row("Zebra")->addToListFrame());
    // The file goes while the choice of a list is already open for it. Waiting for the count of 3
    // makes sure that the library has noticed before Mix is chosen, so the add meets a song that
    // no longer exists.
    QFile::remove(fileAt("Rock/zebra.mp3"));
    ASSERT_TRUE(eventually([&] { return hand.sees("3首歌曲"); }));
    tap("Mix");
    EXPECT_TRUE(hand.sees("添加到歌单失败"));
    EXPECT_THAT(songsIn("Mix"), ElementsAre("Morning"));
    EXPECT_EQ(library().localSongsCount(), 3);
}

TEST_F(ListsAndFolders, ATypedNameIsOnePlainFolderInDocuments) {
    launch();
    using ListChanges::Naming;
    // The last name is short in characters but not on the disk: 90 characters of 3 bytes each in
    // UTF-8 make 270, and common file systems take 255 for one name.
    for (const QString &name :
         QStringList{"../out", "a/b", "..", ".", ".hidden", "/tmp", "a\nb", QString(90, u'长')})
        EXPECT_EQ(ListChanges::createFolder(name), Naming::Invalid) << name.toStdString();
    EXPECT_THAT(QDir(Home::documents()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                IsEmpty());

    tap("文件夹");
    tap("新建文件夹");
    enterName("../out");
    tap("确定");
    EXPECT_EQ(hand.find<UITextField>()->text(), "../out") << "to be mended";
    // The spaces around the name are dropped, so the folder is "Jazz". The count is 2 because the
    // documents folder is listed as well.
    enterName(" Jazz ");
    EXPECT_TRUE(QFileInfo(fileAt("Jazz")).isDir());
    EXPECT_TRUE(hand.sees("Jazz") && hand.sees("2个文件夹"));
    EXPECT_EQ(ListChanges::createFolder("Jazz"), Naming::Taken);

    QString target;
    // Takes the place of the upload screen and notes the folder it is asked to fill, which must be
    // the full path of the open one.
    sharedScreens().wifiUploadInto = [&](const QString &folder) {
        target = folder;
        return make<NBaseFrameController>();
    };
    tap("Jazz");
    tap("Wi-Fi传歌");
    EXPECT_EQ(target, fileAt("Jazz"));
}

TEST_F(ListsAndFolders, ARenamedFolderStaysInItsParentAndItsSongsPlayOn) {
    addFourSongs();
    launch();
    listWith("Mix", ListUtily::allSongCollection());
    hand.tap("Morning");
    ASSERT_TRUE(plays("Morning"));
    player().pause();
    tap("文件夹");
    hand.save("folders");
    tapInRow("Live", "重命名");
    enterName("Stage");

    EXPECT_TRUE(QFile::exists(fileAt("Rock/Stage/evening.mp3")));
    // Four songs still in Mix show that the file under the new path was taken for the same song,
    // not for one lost and one new.
    EXPECT_THAT(songsIn("Mix"), SizeIs(4));
    // The queue was made before the rename. Evening 100% stands just before Morning in it, so it
    // plays only if its new path has reached the player.
    player().playPrevious();
    EXPECT_TRUE(plays("Evening 100%"));
    tap("Stage");
    // A folder shows its songs by file name, hence not "Evening 100%".
    EXPECT_THAT(shownSongs(), ElementsAre("evening.mp3"));
    hand.save("folder");
}

TEST_F(ListsAndFolders, WhatIsDeletedGoesToTheTrashAndNoLinkIsFollowed) {
    addFourSongs();
    writeSong(home.path("outside/inner/kept.mp3"), {"Kept"});
    // The link leads out of the documents folder, to a song that must outlive everything deleted
    // here.
    QFile::link(home.path("outside"), fileAt("Rock/linked"));
    // A new user, who has no folder for the trash yet.
    const auto restore = [](const char *name) {
        // The old value is read when the guard is made, so both guards must stand before the
        // variables are changed. They put them back even when an ASSERT ends the test early.
        return qScopeGuard([name, value = qgetenv(name)] { qputenv(name, value); });
    };
    const auto restoreHome = restore("HOME");
    const auto restoreData = restore("XDG_DATA_HOME");
    qputenv("HOME", QFile::encodeName(home.path("")));
    qputenv("XDG_DATA_HOME", QFile::encodeName(home.path("new/share")));
    launch();

    // A list made by hand whose path runs through the link; deleting it is refused with a message.
    ListChanges::deleteList({99, "/Documents/Rock/linked/inner", 1, 0, ListKind::Folder});
    settle();
    EXPECT_TRUE(hand.sees("操作失败"));
    hand.wait(3000);

    longPress("Morning");
    tap("删除文件");
    tap("确定");
    tap("文件夹");
    tapInRow("Rock", "删除");
    // Zebra, Evening 100% and, by way of the link, Kept make three songs.
    EXPECT_TRUE(hand.sees("Rock\n3首歌曲\n" + Bundle::text("Delete Folder Note")));
    hand.save("folder-delete");
    tap("确定");
    EXPECT_TRUE(hand.sees("1个文件夹"));
    EXPECT_THAT(QDir(Home::documents()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
                ElementsAre("yueliang.mp3"));
    EXPECT_TRUE(QFile::exists(home.path("outside/inner/kept.mp3")));
    // Rock went as one item with the link in it; what the link points to stayed where it was.
    EXPECT_THAT(QDir(home.path("new/share/Trash/files")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
                UnorderedElementsAre("Rock", "morning.mp3"));
    tap("歌曲");
    EXPECT_THAT(shownSongs(), ElementsAre("月亮河"));
}

TEST_F(PhoneLists, TheLettersComeBesideTheHearts) {
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        addFile(QStringLiteral("%1.mp3").arg(letter), {QStringLiteral("%1 song").arg(letter), "Anna", "Day"});
    launch();
    // The letters appear only once the list is scrolled.
    hand.drag({150, 400}, {150, 300});
    hand.wait(500);
    ASSERT_TRUE(hand.find<SectionIndexBar>());
    const auto *song = dynamic_cast<SongContentView *>(window->hitTest({100, 300}));
    ASSERT_TRUE(song);
    const QRectF heart = song->collectedFrame();
    // Both edges of the heart, one point inside, must still hit the row: the bar of letters may
    // not cover them.
    for (const double x : {heart.left() + 1, heart.right() - 1})
        EXPECT_EQ(window->hitTest(song->convertPoint({x, heart.center().y()}, nullptr)), song);
    hand.save("phone-letters");
}

TEST_F(PhoneLists, TheMenusSortAndTheEditorActsAndCloses) {
    addFourSongs();
    launch();
    library().addMediaList("Mix");
    hand.save("phone-songs");
    openMenu();
    hand.save("phone-menu");
    tap("排序");
    hand.save("phone-sort");
    tap("按歌名");
    // The list was already sorted by title, so choosing that again turns it round.
    EXPECT_EQ(shownSongs().first(), "Zebra");

    openMenu();
    tap("批量操作");
    tap("完成");
    EXPECT_FALSE(hand.sees("选择歌曲"));

    openMenu();
    tap("批量操作");
    tap("添加到");
    EXPECT_TRUE(hand.sees("您还没有选择！！"));
    hand.wait(3000);
    tap("全选");
    EXPECT_TRUE(hand.sees("取消"));
    tap("Zebra");
    // With all four chosen the button offers to undo that; with Zebra taken out again it offers to
    // choose all, and 3 are left.
    EXPECT_TRUE(hand.sees("全选") && hand.sees("3"));
    hand.save("phone-editor");
    tap("添加到");
    tap("Mix");
    EXPECT_FALSE(hand.sees("选择歌曲"));
    // The screen runs downwards from Zebra at this point, yet Mix shows its titles in ascending
    // order.
    EXPECT_THAT(songsIn("Mix"), ElementsAre("Evening 100%", "Morning", "月亮河"));
    hand.wait(3000);

    tap("歌手");
    hand.save("phone-artists");
    tap("歌单");
    hand.save("phone-lists");
    tap("Mix");
    tap("编辑");
    hand.save("phone-editing");
    tap("取消");
    tap("编辑");
    // Escape ends the editing only. The edit button is back, and the list has not been left.
    hand.key(Qt::Key_Escape);
    EXPECT_TRUE(hand.sees("编辑")) << "still on the page";
    openMenu();
    tap("批量操作");
    tap("Morning");
    tap("删除");
    EXPECT_THAT(shownSongs(), ElementsAre("Evening 100%", "月亮河"));
    // Deleting inside a list takes the song off that list; its file stays.
    EXPECT_TRUE(QFile::exists(fileAt("morning.mp3")));
    back();
    tap("…");
    tap("重命名");
    enterName("Other");
    EXPECT_TRUE(hand.sees("Other"));
}

} // namespace
