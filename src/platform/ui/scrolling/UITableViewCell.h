/*
 * Declares the view that a table fills for a row, shows, and keeps for later rows. Callers pick a
 * style, fill the parts through their accessors and choose what stands at the right;
 * layoutSubviews() then places it all. Being selected and being pressed are separate states with
 * one common look. The table is a friend because it sets what callers cannot: the reuse id, the
 * separator and the way back to itself.
 */
#pragma once

#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

class UITableView;

// One row of a table: a picture, a text or two, and something at the right edge.
class UITableViewCell : public UIView {
public:
    // Default places the text alone, Value1 puts the detail at the right on the same line,
    // Subtitle puts it below in smaller type.
    enum Style { Default, Value1, Subtitle };
    enum Accessory { NoAccessory, Disclosure, Checkmark };

    explicit UITableViewCell(Style style = Default, QString id = {}) : style_(style), id_(std::move(id)) {}
    void init() override;

    // One id must stand for one class: the table's dequeue<Cell>() casts a free cell found by its
    // id without checking it.
    const QString &reuseId() const { return id_; }
    virtual void prepareForReuse() {}

    ViewPtr contentView() const { return content_; }
    // Whoever asks for a part is about to change it, and its neighbours give way.
    UILabel &textLabel() { return changing(*text_); }
    UILabel &detailTextLabel() { return changing(*detail_); }
    UIImageView &imageView() { return changing(*image_); }

    ViewPtr accessoryView() const { return accessory_; }
    void setAccessoryView(ViewPtr view);
    Accessory accessoryType() const { return accessoryType_; }
    void setAccessoryType(Accessory type);
    ViewPtr backgroundView() const { return back_; }
    void setBackgroundView(ViewPtr view);
    ViewPtr selectedBackgroundView() const { return selectedBack_; }
    void setSelectedBackgroundView(ViewPtr view);

    void setShowsSelection(bool shows);
    bool selected() const { return selected_; }
    virtual void setSelected(bool selected);
    void setHighlighted(bool highlighted) override;
    bool editing() const { return editing_; }
    virtual void setEditing(bool editing) { editing_ = editing; }

    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &touch) override;
    void touchesEnded(const UITouch &touch) override;
    void touchesCancelled(const UITouch &touch) override;

protected:
    void paintOverChildren(QPainter &painter) override;

private:
    friend class UITableView;
    void setSeparator(const QColor &color, const QMarginsF &inset);
    template <class Part>
    Part &changing(Part &part) {
        // Asked for before the caller has made its change, so the layout has to come later. Code
        // in layoutSubviews() must use the members directly, since going through an accessor would
        // ask for yet another layout.
        setNeedsLayout();
        return part;
    }
    double rightEdge() const; // beside the table's index
    void showState();
    void replace(ViewPtr &slot, ViewPtr view, int index);

    Style style_;
    QString id_;
    // Weak, because the table owns its cells through cells_; a shared pointer would keep both
    // alive for good.
    std::weak_ptr<UITableView> table_;
    std::shared_ptr<UIView> content_;
    std::shared_ptr<UILabel> text_;
    std::shared_ptr<UILabel> detail_;
    std::shared_ptr<UIImageView> image_;
    ViewPtr accessory_;
    ViewPtr back_;
    // May be null until the row is first lit; showState() then makes a grey one.
    ViewPtr selectedBack_;
    Accessory accessoryType_ = NoAccessory;
    bool showsSelection_ = true;
    bool selected_ = false;
    bool editing_ = false;
    bool pressed_ = false; // by a touch that began here
    QColor separatorColor_;
    QMarginsF separatorInset_;
};
