#pragma once

#include "effect-screens/views/TVCurveView.h"

class UILabel;

class EqCurveViewDelegate {
public:
    virtual ~EqCurveViewDelegate() = default;
    virtual void curveViewScrollOffsetChanged(double fraction) = 0;
};

// The equalizer editor's curve, with the preset's name and a window that can be dragged: the thumb, which
// shows which of the sliders are in view.
class EqCurveView : public TVCurveView {
public:
    void init() override;
    void setDelegate(std::weak_ptr<EqCurveViewDelegate> delegate) { delegate_ = std::move(delegate); }

    QString modeTitle() const;
    void setModeTitle(const QString &title);
    UIView &thumb() const { return *thumb_; }
    void setShareInView(double share); // of the sliders; 1 takes the window away
    void reLayoutThumbWithOffsetPercent(double fraction);

    void layoutSubviews() override;
    void touchesBegan(const UITouch &touch) override;
    void touchesMoved(const UITouch &touch) override;
    void touchesEnded(const UITouch &) override { thumbOffset_.reset(); }
    void touchesCancelled(const UITouch &) override { thumbOffset_.reset(); }

private:
    double thumbTravel() const;

    std::weak_ptr<EqCurveViewDelegate> delegate_;
    ViewPtr thumb_;
    std::shared_ptr<UILabel> modeTitleLabel_;
    double shareInView_ = 1;
    double fraction_ = 0;
    std::optional<double> thumbOffset_; // of the finger that holds it, from its left edge
};

// That curve over a row with each band's gain in decibels.
class TVIndexedCurveView : public UIView {
public:
    void init() override;
    EqCurveView &curveView() const { return *curveView_; }

    void setTune(int band, double tune);
    void reset();
    void beginChangeTuneAtIndex(int band);
    void endChangeTuneAtIndex(int band);

    void layoutSubviews() override;

private:
    std::shared_ptr<EqCurveView> curveView_;
    QList<std::shared_ptr<UILabel>> labels_;
};
