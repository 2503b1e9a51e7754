#pragma once

#include "online/models/MVItemModel.h"
#include "online/models/OnlineListInfoModel.h"
#include "platform/ui/scrolling/UITableViewCell.h"

// The row of a singer, an album or a video: its picture, as high as the row allows, and a line or two in the
// skin's colours.
class OnlinePictureCell : public UITableViewCell {
public:
    static constexpr double UsualHeight = 60;

    void init() override;
    void showSinger(const OnlineListInfoModel &singer); // its picture is round
    void showAlbum(const OnlineAlbumInfoModel &album);
    void showVideo(const MVItemModel &video);
    void layoutSubviews() override;

private:
    enum class Shape { Square, Round, Wide };

    void show(const QString &picture, const QString &title, const QString &detail, Shape shape);

    std::shared_ptr<UIImageView> picture_;
    std::shared_ptr<UILabel> title_;
    std::shared_ptr<UILabel> detail_;
    Shape shape_ = Shape::Square;
};
