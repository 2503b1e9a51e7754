#pragma once

#include "platform/core/Observation.h"
#include "ui-kit/controls/RaSlider.h"

// A slider that follows and sets the machine's output volume.
class VolumeView : public UIView {
public:
    void init() override;
    void sizeToFit() override; // as high as its thumb needs
    void layoutSubviews() override;

private:
    std::shared_ptr<RaSlider> slider_;
    Observation volume_;
};
