#pragma once

#include "platform/ui/controls/UIButton.h"

// These two take a touch only where their picture can be seen; without a picture, everywhere.

class IrregularButton : public UIButton {
public:
    bool pointInside(QPointF point) const override;
};

class IrregularView : public UIImageView {
public:
    using UIImageView::UIImageView;
    void init() override;
    bool pointInside(QPointF point) const override;
};
