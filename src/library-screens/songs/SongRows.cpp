/*
 * Fills reusable table cells with songs and handles the taps on their marks. cellFor picks the
 * cell by style, stores the song in the row's userInfo and sets titles, marks and actions. The
 * handlers read the song back from userInfo when they run, because a cell may have been given to
 * another song since. Changes to the heart pass through showHeart, which also plays the animation.
 */
#include "library-screens/songs/SongRows.h"

#include "account/favourites/SongsCollector.h"
#include "foundation/files/AudioFileType.h"
#include "foundation/text/Text.h"
#include "library-screens/ListKinds.h"
#include "library-screens/menus/AddToListPopup.h"
#include "library-screens/menus/ListDialogs.h"
#include "library-screens/rows/SongMarks.h"
#include "library/records/OnlineMusicInfoModel.h"
#include "pictures/ImageCaches.h"
#include "platform/core/Bundle.h"
#include "platform/ui/scrolling/UITableView.h"
#include "screen-framework/SharedScreens.h"
#include "themes/ThemeManage.h"

namespace {

MediaItemPtr songOfRow(const SongContentView &row) {
    return row.userInfo.value<MediaItemPtr>();
}

QString getFileSizeDescription(const MediaItem &song) {
    // A size of 0 stands for not known. 5242880 bytes give "5.00M".
    return song.size() == 0 ? Bundle::text("Unknown Size")
                            : QString::asprintf("%.2fM", static_cast<double>(song.size()) / (1024 * 1024));
}

} // namespace

SongRows::Titles SongRows::titlesOf(const MediaItem &song, const ListTypeNormal &list) {
    // In a folder the file name leads, so "a/b/song.mp3" shows as "song.mp3", and the song's own
    // title moves to the second line.
    if (ListKinds::isFolder(list))
        return {song.contentOfURL().section(u'/', -1),
                getFileSizeDescription(song) + ",  " + connectString(song.title(), song.artist())};
    if (list.kind == ListKind::WebMusic)
        return {song.title(), getFileSizeDescription(song) + ", " + pathExtension(song.contentOfURL()) +
                                  (song.artist().isEmpty() ? QString() : ", " + song.artist())};
    if (ListKinds::isFavorites(list))
        return {song.title(), song.artist()};
    return {song.title(), connectString(song.artist(), song.album())};
}

std::shared_ptr<SongTableViewCell> SongRows::cellFor(UITableView &table, const MediaItemPtr &song,
                                                     int number) {
    std::shared_ptr<SongTableViewCell> cell;
    if (style_ == Style::Online) {
        const auto online = table.dequeue<SongTableViewCell_iPad<OnlineSongContentView_iPad>>();
        showOnlineMarks(online->content(), *song);
        cell = online;
    } else {
        cell = table.dequeue<SongTableViewCell_iPad<LocalSongContentView_iPad>>();
    }
    cell->setIndex(number);
    cell->configWithTheme(currentTheme()->songListItemPanel());

    // The cast is unchecked: the content of both kinds of cell must be a
    // LocalSongContentView_iPad, or derived from it.
    auto &row = static_cast<LocalSongContentView_iPad &>(cell->songContentView());
    const auto &icons = SongMarks::icons();
    const auto titles = titlesOf(*song, *list_);
    // This must be renewed for each song, since every tap handler takes its song from here.
    row.userInfo = QVariant::fromValue(song);
    row.setTitleText(titles.mainTitle);
    row.setSubTitleText(titles.subTitle);
    row.setQualityImage(SongMarks::qualityImage(*song));
    SongMarks::showFileStatus(row, *song);
    row.setCollectedImage(icons.cellInloveImage, icons.cellUnloveImage);
    // In the favourites list the heart is filled without asking the collector.
    row.setCollected(ListKinds::isFavorites(*list_) || SongsCollector::shared().isIncludeMediaItem(*song));
    row.collectedAction = {weak(this), [this](SongContentView &tapped) { inverseCollected(tapped); }};
    row.setAddToListImage(icons.cellAddToListImage);
    row.addToListAction = {weak(this), [&row](SongContentView &) {
                               showAddToListPopup({songOfRow(row)}, row.addToListFrame(), row);
                           }};
    row.updateContentView();
    return cell;
}

void SongRows::showOnlineMarks(OnlineSongContentView_iPad &row, const MediaItem &song) {
    const auto &icons = SongMarks::icons();
    const bool isOnline = song.isMusicFromNetwork();
    // Marks that do not apply are set to an empty image rather than skipped, or a reused row would
    // keep those of its previous song.
    row.setRedHeartImage(isOnline ? icons.cellRedHeart : UIImage());
    row.setPickCount(song.rating());
    row.setDownloadImage(isOnline ? icons.cellDownloadButton : UIImage());
    row.setMvImage(isOnline && song.haveMV() ? icons.cellMVImage : UIImage());
    row.downloadAction = {
        weak(this),
        [this, &row](SongContentView &) {
            // A song for which no online info comes back makes the tap do nothing.
            if (const auto info = OnlineMusicInfoModel::onlineMusicInfoWithMediaItem(*songOfRow(row)))
                sharedScreens().downloadQualityMenu({*info, list_->listName, row.downloadButtonFrame(), row});
        }};
    row.mvAction = [](SongContentView &tapped) {
        if (const auto info = OnlineMusicInfoModel::onlineMusicInfoWithMediaItem(*songOfRow(tapped)))
            sharedScreens().watchMusicVideo(*info);
    };
}

void SongRows::inverseCollected(SongContentView &row) {
    const auto song = songOfRow(row);
    // Taking a song out goes through a dialog, and the heart changes only in its callback. By then
    // the row may show another song, so it is compared with the one that was tapped.
    if (row.collected())
        return ListDialogs::showUncollect(song, {weak(&row), [self = weak(this), &row, song] {
                                                     const auto rows = self.lock();
                                                     if (rows && songOfRow(row)->isEqual(*song))
                                                         rows->showHeart(row, false);
                                                 }});
    // Collecting asks nothing, but the heart fills only if the collector reports success.
    if (SongsCollector::shared().collectSongWithMediaItem(song))
        showHeart(row, true);
}

void SongRows::showHeart(SongContentView &row, bool collected) {
    row.setCollected(collected);
    row.updateContentView();
    // The animation needs a canvas that still exists and a row that is on screen; the heart itself
    // is updated regardless.
    if (const auto canvas = canvas_.lock(); canvas && row.window())
        SongMarks::showCollectedAnimation(row, *canvas, collected);
}
