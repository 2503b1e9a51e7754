#pragma once

#include "foundation/statistics/StayClock.h"
#include "player-screens/now-playing/MusicPlayerView.h"

class PageView;
class UIButton;
class UIImageView;
class VisualEffectCtrlPanel;
class VisualEffectHost;

// The landscape view: the lyric over a visual effect or over the song's dimmed picture. A tap brings up the
// control panel, and sends it away again.
class MusicPlayerShowEffect : public UIView, public MusicPlayerView {
public:
    explicit MusicPlayerShowEffect(std::weak_ptr<PlayerEventResponder> responder)
        : responder_(std::move(responder)) {}
    void init() override;
    void setFrame(const QRectF &frame) override;

    // Either begins with the effect, whatever was shown last.
    void showEffectLeft() { showPage(true); } // beside the whole lyric
    void showEffectTop() { showPage(false); } // over two lines of it
    void setOnScreen(bool isOnScreen);        // the effect runs only then
    StayTimeHelper::Page curViewName() const;

    void setTitleText(const QString &text) override;
    void setArtistText(const QString &text) override;
    void setAlbumCover(const UIImage &picture, PictureDirection) override;
    void setPlayPauseButtonState(bool isPlaying) override;
    void setLyricData(const LyricDataPtr &lyric) override;
    void setCurPlayingTime(int milliseconds, bool forceRedraw) override;
    void accumulateTime(bool begins) override;
    bool escapePressed() override;

private:
    void leave();
    void addPages();
    void addButtons();
    std::shared_ptr<UIButton> addButton(const QString &picture, std::function<void()> action);
    void showPage(bool lyricPage);
    void showEffect(bool shows);
    void switchVisualAndImage();
    void place();

    const std::weak_ptr<PlayerEventResponder> responder_;
    std::shared_ptr<VisualEffectHost> effect_;
    ViewPtr effectEdge_; // beside the lyric, the lights fade out there
    std::shared_ptr<UIImageView> albumCover_;
    std::shared_ptr<PageView> mainView_;
    std::shared_ptr<PageView> lyricView_;
    std::shared_ptr<VisualEffectCtrlPanel> controlPanel_;
    std::shared_ptr<UIButton> btnVisualSwitch_;
    std::shared_ptr<UIButton> btnVisualShow_;
    bool showsEffect_ = false;
    bool isPanelUp_ = false;
    StayClock stay_;
};
