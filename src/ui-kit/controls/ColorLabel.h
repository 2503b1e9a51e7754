#pragma once

#include "platform/ui/views/UILabel.h"

// One line made of runs of text, each in a colour of its own. Without runs it is a plain label.
class ColorLabel : public UILabel {
public:
    using UILabel::UILabel;

    void addText(const QString &text, const QColor &color); // it follows the runs before it
    void clearColorTexts();

    QString readableText() const override;
    void drawTextInRect(QPainter &painter, const QRectF &rect) override;

private:
    struct Run {
        QString text;
        QColor color;
    };
    std::vector<Run> runs_;
};
