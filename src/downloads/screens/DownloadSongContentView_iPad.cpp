/*
 * Lays out and draws the row of one download. showTask turns the task into texts, a colour and a
 * bar position, resetFrames places them by the width of the row, and drawRect paints the texts and
 * the mark, while the bar is a view of its own. setColors has to come before showTask, which picks
 * the bar's colour from those stored.
 */
#include "downloads/screens/DownloadSongContentView_iPad.h"

#include "downloads/RequestInfo.h"
#include "foundation/text/Text.h"
#include "platform/core/Bundle.h"
#include "platform/ui/drawing/Text.h"
#include "platform/ui/views/UIProgressView.h"
#include "themes/SkinColors.h"

namespace {

// In the order of the states; a task that is receiving says how much.
constexpr const char *DownloadStateLabels[] = {"DownStateWaiting", "DownStatePause", "DownStateStart",
                                               "Down pause for network change", "DownStateError"};

// The bar's share from 0 to 1: 1.5 MB of 3 MB gives 0.5. An unknown size of 0 would divide by
// zero, and more bytes than the stated size make that size useless, so both give an empty bar.
double computeDownloadProgress(const RequestInfo &task) {
    return task.fileSize > 0 && task.downloadedFileSize <= task.fileSize
               ? static_cast<double>(task.downloadedFileSize) / static_cast<double>(task.fileSize)
               : 0;
}

} // namespace

void DownloadSongContentView_iPad::init() {
    SongContentView::init();
    subTitleFont_ = systemFont(12);
    progressView_ = add<UIProgressView>({});
}

void DownloadSongContentView_iPad::setColors(const SkinColors &colors) {
    runningColor_ = colors.accent;
    restingColor_ = colors.secondaryText;
    failedColor_ = colors.warning;
    progressView_->setTrackColor(colors.separator);
}

void DownloadSongContentView_iPad::showTask(const RequestInfo &task) {
    const QString name = connectString(task.title, task.artist);
    // A task without title and artist is still recognizable by its file name.
    setTitleText(name.isEmpty() ? task.fileName() : name);
    // The state's number is the index into the labels, so both must keep the same order. Failed is
    // 4 and finds the fifth label; Receiving is 5, past the end, and shows the progress text
    // instead.
    if (const auto state = static_cast<std::size_t>(task.state); state < std::size(DownloadStateLabels))
        setSubTitleText(Bundle::text(DownloadStateLabels[state]));
    else
        setSubTitleText(task.downProgress);
    hasFailed_ = task.state == DownloadState::Failed;
    progressView_->setProgress(computeDownloadProgress(task));
    progressView_->setProgressColor(task.isUnderWay() ? runningColor_ : restingColor_);
    updateContentView();
}

double DownloadSongContentView_iPad::progress() const {
    return progressView_->progress();
}

// The title's frame takes in the number, so that both are redrawn together.
void DownloadSongContentView_iPad::resetFrames() {
    const double middle = bounds().height() / 2;
    // The mark's frame begins 50 from the right edge, and the texts and the bar end 10 before it.
    // In a row 600 wide, the mark begins at 550 and the rest ends at 540.
    deleteFrame_ = {bounds().width() - 50, middle - 25, MarkWidth, 50};
    const double right = deleteFrame_.left() - 10;
    // Where the row is narrow, the state has a line of its own.
    if (bounds().width() < 420) {
        // With a width of 320 the title takes 0 to 260, and the state stands below it from 52 to
        // 260, above the bar.
        combinedTitleFrame_ = {0, middle - 26, right, 24};
        subTitleFrame_ = {TextLeft, middle - 3, right - TextLeft, 18};
        progressView_->setFrame({TextLeft, middle + 14, right - TextLeft, 10});
    } else {
        // With a width of 600 the state takes 390 to 540, and the title ends at 380 on the same
        // line.
        subTitleFrame_ = {right - 150, middle - 20, 150, 24};
        combinedTitleFrame_ = {0, middle - 20, subTitleFrame_.left() - 10, 24};
        progressView_->setFrame({TextLeft, middle + 9, right - TextLeft, 10});
    }
}

std::vector<SongContentView::Mark> DownloadSongContentView_iPad::marks() const {
    return {{deleteFrame_, UIImage::named("download_cell_delete.png"), deleteAction}};
}

void DownloadSongContentView_iPad::drawRect(QPainter &painter, const QRectF &dirty) {
    const auto drawAligned = [&](const QString &text, const QRectF &frame, const QFont &font,
                                 const QColor &color, Alignment alignment) {
        // The text is centred in its frame by the height of one line, and is skipped when its
        // frame lies outside the part to redraw.
        const double height = lineHeight(font);
        if (dirty.intersects(frame))
            drawText(painter, text, {frame.x(), frame.center().y() - height / 2, frame.width(), height}, font,
                     color, alignment);
    };
    const auto title = combinedTitleFrame_;
    // The first 52 points of the title's frame belong to the number, the rest to the title.
    drawAligned(QString::number(index()), {0, title.y(), TextLeft, title.height()}, titleFont_, titleColor(),
                Alignment::Center);
    drawAligned(titleText(), title.adjusted(TextLeft, 0, 0, 0), titleFont_, titleColor(), Alignment::Left);
    // Only the narrow layout starts the state exactly at TextLeft, so this comparison tells the
    // layouts apart: left-aligned below the title, right-aligned beside it.
    drawAligned(subTitleText(), subTitleFrame_, subTitleFont_, hasFailed_ ? failedColor_ : subTitleColor(),
                subTitleFrame_.left() > TextLeft ? Alignment::Right : Alignment::Left);
    for (const auto &mark : marks())
        mark.image.paint(painter, mark.frame);
}
