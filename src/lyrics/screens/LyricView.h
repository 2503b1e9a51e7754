#pragma once

#include "lyrics/LyricFormattedData.h"
#include "lyrics/MtvLyricFormattedData.h"
#include "lyrics/screens/LyricRowPrefetcher.h"
#include "platform/ui/drawing/Text.h"
#include "ui-kit/BaseView.h"

class LyricLineView;
class UILabel;

enum class LyricDisplayMode {
    Normal = 0, // all rows scroll through, the current one in the middle
    Mtv = 1,    // two lines take turns, as on a karaoke screen
    Single = 2, // the current row, and the one before it fading out
};

// Shows a lyric in time with the song. Its screen tells it the play position, as often as each frame, and
// hands on the user's drag; it takes no touches itself. It asks for a frame only when something has changed.
class LyricView : public BaseView, public ViewRotationFrame {
public:
    // An invalid shadow or glow is none. With the MTV stroke the shadow's colour is the outline's.
    struct Style {
        QFont font = systemFont(18);
        QColor color;
        QColor shadow = {};
        QColor glow = {};
    };

    void init() override;
    void setFrame(const QRectF &frame) override;

    const LyricDataPtr &lyricData() const { return lyricData_; }
    void setLyricData(const LyricDataPtr &lyric); // from its start; null: none
    int curPlayingTime() const { return curPlayingTime_; }
    // Milliseconds. During a drag it waits; out of sight, too, unless it is forced.
    void setCurPlayingTime(int time, bool forceRedraw = false);
    // While the user turns the pages it follows the song out of sight too.
    bool userScrollingView() const { return userScrollingView_; }
    void setUserScrollingView(bool scrolling);

    LyricDisplayMode displayMode() const { return displayMode_; }
    void setLyricDisplayMode(LyricDisplayMode mode);
    void setStyles(const Style &normal, const Style &highlight);
    void setFontSize(double size, double highlightSize);
    void setColors(const QColor &highlight, const QColor &normal, const QColor &strokeHighlight,
                   const QColor &strokeNormal);

    Alignment alignment() const { return alignment_; }
    void setAlignment(Alignment alignment) { change(alignment_, alignment); }
    bool kalaOK() const { return kalaOK_; }
    void setKalaOK(bool on) { change(kalaOK_, on); } // the current row is coloured as it is sung
    bool slowScroll() const { return slowScroll_; }
    void setSlowScroll(bool on) { change(slowScroll_, on); } // all the time, not only as a row begins
    bool fading() const { return fading_; }
    void setFading(bool on) { change(fading_, on); } // colours change over a second
    bool displayPrompt() const { return displayPrompt_; }
    void setDisplayPrompt(bool on) { change(displayPrompt_, on); } // says so when there is no lyric
    bool mtvStroke() const { return mtvStroke_; }
    void setMtvStroke(bool on) { change(mtvStroke_, on); } // outlined letters in the MTV mode

    // A drag moves the rows with the finger. When that is lifted, the screen is asked to seek to the time in
    // the middle; when it is taken away, the rows go back to the song.
    Deferred<int> guageValueChangedByDragLyric;
    void onTouchEventDragBegin(QPointF point);
    void onTouchEventDraging(QPointF point);
    void onTouchEventDragEnd(bool isLifted);

private:
    // The current row, and how far into it the time is.
    struct Position {
        int row;
        int elapsed;
        int duration;
        double share() const { return std::clamp(static_cast<double>(elapsed) / duration, 0.0, 1.0); }
    };
    struct Drag {
        double fingerY;
        double rows; // where it began: 2.5 is halfway through row 2
        int songTime;
    };
    struct Fade {
        QColor in, out;
    };

    template <class T>
    void change(T &value, T to) {
        value = to;
        refresh();
    }
    void layOutRows();
    void refresh();
    Position positionIn(int row, const std::optional<LyricRowInfo> &info) const;
    double sungWidth(const LyricRows &rows, const Position &at) const;
    LyricLineView &lineOfRow(int row, const LyricRowLook &look);
    void prefetch(const std::vector<LyricRowLook> &looks);
    void keepLines(int first, int last);

    // LyricViewScrolling.cpp
    double rowHeight() const;
    Position position() const;
    double yOfCurrentRow(const Position &at) const;
    Fade fade(const Position &at) const;
    void showScrollingRows();
    LyricRowLook lookOfRow(int row, int currentRow) const;
    std::vector<LyricRowLook> comingLooks(int first, int last, int currentRow) const;
    void colorRow(LyricLineView &line, int row, const Position &at, const Fade &colors) const;

    // LyricViewMtv.cpp
    void showMtvLines();
    LyricRowLook lookOfMtvLine(int row, const Position &at) const;
    void showMtvLine(int row, const Position &at);

    Style normal_{.color = Qt::black};
    Style highlight_{.color = Qt::blue};
    LyricDisplayMode displayMode_ = LyricDisplayMode::Normal;
    Alignment alignment_ = Alignment::Center;
    bool kalaOK_ = false;
    bool slowScroll_ = true;
    bool fading_ = true;
    bool displayPrompt_ = false;
    bool mtvStroke_ = false;
    bool userScrollingView_ = false;

    LyricDataPtr lyricData_;
    LyricFormattedData rows_;
    MtvLyricFormattedData mtvRows_;
    int curPlayingTime_ = 0;
    std::optional<Drag> drag_;

    std::map<int, std::shared_ptr<LyricLineView>> lines_; // of the rows in sight
    LyricRowPrefetcher prefetcher_;
    std::shared_ptr<UILabel> prompt_;
};
