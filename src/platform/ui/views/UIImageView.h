#pragma once

#include "platform/ui/views/UIView.h"

class QUrl;

// A picture; without a frame as large as that. Lets touches through. A new picture never changes the frame.
class UIImageView : public UIView {
public:
    explicit UIImageView(const UIImage &image = {}) : image_(image) {}
    void init() override;

    UIImage image() const { return image_; }
    virtual void setImage(const UIImage &image);
    void setHighlightedImage(const UIImage &image);
    ContentMode contentMode() const { return contentMode_; }
    void setContentMode(ContentMode mode);
    void setHighlighted(bool highlighted) override;
    AccessibleElement accessibleElement() override;

    // The placeholder shows at once, unless the picture from there does already. Another load or picture and
    // the view's end drop the running one; an empty address shows the placeholder and reports nothing. Where
    // nobody wants to hear of a failure, it is tried again for some minutes, unless the server has refused
    // it: the network may only be away.
    void setImageUrl(const QUrl &url, const UIImage &placeholder = {},
                     const std::function<void(bool ok)> &done = {});
    // Shows nothing until the picture has been made, in the background. Dropped like a load from an address.
    void setImageLater(std::function<UIImage()> makeImage);
    void cancelImageLoad() { load_.reset(); }

    void setFrames(const std::vector<UIImage> &frames, double seconds, int repeat = 0); // 0: endless
    void startAnimating();
    void stopAnimating();

protected:
    void paintContent(QPainter &painter) override;
    QRectF contentExtent() const override;

private:
    void load(const QUrl &url, const std::function<void(bool ok)> &done, int attempts);
    const UIImage &shownImage() const;
    void showNextFrame();

    UIImage image_;
    UIImage highlightedImage_;
    ContentMode contentMode_ = ContentMode::Stretch;

    std::vector<UIImage> frames_;
    Milliseconds frameTime_{};
    int repeat_ = 0;
    std::size_t framesShown_ = 0;
    Timer nextFrame_;
    std::shared_ptr<void> load_; // a load ends with it
};
