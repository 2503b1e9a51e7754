#pragma once

#include "platform/core/Timer.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "themes/StatusColors.h"

// A row of the phone's home: an icon, a title, a count, a mark for news and an arrow.
class MyHomeEntryView : public UIView {
public:
    MyHomeEntryView(const QString &title, const UIImage &icon) : title_(title), icon_(icon) {}
    void init() override;

    Deferred<> action;
    void setVerticalOffset(double offset); // of what it shows, from its middle
    void setCount(int count) { detailLabel_->setText(QString::number(count)); }
    void setHint(const QString &hint); // a small line under the title
    bool isMarked() const { return !markedView_->hidden(); }
    void setMarked(bool marked) { markedView_->setHidden(!marked); }
    void loadThemeElements();

    void layoutSubviews() override;
    void setHighlighted(bool highlighted) override;
    void touchesBegan(const UITouch &) override;
    void touchesMoved(const UITouch &) override {}
    void touchesEnded(const UITouch &touch) override;
    AccessibleElement accessibleElement() override;
    void touchesCancelled(const UITouch &) override { setHighlighted(false); }

private:
    QString title_;
    UIImage icon_;
    std::shared_ptr<UIImageView> imageView_;
    std::shared_ptr<UILabel> titleLabel_;
    std::shared_ptr<UILabel> hintLabel_;
    std::shared_ptr<UILabel> detailLabel_;
    std::shared_ptr<UIImageView> markedView_;
    std::shared_ptr<UIImageView> entryImageView_;
    StatusColors ground_;
    double verticalOffset_ = 0;
    Timer afterglow_;
};
