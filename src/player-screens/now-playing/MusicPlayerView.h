#pragma once

#include "lyrics/LyricData.h"
#include "platform/ui/drawing/UIImage.h"
#include "ui-kit/controls/Slider.h"

// Which way the song's new picture comes in.
enum class PictureDirection { Forward = -1, None = 0, Backward = 1 };

// Carries out what the user does in the now-playing views. Menus point at the sender.
class PlayerEventResponder : public SliderDelegate {
public:
    virtual void playPause() = 0;
    virtual void playNextSong() = 0;
    virtual void playPrevSong() = 0;
    virtual void repeatChanged() = 0;
    virtual void guageValueChangedByDragLyric(int milliseconds) = 0;
    virtual void returnList() = 0;
    virtual void didTapOnMainView() = 0;
    virtual void stopVisualEffect() = 0;

    virtual void collectOnlineSong() = 0;
    virtual void downloadSong(UIView &sender) = 0;
    virtual void shareSong(UIView &sender) = 0;
    virtual void equalizerAdjust(UIView &sender) = 0;
    virtual void showPlayingList(UIView &sender) = 0;
    virtual void sleepAdjust(UIView &sender) = 0;
};

// What the now-playing screen tells both of its views. It reads nothing back.
class MusicPlayerView : public TouchEventDelegate {
public:
    virtual void setTitleText(const QString &text) = 0;
    virtual void setArtistText(const QString &text) = 0;
    virtual void setAlbumText(const QString &) {}
    virtual void setAlbumCover(const UIImage &picture, PictureDirection direction) = 0; // null: none
    virtual void setPlayPauseButtonState(bool isPlaying) = 0;
    virtual void setLyricData(const LyricDataPtr &lyric) = 0; // null: none
    virtual void setCurPlayingTime(int milliseconds, bool forceRedraw) = 0;
    // Begins to measure how long the user stays on the view's present page, or reports it.
    virtual void accumulateTime(bool begins) = 0;
};
