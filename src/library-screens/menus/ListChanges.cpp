/*
 * Changes lists, their members and the files behind them, and reports the outcome through
 * callbacks or a Naming value. Changes to members and deletions end in carryOut, which does the
 * work at once or on a background queue under an overlay, and then calls one callback for success
 * or another for failure. Folders are created and renamed on the disk first and in the library
 * second, and the step on the disk is undone if the library refuses. The naming functions run on
 * the thread that calls them; nameOnDisk is there to take such work to the background.
 */
#include "library-screens/menus/ListChanges.h"

#include "account/favourites/SongsCollector.h"
#include "foundation/files/Trash.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/text/Format.h"
#include "foundation/text/Names.h"
#include "library-screens/ListKinds.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/FileNames.h"
#include "platform/core/Home.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "platform/ui/window/UIWindow.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "ui-kit/alerts/RaToast.h"

#include <QDir>
#include <QFileInfo>

namespace ListChanges {
namespace {

// 20 songs are still changed on the calling thread; from 21 on the work goes to the background.
constexpr qsizetype MostSongsAtOnce = 20;

// Just the pointer is kept until the toast is shown, so the text has to live that long, as a
// string literal does.
Deferred<> toast(const char *text) {
    return {Unowned, [text] { RaToast::showWithText(Bundle::text(text)); }};
}

// Who sees the list sees it.
Deferred<> sayGone(const char *how, const QString &what) {
    return {Unowned, [how, what] { ScreenReader::announce(Bundle::text(how) + u'，' + what); }};
}

QString nameOf(const Songs &songs) {
    return songs.size() == 1
               ? songs.first()->title()
               : stringWithFormat(Bundle::text("Number Of Song"), {QString::number(songs.size())});
}

using Progress = std::shared_ptr<ProgressOverlay>;

// The window waits under an indicator, which short work hides before anybody sees it.
template <class Result>
void inBackground(std::function<Result()> work, std::function<void(Result)> finish,
                  const Progress &progress = make<ProgressOverlay>({})) {
    // Without a key window there is nothing to cover. The work then runs on the calling thread,
    // and finish has been called by the time this returns.
    auto *window = UIWindow::keyWindow();
    if (!window)
        return finish(work());
    progress->show(*window);
    const auto hideAndFinish = [view = progress.get(), finish = std::move(finish)](Result result) {
        // Hidden before finish runs, so that whatever finish shows does not start out under the
        // indicator.
        view->hide();
        finish(result);
    };
    DispatchQueue::global(QueuePriority::High).async(std::move(work), {progress, hideAndFinish});
}

// A disk may take its time over a deletion: the user goes on meanwhile.
Progress progressBesideOthers() {
    auto progress = make<ProgressOverlay>({});
    progress->setUserInteractionEnabled(false);
    return progress;
}

// takesLong decides where the work runs, not what follows: true from the work leads to done, false
// to failed. Work that is not long is over, callback included, when this returns.
void carryOut(bool takesLong, std::function<bool()> work, const Deferred<> &failed, const Deferred<> &done,
              const Progress &progress = make<ProgressOverlay>({})) {
    const auto finish = [=](bool succeeded) { (succeeded ? done : failed)(); };
    if (takesLong)
        inBackground<bool>(std::move(work), finish, progress);
    else
        finish(work());
}

// Files may have been moved or deleted since the songs were chosen, which the library knows without a look at
// the disk: that may be asleep.
Songs asTheyAreNow(const Songs &songs) {
    Songs now;
    for (auto song : songs) {
        // Songs without a positive id, and those that are no local files, pass as they are. The
        // others are looked up anew, and dropped if the library has none: of local songs with ids
        // 0, 7 and 9, where 9 is gone, the first and a current 7 remain.
        if (song->songId() > 0 && song->isLocalFile())
            song = ListManager::sharedListManager().mediaItemWithSongId(song->songId());
        if (song)
            now.append(song);
    }
    return now;
}

// The service must hear of the favourites that it knows, or the next merge would undo the change.
void changeMembers(Change change, const Songs &songs, const ListTypeNormal &list, const Deferred<> &done) {
    const bool isAdd = change == Change::Add;
    SongsCollector::BegunChange begun;
    if (ListKinds::isFavorites(list)) {
        const auto noted = SongsCollector::shared().beginChange(change, songs);
        // If the collector begins no change, it ends here: the library is not touched, and done is
        // not called.
        if (!noted)
            return;
        begun = *noted;
    } else {
        const auto target = std::make_shared<ListTypeNormal>(list);
        begun.changeLibrary = [=](const Songs &members) {
            auto &library = ListManager::sharedListManager();
            return isAdd ? library.addMediaItem(members, target) : library.removeMediaItems(members, target);
        };
        // This is what carryOut calls on failure. For an ordinary list it is no more than a toast.
        begun.takeBack = toast(isAdd ? "Add To List failed" : "Op Failed");
    }
    const auto work = [=, changeLibrary = begun.changeLibrary] {
        // No songs at all count as success, so done still follows. A removal passes the songs as
        // they were chosen, since asTheyAreNow would leave out those that the library cannot find
        // any more.
        const bool changed = songs.isEmpty() || changeLibrary(isAdd ? asTheyAreNow(songs) : songs);
        if (changed && isAdd)
            reportClick("AddMediaToFavoriteOrUserCreatedList");
        return changed;
    };
    carryOut(songs.size() > MostSongsAtOnce, work, begun.takeBack, done);
}

bool existsOrIsLink(const QString &path) {
    const QFileInfo entry(path);
    // exists() follows a link and is false when its target is missing, yet the link still occupies
    // the name.
    return entry.exists() || entry.isSymLink();
}

// No link on the way to it leads out of Documents. It may be a link itself.
bool standsInDocuments(const QString &path) {
    const auto documents = QFileInfo(Home::documents()).canonicalFilePath();
    const QFileInfo entry(path);
    const auto parent = QFileInfo(entry.path()).canonicalFilePath();
    // A path that does not resolve is empty, so without the check two such paths would look equal.
    // The added slash keeps out neighbours: below "/a/Documents" lies "/a/Documents/Rock", but not
    // "/a/Documents2".
    return isFileName(entry.fileName()) && !documents.isEmpty() &&
           (parent == documents || parent.startsWith(documents + u'/'));
}

bool isListNameTaken(const QString &name) {
    return name == SongsCollector::myUserFavoriteListName() ||
           ListManager::sharedListManager().listExist(name) ||
           std::ranges::any_of(
               ListManager::sharedListManager().mediaLists(),
               [&](const ListPtr &list) { return list->listName == name; });
}

// The queue, the artists and the albums follow songs, not folders.
void announceChangedSongs(ListChangeSubtype change) {
    ListManager::sharedListManager().postAsynNotificationToMainThreadWithChanges(KListMayBeChangeSongs,
                                                                                 change);
}

void keepLastPlayed(const ListTypeNormal &list, const QString &newName) {
    auto &last = LastPlaybackLocation::sharedLastPlaybackLocation();
    // What was played last may lie in a folder inside the renamed one. The slash keeps
    // "/Documents/Rockabilly" from counting as part of "/Documents/Rock".
    const bool isInside = list.kind == ListKind::Folder && last.listTitle.startsWith(list.listName + u'/');
    if (last.listCategory != listKindName(list.kind) || (last.listTitle != list.listName && !isInside))
        return;
    // Replaces just the front of the path: when "/Documents/Rock" becomes "/Documents/Pop", a last
    // place of "/Documents/Rock/Live" becomes "/Documents/Pop/Live".
    last.listTitle = newName + last.listTitle.mid(list.listName.size());
    last.saveToSettingFile();
}

Naming renameOwnList(const ListTypeNormal &list, const QString &name) {
    if (isListNameTaken(name))
        return Naming::Taken;
    if (!ListManager::sharedListManager().renameMediaList(std::make_shared<ListTypeNormal>(list), name))
        return Naming::Failed;
    keepLastPlayed(list, name);
    reportClick("RenameList");
    return Naming::Done;
}

Naming renameFolder(const ListTypeNormal &folder, const QString &name) {
    if (!isPlainFileName(name))
        return Naming::Invalid;
    const auto from = ListKinds::folderPathOf(folder);
    if (!standsInDocuments(from))
        return Naming::Failed;
    // The parent stays and the last part changes: "/Documents/A/Rock" keeps "/Documents/A" and
    // gets the new name in the form used on the disk.
    const QString stored =
        folder.listName.section(u'/', 0, -2) + u'/' + fileNameForDiskOf(QFileInfo(from).path(), name);
    const QString to = Home::path() + stored;
    if (existsOrIsLink(to))
        return Naming::Taken;
    if (!QDir().rename(from, to))
        return Naming::Failed;
    if (!ListManager::sharedListManager().renameFolder(std::make_shared<ListTypeNormal>(folder), stored)) {
        // Moves the folder back, or the library would go on listing it under a path that no longer
        // exists.
        QDir().rename(to, from);
        return Naming::Failed;
    }
    // The last place played is updated on the main thread, whichever thread the renaming runs on.
    RunLoop::onMain({Unowned, [folder, stored] { keepLastPlayed(folder, stored); }});
    announceChangedSongs(ListChangeSubtype::SongsWritten);
    return Naming::Done;
}

} // namespace

void reportClick(const char *label) {
    usageAnalytics().count(QStringLiteral("list_click"), QString::fromLatin1(label), 1);
}

void addSongs(const Songs &songs, const ListTypeNormal &list, const Deferred<> &done) {
    changeMembers(Change::Add, songs, list, done);
}

void removeSongs(const Songs &songs, const ListTypeNormal &list, const Deferred<> &done) {
    // The words are put together before the change and spoken before done, which may close the
    // screen.
    const auto removed = [said = sayGone("Spoken Removed", nameOf(songs)), done] {
        said();
        done();
    };
    changeMembers(Change::Remove, songs, list, {Unowned, removed});
}

void deleteFiles(const Songs &songs) {
    reportClick("DeleteMediaFile");
    constexpr qsizetype Some = 100;
    const auto progress = progressBesideOthers();
    const auto discard = [songs, shown = weak(progress.get()), view = progress.get()] {
        bool allAreGone = true;
        // Going in batches lets the overlay show progress: 250 songs go as 100, 100 and 50, with
        // "100 / 250" and "200 / 250" on the way. The first batch shows no text.
        for (qsizetype start = 0; start < songs.size(); start += Some) {
            if (const auto text = QStringLiteral("%1 / %2").arg(start).arg(songs.size()); start > 0)
                RunLoop::onMain({shown, [=] { view->setText(text); }});
            // With &= a batch that fails does not keep the later ones from running, but it does
            // make the whole result false. Songs are looked up batch by batch, so each lookup is
            // recent.
            allAreGone &= ListManager::sharedListManager().deleteSongFileByMediaItemOrPath(
                asTheyAreNow(songs.mid(start, Some)));
        }
        return allAreGone;
    };
    carryOut(true, discard, toast("Op Failed"), sayGone("Spoken Deleted", nameOf(songs)), progress);
}

void deleteList(const ListTypeNormal &list) {
    const auto copy = std::make_shared<ListTypeNormal>(list);
    const auto discard = [copy] {
        // Other kinds are left to the library; the steps on the disk below are for folders.
        if (copy->kind != ListKind::Folder)
            return ListManager::sharedListManager().deleteMediaList(copy);
        auto &lists = ListManager::sharedListManager();
        const auto path = ListKinds::folderPathOf(*copy);
        // Held until the lambda returns, so that it spans the work on the disk as well as the
        // change in the library.
        const auto deletion = lists.whileFilesGo();
        // The order matters: the place is checked before anything is discarded, and the library
        // drops the folder after the disk has, so a failure on the disk leaves it listed.
        if (!standsInDocuments(path) || !discardUserFile(path) || !lists.deleteFolder(copy))
            return false;
        announceChangedSongs(ListChangeSubtype::FilesDeleted);
        return true;
    };
    carryOut(list.kind == ListKind::Folder, discard, toast("Op Failed"),
             sayGone("Spoken Deleted", ListKinds::titleOf(list)), progressBesideOthers());
}

Naming createList(const QString &name, ListPtr &created) {
    // A taken name leaves created untouched, while a failure in the library sets it to null.
    if (isListNameTaken(name))
        return Naming::Taken;
    created = ListManager::sharedListManager().addMediaList(name);
    if (!created)
        return Naming::Failed;
    reportClick("CreateListSucess");
    return Naming::Done;
}

Naming createFolder(const QString &wanted) {
    if (!isPlainFileName(wanted))
        return Naming::Invalid;
    // The name for the disk may differ from the wanted one, so the test, the new folder and the
    // library all use this one.
    const QString name = fileNameForDiskOf(Home::documents(), wanted);
    const QString path = Home::documents() + u'/' + name;
    if (existsOrIsLink(path))
        return Naming::Taken;
    if (!QDir().mkdir(path))
        return Naming::Failed;
    if (!ListManager::sharedListManager().addFolder("/Documents/" + name)) {
        QDir().rmdir(path); // or the name would count as taken
        return Naming::Failed;
    }
    reportClick("CreateFolderSucess");
    return Naming::Done;
}

Naming rename(const ListTypeNormal &list, const QString &name) {
    return list.kind == ListKind::Folder ? renameFolder(list, name) : renameOwnList(list, name);
}

// The work usually runs off the main thread, so it should keep away from views and leave them to
// done.
void nameOnDisk(std::function<Naming()> work, std::function<void(Naming)> done) {
    inBackground<Naming>(std::move(work), std::move(done));
}

} // namespace ListChanges
