/*
 * Draws the buttons, icons and texts of a skin from their descriptions. A text that is wider than
 * its frame runs to and fro: each change of text, font or frame goes through start(), which lays
 * the labels out afresh with stop() and sets the timer for step() if it is needed.
 */
#include "player-screens/now-playing/SkinControls.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/accessibility/AccessibleElement.h"

#include <QPainter>

namespace skin {

namespace {

// Five points a second, so a text 50 points too wide takes about ten seconds each way.
constexpr Milliseconds ScrollStepTime{200}; // for one point

} // namespace

void Button::init() {
    UIButton::init();
    setShowsTouch(look_.showsTouch);
    if (!look_.disabled.isNull())
        setBackgroundImage(look_.disabled, ControlState::Disabled);
    showFace(0);
}

// An unknown face gives empty pictures. The highlighted picture is set even when the face has none
// of its own, or the one of the previous face would remain.
void Button::showFace(int face) {
    face_ = face;
    const auto pictures = look_.faces.value(face);
    setBackgroundImage(pictures.normal);
    if (!look_.showsTouch)
        setBackgroundImage(pictures.pressed.isNull() ? pictures.normal : pictures.pressed,
                           ControlState::Highlighted);
}

void Icon::setForegroundColor(const QColor &color) {
    foregroundColor_ = color;
    setNeedsDisplay();
}

// An invalid colour means no tint.
void Icon::paintOverChildren(QPainter &painter) {
    if (foregroundColor_.isValid())
        painter.fillRect(bounds(), foregroundColor_);
}

void Text::init() {
    BaseView::init();
    setUserInteractionEnabled(false);
    setClipsToBounds(true);
    const auto &lettering = look_.lettering;
    if (lettering.shadowColor.isValid())
        shadow_ = add<UILabel>({}, lettering.font, lettering.shadowColor);
    content_ = add<UILabel>({}, lettering.font, lettering.color);
}

void Text::setFrame(const QRectF &frame) {
    BaseView::setFrame(frame);
    start();
}

AccessibleElement Text::accessibleElement() {
    return content_->accessibleElement();
}

void Text::setText(const QString &text) {
    text_ = text;
    content_->setText(look_.showPrefix ? prefix_ + text_ : text_);
    if (shadow_)
        shadow_->setText(content_->text());
    start();
}

void Text::setPrefix(const QString &prefix) {
    prefix_ = prefix;
    setText(text_);
}

void Text::setFont(const QFont &font) {
    content_->setFont(font);
    if (shadow_)
        shadow_->setFont(font);
    start();
}

void Text::start() {
    stop();
    isReturning_ = false;
    // Outside a window no timer is set, and the text rests at its start.
    if (window() && contentRect().width() > bounds().width())
        scrollTimer_ = RunLoop::every(ScrollStepTime, [this] { step(); });
}

// Alignment values 0, 1 and 2 give shares of 0, 0.5 and 1: a text of 60 in a frame of 100 with
// value 1 starts at 20. One that is too wide starts at 0.
void Text::stop() {
    scrollTimer_ = {};
    const auto size = textSize(content_->text(), content_->font());
    const auto room = bounds().size() - size;
    const double share = static_cast<int>(look_.alignment) / 2.0;
    content_->setFrame({QPointF(std::max(0.0, room.width()) * share, room.height() / 2), size});
    if (shadow_)
        shadow_->setFrame(contentRect().translated(0, 1));
}

// A text of 130 in a frame of 100 moves left to -31 and then back to 0. Turning round uses up a
// step of its own.
void Text::step() {
    const double x = contentRect().x();
    if (isReturning_ ? x >= 0 : x <= bounds().width() - contentRect().width() - 1) {
        isReturning_ = !isReturning_;
        return;
    }
    for (const auto &label : subviews())
        label->setFrame(label->frame().translated(isReturning_ ? 1 : -1, 0));
}

} // namespace skin
