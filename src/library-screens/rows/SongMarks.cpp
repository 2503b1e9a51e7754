/*
 * Chooses the quality badge, the file status picture and the heart animation for song rows, so
 * that the lists using them speak of a song alike. Pictures for badges and status come through
 * icons(), which refills the shared caches after a change of theme. Library songs are judged by
 * extension and bit rate, network songs by bit rate and by the state that OfflineStorage reports.
 */
#include "library-screens/rows/SongMarks.h"

#include "downloads/OfflineStorage.h"
#include "foundation/files/AudioFileType.h"
#include "library-screens/rows/SongContentView.h"
#include "pictures/PictureManager.h"
#include "platform/core/Singleton.h"
#include "platform/ui/views/UIImageView.h"
#include "themes/ThemeManage.h"
#include "ui-kit/helpers/ViewRotation.h"

namespace SongMarks {

const ImageCaches &icons() {
    struct Loaded {
        std::weak_ptr<const ThemeDescription> theme;
    };
    auto &caches = PictureManager::sharedPictureManager().imageCaches();
    auto &loaded = Singleton<Loaded>::get();
    // Held weakly, the former theme is not kept alive, and once it is replaced the comparison
    // fails and the pictures load again. Further calls under the same theme only compare.
    if (const auto theme = currentTheme(); theme != loaded.theme.lock()) {
        loaded.theme = theme;
        caches.loadAllCellImages();
    }
    return caches;
}

UIImage qualityImageOfOnlineBitrate(int kilobits) {
    // 321 gives SQ, 320 and 192 give HQ, 191 gives none.
    return kilobits > 320 ? icons().cellSQImage : kilobits >= 192 ? icons().cellHQImage : UIImage();
}

UIImage qualityImage(const MediaItem &song) {
    // Exactly 192 gets no badge here, though qualityImageOfOnlineBitrate(192) alone would give HQ.
    if (song.isMusicFromNetwork()) // in the library 192 isn't enough for one
        return song.realBitrate() > 192 ? qualityImageOfOnlineBitrate(song.realBitrate()) : UIImage();
    if (!song.isLocalFile())
        return {};
    const auto extension = pathExtension(song.contentOfURL()).toLower();
    // 320000 becomes 320, while 1411 is below 64000 and stays as it is.
    const int kilobits = song.bitrate() < 64000 ? song.bitrate() : song.bitrate() / 1000; // some say bit/s
    if (extension == "ape" || extension == "flac" || extension == "wav" || kilobits >= 360)
        return icons().cellSQImage;
    return kilobits >= 192 ? icons().cellHQImage : UIImage();
}

void showFileStatus(SongContentView &row, const MediaItem &song) {
    // Nearly every song of the library has it: nobody wants to hear that each time.
    static const UIImage ownFile = icons().cellUserImage.saying({});
    if (song.isMusicFromNetwork())
        return showFileStatusOfOnlineSong(row, song.onlineSongId());
    // Rows are reused, so this one may still be turning for a song that was downloading.
    stopRoatate(row.fileStatusImageView());
    row.setFileStatusImage(song.isLocalFile() ? ownFile : icons().cellPodImage);
}

void showFileStatusOfOnlineSong(SongContentView &row, int onlineSongId) {
    const auto state = OfflineStorage::sharedStorage().stateOfOnlineSongId(onlineSongId);
    const auto &all = icons();
    row.setFileStatusImage(state == OfflineState::Downloading ? all.cellDownloadingImage
                           : state == OfflineState::Queued    ? all.cellWaingForDownloadImage
                           : state == OfflineState::Stored    ? all.cellUserImage
                           : state == OfflineState::Failed    ? all.cellDownloadFailedImage
                                                              : UIImage());
    if (state == OfflineState::Downloading)
        startRotate(row.fileStatusImageView());
    else
        stopRoatate(row.fileStatusImageView());
}

void showCollectedAnimation(const SongContentView &row, UIView &in, bool collected) {
    QRectF frame(0, 0, 64, 64);
    frame.moveCenter(row.convertPoint(row.collectedFrame().center(), &in));
    // The row's heart can be near the edge: centred at 1010 in a view 1024 wide, the frame would
    // end at 1042 and is moved back to end at 1024.
    frame.moveRight(std::min(frame.right(), in.bounds().right()));
    driftHeart(in, frame, collected);
}

void driftHeart(UIView &in, const QRectF &frame, bool collected) {
    const auto heart = in.add<UIImageView>(
        frame, UIImage::named(collected ? "songlist_icon_collected.png" : "songlist_icon_uncollected.png"));
    // At the end the heart is transparent but still a subview, so the completion has to remove it,
    // or each tap would leave one behind.
    UIView::animate(1,
                    [&] {
                        heart->setFrame(frame.translated(0, collected ? -30 : 30));
                        heart->setAlpha(0);
                    },
                    {heart, [view = heart.get()](bool) { view->removeFromSuperview(); }});
}

} // namespace SongMarks
