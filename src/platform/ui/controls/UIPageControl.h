#pragma once

#include "platform/ui/controls/UIControl.h"

// A dot for each page, the current one bright. A tap beside the middle steps one page.
class UIPageControl : public UIControl {
public:
    int pageCount() const { return count_; }
    void setPageCount(int count);
    int currentPage() const { return page_; }
    void setCurrentPage(int page);
    void setDotColor(const QColor &color);

    AccessibleElement accessibleElement() override;
    void touchesEnded(const UITouch &touch) override;

protected:
    void paintContent(QPainter &painter) override;

private:
    int count_ = 0;
    int page_ = 0;
    QColor color_ = Qt::white;
};
