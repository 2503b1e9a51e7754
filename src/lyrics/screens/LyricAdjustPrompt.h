#pragma once

#include "platform/ui/views/UILabel.h"

// A text that grows, fades, and removes itself after 0.6 seconds.
class LyricAdjustPrompt : public UILabel {
public:
    void setPrompt(const QString &text);

private:
    void showNextStep();

    int step_ = 0;
    Timer timer_;
};
