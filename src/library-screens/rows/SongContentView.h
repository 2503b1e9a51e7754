#pragma once

#include "platform/ui/drawing/UIImage.h"
#include "platform/ui/views/UIView.h"
#include "themes/StatusColors.h"

#include <QFont>
#include <QVariant>

class UIImageView;

// All that a song's row shows, drawn in one pass. A screen sets every value each time it hands the row out,
// and then calls updateContentView, which redraws what has changed.
class SongContentView : public UIView {
public:
    using Action = Deferred<SongContentView &>;

    void init() override;

    int index() const { return index_; }
    void setIndex(int index) { change(index_, index, combinedTitleFrame_); } // from 1
    const QString &titleText() const { return titleText_; }
    void setTitleText(const QString &text) { change(titleText_, text, combinedTitleFrame_); }
    const QString &subTitleText() const { return subTitleText_; }
    void setSubTitleText(const QString &text);
    void setTitleTextColor(const StatusColors &colors) { change(titleColors_, colors, bounds()); }
    void setSubTitleTextColor(const StatusColors &colors) { change(subTitleColors_, colors, bounds()); }
    const UIImage &qualityImage() const { return qualityImage_; }
    void setQualityImage(const UIImage &image) { change(qualityImage_, image, qualityFrame_); }
    void setFileStatusImage(const UIImage &image);
    UIImageView &fileStatusImageView() const { return *fileStatusImageView_; } // turns during a download

    bool collected() const { return collected_; }
    void setCollected(bool collected) { change(collected_, collected, collectedFrame_); }
    void setCollectedImage(const UIImage &collected, const UIImage &uncollected);
    QRectF collectedFrame() const { return collectedFrame_; }
    Action collectedAction; // a tap on the heart

    // In edit mode a check mark stands for the file's status, the marks are gone, and a tap is the row's.
    bool editing() const { return editing_; }
    void setEditing(bool editing);
    bool checked() const { return checked_; }
    void setChecked(bool checked);

    QVariant userInfo; // what the row stands for

    void updateContentView();

    void layoutSubviews() override;
    void setHighlighted(bool highlighted) override;
    void drawRect(QPainter &painter, const QRectF &dirty) override;
    QString readableText() const override { return titleText_; }
    AccessibleElement accessibleElement() override;
    void touchesBegan(const UITouch &touch) override;
    void touchesEnded(const UITouch &touch) override;

protected:
    // A picture that can be tapped without the row being selected. One without a picture isn't there.
    struct Mark {
        QRectF frame;
        UIImage image;
        Action action;
    };
    static constexpr double MarkWidth = 36;

    virtual void resetFrames() {}            // from the bounds, at each layout
    virtual std::vector<Mark> marks() const; // the heart
    QString combinedTitleText() const;
    QRectF markFrame(int placeFromRight) const;
    // Title, subtitle and badge share what lies left of this: side by side, in a tall row on two lines.
    void layOutTexts(double right);
    bool hasTwoLines() const;

    QColor titleColor() const;
    QColor subTitleColor() const;
    static void drawLine(QPainter &painter, const QString &text, const QRectF &frame, const QFont &font,
                         const QColor &color);

    template <class T>
    void change(T &value, const T &to, const QRectF &frame) {
        if (std::exchange(value, to) != to)
            unionRedrawRectWithRect(frame);
    }
    void unionRedrawRectWithRect(const QRectF &rect) { redrawRect_ |= rect; }

    QFont titleFont_;
    QFont subTitleFont_;
    QRectF combinedTitleFrame_;
    QRectF subTitleFrame_;
    QRectF qualityFrame_;
    QRectF collectedFrame_;

private:
    std::optional<Mark> markAt(QPointF point) const;
    void showStatus();

    int index_ = 0;
    QString titleText_;
    QString subTitleText_;
    StatusColors titleColors_;
    StatusColors subTitleColors_;
    UIImage qualityImage_;
    UIImage collectedImage_;
    UIImage uncollectedImage_;
    std::shared_ptr<UIImageView> fileStatusImageView_;
    std::shared_ptr<UIImageView> checkView_;
    QRectF redrawRect_;
    QRectF pressedMark_;
    bool collected_ = false;
    bool editing_ = false;
    bool checked_ = false;
};

// The row of a song of the library: number, title, subtitle, badge, and the marks to add it to a list and to
// the favourites.
class LocalSongContentView_iPad : public SongContentView {
public:
    void setAddToListImage(const UIImage &image) { change(addToListImage_, image, addToListFrame_); }
    QRectF addToListFrame() const { return addToListFrame_; }
    Action addToListAction;

protected:
    void resetFrames() override;
    std::vector<Mark> marks() const override;

private:
    UIImage addToListImage_;
    QRectF addToListFrame_;
};

// The row of an online song has besides how often it was picked, and marks to download it and to watch its
// video. The online lists and the favourites both show it.
class OnlineSongContentView_iPad : public LocalSongContentView_iPad {
public:
    void setRedHeartImage(const UIImage &image) {
        change(redHeartImage_, image, pickFrame_);
    } // null: no count
    int pickCount() const { return pickCount_; }
    void setPickCount(int count) { change(pickCount_, count, pickFrame_); }

    const UIImage &downloadImage() const { return downloadImage_; }
    void setDownloadImage(const UIImage &image) { change(downloadImage_, image, downloadFrame_); }
    QRectF downloadButtonFrame() const { return downloadFrame_; }
    Action downloadAction;

    const UIImage &mvImage() const { return mvImage_; }
    void setMvImage(const UIImage &image) { change(mvImage_, image, mvFrame_); }
    QRectF mvFrame() const { return mvFrame_; }
    Action mvAction;

    void drawRect(QPainter &painter, const QRectF &dirty) override;

protected:
    void resetFrames() override;
    std::vector<Mark> marks() const override;

private:
    UIImage redHeartImage_;
    UIImage downloadImage_;
    UIImage mvImage_;
    int pickCount_ = 0;
    QRectF pickFrame_; // empty where the row is too narrow for it
    QRectF downloadFrame_;
    QRectF mvFrame_;
};
