#include "ui-kit/helpers/DeviceOrientation.h"

#include "platform/core/Singleton.h"
#include "ui-kit/helpers/ViewRotation.h"

#include <numbers>

namespace {

struct ValidOrientation {
    Orientation value = Orientation::LandscapeRight;
};

} // namespace

double DeviceOrientation::angleFromOrientation(Orientation orientation) {
    switch (orientation) {
    case Orientation::UpsideDown:
        return std::numbers::pi;
    case Orientation::LandscapeRight:
        return std::numbers::pi / 2;
    case Orientation::LandscapeLeft:
        return -std::numbers::pi / 2;
    default:
        return 0;
    }
}

Orientation DeviceOrientation::validDeviceOrientation() {
    return Singleton<ValidOrientation>::get().value;
}

void DeviceOrientation::setValidDeviceOrientation(Orientation orientation) {
    if (orientation >= Orientation::Portrait && orientation <= Orientation::LandscapeLeft)
        Singleton<ValidOrientation>::get().value = orientation;
}

void transformViewWithOrientation(UIView &view, Orientation orientation) {
    transformToAngle(view, DeviceOrientation::angleFromOrientation(orientation));
}
