#pragma once

#include "platform/ui/views/UIImageView.h"
#include "ui-kit/BaseView.h"

// A song's picture, cut to the proportions of the cover: its sides go, or its foot. The cover's longer side
// counts as lying the way the window's does.
class AlbumCover : public UIImageView, public ZOrder, public ViewRotationFrame {
public:
    void init() override;
    void setFrame(const QRectF &frame) override;

    void setImage(const UIImage &image) override; // null: the default one
    UIImage originalImage() const { return originalImage_; }
    UIImage defaultImage() const { return defaultImage_; }
    void setDefaultImage(const UIImage &image) { defaultImage_ = image; }
    void setImageDefault(const UIImage &image); // and shows it

private:
    void showCrop();

    UIImage defaultImage_;
    UIImage originalImage_;
    QSize crop_; // in pixels, of what is shown
};
