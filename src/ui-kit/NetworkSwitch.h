#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/controls/UIButton.h"

// The button that turns the only-Wi-Fi mode on and off and shows it by its picture; 55 x 30 points unless it
// is given a frame.
class NetworkSwitch : public UIButton {
public:
    void init() override;
    void setImageOn(const UIImage &on, const UIImage &off);

    AccessibleElement accessibleElement() override;

private:
    void showMode();

    UIImage on_;
    UIImage off_;
    Observation mode_;
};

// Loads a picture from the network when there is one that may be used for it; else the placeholder stays.
void wifiOnly_setImageWithURL(UIImageView &view, const QUrl &url, const UIImage &placeholder);
