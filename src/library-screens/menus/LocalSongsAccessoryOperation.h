#pragma once

#include "library-screens/menus/ListAccessoryOperation.h"

// The menu of one song of a list of the library: take it out of the list, add it to another, share it, delete
// its file.
class LocalSongsAccessoryOperation : public BaseAccessoryOperation {
public:
    using BaseAccessoryOperation::BaseAccessoryOperation;

    void showContextMenu(const MediaItemPtr &song, const ListPtr &list);
    void handleCommand(ContextMenu &menu, int command) override;

private:
    void share() const;

    MediaItemPtr song_;
    ListPtr list_;
    std::shared_ptr<ListAccessoryOperation> listOperation_;
};
