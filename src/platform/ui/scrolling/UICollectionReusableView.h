/*
 * Declares a view that a collection fills, shows and uses again; the collection, as a friend, sets
 * the link back to itself and the key for its pool.
 */
#pragma once

#include "platform/ui/views/UIView.h"

class UICollectionView;

// One item of a collection, or the header or footer of a section.
class UICollectionReusableView : public UIView {
public:
    void init() override;
    ViewPtr contentView() const { return content_; }
    bool selected() const { return selected_; }
    virtual void setSelected(bool selected);

    void setHighlighted(bool highlighted) override;
    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &) override {}
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &touch) override;

private:
    friend class UICollectionView;
    void showState();

    // Weak, since the collection holds its items by shared pointers and the two would otherwise
    // keep each other alive.
    std::weak_ptr<UICollectionView> collection_;
    // The key under which the view goes back into the pool, set when reuse() makes it.
    QString id_;
    ViewPtr content_;
    bool selected_ = false;
    bool pressed_ = false;
};
