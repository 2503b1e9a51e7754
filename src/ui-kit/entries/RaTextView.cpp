#include "ui-kit/entries/RaTextView.h"

#include "platform/ui/accessibility/AccessibleElement.h"

void RaTextView::init() {
    UITextView::init();
    hint_ = add<UILabel>({});
    hint_->setNumberOfLines(0);
    hint_->setLineBreak(LineBreak::Word);
}

void RaTextView::setPlaceHolder(const QString &text) {
    hint_->setText(text);
    setNeedsLayout();
}

AccessibleElement RaTextView::accessibleElement() {
    auto element = UITextView::accessibleElement();
    if (element.role == QAccessible::EditableText)
        element.name = placeHolder();
    return element;
}

// Every change of text, composed text or font comes by here.
void RaTextView::layoutSubviews() {
    UITextView::layoutSubviews();
    constexpr double Margin = 8;
    const auto inset = contentInset();
    const double width = bounds().width() - inset.left() - inset.right() - 2 * Margin;
    hint_->setHidden(!text().isEmpty() || isComposing());
    hint_->setFont(font());
    hint_->setFrame({Margin, Margin, width, textSize(hint_->text(), font(), {width, 0}).height()});
}

void UIPlaceHolderTextView::init() {
    RaTextView::init();
    setBackground(QColor(Qt::white));
    setClipsToBounds(true);
    setCornerRadius(10);
    setBorder(1, QColor(128, 128, 128));
    setPlaceholderColor(QColor(170, 170, 170));
}
