/*
 * Paints the latest picture of a video and lays out what is shown while one loads. The player
 * hands over pictures through a callback, and the view keeps the newest and asks to be painted
 * again. The loading view centres a spinner and title as one group measured from the text, so a
 * new name needs a new layout.
 */
#include "online-screens/video/MVPlayerViews.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "video/RaAVPlayer.h"

void MVPlayerView::setPlayer(RaAVPlayer &player) {
    player.setPictureTarget({weak(this),
                             [this](const QImage &picture) {
                                 picture_ = picture;
                                 contentChanged();
                             }});
}

void MVPlayerView::paintContent(QPainter &painter) {
    if (picture_.isNull())
        return;
    // Pixels needn't be square, so the shape comes from the densities: 1440 by 1080 pixels at
    // densities in the ratio 3 to 4 make 480 by 270, which is 16:9.
    const QSizeF shape(picture_.width() / double(picture_.dotsPerMeterX()),
                       picture_.height() / double(picture_.dotsPerMeterY()));
    // It fills the window, but one that is turned the other way would show only a strip of it.
    const bool isTurned = (bounds().height() > bounds().width()) != (shape.height() > shape.width());
    // A 16:9 picture in a window of 1600 by 1000 becomes about 1778 by 1000 and loses 89 on each
    // side.
    QRectF place(
        {}, shape.scaled(bounds().size(), isTurned ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding));
    place.moveCenter(bounds().center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, picture_);
}

void RaMVLoadingView::init() {
    UIView::init();
    setBackground(QColor(0x10, 0x16, 0x1c));
    logoImageView_ = add<UIImageView>({}, UIImage::named("about-logo"));
    loadingIndicator_ = add<UIActivityIndicatorView>({}, UIActivityIndicatorView::White);
    playingMVTitleLabel_ = add<UILabel>({}, systemFont(15), Qt::white);
    playingMVTitleLabel_->setNumberOfLines(3);
    returnButton_ = add<UIButton>({0, 20, 56, 44});
    returnButton_->setImage(UIImage::named("btn_back_white"));
}

void RaMVLoadingView::setMVName(const QString &name) {
    playingMVTitleLabel_->setText((Bundle::text("To Play:") + name).trimmed());
    setNeedsLayout();
}

void RaMVLoadingView::layoutSubviews() {
    constexpr double LineHeight = 24, Gap = 8;
    const QPointF middle = bounds().center();
    logoImageView_->setCenter({middle.x(), middle.y() - logoImageView_->bounds().height() / 2});

    const double spinner = loadingIndicator_->bounds().width() + Gap;
    // The height matches the title's limit of three lines; a longer name is cut to this room.
    const QSizeF room(bounds().width() - 60 - spinner, 3 * LineHeight);
    const QSizeF title =
        textSize(playingMVTitleLabel_->text(), playingMVTitleLabel_->font(), room).boundedTo(room);
    // With 28 for spinner and gap and a title of 200, the group starts 114 left of the middle.
    const double left = middle.x() - (spinner + title.width()) / 2;
    const double top = middle.y() + LineHeight;
    loadingIndicator_->setCenter({left + (spinner - Gap) / 2, top + title.height() / 2});
    // The extra 1 is slack, as a width rounded down could wrap the last word.
    playingMVTitleLabel_->setFrame({left + spinner, top, title.width() + 1, title.height()});
}
