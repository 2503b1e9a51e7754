#pragma once

#include "platform/ui/views/UIImageView.h"

// Two pictures, one over the other, both filling the view: a background and what tints or replaces it.
class OverlappingImageView : public UIView {
public:
    void init() override {
        UIView::init();
        for (auto *picture : {&below_, &above_}) {
            *picture = add<UIImageView>(bounds());
            (*picture)->setAutoresizing(Flexible::Width | Flexible::Height);
        }
    }
    UIImageView &belowImageView() { return *below_; }
    UIImageView &aboveImageView() { return *above_; }

private:
    std::shared_ptr<UIImageView> below_;
    std::shared_ptr<UIImageView> above_;
};
