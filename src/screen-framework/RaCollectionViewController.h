#pragma once

#include "platform/ui/scrolling/UICollectionView.h"
#include "screen-framework/NBaseFrameController.h"

// A screen that is one collection, in the skin's colours and clear of the bars. A subclass chooses the layout
// and supplies the items.
class RaCollectionViewController : public NBaseFrameController, public UICollectionViewDelegate {
public:
    bool reloadCollectionViewWhenThemeChange = true;

    // Null before the view loads, and without a layout.
    const std::shared_ptr<UICollectionView> &collectionView() const { return collectionView_; }
    void applayGridScheme(); // reloads it

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void reloadViewWhenThemeChanged() override;
    void gestureBegan() override;
    void gestureEnd() override;

    int numberOfItems(UICollectionView &, int) override { return 0; }
    ItemPtr cellForItem(UICollectionView &, IndexPath) override { return nullptr; }

protected:
    virtual std::shared_ptr<UICollectionViewLayout> layoutForCollectionView(); // a flow layout
    virtual void registerClassForCollectionView(UICollectionView &) {}
    virtual void loadBaseGridTheme();
    void setNeedSetContentInset() override;

private:
    std::shared_ptr<UICollectionView> collectionView_;
};
