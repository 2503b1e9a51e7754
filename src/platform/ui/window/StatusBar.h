#pragma once

#include "platform/core/Timer.h"
#include "platform/ui/views/UIView.h"

// The strip over the top of all screens: it tells the time, and a tap on it scrolls back to the beginning.
class StatusBar : public UIView {
public:
    static constexpr double Height = 20;

    void init() override;
    void setLight(bool light);
    void drawRect(QPainter &painter, const QRectF &dirty) override;
    void touchesEnded(const UITouch &touch) override;

private:
    void waitForNextMinute();

    bool light_ = false;
    Timer minute_;
};
