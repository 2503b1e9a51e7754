#pragma once

#include "platform/ui/scrolling/UICollectionViewLayout.h"

// Items of one width and their own heights, each under the shortest column. The section's top and left insets
// are the gaps between them. Lays out the first section only.
class FixedInterSpaceFlowLayout : public UICollectionViewFlowLayout {
public:
    virtual int numberOfColumns() const; // two on the pad, else one

    void prepare(UICollectionView &view) override;
    QSizeF contentSize() const override { return size_; }
    std::vector<LayoutAttributes> elementsIn(const QRectF &rect) const override;
    std::optional<LayoutAttributes> element(ElementKind kind, IndexPath path) const override;

private:
    double placeItems(UICollectionView &view, double top);

    std::vector<LayoutAttributes> attributes_;
    QSizeF size_;
};
