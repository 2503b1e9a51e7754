#pragma once

#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

class RaMagneticView;

class RaMagneticViewDelegate {
public:
    virtual ~RaMagneticViewDelegate() = default;
    virtual void didTapMagneticView(RaMagneticView &tile) = 0;
};

// A tile of the home screen. A wide one has its icon at the left, and title and description beside it; a
// narrow one has its icon over its title.
class RaMagneticView : public UIView {
public:
    void init() override;
    void setDelegate(std::weak_ptr<RaMagneticViewDelegate> delegate) { delegate_ = std::move(delegate); }
    int type() const { return type_; }
    void setType(int type) { type_ = type; } // for its owner to tell the tiles apart

    QString title() const { return titleLabel_->text(); }
    void setTitle(const QString &title) { titleLabel_->setText(title); }
    void setIcon(const UIImage &icon) { iconView_->setImage(icon); }
    void setBackgroundImage(const UIImage &onPortrait, const UIImage &onLandscape); // narrow, wide
    UILabel &titleLabel() { return *titleLabel_; }
    UILabel &descriptionLabel() { return *descriptionLabel_; }
    UIImageView &iconView() { return *iconView_; }
    UIImageView &back() { return *back_; }

    void setFrame(const QRectF &frame) override;
    void layoutSubviews() override;

private:
    std::weak_ptr<RaMagneticViewDelegate> delegate_;
    int type_ = 0;
    std::shared_ptr<UIImageView> back_;
    std::shared_ptr<UILabel> titleLabel_;
    std::shared_ptr<UILabel> descriptionLabel_;
    std::shared_ptr<UIImageView> iconView_;
    UIImage portraitBack_;
    UIImage landscapeBack_;
};
