#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QCache>

// Pictures by name, up to so many bytes of pixels; the one that was used longest ago goes first.
class BoundedImageCache {
public:
    explicit BoundedImageCache(qsizetype mostBytes) : images_(mostBytes) {}

    // Null when it isn't there.
    [[nodiscard]] UIImage find(const QString &name) const {
        const auto *image = images_.object(name);
        return image ? *image : UIImage();
    }
    // A null picture forgets the name.
    void insert(const QString &name, const UIImage &image) {
        if (image.isNull())
            images_.remove(name);
        else
            images_.insert(name, new UIImage(image), image.pixels().sizeInBytes());
    }
    void clear() { images_.clear(); }
    [[nodiscard]] qsizetype bytes() const { return images_.totalCost(); }

private:
    QCache<QString, UIImage> images_;
};
