#pragma once

#include "platform/ui/controls/UIButton.h"

class BubbleLabel;

// The bar under the list editor: its actions side by side, each with the number of ticked songs.
class ListEditBar : public UIView {
public:
    static constexpr double Height = 44;

    void addButton(const QString &title, const UIImage &icon, Deferred<> action);
    void setBadgeValue(int count); // none below 1

    void layoutSubviews() override;

private:
    struct Item {
        std::shared_ptr<UIButton> button;
        std::shared_ptr<BubbleLabel> badge;
    };
    std::vector<Item> items_;
};
