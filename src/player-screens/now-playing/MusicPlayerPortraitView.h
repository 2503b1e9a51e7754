#pragma once

#include "foundation/statistics/StayClock.h"
#include "lyrics/screens/LyricSettingPanel.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "player-screens/now-playing/MusicPlayerView.h"

class DoubleImageView;
class PageView;
struct PlayerPanel;
class UIImageView;
class UIPageControl;

// The skin's now-playing pages, either way up in spite of its name: the main page and the lyric page side by
// side over a picture, and the skin's common controls fixed above or below them.
class MusicPlayerPortraitView : public UIView, public MusicPlayerView, public UIScrollViewDelegate {
public:
    explicit MusicPlayerPortraitView(std::weak_ptr<PlayerEventResponder> responder)
        : responder_(std::move(responder)) {}
    void init() override;
    void setFrame(const QRectF &frame) override;
    AccessibleElement accessibleElement() override;

    void setSkinObjects(const PlayerPanel &panel); // new pages, which show nothing of the song yet
    // Each is null when the skin has none. The common page is not shown itself: its controls are.
    const std::shared_ptr<PageView> &commonView() const { return commonView_; }
    const std::shared_ptr<PageView> &mainView() const { return mainView_; }
    const std::shared_ptr<PageView> &lyricView() const { return lyricView_; }
    std::vector<PageView *> pages() const;
    PlayerPage curViewName() const;
    QSize picturePixels() const; // that the song's picture has to cover

    void setTitleText(const QString &text) override { setText("Title", text); }
    void setArtistText(const QString &text) override { setText("Artist", text); }
    void setAlbumText(const QString &text) override { setText("Album", text); }
    void setAlbumCover(const UIImage &picture, PictureDirection direction) override;
    void setPlayPauseButtonState(bool isPlaying) override { setSwitch("PlayPauseButton", isPlaying); }
    void setLyricData(const LyricDataPtr &lyric) override;
    void setCurPlayingTime(int milliseconds, bool forceRedraw) override;
    void accumulateTime(bool begins) override;

    void setPlayedTimeText(double seconds) { setTime("Played", seconds); }
    void setDurationTimeText(double seconds) { setTime("Duration", seconds); }
    void setGuageValue(double played);
    void setCacheValue(double buffered);
    void setRepeatMode(int mode);
    void setSleepButton(bool runs) { setSwitch("SleepButton", runs); }
    void setCollectButtonOn(bool isFavourite) { setSwitch("LoveButton", isFavourite); }
    void setDownloadButtonDisabled(bool disabled);
    void setLyricSettings(const LyricSettings &settings);
    void setTipsInfoText(const QString &text);
    void dismissRaToast();

    void setScrollEnable(bool enabled); // the paging and all controls
    void touchBegan() override { scrollView_->setScrollEnabled(false); }
    void touchEnd() override { scrollView_->setScrollEnabled(true); }

private:
    template <class Control>
    std::vector<Control *> controls(const QString &id) const;
    std::shared_ptr<PageView> addPage(const PlayerPanel &panel, const QString &name);
    void addCommonControls(const PlayerPanel &panel);
    void layOutPages(PlayerPage shown);
    void setText(const QString &id, const QString &text);
    void setTime(const QString &id, double seconds);
    void setSwitch(const QString &id, bool on);
    void fadeInCovers();
    void showLyricBackdrop(const UIImage &backdrop);
    void arriveAt(PlayerPage page);
    void reportStay(PlayerPage page);

    void didScroll(UIScrollView &scrollView) override;
    void willBeginDragging(UIScrollView &) override;
    void didEndDragging(UIScrollView &scrollView, bool willDecelerate) override;
    void didEndDecelerating(UIScrollView &) override;

    const std::weak_ptr<PlayerEventResponder> responder_;
    QSizeF pageSize_; // that the skin was drawn for, upright
    UIImage imageBackground_;
    UIImage picture_;
    std::shared_ptr<DoubleImageView> backgroundView_;
    std::shared_ptr<UIScrollView> scrollView_;
    std::shared_ptr<UIPageControl> pageDots_;
    std::shared_ptr<PageView> commonView_;
    std::shared_ptr<PageView> mainView_;
    std::shared_ptr<PageView> lyricView_;
    std::shared_ptr<UIImageView> lyricBackgroundView_;
    PlayerPage lastViewName_ = PlayerPage::Main; // where the paging last came to rest
    StayClock stay_;
};
