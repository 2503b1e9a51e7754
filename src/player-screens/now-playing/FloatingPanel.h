#pragma once

#include "platform/ui/views/UIView.h"

// A strip with a slider for the machine's output volume.
class VolumePanel : public UIView {
public:
    void init() override;
    void layoutSubviews() override;
    void touchesEnded(const UITouch &) override {} // what it lies in stays open

private:
    ViewPtr speaker_;
    ViewPtr volume_;
};

// Dims the view that it is added to. Four buttons for the lyric and the picture fly in from its edges, and
// the volume strip comes up. Any button, and any touch beside the strip, sends it away.
class FloatingPanel : public UIView {
public:
    enum class Tool { LyricAdjust, ChangeLyric, ChangePicture, LyricSetting };

    explicit FloatingPanel(Deferred<Tool> chosen) : chosen_(std::move(chosen)) {}
    void init() override;
    void setFrame(const QRectF &frame) override;

    void fireHideAnimation(); // and removes itself
    UIView &button(Tool tool) const { return *buttons_.at(tool); }
    void touchesEnded(const UITouch &) override { fireHideAnimation(); }
    bool escapePressed() override;
    AccessibleElement accessibleElement() override;

private:
    enum class State { Hidden, Shown, Leaving };

    ViewPtr addButton(const QString &picture, std::optional<Tool> tool);
    void place();

    const Deferred<Tool> chosen_;
    State state_ = State::Hidden;
    ViewPtr dim_;
    ViewPtr logo_;
    std::map<Tool, ViewPtr> buttons_;
    ViewPtr panelVolume_;
};
