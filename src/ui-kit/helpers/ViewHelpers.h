#pragma once

#include "platform/ui/Types.h"

#include <QColor>
#include <QSizeF>

class UIImageView;

// What a view lies in, the view itself included; null when there is none.
UITableViewCell *firstSuperTableCellRelativeToCurrentView(UIView &view);
UICollectionReusableView *firstSuperCollectionCellRelativeToCurrentView(UIView &view);
UIView *firstSuperCellRelativeToCurrentView(UIView &view); // the collection's cell before the table's
UIViewController *firstAvailableUIViewController(const UIView &view);

// Borders. All of them make the view clip.
void setLayerBorder(UIView &view, const QColor &color, double width);
void setBorderColor(UIView &view, const QColor &color); // 1 point wide
void setWhiteBorder(UIView &view);
void makeViewASCircle(UIView &view, double radius); // round corners with a thin white ring
void makeViewAsCircle(UIView &view);                // of a square view: an avatar

// A frozen picture of it, as large as its bounds.
[[nodiscard]] std::shared_ptr<UIImageView> screenShotForView(UIView &view);
[[nodiscard]] std::shared_ptr<UIImageView> screenShotForWindow(); // null without a window

// For a view that takes the place of another: its place, its looks and its gestures.
void setPresentionPropertyWithAnother(UIView &view, UIView &other);

// Reads the file in the background, and shrinks a picture that is larger than the size both ways. Whatever
// the view is given meanwhile wins.
void setImageWithContentsOfFile(UIImageView &view, const QString &path, QSizeF size);
