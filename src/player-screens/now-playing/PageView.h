#pragma once

#include "platform/ui/input/UIGestureRecognizer.h"
#include "player-screens/now-playing/MusicPlayerView.h"
#include "themes/PlayerPanel.h"

class LyricView;
class SkinLayout;

// One page of the now-playing screen: makes the controls that the skin describes, stacks them and wires them
// to the responder. It is never changed, only replaced.
class PageView : public UIView, public ZOrder, public TouchEventDelegate, public UIGestureRecognizerDelegate {
public:
    // The last is told while the gauge or the lyric is being dragged.
    PageView(PlayerPanelPage skinObjects, std::weak_ptr<PlayerEventResponder> responder,
             std::weak_ptr<TouchEventDelegate> pageNotify = {})
        : skin_(std::move(skinObjects)),
          responder_(std::move(responder)),
          pageNotify_(std::move(pageNotify)) {}
    void init() override;

    const std::vector<ViewPtr> &controls() const { return controls_; } // back to front
    // By its ID in the skin; null where the page has none of that kind.
    template <class Control>
    Control *control(const QString &id) const {
        return dynamic_cast<Control *>(named_.value(id));
    }
    LyricView *lyricShow() const;

    void setLayout(const SkinLayout &layout);
    void setDragLyric(bool drags);

    void pauseSubViewsRotation();
    void resumeSubViewsRotation();
    void resetSubViewsRotation(); // paused, at their start

    AccessibleElement accessibleElement() override;
    void touchBegan() override;
    void touchEnd() override;
    bool shouldBegin(UIGestureRecognizer &pan) override;

private:
    template <class Control, class... Arguments>
    std::shared_ptr<Control> addControl(const QString &id, const SkinControl &place,
                                        Arguments &&...arguments);
    void addButton(const QString &id, const SkinButton &look);
    void addGauge(const SkinSlider &look);
    void addLyric(const SkinLyric &look);
    void lyricPanned(UIGestureRecognizer &pan);

    const PlayerPanelPage skin_;
    const std::weak_ptr<PlayerEventResponder> responder_;
    const std::weak_ptr<TouchEventDelegate> pageNotify_;
    std::vector<ViewPtr> controls_;
    QMap<QString, UIView *> named_;
    double fontScale_ = 1;
    GesturePtr lyricPan_;
};
