#pragma once

#include "platform/ui/accessibility/AccessibleRows.h"
#include "platform/ui/scrolling/CellPool.h"
#include "platform/ui/scrolling/UICollectionReusableView.h"
#include "platform/ui/scrolling/UICollectionViewLayout.h"
#include "platform/ui/scrolling/UIScrollView.h"

#include <map>

// What a collection shows. Sizes and gaps are the layout's unless the screen says otherwise.
class UICollectionViewDelegate : public virtual UIScrollViewDelegate {
public:
    virtual int numberOfSections(UICollectionView &) { return 1; }
    virtual int numberOfItems(UICollectionView &, int section) = 0;
    virtual ItemPtr cellForItem(UICollectionView &, IndexPath path) = 0;
    virtual ItemPtr supplementary(UICollectionView &, ElementKind, IndexPath) { return nullptr; }
    virtual void didSelectItem(UICollectionView &, IndexPath) {}
    virtual QSizeF sizeForItem(UICollectionView &view, IndexPath path);
    virtual QSizeF sizeForHeader(UICollectionView &view, int section);
    virtual QSizeF sizeForFooter(UICollectionView &view, int section);
    virtual QMarginsF insetForSection(UICollectionView &view, int section);
    virtual double itemSpacing(UICollectionView &view, int section);
    virtual double lineSpacing(UICollectionView &view, int section);
};

// Items placed by a layout. Only those on the screen have a view; views that leave it serve the next items.
class UICollectionView : public UIScrollView, public AccessibleRows {
public:
    explicit UICollectionView(std::shared_ptr<UICollectionViewLayout> layout) : layout_(std::move(layout)) {}
    void setDelegate(std::weak_ptr<UICollectionViewDelegate> delegate);
    std::shared_ptr<UICollectionViewDelegate> delegate() const { return delegate_.lock(); }
    UICollectionViewLayout &layout() { return *layout_; }

    void registerView(ElementKind kind, const QString &id, std::function<ItemPtr()> maker);
    ItemPtr dequeue(ElementKind kind, const QString &id, IndexPath path); // a new one when none is free
    // The same by its class, without registering it: the arguments are those of a new one's constructor.
    template <class Item, class... Arguments>
    std::shared_ptr<Item> dequeue(Arguments &&...arguments) {
        const auto id = QString::fromLatin1(typeid(Item).name());
        return std::static_pointer_cast<Item>(
            reuse(id, [&] { return make<Item>({}, std::forward<Arguments>(arguments)...); }));
    }

    // All changes reload with the offset kept; the selection goes with the first only.
    void reloadData();
    void reloadItems(const std::vector<IndexPath> &) { refresh(); }

    int numberOfSections() const { return static_cast<int>(itemCounts_.size()); }
    int numberOfItems(int section) const { return itemCounts_.at(static_cast<std::size_t>(section)); }
    ItemPtr cellAt(IndexPath path) const;
    std::optional<IndexPath> pathFor(const UIView &cell) const;
    std::vector<IndexPath> visibleItems() const;
    void deselectItem(IndexPath path, bool animated);
    void scrollToItem(IndexPath path, ScrollPosition position, bool animated);

    void layoutSubviews() override;

    AccessibleElement accessibleElement() override;
    std::vector<Part> accessibleParts() override;
    void readRow(int row, const std::function<void(UIView &)> &read) override;
    void bringRowIntoView(int row) override;

protected:
    void offsetChanged() override { setNeedsLayout(); }

private:
    friend class UICollectionReusableView;
    using Place = std::pair<ElementKind, IndexPath>;

    ItemPtr reuse(const QString &key, const std::function<ItemPtr()> &maker);
    void refresh();
    IndexPath pathOfRow(int row) const; // counted from the top of the collection
    void count();
    void tapped(const UICollectionReusableView &item);
    void noteTop(const std::vector<LayoutAttributes> &elements);
    void bringTopBack();

    std::shared_ptr<UICollectionViewLayout> layout_;
    std::weak_ptr<UICollectionViewDelegate> delegate_;
    std::vector<int> itemCounts_; // of each section
    bool counted_ = false;
    double preparedWidth_ = -1;

    // The item at the top, and how much of it is above. It stands there again in another width, and in the
    // first one once more when nobody has scrolled meanwhile.
    struct Top {
        IndexPath path;
        double share;
        QPointF offset;
    };
    std::optional<Top> top_; // none at the very top

    std::map<QString, std::function<ItemPtr()>> makers_;
    CellPool<UICollectionReusableView> pool_;
    std::map<Place, ItemPtr> shown_;
    std::optional<IndexPath> selected_;
};
