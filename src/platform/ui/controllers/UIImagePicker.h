#pragma once

#include "platform/core/Deferred.h"
#include "platform/ui/drawing/UIImage.h"

// The photo album is the desktop's file chooser. There is no camera.
namespace UIImagePicker {

// Reports once, with the picture upright:
// nothing when the user cancels, a null picture when the file is none.
void pick(Deferred<std::optional<UIImage>> finished);

// Answers in place of the file chooser, until an empty one is given; for tests.
void pretend(std::function<std::optional<UIImage>()> choose);

} // namespace UIImagePicker
