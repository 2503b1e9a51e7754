/*
 * Declares the grid of installed skins, in which a row is an index into skins_. That list and the
 * views of the bar are filled in from viewDidLoad on.
 */
#pragma once

#include "themes/ThemeSettings.h"
#include "themes/screens/ThemeGridController.h"

class UIButton;

// The skins on this device, the built-in ones first, and below them a bar that leads to the backgrounds.
class ThemeMineController : public ThemeGridController {
public:
    // Leaves room for the name, which ends at 147 + 17 = 164 in the cell, and 5 below it.
    ThemeMineController() : ThemeGridController(169) {}

    void viewDidLoad() override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override { return editableNavigationDescription(); }
    int numberOfItems(UICollectionView &, int) override { return static_cast<int>(skins_.size()); }

protected:
    ThemeCollectCell::Content contentAt(IndexPath path) const override;
    void choose(IndexPath path) override;
    void onDeleteClick(IndexPath path) override;
    bool hasDeletableItem() const override;
    void setNeedSetContentInset() override;

private:
    // The folder identifies a skin when it is compared, applied or deleted; skinName is only for
    // display.
    struct ThemeSkinInfo {
        SkinChoice folder;
        QString skinName;
    };

    void scanSkins();
    void addBackgroundBar();
    void showBackgroundBar();

    QList<ThemeSkinInfo> skins_;
    // Null until viewDidLoad, which setNeedSetContentInset relies on.
    std::shared_ptr<UIButton> backgroundBar_;
    std::shared_ptr<UILabel> backgroundTitle_;
    std::shared_ptr<UIImageView> backgroundThumbnail_;
    ViewPtr backgroundNewsPoint_;
};
