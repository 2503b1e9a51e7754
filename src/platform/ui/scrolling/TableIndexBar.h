#pragma once

#include "platform/ui/controls/UIControl.h"

#include <QStringList>

// The letters at the right edge of a long table; sliding over them leafs through it.
class TableIndexBar : public UIControl {
public:
    static constexpr double Width = 24;

    void setTitles(const QStringList &titles);
    const QStringList &titles() const { return titles_; }
    void setColors(const QColor &text, const QColor &background, const QColor &tracking);
    void onTitle(std::function<void(int index)> action) { action_ = std::move(action); }

    AccessibleElement accessibleElement() override;
    bool beginTracking(const UITouch &touch) override { return continueTracking(touch); }
    bool continueTracking(const UITouch &touch) override;
    void endTracking(const UITouch &) override { last_ = -1; }
    void cancelTracking() override { last_ = -1; }
    bool followsDrags() const override { return true; }

protected:
    void paintContent(QPainter &painter) override;

private:
    double middleOfFirst(double step) const;
    double step() const; // from one letter to the next

    QStringList titles_;
    std::function<void(int)> action_;
    int last_ = -1;
    int said_ = 0; // where a screen reader is
    QColor text_{0, 122, 255};
    QColor background_ = Qt::transparent;
    QColor tracking_ = Qt::transparent;
};
