/*
 * Shows a photo with a movable square and hands over the pixels inside it. The square is kept in
 * the photo's pixels; toView maps it to the screen for drawing, and its inverse maps touches back.
 * A touch first records where it began and what it took hold of, then each move works out the
 * square anew from that record. The controller gives the view its frame, which the mapping depends
 * on, and reads the pixels when the user confirms.
 */
#include "account/screens/SquareCropController.h"

#include "account/screens/AccountForm.h"

#include <QPainter>
#include <QPainterPath>

namespace {

// A longer photo is drawn from a reduced copy, which keeps dragging quick; the cut is still made
// from the full photo.
constexpr int CropPreviewPixels = 1024;
constexpr double CropMargin = 20; // around the photo, in points like the next two
constexpr double CropCornerReach = 24;
constexpr double SmallestCrop = 60;
constexpr QPointF CropCorners[] = {{-1, -1}, {1, -1}, {-1, 1}, {1, 1}};

// Uses the width for both axes, so it holds for squares only. For a square from (100, 100) to
// (300, 300), the direction (1, -1) gives (300, 100), the upper right corner.
QPointF cornerOf(const QRectF &square, QPointF direction) {
    return square.center() + direction * square.width() / 2;
}

} // namespace

void SquareCropView::init() {
    UIView::init();
    setBackground(QColor(28, 30, 33));
    const double side = std::min(photo_.width(), photo_.height());
    // A photo of 4000 by 3000 begins with a side of 3000 at (500, 0).
    square_ = {(photo_.width() - side) / 2, (photo_.height() - side) / 2, side, side};
    preview_ = std::max(photo_.width(), photo_.height()) <= CropPreviewPixels
                   ? photo_
                   : photo_.scaled(CropPreviewPixels, CropPreviewPixels, Qt::KeepAspectRatio,
                                   Qt::SmoothTransformation);
}

QImage SquareCropView::croppedPixels() const {
    // Position and side are rounded separately and could together pass the edge by a pixel: in a
    // photo 200 wide, x = 100.5 and side 99.5 become 101 and 100. The limit moves x back to 100;
    // QImage::copy would otherwise add blank pixels.
    const int side = std::max(1, qRound(square_.width()));
    return photo_.copy(std::min(qRound(square_.x()), photo_.width() - side),
                       std::min(qRound(square_.y()), photo_.height() - side), side, side);
}

QTransform SquareCropView::toView() const {
    // The smaller ratio lets the whole photo fit. A view of 440 by 480 and a photo of 4000 by 3000
    // give min(0.1, 0.147) = 0.1, so the photo covers 400 by 300 points from (20, 90). The steps
    // below apply to a point from the last to the first.
    const double scale = std::min((bounds().width() - 2 * CropMargin) / photo_.width(),
                                  (bounds().height() - 2 * CropMargin) / photo_.height());
    return QTransform::fromTranslate(bounds().center().x(), bounds().center().y())
        .scale(scale, scale)
        .translate(-photo_.width() / 2.0, -photo_.height() / 2.0);
}

void SquareCropView::drawRect(QPainter &painter, const QRectF &) {
    const QRectF photo = toView().mapRect(QRectF(photo_.rect()));
    const QRectF square = squareFrame();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.fillRect(photo, Qt::white);
    painter.drawImage(photo, preview_);
    // A path is filled by the odd-even rule unless told otherwise, so the inner rectangle stays
    // clear.
    QPainterPath outside;
    outside.addRect(photo);
    outside.addRect(square);
    painter.fillPath(outside, QColor(0, 0, 0, 150));
    painter.setPen(QPen(Qt::white, 1.5));
    painter.drawRect(square);
    painter.setPen(QPen(QColor(0, 0, 0, 90), 1));
    painter.setBrush(Qt::white);
    for (const QPointF corner : CropCorners)
        painter.drawEllipse(cornerOf(square, corner), 6, 6);
}

void SquareCropView::touchesBegan(const UITouch &touch) {
    const QPointF point = touch.locationIn(*this);
    touchedAt_ = toView().inverted().map(point);
    squareAtTouch_ = square_;
    pulledCorner_.reset();
    // Reach is measured in points on the screen, so it feels the same at any scale. When several
    // corners of a small square are in reach, the last in the list wins.
    for (const QPointF corner : CropCorners)
        if (QLineF(point, cornerOf(squareFrame(), corner)).length() <= CropCornerReach)
            pulledCorner_ = corner;
}

void SquareCropView::touchesMoved(const UITouch &touch) {
    // Measured from the start of the touch, not from the last move, so a finger that went past the
    // edge and returns finds the square under it again.
    const QPointF shift = toView().inverted().map(touch.locationIn(*this)) - touchedAt_;
    pulledCorner_ ? resizeSquare(shift) : moveSquare(shift);
    setNeedsDisplay();
}

void SquareCropView::moveSquare(QPointF shift) {
    const QPointF wanted = squareAtTouch_.topLeft() + shift;
    square_.moveTo(std::max(0.0, std::min(wanted.x(), photo_.width() - square_.width())),
                   std::max(0.0, std::min(wanted.y(), photo_.height() - square_.height())));
}

// The opposite corner stays.
void SquareCropView::resizeSquare(QPointF shift) {
    const QPointF direction = *pulledCorner_;
    const QPointF fixed = cornerOf(squareAtTouch_, -direction);
    // The space from the fixed corner to the nearer of the two edges being pulled towards.
    const double room = std::min(direction.x() > 0 ? photo_.width() - fixed.x() : fixed.x(),
                                 direction.y() > 0 ? photo_.height() - fixed.y() : fixed.y());
    // The shift along the diagonal is averaged over both axes. Pulling the upper left corner of a
    // square with side 3000 by (300, 100) gives 3000 - 400 / 2 = 2800.
    const double wanted = squareAtTouch_.width() + QPointF::dotProduct(shift, direction) / 2;
    // The smallest side is given in points, so at a scale of 0.1 it is 600 pixels. The room is
    // applied last and wins, which keeps the square inside a photo that is too narrow for that.
    const double side = std::min(std::max(wanted, SmallestCrop / toView().m11()), room);
    // Pulling to the left or upwards puts the second point before the first; normalized() restores
    // a positive size.
    square_ = QRectF(fixed, fixed + direction * side).normalized();
}

SquareCropController::SquareCropController(const UIImage &photo, QString title,
                                           Deferred<const QImage &> cropped)
    : title_(std::move(title)), cropped_(std::move(cropped)), cropView_(make<SquareCropView>({}, photo)) {
    themeInsensitive = true;
}

void SquareCropController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    setEnableGesture(false);
    addSubContentView(cropView_);
    setNeedSetContentInset();
}

NavigationItemPtr SquareCropController::navigationBarDescription() {
    auto item = defaultNavigationDescription(title_);
    item->setRightButtonItem(wordBarButton("Done", *this));
    return item;
}

void SquareCropController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // The square needs no change here: it is in the photo's pixels, and its place on the screen
    // follows from the new bounds.
    cropView_->setFrame(freeArea());
}

void SquareCropController::rightButtonClicked(UIButton &) {
    closeMyself();
    // The callback is taken out of the member before it runs, so the member no longer holds it by
    // then.
    std::exchange(cropped_, {})(cropView_->croppedPixels());
}
