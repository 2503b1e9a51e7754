#pragma once

#include "platform/ui/controls/UIButton.h"

// An on/off button with a picture for each. A tap turns it over before its targets hear of it.
class SettingButton : public UIButton {
public:
    void setTitleAndImages(const QString &title, const UIImage &onImage, const UIImage &offImage);
    bool on() const { return on_; }
    void setOn(bool on);
    bool keepStatus() const { return keepStatus_; }
    void setKeepStatus(bool keep) { keepStatus_ = keep; } // taps are reported and turn nothing over

    AccessibleElement accessibleElement() override;
    void touchesEnded(const UITouch &touch) override;

private:
    bool on_ = false;
    bool keepStatus_ = false;
    UIImage onImage_;
    UIImage offImage_;
};
