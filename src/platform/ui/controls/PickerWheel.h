#pragma once

#include "platform/ui/scrolling/UIScrollView.h"

#include <QStringList>

// One turning column of a picker: the row in the middle is the chosen one.
class PickerWheel : public UIScrollView {
public:
    static constexpr double RowHeight = 36;

    void init() override;
    void setTitles(const QStringList &titles);
    int row() const;
    void setRow(int row, bool animated = false);
    void onTurned(std::function<void()> action) { turned_ = std::move(action); } // by hand, once it rests

    AccessibleElement accessibleElement() override;
    void layoutSubviews() override;

protected:
    QPointF pageNear(QPointF offset, QPointF velocity) const override;
    void paintContent(QPainter &painter) override;
    void offsetChanged() override { contentChanged(); }

private:
    class Rest;

    QStringList titles_;
    std::function<void()> turned_;
    std::shared_ptr<Rest> rest_;
};
