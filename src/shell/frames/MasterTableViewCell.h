#pragma once

#include "platform/ui/scrolling/UITableViewCell.h"
#include "shell/frames/MasterRow.h"

// A row of the master column in the current skin:
// an icon with its title beside it, or under it in the narrow column.
class MasterTableViewCell : public UITableViewCell {
public:
    void init() override;
    void show(MasterRow row, bool layoutImageTitleHorizontally);
    UIImageView &markedImageView() const { return *markedImageView_; } // there is something new

    void layoutSubviews() override;

private:
    std::shared_ptr<UIImageView> icon_;
    std::shared_ptr<UILabel> title_;
    std::shared_ptr<UIImageView> entryImageView_;
    std::shared_ptr<UIImageView> markedImageView_;
    std::shared_ptr<UIImageView> logo_;
    ViewPtr indicatorView_;
    bool isHorizontal_ = true;
};
