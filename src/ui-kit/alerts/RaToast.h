#pragma once

#include "platform/ui/controls/UIButton.h"

class ProgressOverlay;

// A short text in a dark box that fades in, stays for a while and fades out; a tap sends it away early,
// unless it is meant for a button under it. The application has one, so a new text replaces the old and
// starts its time anew:
//     RaToast::showWithText(Bundle::text("Saved"));
class RaToast : public UIButton {
public:
    static constexpr double DefaultSeconds = 2;

    static RaToast &sharedInstance();
    static RaToast &showWithText(const QString &text, double seconds = DefaultSeconds);
    static RaToast &showWithText(const QString &text, UIView &in, double seconds = DefaultSeconds);
    // Smaller boxes, whose middle is that far from an edge of the window.
    static RaToast &showWithTextTopOffset(const QString &text, double offset,
                                          double seconds = DefaultSeconds);
    static RaToast &showWithTextBottomOffset(const QString &text, double offset,
                                             double seconds = DefaultSeconds);

    // A toast of one's own is made like any view, and lives at least while it is shown.
    void init() override;
    void setText(const QString &text) { text_->setText(text); }
    void setDuration(double seconds) { seconds_ = seconds; } // 0 or less: until it is tapped or replaced
    void showToast();                                        // in the middle of the window
    void showInView(UIView &view);
    void showFromTopOffset(double offset);
    void showFromBottomOffset(double offset);
    void hideAnimation();
    void dismissToast(); // at once

    // The wait indicator over the whole window, which has nothing to do with the text. Showing it again
    // changes its words.
    void showWaitAnim(const QString &text);
    void hideWaitAnim();

    bool pointInside(QPointF point) const override;
    AccessibleElement accessibleElement() override;

private:
    enum class Place { Middle, Top, Bottom };
    static RaToast &prepared(const QString &text, double seconds);
    void show(UIView *in, Place place, double offset = 0);

    std::shared_ptr<UILabel> text_;
    double seconds_ = DefaultSeconds;
    Timer hiding_;
    std::shared_ptr<ProgressOverlay> wait_;
};
