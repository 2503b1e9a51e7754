#pragma once

#include "platform/ui/scrolling/UICollectionReusableView.h"

class OnlineListInfoModel;
class UIActivityIndicatorView;
class UIImageView;
class UILabel;
struct MusicCircleRecommendSingleSong;

// The tile of the online grids: a square picture with a title under it, or a field of colour with the title
// in its middle. Each content replaces all that it showed before, in the current skin's colours.
class ImageCollectionCell : public UICollectionReusableView {
public:
    enum class Mark { None, Loading, Paused, Playing };

    void init() override;

    void setGridCellConten(const MusicCircleRecommendSingleSong &song);
    void setGridCellContentWithInfoModel(const OnlineListInfoModel &list);
    void setGridCellContentWithColor(const QColor &color, const OnlineListInfoModel &list);
    void setCellAsMoreChoices();
    void setCellAsPlaceholder() { show({}, {}); }

    Mark mark() const { return mark_; }
    void setMark(Mark mark); // of a radio channel

    UIImageView &homeImageView() const { return *homeImageView_; }

    void setHighlighted(bool highlighted) override;
    AccessibleElement accessibleElement() override;
    void layoutSubviews() override;

private:
    void show(const QString &picture, const QString &title);

    std::shared_ptr<UIImageView> homeImageView_;
    std::shared_ptr<UIImageView> flagImageView_;
    std::shared_ptr<UILabel> titleLabel_;
    std::shared_ptr<UILabel> detailLabel_;
    ViewPtr markPlate_;
    std::shared_ptr<UIImageView> playingView_;
    std::shared_ptr<UIActivityIndicatorView> indicatorView_;
    Mark mark_ = Mark::None;
    bool isColorTile_ = false;
};
