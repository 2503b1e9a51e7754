/*
 * Shows a title and a picture side by side over a background, each chosen by the control's present
 * state. The setters for these store a value per state and end in stateChanged(), which looks
 * everything up anew, hands it to the label and the picture view and asks for a layout.
 * layoutSubviews() then places the two from their measured sizes. The background is no view:
 * paintContent() looks it up whenever it paints.
 */
#include "platform/ui/controls/UIButton.h"

#include "platform/ui/accessibility/AccessibleElement.h"

#include <QPainter>
#include <QRadialGradient>
#include <algorithm>
#include <cmath>

namespace {

constexpr double Dimmed = 0.45;
constexpr double GlowReach = 40;

// Without a picture the state has none of its own, and shows the normal one.
void keep(std::map<int, UIImage> &images, const UIImage &image, ControlStates state) {
    if (image.isNull())
        images.erase(state.toInt());
    else
        images[state.toInt()] = image;
}

} // namespace

void UIButton::init() {
    UIControl::init();
    picture_ = make<UIImageView>({});
    label_ = make<UILabel>({});
    label_->setAlignment(Alignment::Center);
    label_->setFont(systemFont(15));
    // Key 0 is the normal state, the last one that find() tries, so no state is left without a
    // title color.
    colors_[0] = Qt::white;
    addSubview(picture_);
    addSubview(label_);
}

void UIButton::setTitle(const QString &title, ControlStates state) {
    set(titles_, title, state);
}

void UIButton::setTitleColor(const QColor &color, ControlStates state) {
    set(colors_, color, state);
}

void UIButton::setImage(const UIImage &image, ControlStates state) {
    // Not set(): a null image has to take the entry out, or find() would return it instead of
    // falling back.
    keep(images_, image, state);
    stateChanged();
}

void UIButton::setBackgroundImage(const UIImage &image, ControlStates state) {
    keep(backgrounds_, image, state);
    stateChanged();
}

void UIButton::setTitleInsets(const QMarginsF &insets) {
    titleInsets_ = insets;
    setNeedsLayout();
}

void UIButton::setImageInsets(const QMarginsF &insets) {
    imageInsets_ = insets;
    setNeedsLayout();
}

void UIButton::setContentAlignment(Alignment alignment) {
    alignment_ = alignment;
    setNeedsLayout();
}

// Only the highlighted and disabled bits dim. With a picture for the selected state alone, a
// selected and highlighted button finds neither its whole state nor the highlighted part in the
// map, so the selected picture is shown dimmed.
bool UIButton::dims(const PerState<UIImage> &images) const {
    const auto passing = state() & (ControlState::Highlighted | ControlState::Disabled);
    return passing && !images.contains(state().toInt()) && !images.contains(passing.toInt());
}

void UIButton::stateChanged() {
    UIControl::stateChanged();
    // init() makes label_ after picture_, so this one check covers both.
    if (!label_)
        return;
    const auto now = state();
    label_->setText(find(titles_, now));
    label_->setTextColor(find(colors_, now));
    picture_->setImage(find(images_, now));
    // Set back to 1 as well, or the picture would stay dim after the touch.
    picture_->setAlpha(dims(images_) ? Dimmed : 1);
    setNeedsLayout();
}

QString UIButton::nameIn(ControlStates state) const {
    for (const auto &text : {find(titles_, state), find(images_, state).text()})
        if (!text.isEmpty())
            return text;
    return find(backgrounds_, state).text();
}

// A button that looks the same while it is selected is said to be so. Another picture has another name.
AccessibleElement UIButton::accessibleElement() {
    auto element = UIControl::accessibleElement();
    // The picture and the label from init(). More subviews than these mean that the button has
    // other content to show.
    constexpr std::size_t OwnViews = 2;
    if (images_.empty() && backgrounds_.empty() && label_->text().isEmpty() && subviews().size() == OwnViews)
        return {}; // there is nothing to be seen
    if (element.role == QAccessible::NoRole)
        return element;
    // The highlight is left out, so the spoken name doesn't change while a finger is down.
    const auto usual = state() & ControlState::Disabled;
    element.name = nameIn(selected() ? usual | ControlState::Selected : usual);
    element.isSelected = selected() && element.name == nameIn(usual);
    return element;
}

QSizeF UIButton::titleSize() const {
    // Rounded up, so that a fraction doesn't make the label narrower than its text: 41.2 becomes
    // 42.
    const auto size = textSize(label_->text(), label_->font());
    return {std::ceil(size.width()), std::ceil(size.height())};
}

void UIButton::layoutSubviews() {
    UIControl::layoutSubviews();
    const auto area = bounds();
    const auto image = picture_->image().size();
    const auto title = titleSize();
    // Negative when the two don't fit. An area 100 wide with a picture of 20 and a title of 40
    // leaves 40: centered, the picture begins at 20 and the title at 40. When it is negative, the
    // picture begins at 0 and the title is cut to what remains.
    const double free = area.width() - image.width() - title.width();
    const double left = alignment_ == Alignment::Left ? 0 : alignment_ == Alignment::Right ? free : free / 2;
    const auto place = [&](double x, QSizeF size, const QMarginsF &insets) {
        // Centered content moves by half the difference of the insets, content at an edge by all
        // of it: 10 on the left and 0 on the right move it by 5 or by 10. Vertically it is
        // centered in each case, hence the half.
        return QRectF(x + (insets.left() - insets.right()) / (alignment_ == Alignment::Center ? 2 : 1),
                      (area.height() - size.height() + insets.top() - insets.bottom()) / 2, size.width(),
                      size.height());
    };
    picture_->setFrame(place(std::max(left, 0.0), image, imageInsets_));
    const double start = std::max(left, 0.0) + image.width();
    label_->setFrame(
        place(start, {std::min(title.width(), area.width() - start), title.height()}, titleInsets_));
}

void UIButton::sizeToFit() {
    const auto image = picture_->image().size();
    const auto title = titleSize();
    setFrame(
        {frame().topLeft(), QSizeF(image.width() + title.width(), std::max(image.height(), title.height()))});
}

void UIButton::paintContent(QPainter &painter) {
    const auto background = find(backgrounds_, state());
    if (background.isNull())
        return;
    // Multiplied, so that an opacity the painter already has stays in effect.
    if (dims(backgrounds_))
        painter.setOpacity(painter.opacity() * Dimmed);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    background.paint(painter, bounds());
}

void UIButton::paintOverChildren(QPainter &painter) {
    if (!showsTouch_ || !highlighted())
        return;
    QRadialGradient glow(bounds().center(), GlowReach);
    glow.setColorAt(0, QColor(255, 255, 255, 150));
    glow.setColorAt(1, QColor(255, 255, 255, 0));
    painter.setPen(Qt::NoPen);
    painter.setBrush(glow);
    painter.drawEllipse(bounds().center(), GlowReach, GlowReach);
}

// Has to cover what paintOverChildren() draws. The glow has a fixed radius, so a button of 40 by
// 40 reaches out to 80 by 80. It goes by showsTouch_ and not by the highlight, so the extent stays
// the same through a touch.
QRectF UIButton::contentExtent() const {
    const QPointF reach(GlowReach, GlowReach);
    return showsTouch_ ? bounds() | QRectF(bounds().center() - reach, bounds().center() + reach) : bounds();
}
