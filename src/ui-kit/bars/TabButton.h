#pragma once

#include "platform/ui/controls/UIButton.h"

class BubbleLabel;

// A tab made of pictures that fill it: a ground, and over that one for rest and one for being selected. A
// touch alone doesn't change its look.
class TabButton : public UIButton {
public:
    void setBackgroundPicture(const UIImage &image) { change(background_, image); }
    void setNormalImage(const UIImage &image) { change(normalImage_, image); }
    void setHighlightImage(const UIImage &image) { change(pressedImage_, image); }
    void setHighlighted(bool) override {}

    void setCountViewValue(int count); // shows the bubble, even for 0
    void setCountViewHidden();

protected:
    void paintContent(QPainter &painter) override;

private:
    void change(UIImage &picture, const UIImage &to);

    UIImage background_;
    UIImage normalImage_;
    UIImage pressedImage_;
    std::shared_ptr<BubbleLabel> countView_;
};
