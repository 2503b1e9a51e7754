#pragma once

#include "platform/ui/Types.h"

#include <QMarginsF>
#include <QRectF>
#include <optional>
#include <vector>

class UICollectionView;

enum class ElementKind { Cell, Header, Footer };

struct LayoutAttributes {
    ElementKind kind;
    IndexPath path;
    QRectF frame;
};

// Says where the elements of a collection lie. Prepared before any other question, once per reload and new
// width, never while scrolling.
class UICollectionViewLayout {
public:
    virtual ~UICollectionViewLayout() = default;
    virtual void prepare(UICollectionView &) {}
    virtual QSizeF contentSize() const = 0;
    virtual std::vector<LayoutAttributes> elementsIn(const QRectF &rect) const = 0;
    virtual std::optional<LayoutAttributes> element(ElementKind kind, IndexPath path) const = 0;
};

// Lines of items from top to bottom. As many as fit stand in a line, with the spare width between them; a
// short last line keeps the columns; where only one fits, it is centred.
class UICollectionViewFlowLayout : public UICollectionViewLayout {
public:
    QSizeF itemSize() const { return itemSize_; }
    void setItemSize(const QSizeF &size) { itemSize_ = size; }
    QSizeF headerSize() const { return headerSize_; }
    void setHeaderSize(const QSizeF &size) { headerSize_ = size; }
    QSizeF footerSize() const { return footerSize_; }
    void setFooterSize(const QSizeF &size) { footerSize_ = size; }
    double itemSpacing() const { return itemSpacing_; }
    void setItemSpacing(double spacing) { itemSpacing_ = spacing; }
    double lineSpacing() const { return lineSpacing_; }
    void setLineSpacing(double spacing) { lineSpacing_ = spacing; }
    QMarginsF sectionInset() const { return sectionInset_; }
    void setSectionInset(const QMarginsF &inset) { sectionInset_ = inset; }

    void prepare(UICollectionView &view) override;
    QSizeF contentSize() const override { return size_; }
    std::vector<LayoutAttributes> elementsIn(const QRectF &rect) const override;
    std::optional<LayoutAttributes> element(ElementKind kind, IndexPath path) const override;

private:
    double placeItems(UICollectionView &view, int section, double top, double width);

    QSizeF itemSize_{50, 50};
    QSizeF headerSize_;
    QSizeF footerSize_;
    double itemSpacing_ = 10;
    double lineSpacing_ = 10;
    QMarginsF sectionInset_;

    QSizeF size_;
    std::vector<LayoutAttributes> elements_; // from top to bottom
    std::vector<double> bottoms_;            // the lowest so far, for finding the first one in a rectangle
};
