/*
 * Finds the cell or controller around a view, gives views borders and round corners, and copies or
 * loads what they show. Cells are searched along the superviews, controllers along the responder
 * chain. The border helpers build on one another down to setLayerBorder, so a change there reaches
 * them all.
 */
#include "ui-kit/helpers/ViewHelpers.h"

#include "pictures/ImageProcessing.h"
#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/drawing/ImageDecoding.h"
#include "platform/ui/scrolling/UICollectionReusableView.h"
#include "platform/ui/scrolling/UITableViewCell.h"
#include "platform/ui/window/UIWindow.h"

namespace {

template <class Container>
Container *firstAround(UIView &view) {
    for (auto *one = &view; one; one = one->superview())
        if (auto *container = dynamic_cast<Container *>(one))
            return container;
    return nullptr;
}

} // namespace

UITableViewCell *firstSuperTableCellRelativeToCurrentView(UIView &view) {
    return firstAround<UITableViewCell>(view);
}

UICollectionReusableView *firstSuperCollectionCellRelativeToCurrentView(UIView &view) {
    return firstAround<UICollectionReusableView>(view);
}

UIView *firstSuperCellRelativeToCurrentView(UIView &view) {
    // The collection's cell wins even where a table cell lies nearer to the view.
    if (auto *item = firstSuperCollectionCellRelativeToCurrentView(view))
        return item;
    return firstSuperTableCellRelativeToCurrentView(view);
}

UIViewController *firstAvailableUIViewController(const UIView &view) {
    // The search begins at the next responder and not at the superview, because controllers stand
    // in the responder chain but not among the views.
    for (auto *next = view.nextResponder(); next; next = next->nextResponder())
        if (auto *controller = dynamic_cast<UIViewController *>(next))
            return controller;
    return nullptr;
}

void setLayerBorder(UIView &view, const QColor &color, double width) {
    view.setClipsToBounds(true);
    view.setBorder(width, color);
}

void setBorderColor(UIView &view, const QColor &color) {
    setLayerBorder(view, color, 1);
}

void setWhiteBorder(UIView &view) {
    setBorderColor(view, Qt::white);
}

void makeViewASCircle(UIView &view, double radius) {
    setWhiteBorder(view);
    view.setCornerRadius(radius);
}

void makeViewAsCircle(UIView &view) {
    // A view 80 wide gets a radius of 40. The radius is worked out once, so the view needs its
    // final size before the call.
    makeViewASCircle(view, view.bounds().width() / 2);
}

std::shared_ptr<UIImageView> screenShotForView(UIView &view) {
    return make<UIImageView>(view.bounds(), view.snapshot());
}

std::shared_ptr<UIImageView> screenShotForWindow() {
    auto *window = UIWindow::keyWindow();
    return window ? screenShotForView(*window) : nullptr;
}

void setPresentionPropertyWithAnother(UIView &view, UIView &other) {
    view.setAlpha(other.alpha());
    view.setAutoresizing(other.autoresizing());
    // Bounds and centre are copied in place of the frame, which depends on the transform as well.
    view.setBounds(other.bounds());
    view.setBackground(other.background());
    view.setCenter(other.center());
    view.setClipsToBounds(other.clipsToBounds());
    // The loop runs over a copy, because adding a recognizer to one view can take it from the
    // other and change the list underway.
    for (const auto &gesture : std::vector(other.gestureRecognizers()))
        view.addGestureRecognizer(gesture);
    view.setHidden(other.hidden());
    view.setTag(other.tag());
    view.setTransform(other.transform());
    view.setUserInteractionEnabled(other.userInteractionEnabled());
}

void setImageWithContentsOfFile(UIImageView &view, const QString &path, QSizeF size) {
    // Path and size are captured by value, since the work runs after this call has returned.
    view.setImageLater([path, size] {
        const auto image = decodeImageFile(path);
        // For a size of 100 by 100, a picture of 400 by 300 is shrunk, while one of 400 by 80
        // stays as it is.
        const bool larger = image.size().width() > size.width() && image.size().height() > size.height();
        return larger ? preRenderedImageWithSize(image, size) : image;
    });
}
