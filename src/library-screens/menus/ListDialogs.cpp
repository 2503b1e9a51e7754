/*
 * Puts a question to the user and carries out the change when the answer comes. Creating and
 * renaming share one dialog, askForName, which is given the change as a function and opens again
 * after a name that is taken or invalid; the other questions only ask for a confirmation. Answers
 * arrive in handlers, so these hold copies of the songs, lists and callbacks they will need.
 * ListChanges, SongsCollector and DownloadQueue then do the actual work.
 */
#include "library-screens/menus/ListDialogs.h"

#include "account/favourites/SongsCollector.h"
#include "downloads/DownloadQueue.h"
#include "foundation/text/Format.h"
#include "foundation/text/Names.h"
#include "library-screens/ListKinds.h"
#include "library-screens/menus/ListChanges.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UITextField.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

#include <QHash>
#include <algorithm>

namespace ListDialogs {
namespace {

using ListChanges::Naming;

// Cancel comes first in the alert, so the one other button has index 1.
constexpr int OkButton = 1;

struct NameFieldRules : UITextFieldDelegate {
    static constexpr int LongestName = 20;

    // A longer name that came from the disk can still be shortened.
    bool shouldChange(UITextField &, int start, int, const QString &replacement) override {
        // Only the place where the edit begins is compared: typing at position 19 is let through,
        // while at position 20 only a deletion is.
        return start < LongestName || replacement.isEmpty();
    }
    bool shouldReturn(UITextField &) override {
        // The return key closes the alert with the index of Ok, the one the button handler tests
        // for.
        alert->dismiss(OkButton);
        return true;
    }

    UIAlertView *alert = nullptr; // owns these rules
};

struct NameQuestion {
    // A bare pointer that the handlers copy and use again later, so it has to be a string literal.
    const char *title;
    QString proposal;
    // Makes the change and reports how it went; it runs once more for each new attempt.
    std::function<Naming(const QString &)> apply;
    bool isForFolder = false;
};

// Asks again after a name that can't be used, which stands there to be changed.
void askForName(const NameQuestion &question) {
    const auto alert = make<RaUIAlertViewController>({}, Bundle::text(question.title), QString(),
                                                     Bundle::text("Cancel"), QStringList{Bundle::text("Ok")});
    alert->setAlertViewStyle(RaUIAlertViewController::Style::PlainTextInput);
    alert->setIsKeepPreView(true);
    auto &rules = alert->attached<NameFieldRules>();
    rules.alert = alert.get();
    auto *field = alert->textFieldAtIndex(0);
    field->setText(question.proposal);
    field->setShowsClearButton(true);
    // An aliasing pointer: it counts as a reference to the alert but points to the rules attached
    // to it, so the rules are not deleted by themselves.
    field->setDelegate(std::shared_ptr<UITextFieldDelegate>(alert, &rules));

    alert->onButton(alert, [question, field](int button) {
        const auto name = field->text().trimmed();
        // Three spaces trim to an empty name, which ends the dialog without a message, just as
        // Cancel does.
        if (button != OkButton || name.isEmpty())
            return;
        NameQuestion again = question;
        again.proposal = name;
        // A failed change only shows a toast. A taken or invalid name is explained first, and
        // closing that message opens the dialog again with the rejected name as its proposal.
        const auto answer = [again](Naming result) {
            if (result == Naming::Failed)
                RaToast::showWithText(Bundle::text("Op Failed"));
            else if (result != Naming::Done)
                showAlert({},
                          Bundle::text(result == Naming::Taken ? "Add Or Rename List Name Repeat Prompt"
                                                               : "Folder Name Invalid"),
                          Bundle::text("Ok"), {}, {Unowned, [again](int) { askForName(again); }});
        };
        // Folder changes touch the disk and may take a while, so the work is handed only the
        // function and the name, and nothing of the alert. Lists are changed right here.
        if (question.isForFolder)
            ListChanges::nameOnDisk([apply = question.apply, name] { return apply(name); }, answer);
        else
            answer(question.apply(name));
    });
    alert->showAlert();
}

QString songCount(qsizetype count) {
    return stringWithFormat(Bundle::text("Number Of Song"), {QString::number(count)});
}

// Each folder's own count leaves out those below it.
int songsInside(const ListTypeNormal &folder) {
    int songs = 0;
    // The slash added to both sides lets the folder match itself and keeps out neighbours with the
    // same beginning: for "/a/Rock", "/a/Rock/Live" counts and "/a/Rocks" does not.
    for (const auto &other : ListUtily::allFolderCollections())
        if ((other->listName + u'/').startsWith(folder.listName + u'/'))
            songs += other->itemCount;
    return songs;
}

// Tracks of a cue sheet, the others of which stay: no file goes.
bool shareTheirFilesWithOthers(const QList<MediaItemPtr> &songs) {
    QHash<QString, int> tracks;
    for (const auto &song : songs)
        ++tracks[song->contentOfURL()];
    // With three of a sheet's ten tracks chosen, 10 > 3 means the file is still needed; with all
    // ten chosen it is not. One file without remaining tracks makes the whole answer false.
    return std::all_of(tracks.keyValueBegin(), tracks.keyValueEnd(), [](const auto &file) {
        return ListManager::sharedListManager().amountOfMediaItemWithTheSamePath(file.first) > file.second;
    });
}

} // namespace

QString defaultNewListName() {
    QStringList names;
    for (const auto &list : ListManager::sharedListManager().customLists())
        names.append(list->listName);
    return firstFreeName(Bundle::text("My Playlist"),
                         [&](const QString &name) { return names.contains(name); });
}

QString defaultNewFolderName() {
    QStringList names;
    // Drops the empty part before the first slash and the part after it: "/a/Rock" gives "Rock",
    // while "/a/Rock/Live" gives "Rock/Live" and so doesn't block the name "Live".
    for (const auto &folder : ListUtily::allFolderCollections())
        names.append(folder->listName.section(u'/', 2));
    return firstFreeName(Bundle::text("Create Folder"),
                         [&](const QString &name) { return names.contains(name); });
}

void showNewList(const QList<MediaItemPtr> &songs, Deferred<> done) {
    askForName({"Create Playlist", defaultNewListName(),
                [songs, done = std::move(done)](const QString &name) {
                    ListPtr list;
                    const auto result = ListChanges::createList(name, list);
                    // The list stays null when none was created. Without songs, done is not called
                    // at all.
                    if (list && !songs.isEmpty())
                        ListChanges::addSongs(songs, *list, done);
                    return result;
                }});
}

void showNewFolder() {
    askForName({"Create Folder", defaultNewFolderName(), ListChanges::createFolder, true});
}

void showRename(const ListPtr &list) {
    askForName({list->kind == ListKind::Folder ? "Rename Folder" : "Rename Playlist",
                ListKinds::titleOf(*list),
                [named = *list](const QString &name) { return ListChanges::rename(named, name); },
                list->kind == ListKind::Folder});
}

void showDelete(const ListPtr &list) {
    const bool isFolder = list->kind == ListKind::Folder;
    QStringList lines{ListKinds::titleOf(*list)};
    if (isFolder)
        lines += songCount(songsInside(*list));
    lines += Bundle::text(isFolder ? "Delete Folder Note" : "Delete Playlist Note");
    askToConfirm(Bundle::text(isFolder ? "Delete Folder" : "Delete Playlist"), lines.join(u'\n'),
                 {Unowned, [named = *list] { ListChanges::deleteList(named); }});
}

void showDeleteFiles(const QList<MediaItemPtr> &songs, Deferred<> confirmed) {
    auto files = songs;
    // Looks at all the songs, before those of the media library are taken out below.
    const bool leavesFiles = shareTheirFilesWithOthers(songs);
    auto message = Bundle::text(leavesFiles ? "Delete Track Note" : "Delete File Note");
    // Of five songs with two from the media library, three remain to be counted and deleted, and
    // the message gets an extra line.
    if (files.removeIf([](const auto &song) { return song->locationType() == LocationType::MediaLibrary; }) >
        0)
        message += "\n（" + Bundle::text("Delete Authorized Failed") + "）";
    // Some may have been scrolled out of sight.
    message.prepend((songs.size() == 1 ? songs.first()->title() : songCount(files.size())) + u'\n');
    // confirmed runs before the deletion is started, so it must not count on the files being gone.
    const auto discard = [files, confirmed = std::move(confirmed)] {
        confirmed();
        ListChanges::deleteFiles(files);
    };
    askToConfirm(Bundle::text(leavesFiles ? "Delete" : "Delete File"), message, {Unowned, discard});
}

void showUncollect(const MediaItemPtr &song, Deferred<> done) {
    const auto uncollect = [song, done = std::move(done)] {
        // done is held back when the song could not be taken out of the favourites.
        if (SongsCollector::shared().uncollectSongWithMediaItem(song))
            done();
    };
    askToUncollect(song->title(), {Unowned, uncollect});
}

void showDeleteAllDownloads() {
    askToConfirm(
        Bundle::text("Delete All Task"), Bundle::text("Delete All Task Note"),
        [] { DownloadQueue::sharedDownloadQueue().stopQueue(DownloadPriority::User); });
}

} // namespace ListDialogs
