#pragma once

#include "platform/ui/views/UIImageView.h"

// A slide show of pictures from the network: each fades in over the last as soon as it has loaded, and those
// that fail are skipped. Lets touches through.
class SliderShow : public UIView {
public:
    void init() override;

    void setDefaultImageWhenNoWebImage(const UIImage &image) { defaultImage_ = image; }
    void setStartAnimationRightNow(bool starts) { startsRightNow_ = starts; } // else it rests on the first
    void setRepeatCount(int count); // 0: endless; else the list is shown once more than that
    void setAnimationType(int type) { animationType_ = type; } // any but 0 can't be stopped

    // The default picture, then the first of these.
    void setImages(const QStringList &urls);
    void setphotoWithURL(const QString &url) { setImages({url}); }

    void startAnimation();
    void stopAnimation(); // on the picture that is coming in
    bool isAnimating() const { return animating_; }

    // The picture that is shown; notes where it lies, for opening it from there.
    int tappedIndex();
    QRectF photoFrameInKeyWindow() const { return photoFrameInKeyWindow_; }

private:
    void load(int index);
    void fadeInAndOut(int index);
    void showImageAfter(int index);

    std::shared_ptr<UIImageView> visible_;
    std::shared_ptr<UIImageView> coming_;
    UIImage defaultImage_;
    QStringList urls_;
    QList<bool> failed_;
    int index_ = 0;
    int repeatCount_ = 0;
    int passesLeft_ = 0;
    int animationType_ = 0;
    bool startsRightNow_ = false;
    bool animating_ = false;
    bool untouched_ = false; // the list has neither run nor been stopped
    bool stepping_ = false;  // a picture loads or fades in
    Timer fade_;
    QRectF photoFrameInKeyWindow_;
};
