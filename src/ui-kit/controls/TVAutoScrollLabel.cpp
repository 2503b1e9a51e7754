/*
 * Two equal labels stand side by side on band_, and sliding the band by one loop_ makes the text
 * seem to run on without end. Whatever alters the measurements or the timing goes through
 * updateLabels, which lays out both copies and hands over to scrollLabelIfNeeded. That stops the
 * current cycle and, if the text needs it, starts period_, whose ticks call animateLabels to wait
 * through pause_ and then slide. setScrolling keeps the fade in step with rest and motion.
 */
#include "ui-kit/controls/TVAutoScrollLabel.h"

#include "platform/core/ApplicationNotices.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/window/Application.h"
#include "ui-kit/helpers/TextDrawing.h"

#include <QLinearGradient>
#include <QPainter>
#include <cmath>

namespace {

const QString MovementKey = QStringLiteral("position.x");

Milliseconds inMilliseconds(double seconds) {
    return Milliseconds(std::llround(seconds * 1000));
}

UIImage fadingEdges(double width, double left, double right) {
    QLinearGradient fade(0, 0, width, 0);
    // Without a left fade the left edge stays solid: width 100 with fades 0 and 7 gives black at 0
    // and 0.93 and transparent at 1. With 7 on both sides the stops are 0, 0.07, 0.93 and 1.
    if (left > 0)
        fade.setColorAt(0, Qt::transparent);
    fade.setColorAt(left / width, Qt::black);
    fade.setColorAt(1 - right / width, Qt::black);
    fade.setColorAt(1, Qt::transparent);
    return UIImage::draw(
        {width, 1}, [&](QPainter &painter) { painter.fillRect(QRectF(0, -1, width + 1, 3), fade); },
        std::ceil(Screen::scale()));
}

} // namespace

class TVAutoScrollLabel::Copy : public UILabel {
public:
    using UILabel::UILabel;

    void setTextShadow(const QColor &color, QPointF offset) {
        shadowColor_ = color;
        shadowOffset_ = offset;
        contentChanged();
    }
    void drawTextInRect(QPainter &painter, const QRectF &rect) override {
        if (shadowColor_.isValid()) {
            // Centres the single line in the height. The shadow is drawn before the text so as to
            // lie under it.
            const double margin = (rect.height() - lineHeight(font())) / 2;
            drawText(painter, text(), rect.adjusted(0, margin, 0, -margin).translated(shadowOffset_), font(),
                     shadowColor_, alignment());
        }
        UILabel::drawTextInRect(painter, rect);
    }

private:
    QColor shadowColor_;
    QPointF shadowOffset_;
};

TVAutoScrollLabel::TVAutoScrollLabel(const QFont &font, const QColor &color, Alignment alignment,
                                     const QString &text)
    : band_(make<UIView>({})) {
    // Made here and not in init, since the getters and setters reach into the labels.
    for (auto &label : labels_)
        label = band_->add<Copy>({}, font, color, alignment, text);
}

void TVAutoScrollLabel::init() {
    UIView::init();
    setUserInteractionEnabled(false);
    setClipsToBounds(true);
    addSubview(band_);
    // Coming back to the foreground starts the cycle again from rest.
    foreground_ = Notices::WillEnterForeground.observe([this] { scrollLabelIfNeeded(); });
}

const UILabel &TVAutoScrollLabel::first() const {
    return *labels_[0];
}

void TVAutoScrollLabel::setText(const QString &text) {
    if (text == this->text())
        return;
    for (const auto &label : labels_)
        label->setText(text);
    updateLabels();
}

void TVAutoScrollLabel::setAttributedText(const AttributedText &text) {
    setText(text.text);
    setFont(text.font);
    setTextColor(text.color);
}

void TVAutoScrollLabel::setFont(const QFont &font) {
    if (font == this->font())
        return;
    for (const auto &label : labels_)
        label->setFont(font);
    updateLabels();
}

void TVAutoScrollLabel::setTextColor(const QColor &color) {
    for (const auto &label : labels_)
        label->setTextColor(color);
}

void TVAutoScrollLabel::setHighlightedTextColor(const QColor &color) {
    for (const auto &label : labels_)
        label->setHighlightedTextColor(color);
}

void TVAutoScrollLabel::setTextShadow(const QColor &color, QPointF offset) {
    for (const auto &label : labels_)
        label->setTextShadow(color, offset);
}

void TVAutoScrollLabel::setAlignment(Alignment alignment) {
    for (const auto &label : labels_)
        label->setAlignment(alignment);
}

void TVAutoScrollLabel::setHighlighted(bool highlighted) {
    if (highlighted == this->highlighted())
        return;
    UIView::setHighlighted(highlighted);
    for (const auto &label : labels_)
        label->setHighlighted(highlighted);
    scrollLabelIfNeeded();
    highlightedDidChange_();
}

void TVAutoScrollLabel::setScrollEnabled(bool enabled) {
    change(scrollEnabled_, enabled);
}

void TVAutoScrollLabel::setScrollSpeed(double pointsPerSecond) {
    change(scrollSpeed_, pointsPerSecond);
}

void TVAutoScrollLabel::setPauseInterval(double seconds) {
    change(pauseInterval_, seconds);
}

void TVAutoScrollLabel::setLabelSpacing(double points) {
    change(labelSpacing_, points);
}

void TVAutoScrollLabel::setFadeLength(double points) {
    fadeLength_ = points;
    // Only the mask depends on this length, so a running slide goes on.
    setScrolling(scrolling_);
}

AccessibleElement TVAutoScrollLabel::accessibleElement() {
    return labels_[0]->accessibleElement();
}

void TVAutoScrollLabel::setFrame(const QRectF &frame) {
    UIView::setFrame(frame);
    // A mere move keeps the size, so it does not restart the slide.
    change(laidOutFor_, bounds().size());
}

void TVAutoScrollLabel::updateLabels() {
    const auto size = bounds().size();
    const double textWidth = textSize(text(), font()).width();
    const bool fits = textWidth <= size.width();
    // In a width of 100, a text of 178 gets copies 180 wide and, with a spacing of 20, a loop_ of
    // 200 and a band of 380. A text that fits gets the full width, which gives the alignment room
    // to act, and a loop_ of 0, which rules out scrolling.
    const QSizeF copy(fits ? size.width() : std::ceil(textWidth + 2), size.height());
    loop_ = fits ? 0 : copy.width() + labelSpacing_;
    labels_[0]->setFrame({{0, 0}, copy});
    labels_[1]->setFrame({{loop_, 0}, copy});
    labels_[1]->setHidden(fits);
    band_->setFrame({0, 0, loop_ + copy.width(), size.height()});
    scrollLabelIfNeeded();
}

void TVAutoScrollLabel::scrollLabelIfNeeded() {
    band_->removeAnimation(MovementKey);
    pause_ = {};
    period_ = {};
    setScrolling(false);
    // The checks also keep a speed of zero out of the division. With loop_ 200, speed 30 and a
    // pause of 1.5 the period is 8167 ms, rest and slide together, so a tick falls about where the
    // last slide ends.
    if (scrollEnabled_ && window() && loop_ > 0 && scrollSpeed_ > 0)
        period_ = RunLoop::every(inMilliseconds(loop_ / scrollSpeed_ + pauseInterval_),
                                 [this] { animateLabels(); });
}

void TVAutoScrollLabel::animateLabels() {
    setScrolling(false);
    // At its end the band jumps back, which puts the first copy where the second has just arrived.
    pause_ = RunLoop::after(inMilliseconds(pauseInterval_), [this] {
        // Moving text is cut off on the left as well, so that edge must fade too.
        setScrolling(true);
        band_->addAnimation(MovementKey, {.kind = LayerAnimation::MoveX,
                                          .values = {0, -loop_},
                                          .duration = loop_ / scrollSpeed_,
                                          .curve = Curve::EaseInOut});
    });
}

void TVAutoScrollLabel::setScrolling(bool scrolling) {
    scrolling_ = scrolling;
    const double width = bounds().width();
    // At most half the width, or the two black stops of the gradient would change places: a width
    // of 10 gives 5, not 7.
    const double fade = loop_ > 0 ? std::min(fadeLength_, width / 2) : 0;
    setMask(fade > 0 ? fadingEdges(width, scrolling ? fade : 0, fade) : UIImage());
}
