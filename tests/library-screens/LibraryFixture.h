/*
 * Drives the library's screens as a user would: audio files are written under the documents
 * folder, launch() starts the library on them, and taps, drags and keys go to the window. Files
 * written before launch() are listed on the first screen, since it waits for the scan to finish;
 * files written or removed later are noticed in their own time and need eventually(). The helpers
 * that act by touch or key settle before they return, so the next line sees a finished screen. A
 * test that wants to see something halfway uses hand directly.
 */
#pragma once

#include "account/AccountServices.h"
#include "account/JoinAccount.h"
#include "downloads/JoinDownloads.h"
#include "downloads/OfflineStorage.h"
#include "foundation/storage/StorageRoots.h"
#include "library-screens/JoinLibraryScreens.h"
#include "library-screens/rows/SongTableViewCell.h"
#include "library-screens/songs/NSongsController.h"
#include "library-screens/tabs/LocalMusicController.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "look/JoinLook.h"
#include "platform/core/Keychain.h"
#include "platform/ui/controls/UITextField.h"
#include "playback/player/AuMusicPlayer.h"
#include "screen-framework/JoinScreenFramework.h"
#include "support/ActiveWindow.h"
#include "support/Printers.h"
#include "support/Stage.h"
#include "support/TaggedSong.h"

#include <gmock/gmock.h>

// The library's screens over real files, which the library follows as it does for a user.
class LibraryFixture : public testing::Test, public Stage {
protected:
    explicit LibraryFixture(Idiom idiom = Idiom::Pad) : Stage(idiom), idiom_(idiom) {
        Keychain::useFile(home.path("keychain.plist"));
        activate(window->surface());
    }

    static void addFile(const QString &path, const TaggedSong &song) { writeSong(fileAt(path), song); }
    // Takes a path relative to the documents folder, with folders in it if need be, such as
    // "Rock/zebra.mp3".
    static QString fileAt(const QString &path) { return Home::documents() + u'/' + path; }
    // By title they stand as Evening 100%, Morning, 月亮河, Zebra, because the Chinese title sorts by
    // its reading, "yue". Two are by Anna and two are on the album Day, and "Rock/Live" gives a
    // folder within a folder.
    static void addFourSongs() {
        addFile("morning.mp3", {"Morning", "Anna", "Day"});
        addFile("Rock/zebra.mp3", {"Zebra", "Anna", "Zoo"});
        addFile("Rock/Live/evening.mp3", {"Evening 100%", "Ben", "Day"});
        addFile("yueliang.mp3", {"月亮河", "周小舟", "夜"});
    }

    void launch() {
        deviceFacts().isPad = idiom_ == Idiom::Pad;
        setupStorageDirectories();
        library().ensureDBExecutable();
        joinAccount();
        joinDownloads();
        joinLook();
        joinUiKit();
        joinScreenFramework();
        joinLibraryScreens();
        auto &files = SongsSynchronizationManager::sharedSynchronizedManager();
        // A failed ASSERT leaves launch() alone, not the test that called it; the first screen is
        // then never shown.
        ASSERT_TRUE(RunLoop::runUntil([&] { return files.isSynchronizationFinished(); }));
        show(make<LocalMusicController>());
    }
    void relaunch() {
        // The old screens are let go and settled before the restart, so that none of them lives on
        // into the new run.
        window->setRootViewController(nullptr);
        settle();
        TemporaryHome::restart();
        launch();
    }

    // For what comes from the disk or the player.
    [[nodiscard]] bool eventually(const std::function<bool()> &condition) {
        // The condition is asked only after settle() has returned true, so a screen that is still
        // moving does not count.
        return RunLoop::runUntil([&] {
            hand.wait(100);
            return RunLoop::settle() && condition();
        });
    }
    [[nodiscard]] bool plays(const QString &title) {
        // The status is asked before the current song, which is therefore not touched until
        // something plays.
        return RunLoop::runUntil([&] {
            hand.wait(1);
            return player().playbackStatus() == PlaybackStatus::Playing &&
                   player().currentMediaItem()->title() == title;
        });
    }

    void tap(const QString &text) {
        hand.tap(text);
        settle();
    }
    std::shared_ptr<LocalSongContentView_iPad> row(const QString &title) {
        // Throws because ASSERT needs a function without a result; the test framework reports the
        // exception as a failure of the test.
        auto found = hand.find<LocalSongContentView_iPad>(title);
        if (!found)
            throw std::runtime_error("No row " + title.toStdString());
        return found;
    }
    void tapMark(const UIView &view, const QRectF &mark) {
        // The mark is given in the view's own coordinates; converting to nullptr gives those of
        // the window, where the tap goes.
        hand.tap(view.convertPoint(mark.center(), nullptr));
        settle();
    }
    void tapHeart(const QString &title) { tapMark(*row(title), row(title)->collectedFrame()); }
    void longPress(const QString &title) {
        hand.press(Hand::middleOf(*row(title)));
        hand.wait(700);
        hand.lift();
        settle();
    }
    void tapInRow(const QString &title, const QString &button) {
        const auto cell = hand.find<UITableViewCell>(title);
        // The same button may stand in several rows, so its text alone is not enough: it must also
        // lie inside the cell found by the title.
        for (const auto &view : hand.findAll())
            if (view->readableText() == button && view->isDescendantOf(*cell))
                return tapMark(*view, view->bounds());
        ADD_FAILURE() << "No such button in the row";
    }

    void search(const QString &text) {
        if (const auto field = hand.find<UITextField>(); !field->isFirstResponder())
            hand.tap(*field);
        hand.typeAnew(text);
        settle();
    }
    void enterName(const QString &name) {
        hand.typeAnew(name);
        hand.key(Qt::Key_Return);
        settle();
    }
    void back() {
        stack()->popViewControllerAnimated(true);
        settle();
    }

    static std::shared_ptr<NSongsController> songsScreen() {
        // A screen with tabs stands for its current tab, a pushed list for itself. The result is
        // null when that is no list of songs, as on the artists' tab.
        const auto top = stack()->topViewController();
        const auto tabs = std::dynamic_pointer_cast<TabBarFrameController>(top);
        return std::dynamic_pointer_cast<NSongsController>(tabs ? tabs->currentViewController() : top);
    }
    // What is drawn in the rows that are on the screen, from the top.
    QStringList shownSongs() {
        // The frame brings the layout up to date before the rows are read. The cells are cast
        // unchecked, so a list of songs must be showing.
        window->composer().makeFrame();
        auto &table = *songsScreen()->tableView();
        QStringList titles;
        for (const auto path : table.visibleRows())
            titles.append(
                static_cast<SongTableViewCell &>(*table.cellAt(path)).songContentView().titleText());
        return titles;
    }
    QString markedSong() {
        // Cells of other screens can still exist, so only those under the current list count.
        // Empty when no row is marked.
        for (const auto &cell : hand.findAll<SongTableViewCell>())
            if (cell->selected() && cell->isDescendantOf(*songsScreen()->view()))
                return cell->songContentView().titleText();
        return {};
    }

    static QStringList titlesOf(const QList<MediaItemPtr> &songs) {
        QStringList titles;
        for (const auto &song : songs)
            titles.append(song->title());
        return titles;
    }
    static QStringList queue() { return titlesOf(player().playCollection().items()); }
    static QStringList songsIn(const ListPtr &list) {
        // A missing list gives a text of its own, so that it cannot pass for an empty one.
        return list ? titlesOf(library().listDataOfMediaList(*list)->mediaCollection())
                    : QStringList{"no list"};
    }
    static QStringList songsIn(const QString &name) {
        return songsIn(library().userdefinedListByListName(name));
    }
    static ListPtr listWith(const QString &name, const QList<MediaItemPtr> &songs) {
        auto list = library().addMediaList(name);
        library().addMediaItem(songs, list);
        return list;
    }
    static ListManager &library() { return ListManager::sharedListManager(); }
    static AuMusicPlayer &player() { return AuMusicPlayer::sharedMusicPlayer(); }

private:
    Idiom idiom_;
};

class PhoneLibraryFixture : public LibraryFixture {
protected:
    PhoneLibraryFixture() : LibraryFixture(Idiom::Phone) {}
};
