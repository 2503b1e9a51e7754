/*
 * Declares a label whose setters share one template: it compares, stores and asks for repainting.
 * Layout and frame are left alone, so whoever changes text or font has to call sizeToFit or set a
 * frame.
 */
#pragma once

#include "platform/ui/drawing/Text.h"
#include "platform/ui/views/UIView.h"

// A text, centred vertically. Lets touches through.
class UILabel : public UIView {
public:
    UILabel() = default;
    UILabel(const QFont &font, const QColor &color, Alignment alignment = Alignment::Left,
            const QString &text = {})
        : text_(text), font_(font), textColor_(color), alignment_(alignment) {}
    void init() override;

    QString text() const { return text_; }
    void setText(const QString &text);
    QFont font() const { return font_; }
    void setFont(const QFont &font);
    QColor textColor() const { return textColor_; }
    void setTextColor(const QColor &color);
    void setHighlightedTextColor(const QColor &color);
    Alignment alignment() const { return alignment_; }
    void setAlignment(Alignment alignment);
    LineBreak lineBreak() const { return lineBreak_; }
    void setLineBreak(LineBreak lineBreak);
    int numberOfLines() const { return numberOfLines_; }
    void setNumberOfLines(int lines); // 0: any number
    double minimumFontSize() const { return minimumFontSize_; }
    void setMinimumFontSize(double size); // 0: no shrinking

    void setHighlighted(bool highlighted) override;
    void sizeToFit() override;
    // Gives UIView::accessibleElement the text to be read out.
    QString readableText() const override { return text_; }
    // Subclasses can call this with another rectangle to inset or move the text.
    virtual void drawTextInRect(QPainter &painter, const QRectF &rect);

protected:
    void paintContent(QPainter &painter) override;
    QRectF contentExtent() const override;

private:
    // Equal values return early, so setting the same text again and again costs no new picture.
    template <class T>
    void change(T &value, const T &to) {
        if (value == to)
            return;
        value = to;
        contentChanged();
    }
    QFont fittingFont(double width) const;

    QString text_;
    QFont font_ = systemFont(17);
    QColor textColor_ = Qt::black;
    // Invalid until set, which makes a highlighted label keep textColor_.
    QColor highlightedTextColor_;
    Alignment alignment_ = Alignment::Left;
    // Matters together with numberOfLines_: by default one line that is cut at its end.
    LineBreak lineBreak_ = LineBreak::Tail;
    int numberOfLines_ = 1;
    double minimumFontSize_ = 0;
};
