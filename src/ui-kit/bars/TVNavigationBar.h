#pragma once

#include "platform/ui/controls/UIButton.h"
#include "ui-kit/bars/TVNavigationItem.h"

class BlurredBackgroundView;
class TVAutoScrollLabel;

// The bar at the top of a screen: the title, buttons and background of its item, whose changes it follows.
// Title and buttons stand in its lowest 44 points.
class TVNavigationBar : public UIView {
public:
    using Buttons = std::vector<std::shared_ptr<UIButton>>;

    ~TVNavigationBar() override;
    void init() override;

    NavigationItemPtr navigationItem() const { return item_; }
    void setNavigationItem(NavigationItemPtr item);

    std::shared_ptr<BlurredBackgroundView> backgroundView() const { return backgroundView_; } // may be null
    TVAutoScrollLabel &titleLabel() const { return *titleLabel_; }
    const Buttons &leftButtons() const { return left_.buttons; }
    const Buttons &rightButtons() const { return right_.buttons; } // from right to left

    void layoutSubviews() override;

private:
    class Title;
    struct Side {
        BarButtonItems items;
        Buttons buttons;
    };
    void loadBackground();
    void loadButtons(Side &side, const BarButtonItems &items);
    std::shared_ptr<UIButton> addButton();
    static void releaseItems(Side &side);

    NavigationItemPtr item_;
    std::vector<Observation> observations_;
    std::shared_ptr<BlurredBackgroundView> backgroundView_;
    std::shared_ptr<TVAutoScrollLabel> titleLabel_;
    Side left_;
    Side right_;
};
