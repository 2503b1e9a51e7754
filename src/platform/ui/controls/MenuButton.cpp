/*
 * Draws the button as three thin subviews and moves them between stacked lines and a cross. Style
 * changes and layout both end in placeLines(), which works out each place from the style, the line
 * width and the bounds alone, so it can be repeated freely. Colours are kept apart from that, in
 * stateChanged().
 */
#include "platform/ui/controls/MenuButton.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"

namespace {
constexpr double LineLength = 22;
constexpr double LineDistance = 7.5;
constexpr double FoldSeconds = 0.25;
} // namespace

void MenuButton::init() {
    UIButton::init();
    for (auto &line : lines_) {
        line = add<UIView>({});
        line->setUserInteractionEnabled(false);
    }
    stateChanged();
}

void MenuButton::setStyle(Style style, bool animated) {
    // Pending layout is settled in the old style first, so that the fold starts from where the
    // lines were.
    layoutIfNeeded();
    style_ = style;
    if (animated)
        animate(FoldSeconds, [this] { placeLines(); });
    else
        placeLines();
}

void MenuButton::setLineColors(const QColor &normal, const QColor &highlighted) {
    color_ = normal;
    highlightedColor_ = highlighted;
    stateChanged();
}

void MenuButton::setLineWidth(double width) {
    lineWidth_ = width;
    setNeedsLayout();
}

AccessibleElement MenuButton::accessibleElement() {
    if (style_ == Style::Open) // the ground beside the menu closes it as well
        return {};
    auto element = UIButton::accessibleElement();
    element.name = Bundle::text("Spoken Menu");
    return element;
}

void MenuButton::stateChanged() {
    UIButton::stateChanged();
    auto color = color_;
    if (highlighted() && highlightedColor_.isValid())
        color = highlightedColor_;
    else if (highlighted())
        color.setAlphaF(color.alphaF() / 2);
    // The entries are null until init() has made the lines.
    for (const auto &line : lines_)
        if (line)
            line->setBackground(color);
}

void MenuButton::layoutSubviews() {
    UIButton::layoutSubviews();
    placeLines();
}

void MenuButton::placeLines() {
    const bool open = style_ == Style::Open;
    // side runs through -1, 0 and 1. Closed, the lines lie 7.5 above the middle, on it and 7.5
    // below; open, the outer two share the middle, turned by 45 and -45 degrees, and the middle
    // one fades.
    for (int side = -1; const auto &line : lines_) { // above the middle, in it, below
        line->setBounds({0, 0, LineLength, lineWidth_});
        line->setCornerRadius(lineWidth_ / 2);
        line->setCenter(bounds().center() + QPointF(0, open ? 0 : side * LineDistance));
        line->setTransform(QTransform().rotate(open ? -45 * side : 0));
        line->setAlpha(open && side == 0 ? 0 : 1);
        ++side;
    }
}
