/*
 * Lets the user see, open and replace the folder behind the program's Documents path. A
 * replacement passes through several steps: the chooser hands its folder to use(), which tests it
 * in the background, and useReadable() then asks the synchronization manager to link Documents to
 * it. A folder named this way shows as a symbolic link at the Documents path, which is what
 * isNamed() looks for.
 */
#include "shell/settings/MusicFolder.h"

#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Home.h"
#include "platform/ui/controllers/FileChooser.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

#include <QDesktopServices>
#include <QDir>
#include <QStandardPaths>
#include <QUrl>

namespace {

// Last step of a choice. Documents that hold files of their own are not replaced: the user is
// offered to open them instead, and the chosen folder is dropped.
void useReadable(const QString &folder) {
    if (Home::documentsHaveOwnFiles()) {
        askToConfirm({}, Bundle::text("Music folder has songs"), Bundle::text("Open music folder"),
                     Deferred<>(&MusicFolder::open));
        return;
    }
    // Captures nothing, so it stays valid however late the answer comes.
    const auto tell = [](bool isUsed) {
        if (!isUsed)
            RaToast::showWithText(Bundle::text("Op Failed"));
    };
    SongsSynchronizationManager::sharedSynchronizedManager().linkDocuments(folder, {Unowned, tell});
}

// Nobody waits for a disk that may be asleep.
void use(const QString &folder) {
    // Without this an empty path would fail the test below and be reported as unreadable.
    if (folder.isEmpty())
        return;
    // Holds a copy of the path, as use() has returned by the time the test is done.
    const auto answered = [folder](bool isReadable) {
        if (isReadable)
            useReadable(folder);
        else
            RaToast::showWithText(Bundle::text("Music folder unreadable"));
    };
    DispatchQueue::global().async([folder] { return QFileInfo(folder).isReadable(); }, {Unowned, answered});
}

} // namespace

bool MusicFolder::isNamed() {
    // Looks at the link itself, so it stays true while the linked folder is away.
    return QFileInfo(Home::documents()).isSymLink();
}

bool MusicFolder::canBeRead() {
    // These tests follow the link: with its target gone, isDir() is false although isNamed() still
    // holds.
    const QFileInfo folder(Home::documents());
    return folder.isDir() && folder.isReadable();
}

QString MusicFolder::shownPath() {
    return Home::shownPath(Home::documents());
}

void MusicFolder::show() {
    // The numbers follow the order of the two buttons in the list below, from 1. Another number,
    // as for a cancelled alert, does nothing.
    enum { Open = 1, Choose };
    const auto answered = [](int button) {
        if (button == Open)
            open();
        else if (button == Choose)
            choose();
    };
    showAlert(Bundle::text("Music folder"), shownPath() + u'\n' + Bundle::text("Music folder takes all"),
              Bundle::text("Cancel"),
              {Bundle::text("Open music folder"), Bundle::text("Choose other folder")}, {Unowned, answered});
}

void MusicFolder::choose() {
    // Starts from the present folder if the user named one, else from the desktop's usual place
    // for music.
    FileChooser::chooseFolder(Bundle::text("Choose music folder"),
                              isNamed() ? Home::musicFolder()
                                        : QStandardPaths::writableLocation(QStandardPaths::MusicLocation),
                              Deferred<const QString &>(&use));
}

void MusicFolder::open() {
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(Home::musicFolder())))
        RaToast::showWithText(Bundle::text("Open music folder failed"));
}
