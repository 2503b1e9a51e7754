#pragma once

#include "platform/core/Deferred.h"
#include "platform/ui/drawing/UIImage.h"

// The photo album is the desktop's file chooser. There is no camera.
namespace UIImagePicker {

// Reports once, with the picture upright:
// nothing when the user cancels, a null picture when the file is none.
void pick(Deferred<std::optional<UIImage>> finished);

} // namespace UIImagePicker
