#pragma once

#include "downloads/RequestInfo.h"
#include "ui-kit/menus/BaseAccessoryOperation.h"

// The menu of one of the user's downloads, and the question before it is deleted.
class DownloadAccessoryOperation : public BaseAccessoryOperation {
public:
    using BaseAccessoryOperation::BaseAccessoryOperation;

    void showContextMenu(const RequestInfoPtr &task);
    static void deleteTask(const RequestInfoPtr &task);

    void handleCommand(ContextMenu &menu, int command) override;

private:
    static constexpr int DeleteCommand = 1;

    RequestInfoPtr curRequestInfo_;
};
