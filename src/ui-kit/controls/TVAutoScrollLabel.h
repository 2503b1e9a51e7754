#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/views/UILabel.h"

struct AttributedText;

// A label of one line whose text, when it is too wide, runs through it in a loop: it rests, slides left until
// a second copy stands in its place, and rests again. Its edges fade.
class TVAutoScrollLabel : public UIView {
public:
    explicit TVAutoScrollLabel(const QFont &font = systemFont(17), const QColor &color = Qt::black,
                               Alignment alignment = Alignment::Left, const QString &text = {});
    void init() override;

    // As a label's. The alignment matters only to a text that fits.
    QString text() const { return first().text(); }
    void setText(const QString &text);
    void setAttributedText(const AttributedText &text);
    QFont font() const { return first().font(); }
    void setFont(const QFont &font);
    QColor textColor() const { return first().textColor(); }
    void setTextColor(const QColor &color);
    void setHighlightedTextColor(const QColor &color);
    void setTextShadow(const QColor &color, QPointF offset);
    Alignment alignment() const { return first().alignment(); }
    void setAlignment(Alignment alignment);
    void setHighlighted(bool highlighted) override;
    void setHighlightedDidChangeCallback(Deferred<> callback) { highlightedDidChange_ = std::move(callback); }

    bool scrollEnabled() const { return scrollEnabled_; }
    void setScrollEnabled(bool enabled);
    void setScrollSpeed(double pointsPerSecond);
    void setPauseInterval(double seconds);
    void setLabelSpacing(double points);
    void setFadeLength(double points);
    bool scrolling() const { return scrolling_; } // it moves right now

    AccessibleElement accessibleElement() override;
    void setFrame(const QRectF &frame) override;
    void didMoveToWindow() override { scrollLabelIfNeeded(); }

private:
    class Copy;

    const UILabel &first() const;
    template <class T>
    void change(T &value, T to) {
        if (std::exchange(value, to) != to)
            updateLabels();
    }
    void updateLabels();
    void scrollLabelIfNeeded();
    void animateLabels();
    void setScrolling(bool scrolling);

    std::array<std::shared_ptr<Copy>, 2> labels_;
    ViewPtr band_;    // holds both, and is what moves
    double loop_ = 0; // from one copy to the next; 0 while the text fits
    QSizeF laidOutFor_;
    bool scrollEnabled_ = true;
    bool scrolling_ = false;
    double scrollSpeed_ = 30;
    double pauseInterval_ = 1.5;
    double labelSpacing_ = 20;
    double fadeLength_ = 7;
    Deferred<> highlightedDidChange_;
    Timer period_;
    Timer pause_;
    Observation foreground_;
};
