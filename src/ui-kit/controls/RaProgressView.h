#pragma once

#include "platform/ui/views/UIProgressView.h"

// A plain bar as long as the progress and as high as the view, without a track.
class RaProgressView : public UIProgressView {
public:
    void init() override {
        UIProgressView::init();
        setTrackColor(Qt::transparent);
    }

protected:
    QRectF trackRect() const override { return bounds(); }
};
