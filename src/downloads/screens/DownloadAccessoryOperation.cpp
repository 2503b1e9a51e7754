/*
 * Shows the menu for one download and, once the user has confirmed, has the queue stop that task
 * with the user's priority. The task is kept from showContextMenu until handleCommand gets the
 * choice.
 */
#include "downloads/screens/DownloadAccessoryOperation.h"

#include "downloads/DownloadQueue.h"
#include "platform/core/Bundle.h"
#include "ui-kit/alerts/Questions.h"

void DownloadAccessoryOperation::showContextMenu(const RequestInfoPtr &task) {
    curRequestInfo_ = task;
    // One object serves many long presses, so the entry of the last one has to go first.
    contextMenuItems().clear();
    addMenuItemDescWithTitle(Bundle::text("Delete Task"), DeleteCommand,
                             UIImage::named("list_menu_del_file.png"));
    popupRowContextMenu(task->title);
}

void DownloadAccessoryOperation::handleCommand(ContextMenu &menu, int command) {
    BaseAccessoryOperation::handleCommand(menu, command);
    if (command == DeleteCommand)
        deleteTask(curRequestInfo_);
}

void DownloadAccessoryOperation::deleteTask(const RequestInfoPtr &task) {
    // The closure holds the task itself, so the answer still concerns the right one if another
    // menu has been opened since.
    const auto stop = [task] {
        DownloadQueue::sharedDownloadQueue().stopRequest(*task, DownloadPriority::User);
    };
    askToConfirm(Bundle::text("Delete Task"), Bundle::text("Delete Task Note") + u' ' + task->title,
                 {Unowned, stop});
}
