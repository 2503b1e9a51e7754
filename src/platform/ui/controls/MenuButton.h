#pragma once

#include "platform/ui/controls/UIButton.h"

#include <array>

// Three lines that fold into a cross while their menu is open.
class MenuButton : public UIButton {
public:
    enum class Style { Menu = 0, Open = 1 };

    void init() override;
    Style style() const { return style_; }
    void setStyle(Style style, bool animated);
    void setLineColors(const QColor &normal, const QColor &highlighted); // invalid: the normal one, fainter
    void setLineWidth(double width);

    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;

protected:
    void stateChanged() override;

private:
    void placeLines();

    std::array<ViewPtr, 3> lines_;
    Style style_ = Style::Menu;
    QColor color_ = Qt::black;
    QColor highlightedColor_;
    double lineWidth_ = 2;
};
