/*
 * Puts a search field together from a white plate, a magnifying glass, a text field and a cancel
 * button, and passes on what happens in them to its own delegate. The bar is itself the delegate
 * of the text field and hears from it when editing begins and when Return is pressed; the button
 * reports through a target. All three go out through tell(). Showing the button narrows the plate,
 * so showsCancelButton_ decides both the alpha and the layout.
 */
#include "platform/ui/controls/UISearchBar.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/drawing/Tint.h"

#include <QPainter>

namespace {

constexpr double Margin = 8;
constexpr double FieldHeight = 28;
constexpr double CancelWidth = 56;
constexpr double GlassSize = 14;

UIImage magnifyingGlass() {
    const auto draw = [](QPainter &painter) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(QColor(142, 142, 147), 1.4, Qt::SolidLine, Qt::RoundCap));
        painter.drawEllipse(QRectF(1, 1, 9, 9));
        painter.drawLine(QPointF(9, 9), QPointF(13, 13));
    };
    return UIImage::draw({GlassSize, GlassSize}, draw, 3);
}

} // namespace

void UISearchBar::init() {
    UIView::init();
    plate_ = add<UIView>({});
    plate_->setBackground(QColor(Qt::white));
    plate_->setCornerRadius(5);
    // Centers the glass in a square as wide as the field is high: (28 - 14) / 2 = 7 on each side.
    // The text field begins where that square ends.
    constexpr double Around = (FieldHeight - GlassSize) / 2;
    plate_->add<UIImageView>({Around, Around, GlassSize, GlassSize}, magnifyingGlass());
    field_ = plate_->add<UITextField>({});
    field_->setShowsClearButton(true);
    // Shares the bar's own reference count but points to its private base, which only the bar's
    // own code can convert to. The field holds its delegate weakly, so the two don't keep each
    // other alive.
    field_->setDelegate(
        std::shared_ptr<UITextFieldDelegate>(shared_from_this(), static_cast<UITextFieldDelegate *>(this)));
    cancel_ = add<UIButton>({});
    cancel_->setTitle(Bundle::text("Cancel"));
    cancel_->setAlpha(0);
    cancel_->addTarget(weak(this), [this](UIControl &) { tell(&UISearchBarDelegate::cancelButtonClicked); });
    setTintColor(DefaultTint);
}

void UISearchBar::setShowsCancelButton(bool shows, bool animated) {
    showsCancelButton_ = shows;
    // Lays out at once and not through setNeedsLayout(), so that the new frames are set inside the
    // animated change, together with the alpha.
    const auto change = [this] {
        cancel_->setAlpha(showsCancelButton_ ? 1 : 0);
        layoutSubviews();
    };
    if (animated)
        animate(0.25, change);
    else
        change();
}

void UISearchBar::setTintColor(const QColor &color) {
    cancel_->setTitleColor(color);
}

void UISearchBar::layoutSubviews() {
    UIView::layoutSubviews();
    const auto size = bounds().size();
    // A bar 320 wide gives the plate 320 - 8 - 56 = 256 with the button and 320 - 8 - 8 = 304
    // without it.
    const double width = size.width() - Margin - (showsCancelButton_ ? CancelWidth : Margin);
    plate_->setFrame({Margin, (size.height() - FieldHeight) / 2, width, FieldHeight});
    field_->setFrame({FieldHeight, 0, width - FieldHeight, FieldHeight});
    cancel_->setFrame({size.width() - CancelWidth, 0, CancelWidth, size.height()});
}

// The lock holds the delegate while it is being told; without a delegate the notice is dropped.
void UISearchBar::tell(void (UISearchBarDelegate::*notice)(UISearchBar &)) {
    if (const auto delegate = delegate_.lock())
        std::invoke(notice, *delegate, *this);
}

void UISearchBar::didBeginEditing(UITextField &) {
    tell(&UISearchBarDelegate::textDidBeginEditing);
}

bool UISearchBar::shouldReturn(UITextField &) {
    if (!text().isEmpty())
        tell(&UISearchBarDelegate::searchButtonClicked);
    return true;
}
