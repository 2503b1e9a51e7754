#pragma once

#include "screen-framework/NBaseFrameController.h"

// A whole photo with a square on it, outside of which it is dimmed. A drag moves the square; one that begins
// at a corner changes its size. It starts as the largest one in the middle, and never leaves the photo.
class SquareCropView : public UIView {
public:
    explicit SquareCropView(const UIImage &photo) : photo_(photo.pixels()) {}
    void init() override;

    [[nodiscard]] QImage croppedPixels() const;
    [[nodiscard]] QRectF squareFrame() const { return toView().mapRect(square_); }

    void drawRect(QPainter &painter, const QRectF &) override;
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &touch) override;

private:
    QTransform toView() const; // from the photo's pixels
    void moveSquare(QPointF shift);
    void resizeSquare(QPointF shift);

    QImage photo_;
    QImage preview_;
    // These are in the photo's pixels.
    QRectF square_;
    QRectF squareAtTouch_;
    QPointF touchedAt_;
    std::optional<QPointF> pulledCorner_; // as a direction from the middle: both parts are 1 or -1
};

// The screen around it. It closes itself, and reports only when the user confirms.
class SquareCropController : public NBaseFrameController {
public:
    SquareCropController(const UIImage &photo, QString title, Deferred<const QImage &> cropped);

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
    void rightButtonClicked(UIButton &) override;

protected:
    void setNeedSetContentInset() override;

private:
    QString title_;
    Deferred<const QImage &> cropped_;
    std::shared_ptr<SquareCropView> cropView_;
};
