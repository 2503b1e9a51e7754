/*
 * Fills one recycled tile of the online grids. init builds the views once, a content setter fills
 * them, and layoutSubviews places them by the width of the tile. The content setters first go
 * through show, which clears what an earlier entry left behind, and then add what is their own. A
 * mark goes on after the content, because show takes it away.
 */
#include "online-screens/home/ImageCollectionCell.h"

#include "online/ServiceAddress.h"
#include "online/kernel/ParseDataFromWeb.h"
#include "online/models/OnlineListInfoModel.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "themes/SkinColors.h"

void ImageCollectionCell::init() {
    UICollectionReusableView::init();
    homeImageView_ = contentView()->add<UIImageView>({});
    homeImageView_->setContentMode(ContentMode::Fill);
    homeImageView_->setClipsToBounds(true);
    flagImageView_ = contentView()->add<UIImageView>({});
    titleLabel_ = contentView()->add<UILabel>({}, systemFont(14), Qt::black);
    detailLabel_ = contentView()->add<UILabel>({}, systemFont(11), Qt::white, Alignment::Center);
    detailLabel_->setNumberOfLines(2);

    markPlate_ = contentView()->add<UIView>({0, 0, 40, 40});
    markPlate_->setBackground(QColor(0, 0, 0, 150));
    markPlate_->setCornerRadius(20);
    markPlate_->setHidden(true);
    playingView_ = markPlate_->add<UIImageView>({7.5, 4, 25, 28});
    indicatorView_ =
        markPlate_->add<UIActivityIndicatorView>({10, 10, 20, 20}, UIActivityIndicatorView::White);
}

void ImageCollectionCell::show(const QString &picture, const QString &title) {
    isColorTile_ = false;
    homeImageView_->setBackground({});
    homeImageView_->setImageUrl(ServiceAddress::fromReply(picture),
                                UIImage::named("SingleSongRecommendDefaultImage.jpg"));
    flagImageView_->setImage({});
    titleLabel_->setText(title);
    titleLabel_->setTextColor(SkinColors::current().text);
    detailLabel_->setText({});
    setMark(Mark::None);
    // Label frames and line count depend on the title and on isColorTile_, so a reused tile needs
    // a new layout even when its size stays the same.
    setNeedsLayout();
}

void ImageCollectionCell::setGridCellConten(const MusicCircleRecommendSingleSong &song) {
    show(song.pictureUrlString, song.title);
    if (!song.isFirstPublic)
        return;
    // The detail label doubles as the text of the flag: for a picture tile, layoutSubviews gives
    // it the flag's frame.
    flagImageView_->setImage(UIImage::named("FirstPublicTextBackground"));
    detailLabel_->setText(Bundle::text("First Public"));
}

void ImageCollectionCell::setGridCellContentWithInfoModel(const OnlineListInfoModel &list) {
    show(list.pic_url, list.title);
}

void ImageCollectionCell::setGridCellContentWithColor(const QColor &color, const OnlineListInfoModel &list) {
    show({}, {});
    // Set after show, which resets the flag to false and may put the default picture where the
    // colour has to be seen.
    isColorTile_ = true;
    homeImageView_->setImage({});
    homeImageView_->setBackground(color);
    detailLabel_->setText(list.title);
}

void ImageCollectionCell::setCellAsMoreChoices() {
    show({}, {});
    homeImageView_->setImage(UIImage::named("FirstPublicMoreSongs"));
}

void ImageCollectionCell::setMark(Mark mark) {
    // The same mark again changes nothing, so an animation that runs isn't started afresh by each
    // notice from the player.
    if (std::exchange(mark_, mark) == mark)
        return;
    markPlate_->setHidden(mark == Mark::None);
    mark == Mark::Loading ? indicatorView_->startAnimating() : indicatorView_->stopAnimating();
    playingView_->stopAnimating();
    playingView_->setHidden(mark == Mark::Loading);
    // Paused and Playing share the frames; Paused rests on the first one, since the animation was
    // stopped above.
    if (mark != Mark::Paused && mark != Mark::Playing)
        return;
    std::vector<UIImage> frames;
    for (int number = 1; number <= 4; ++number)
        frames.push_back(UIImage::named(QStringLiteral("img_playing_%1.png").arg(number)).tinted(Qt::white));
    playingView_->setImage(frames.front());
    playingView_->setFrames(frames, 1.0);
    if (mark == Mark::Playing)
        playingView_->startAnimating();
}

void ImageCollectionCell::setHighlighted(bool highlighted) {
    UICollectionReusableView::setHighlighted(highlighted);
    homeImageView_->setAlpha(highlighted ? 0.7 : 1);
}

AccessibleElement ImageCollectionCell::accessibleElement() {
    auto element = UICollectionReusableView::accessibleElement();
    // A tile with neither title, detail nor a text for its picture has nothing to open. The &= can
    // only withdraw pressability, not grant it.
    const bool isPlaceholder = titleLabel_->text().isEmpty() && detailLabel_->text().isEmpty() &&
                               homeImageView_->image().text().isEmpty();
    element.isPressable &= !isPlaceholder;
    return element;
}

void ImageCollectionCell::layoutSubviews() {
    UICollectionReusableView::layoutSubviews();
    const double side = bounds().width();
    const bool isSmall = side < 120;
    const QRectF picture(0, 0, side, side);
    homeImageView_->setFrame(picture);
    // The plate is 40 wide, so a centre 28 from the edges leaves 28 - 20 = 8 free at the right and
    // the bottom.
    markPlate_->setCenter({side - 28, side - 28});
    flagImageView_->setFrame({6, 6, 36, 18});

    // A title of one line hangs under its picture as the first of two does.
    titleLabel_->setFont(systemFont(isSmall ? 12 : 14));
    const double line = lineHeight(titleLabel_->font());
    // With a line height of 17, two lines need 2 * 17 + 4 = 38: a tile with 46 under its picture
    // may wrap a long title, one with 24 keeps a single line.
    const bool wraps = bounds().height() - side >= 2 * line + 4 &&
                       textSize(titleLabel_->text(), titleLabel_->font()).width() > side;
    titleLabel_->setNumberOfLines(wraps ? 2 : 1);
    titleLabel_->setFrame({0, side + 4, side, std::ceil(wraps ? 2 * line : line)});

    // A colour tile has its title across the whole square, 8 in from each side, hence the larger
    // type.
    detailLabel_->setFont(systemFont(!isColorTile_ ? 11 : isSmall ? 18 : 24));
    detailLabel_->setFrame(isColorTile_ ? picture.adjusted(8, 0, -8, 0) : flagImageView_->frame());
}
