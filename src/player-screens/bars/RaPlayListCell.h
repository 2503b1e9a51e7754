#pragma once

#include "library/records/MediaItem.h"
#include "platform/ui/scrolling/UITableViewCell.h"

class UIButton;

// A song of the play queue: its heart, its number, its title and its artist.
class RaPlayListCell : public UITableViewCell {
public:
    static constexpr double Height = 50;

    using UITableViewCell::UITableViewCell;
    void init() override;

    void setModel(const MediaItemPtr &song, int index, bool isPlaying);
    Deferred<const MediaItemPtr &> heartTapped;

    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;

private:
    MediaItemPtr model_;
    std::shared_ptr<UIButton> favIcon_;
    std::shared_ptr<UILabel> indexLabel_;
    std::shared_ptr<UILabel> titleLabel_;
    std::shared_ptr<UILabel> artistLabel_;
    ViewPtr selectedLine_;
};
