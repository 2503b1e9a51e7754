#pragma once

#include "library-screens/rows/SongContentView.h"

class RequestInfo;
class UIProgressView;
struct SkinColors;

// The row of a download: its number, the song, how it stands, a bar, and a mark to delete it.
class DownloadSongContentView_iPad : public SongContentView {
public:
    void init() override;

    void setColors(const SkinColors &colors);
    void showTask(const RequestInfo &task);
    double progress() const;
    QRectF deleteFrame() const { return deleteFrame_; }
    Action deleteAction;

    void drawRect(QPainter &painter, const QRectF &dirty) override;

protected:
    void resetFrames() override;
    std::vector<Mark> marks() const override;

private:
    static constexpr double TextLeft = 52;

    std::shared_ptr<UIProgressView> progressView_;
    QColor runningColor_;
    QColor restingColor_;
    QColor failedColor_;
    bool hasFailed_ = false;
    QRectF deleteFrame_;
};
