/*
 * Draws the row of a singer, an album or a video. The three public show methods reduce their model
 * to a picture, two texts and a shape; the private one puts these into the views that init made,
 * with the skin's current colours, and asks for a layout. layoutSubviews then works out the frames
 * from the shape and the row's height.
 */
#include "online-screens/lists/OnlinePictureCell.h"

#include "online/ServiceAddress.h"
#include "themes/ThemeManage.h"
#include "ui-kit/cells/ListCellLook.h"

void OnlinePictureCell::init() {
    UITableViewCell::init();
    setBackground({});
    setSelectedBackgroundView(make<UIView>({}));
    picture_ = contentView()->add<UIImageView>({});
    picture_->setContentMode(ContentMode::Fill);
    picture_->setClipsToBounds(true);
    // These colours last only until show sets those of the skin.
    title_ = contentView()->add<UILabel>({}, systemFont(17), Qt::black);
    detail_ = contentView()->add<UILabel>({}, systemFont(13), Qt::gray);
}

void OnlinePictureCell::showSinger(const OnlineListInfoModel &singer) {
    // The empty detail makes layoutSubviews centre the title.
    show(singer.pic_url, singer.title, {}, Shape::Round);
}

void OnlinePictureCell::showAlbum(const OnlineAlbumInfoModel &album) {
    show(album.pic200, album.title, album.singer_name + u' ' + album.time, Shape::Square);
}

void OnlinePictureCell::showVideo(const MVItemModel &video) {
    show(video.pic_url, video.mv_name, video.singer, Shape::Wide);
}

void OnlinePictureCell::show(const QString &picture, const QString &title, const QString &detail,
                             Shape shape) {
    const auto theme = currentTheme();
    const auto &panel = theme->songListItemPanel();
    title_->setText(title);
    detail_->setText(detail);
    setTextColors(*title_, panel.titleTextColor());
    setTextColors(*detail_, panel.subTitleTextColor());
    selectedBackgroundView()->setBackground(panel.backgroundColor().highlightColor);
    picture_->setImageUrl(ServiceAddress::fromReply(picture), UIImage::named("grid_default.png"));
    shape_ = shape;
    // A reused cell may have had another shape or a second line, and both change the frames.
    setNeedsLayout();
}

void OnlinePictureCell::layoutSubviews() {
    UITableViewCell::layoutSubviews();
    constexpr double Margin = 12;
    const auto size = contentView()->bounds().size();
    // In a row 60 high the side is 48; a wide picture is 85 by 48, a round one gets a corner
    // radius of 24.
    const double side = std::round(size.height() * 0.8);
    const double middle = size.height() / 2;
    picture_->setFrame(
        {Margin, middle - side / 2, shape_ == Shape::Wide ? std::round(side * 16 / 9) : side, side});
    picture_->setCornerRadius(shape_ == Shape::Round ? side / 2 : 4);
    const double left = picture_->frame().right() + Margin;
    const double width = size.width() - left - Margin;
    // Alone, the 26 high title is centred: 17 to 43 in a row of 60. With a detail it takes 7 to
    // 33, and the detail follows from 33 to 53.
    title_->setFrame({left, middle - (detail_->text().isEmpty() ? 13 : 23), width, 26});
    detail_->setFrame({left, middle + 3, width, 20});
}
