#pragma once

#include "platform/ui/controls/UIButton.h"

// A notice that fills the window, or the place its owner gives it: a picture, perhaps a title and a message,
// and a button that removes it. Only the parts that have content are shown.
class RaAlertImageView : public UIView {
public:
    static std::shared_ptr<RaAlertImageView> createWithImage(const UIImage &image,
                                                             const UIImage &buttonImage = {});
    void init() override;

    void setTitle(const QString &title);
    void setMessage(const QString &message);
    void setImage(const UIImage &image) { imageView_->setImage(image); }
    void setButtonImage(const UIImage &image); // null changes nothing; without one the button has a word
    UIImageView &imageView() const { return *imageView_; }
    UIButton &sureButton() const { return *sureButton_; }

    void show();
    bool escapePressed() override;
    bool returnPressed() override { return escapePressed(); }
    void layoutSubviews() override;

private:
    std::shared_ptr<UIImageView> imageView_;
    std::shared_ptr<UILabel> titleLabel_;
    std::shared_ptr<UILabel> messageLabel_;
    std::shared_ptr<UIButton> sureButton_;
};
