/*
 * Fills the shared icon fields from constant tables. A row of a table pairs a field with a
 * picture's name and a size in points, and one loop serves the three groups. A flag for each group
 * lets its table run once, while the two hearts are drawn again at each call, because they come
 * from the skin. Loading the online group brings in the common one first; loading the local group
 * doesn't.
 */
#include "pictures/ImageCaches.h"

#include "pictures/ImageProcessing.h"
#include "pictures/PictureServices.h"

#include <span>
#include <utility>

namespace {

constexpr QSizeF Mark(12, 12);
constexpr QSizeF Button(36, 44);

struct Icon {
    // A pointer to a member lets a constant table name a field before there is an object; loadOnce
    // applies it to the caches that it is given.
    UIImage ImageCaches::*image;
    const char *name;
    QSizeF size;
};

constexpr Icon Pod{&ImageCaches::cellPodImage, "song_cell_iPod.png", Mark};

constexpr Icon CommonIcons[] = {
    Pod,
    {&ImageCaches::cellUserImage, "song_cell_offlined.png", Mark},
    {&ImageCaches::cellHQImage, "song_cell_hq.png", Button},
    {&ImageCaches::cellSQImage, "song_cell_loseless.png", Button},
    {&ImageCaches::cellDeleteImage, "download_cell_delete.png", Button},
};

constexpr Icon LocalIcons[] = {
    Pod,
    {&ImageCaches::cellAddToListImage, "list_menu_add_to_list.png", Button},
    {&ImageCaches::cellLocalFavoriteImage, "list_menu_cancel_fav.png", Button},
    {&ImageCaches::cellUnlocalFavoriteImage, "list_menu_set_fav.png", Button},
};

constexpr Icon OnlineIcons[] = {
    {&ImageCaches::cellMVImage, "song_cell_mv_btn.png", Button},
    {&ImageCaches::cellDownloadButton, "song_cell_download_btn.png", Button},
    {&ImageCaches::cellRedHeart, "icon_focused_selected.png", Button},
    {&ImageCaches::cellDownloadingImage, "song_cell_downing.png", Button},
    {&ImageCaches::cellWaingForDownloadImage, "song_cell_waiting.png", Button},
    {&ImageCaches::cellDownloadFailedImage, "song_cell_failed.png", Mark},
};

// The application's own pictures are drawn once for each scale of the window, at the size that they have.
void loadOnce(ImageCaches &caches, bool &loaded, std::span<const Icon> icons) {
    // Sets the flag and tests its former value in one step. It is set before the loading, so a
    // picture that couldn't be loaded isn't tried again.
    if (std::exchange(loaded, true))
        return;
    for (const auto &icon : icons)
        caches.*icon.image = UIImage::named(QLatin1String(icon.name)).resized(icon.size);
}

} // namespace

void ImageCaches::loadCommonCellImages() {
    loadOnce(*this, hasCachedCommonCellImages_, CommonIcons);
    loadCellCommonThemeImages();
}

// Leaves the common group alone: after this call by itself the hearts are still null.
void ImageCaches::loadLocalCellImages() {
    loadOnce(*this, hasCachedLocalCellImages_, LocalIcons);
}

void ImageCaches::loadOnlineCellImages() {
    loadCommonCellImages();
    loadOnce(*this, hasCachedOnlineCellImages_, OnlineIcons);
}

// The common group comes in through the online one.
void ImageCaches::loadAllCellImages() {
    loadLocalCellImages();
    loadOnlineCellImages();
}

void ImageCaches::loadCellCommonThemeImages() {
    // Button is in points: at a screen scale of 2 the heart is drawn with 72 × 88 pixels.
    cellInloveImage = preRenderedImageWithSize(pictureServices().inLoveImage(), Button);
    cellUnloveImage = preRenderedImageWithSize(pictureServices().unLoveImage(), Button);
}
