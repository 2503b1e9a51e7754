/*
 * Declares the grid of backgrounds in three sections: a header with the album button, the skin's
 * own background, and the list of pictures. A row in the last section is an index into pictures_,
 * so the grid has to be reloaded whenever that list changes.
 */
#pragma once

#include "themes/ThemeSettings.h"
#include "themes/screens/ThemeGridController.h"

// Chooses the picture behind the screens: the skin's own, one of the service's, or a photo of the user's.
class ThemeBackgroundController : public ThemeGridController {
public:
    // The preview in a cell ends at 4 + 140 = 144; backgrounds have no name below it.
    ThemeBackgroundController() : ThemeGridController(144) {}

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    NavigationItemPtr navigationBarDescription() override;

    int numberOfSections(UICollectionView &) override { return 3; }
    int numberOfItems(UICollectionView &, int section) override;
    QSizeF sizeForHeader(UICollectionView &grid, int section) override;
    QMarginsF insetForSection(UICollectionView &grid, int section) override;
    ItemPtr supplementary(UICollectionView &grid, ElementKind, IndexPath path) override;

protected:
    ThemeCollectCell::Content contentAt(IndexPath path) const override;
    void choose(IndexPath path) override;
    void onDeleteClick(IndexPath path) override;
    bool hasDeletableItem() const override;

private:
    // The values are the section numbers in order from the top, and numberOfSections must match
    // their count.
    enum Section { Photos, OfSkin, Pictures };

    struct ThemeBackCollectInfo {
        BackgroundChoice file;
        QUrl preview = {}; // these two of the service's pictures
        QUrl download = {};

        bool isExist() const;
        // The background in use has to stay, and an offer not yet downloaded has no file to
        // delete.
        bool isCanBeDeleted() const { return isExist() && file != ThemeSettings::background(); }
    };

    ThemeBackCollectInfo itemAt(IndexPath path) const;
    void listPictures();
    void scanDir(BackgroundType type);
    void pickPhoto();
    void saveImg(const UIImage &photo);
    void showNewPhoto();

    QList<ThemeBackCollectInfo> pictures_;
};
