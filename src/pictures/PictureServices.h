#pragma once

#include "platform/core/Singleton.h"
#include "platform/ui/drawing/UIImage.h"

// What the pictures ask of parts that they don't know. Set once, when the application starts.
struct PictureServices {
    // The hearts of a song row in the current skin.
    std::function<UIImage()> inLoveImage = [] { return UIImage(); };
    std::function<UIImage()> unLoveImage = [] { return UIImage(); };
};

[[nodiscard]] inline PictureServices &pictureServices() {
    return Singleton<PictureServices>::get();
}
