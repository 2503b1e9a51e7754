#pragma once

#include "platform/ui/scrolling/UITableViewCell.h"

// The plain row of folders, lists, artists and albums: picture, texts and accessory have fixed places.
class TableCell : public UITableViewCell {
public:
    using UITableViewCell::UITableViewCell;
    void layoutSubviews() override;
};
