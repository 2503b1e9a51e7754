#pragma once

#include "pictures/BoundedImageCache.h"

// The pictures that the screens share: the icons of song rows, each scaled once to the size at which rows
// show it, and the covers that were decoded lately. An icon is null until its group has been loaded. Main
// thread; the one there is belongs to PictureManager.
class ImageCaches {
public:
    void loadCommonCellImages(); // with the skin's hearts, which are loaded again each time
    void loadLocalCellImages();
    void loadOnlineCellImages(); // with the common ones
    void loadAllCellImages();

    // After a change of skin.
    void loadCellCommonThemeImages();
    void loadOnlineCellThemeImages() { loadCellCommonThemeImages(); }
    void loadLocalCellThemeImages() { loadCellCommonThemeImages(); }

    // Common
    UIImage cellPodImage;  // of the device's media library; in the local group too
    UIImage cellUserImage; // kept on the device
    UIImage cellHQImage;
    UIImage cellSQImage; // lossless
    UIImage cellDeleteImage;
    UIImage cellInloveImage;
    UIImage cellUnloveImage;

    // Local
    UIImage cellAddToListImage;
    UIImage cellLocalFavoriteImage;
    UIImage cellUnlocalFavoriteImage;

    // Online
    UIImage cellMVImage;
    UIImage cellDownloadButton;
    UIImage cellRedHeart;
    UIImage cellDownloadingImage;
    UIImage cellWaingForDownloadImage;
    UIImage cellDownloadFailedImage;

    BoundedImageCache covers{32 * 1024 * 1024};

private:
    bool hasCachedCommonCellImages_ = false;
    bool hasCachedLocalCellImages_ = false;
    bool hasCachedOnlineCellImages_ = false;
};
