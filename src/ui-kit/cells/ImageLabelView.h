#pragma once

#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

// A picture with a white, centred caption. Its owner places both.
class ImageLabelView : public UIView {
public:
    void init() override {
        UIView::init();
        imageView_ = add<UIImageView>({});
        label_ = add<UILabel>({}, systemFont(17), Qt::white, Alignment::Center);
    }
    UIImageView &imageView() { return *imageView_; }
    UILabel &label() { return *label_; }

private:
    std::shared_ptr<UIImageView> imageView_;
    std::shared_ptr<UILabel> label_;
};
