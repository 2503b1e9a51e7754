#pragma once

#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

class BubbleLabel;
class GridView;

struct GridViewCellIndex {
    int section = 0;
    int row = 0;
    int column = 0;
    auto operator<=>(const GridViewCellIndex &) const = default;
};

// One cell of a GridView: a picture, a title, a detail line, a flag and a count. It lights up while it is
// touched. Subclasses place its parts by overriding the insets.
class GridViewCell : public UIView {
public:
    void init() override;

    UIImageView &imageView() { return *imageView_; }
    UILabel &titleLabel() { return *titleLabel_; }
    UILabel &detailLabel() { return *detailLabel_; }
    UIImageView &flagView() { return *flagView_; }
    GridViewCellIndex cellIndex() const { return index_; }

    void setImageNormal(const UIImage &image); // shown at once only where no picture is yet
    void setImageNormalWithURL(const QUrl &url, const UIImage &placeholder);
    void setImageHighlight(const UIImage &image) { imageHighlight_ = image; }
    void setMaskImage(const UIImage &image); // over the picture, while the cell is touched
    void setNormalBackground(const QColor &color);
    void setHighlightBackground(const QColor &color) { highlightBackground_ = color; }

    void setCountViewValue(int count);
    void setCountViewHidden(bool hidden); // shown this way, the bubble has no number

    // The grid says when it is being edited; a cell that wants to show that calls setShake.
    virtual void startWobble(bool wobbles) { Q_UNUSED(wobbles) }
    void setShake(bool shakes);

    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &) override {}
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &touch) override;

protected:
    // From the cell's bounds: left, top, right, bottom.
    virtual QMarginsF imageEdgeInsets() const { return {}; }
    virtual QMarginsF titleEdgeInsets() const { return {0, bounds().height() - 45, 0, 0}; }
    virtual QMarginsF detailEdgeInsets() const { return {0, bounds().height() - 20, 0, 0}; }
    virtual QMarginsF flagEdgeInsets() const { return {bounds().width() - 30, 0, 0, bounds().height() - 30}; }

private:
    friend class GridView;
    BubbleLabel &countView();
    void longPressTouched(GestureState state);
    void light();
    void restoreSoon();

    std::shared_ptr<UIImageView> imageView_;
    std::shared_ptr<UIImageView> flagView_;
    std::shared_ptr<UIImageView> maskView_;
    std::shared_ptr<UILabel> titleLabel_;
    std::shared_ptr<UILabel> detailLabel_;
    std::shared_ptr<BubbleLabel> countView_;
    UIImage imageHighlight_;
    QColor normalBackground_;
    QColor highlightBackground_;
    bool lit_ = false;
    Timer restore_;

    GridViewCellIndex index_;
    std::weak_ptr<GridView> grid_;
};

using GridCellPtr = std::shared_ptr<GridViewCell>;
