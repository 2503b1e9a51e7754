#pragma once

#include "platform/ui/controls/UIControl.h"

class SectionIndexBar;

class SectionIndexBarDelegate {
public:
    virtual ~SectionIndexBarDelegate() = default;
    virtual void sectionIndexBarSelected(SectionIndexBar &, int index) = 0;
};

// The strip of letters that slides in beside a long list while it scrolls, and reports the letter that is
// tapped or dragged over. Hidden at first.
class SectionIndexBar : public UIControl {
public:
    void init() override;
    void setDelegate(std::weak_ptr<SectionIndexBarDelegate> delegate) { delegate_ = std::move(delegate); }
    void setSectionIndexTitle(const QStringList &titles);
    void setSelection(int index); // marks the section that is on the screen; not under a finger
    QRectF titleRect(int index) const;

    void setHideXAndShowX(double hideX, double showX);
    void show();
    void slideOut();
    void hideDelayed(); // slides out 2 s from now, unless a finger is on it

    void setNormalTextColor(const QColor &color) { change(normalText_, color); }
    void setFocusTextColor(const QColor &color) { change(focusText_, color); }
    void setNormalBackgroundColor(const QColor &color) { change(normalBack_, color); } // each of these two
    void setPressedBackgroundColor(const QColor &color) {
        change(pressedBack_, color);
    } // stands in for the other

    void drawRect(QPainter &painter, const QRectF &dirty) override;
    QString readableText() const override { return titles_.join(u' '); }
    bool followsDrags() const override { return true; }
    bool beginTracking(const UITouch &touch) override;
    bool continueTracking(const UITouch &touch) override;
    void endTracking(const UITouch &touch) override;
    void cancelTracking() override;

private:
    static constexpr int None = -1;

    template <class T>
    void change(T &value, const T &to) {
        if (std::exchange(value, to) != to)
            setNeedsDisplay();
    }
    int titleAt(const UITouch &touch) const;
    void report(int index);

    std::weak_ptr<SectionIndexBarDelegate> delegate_;
    QStringList titles_;
    int focus_ = None;
    bool touching_ = false;
    double hideX_ = 0;
    double showX_ = 0;
    bool wanted_ = false; // shown last, not slid out
    Timer slideOut_;
    QColor normalText_{128, 128, 128};
    QColor focusText_{0, 199, 255};
    QColor normalBack_;
    QColor pressedBack_;
};
