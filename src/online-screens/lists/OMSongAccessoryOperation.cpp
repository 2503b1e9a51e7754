/*
 * Builds the menus for online songs and carries out what is picked in them: a song's own menu, the
 * qualities of one song, and the qualities for a batch. Each menu carries its songs and a
 * reference to this operation, and its tag says which kind it is. handleCommand() uses that tag to
 * tell what a command number means: a Command, an index into url_info or a batch row. Batches pass
 * through up to two questions, on size and on the cellular network, before any download starts.
 */
#include "online-screens/lists/OMSongAccessoryOperation.h"

#include "downloads/DownloadQuality.h"
#include "downloads/OfflineStorage.h"
#include "foundation/device/DeviceDescription.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/text/Format.h"
#include "foundation/text/Text.h"
#include "library-screens/menus/ListChanges.h"
#include "library-screens/menus/SongSharing.h"
#include "library/lists/ListManager.h"
#include "online-screens/lists/UserDownloads.h"
#include "online-screens/video/MVPlayerController.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Values.h"
#include "platform/ui/window/UIWindow.h"
#include "playback/player/AuMusicPlayer.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaToast.h"

#include <array>

namespace {

// Best quality first. The position is also the button index given to
// downloadQualityTypeForButtonIndex(), so labels cannot be reordered on their own.
constexpr std::array BatchQualityLabels = {"Lossless Quality", "Extreme High Quality", "High Quality",
                                           "Normal Quality", "Compressed Quality"};
constexpr int BatchRowCount = static_cast<int>(BatchQualityLabels.size());
// A batch of 100 songs still shows totals, one of 101 does not.
constexpr int MostSongsWithTotals = 100;
constexpr double UnaskedMegabytes = 100;

// Attached to the open menu. The shared pointer keeps the operation alive for as long as the menu
// may call it.
struct OpenSongMenu {
    std::shared_ptr<BaseAccessoryOperation> operation;
    QList<OnlineMusicInfoModel> songs;
};

// The file for the preferred bitrate, or null if the song has none or it lacks an address. The
// menu row and the Download command both use this, so they agree on the file.
const OnlineMusicUrlInfoModel *oneTapFileOf(const OnlineMusicInfoModel &song) {
    const auto *file = song.getUrlInfoByBitrate(DownloadQuality::getDownloadBitrate());
    return file && !file->url.isEmpty() ? file : nullptr;
}

// A quality that a song lacks counts with the nearest lower one that it has.
std::array<double, BatchRowCount> batchTotalsOf(const QList<OnlineMusicInfoModel> &songs) {
    std::array<double, BatchRowCount> totals{};
    for (const auto &song : songs) {
        double megabytes = 0;
        // Goes from the lowest quality up, so megabytes carries over to rows without a file. A
        // song with 4 MB for row 3 and 8 MB for row 2 adds 0 to row 4, 4 to row 3 and 8 to each of
        // rows 2, 1 and 0.
        for (int row = BatchRowCount - 1; row >= 0; --row) {
            // Sizes are text. One that reads as 0.01 or less counts as missing and leaves the
            // lower quality's size in place.
            for (const auto &file : song.url_info)
                if (file.type == OnlineMusicUrlInfoModel::downloadQualityTypeForButtonIndex(row) &&
                    Values::real(file.size) > 0.01)
                    megabytes = Values::real(file.size);
            totals.at(static_cast<std::size_t>(row)) += megabytes;
        }
    }
    return totals;
}

void shareOnlineSong(const OnlineMusicInfoModel &song) {
    const auto &current = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    shareSongFromMenu(std::make_shared<MediaItem>(song, false),
                      current && current->onlineSongId() == song.song_id,
                      make<UIImageView>({}, UIImage::named("about-logo.png")));
}

// Runs goOn at once when there is nothing to ask; otherwise it is handed to the question as the
// action for "continue".
void askBeforeBatch(bool isNeeded, const QString &question, std::function<void()> goOn) {
    if (!isNeeded)
        return goOn();
    askToConfirm(Bundle::text("Alert"), question, Bundle::text("continue"), {Unowned, std::move(goOn)});
}

// The last step before a batch starts. It asks only if the device is on cellular and the settings
// allow downloads there, and the batch is counted only once it really goes ahead.
void checkIfCellNetWork(const QList<RequestInfoPtr> &tasks) {
    askBeforeBatch(
        GeneralParameter::sharedParameter().isCellular() &&
            RaSetting::currentSettings().downLoadSong() == DownloadMode::On,
        Bundle::text("您目前使用运营商网络，而且设置了允许在使用运营商网络时下载,要继续吗？"),
        [tasks] {
            usageAnalytics().count(QStringLiteral("download_batch"), {}, 1);
            UserDownloads::start(tasks);
        });
}

} // namespace

std::shared_ptr<OMSongAccessoryOperation> OMSongAccessoryOperation::overRoot() {
    return make<OMSongAccessoryOperation>(UIWindow::keyWindow()->rootViewController()->view());
}

// Rows depend on the song: a missing video or file leaves its row visible but disabled, while the
// rows for deleting a file and forgetting a recognition appear only when they apply.
void OMSongAccessoryOperation::showContextMenu(const OnlineMusicInfoModel &song) {
    contextMenuItems().clear();
    const auto addRow = [this](Command command, const QString &title, const char *icon, bool isOffered = true,
                               const UIImage &more = {}) {
        addMenuItemDescWithTitle(isOffered ? title : title + u'(' + Bundle::text("No Resources") + u')',
                                 static_cast<int>(command), UIImage::named(icon), more,
                                 isOffered ? MenuItemState::Normal : MenuItemState::Disabled);
    };
    addRow(Command::WatchMV, Bundle::text("Watch MV"), "list_menu_mv.png", song.haveMV());
    const auto *file = oneTapFileOf(song);
    // The row downloads the preferred quality at once and names its type and size. Its right icon
    // leads to the other qualities through rightIconClicked().
    addRow(Command::Download,
           Bundle::text("Download Songs") +
               (file ? QStringLiteral(" (%1  %2)").arg(file->type_description(), file->size) : QString()),
           "list_menu_download.png", file != nullptr, UIImage::named("list_menu_down_more.png"));
    addRow(Command::Share, Bundle::text("Share With Friends"), "list_menu_share.png");
    if (OfflineStorage::isOfflinedWithOnlineSongId(song.song_id))
        addRow(Command::DeleteFile, Bundle::text("Delete File"), "list_menu_del_file.png");
    // The callback is optional. Offering the row only when it is set is what lets the command call
    // it without a check.
    if (removeRecognizeResult)
        addRow(Command::ForgetRecognition, Bundle::text("删除识别历史"), "list_menu_delete_list.png");
    show(Menu::Song, connectString(song.song_name, song.singer_name), {song});
}

void OMSongAccessoryOperation::popupDownloadList(const OnlineMusicInfoModel &song) {
    contextMenuItems().clear();
    // The command is the index in url_info, not the row in the menu: if file 1 of three has no
    // address, the two rows carry 0 and 2.
    for (int index = 0; index < song.url_info.size(); ++index)
        if (const auto &file = song.url_info[index]; !file.url.isEmpty())
            addMenuItemDescWithTitle(UserDownloads::titleOf(file), index,
                                     UIImage::named("list_menu_download.png"));
    if (contextMenuItems().empty())
        RaToast::showWithText(Bundle::text("Find No Download Url"));
    else
        show(
            Menu::Qualities,
            connectString(stringWithFormat(Bundle::text("Download: %@"), {song.song_name}), song.singer_name),
            {song});
}

void OMSongAccessoryOperation::popupDownloadBatchList(const QList<OnlineMusicInfoModel> &songs) {
    if (songs.isEmpty())
        return;
    contextMenuItems().clear();
    const bool showsTotals = songs.size() <= MostSongsWithTotals;
    const auto totals = batchTotalsOf(songs);
    for (std::size_t row = 0; row < totals.size(); ++row) {
        // Totals of 8, 8, 8, 4 and 0 leave out rows 0 and 1, and the rest keep their own numbers
        // as commands. Comparing doubles exactly works because equal rows add the same sizes in
        // the same order. The last row has no next one and always stays.
        if (showsTotals && row + 1 < totals.size() && totals.at(row) == totals.at(row + 1))
            continue; // the same files as the next row's
        const QString total =
            showsTotals ? QStringLiteral(" (%1MB)").arg(totals.at(row), 0, 'f', 2) : QString();
        addMenuItemDescWithTitle(Bundle::text(BatchQualityLabels.at(row)) + total, static_cast<int>(row),
                                 UIImage::named("list_menu_download.png"));
    }
    show(Menu::Batch, Bundle::text("Choose download audio quality"), songs);
}

// The menu kind travels as the tag and comes back in handleCommand().
void OMSongAccessoryOperation::show(Menu menu, const QString &title,
                                    const QList<OnlineMusicInfoModel> &songs) {
    popupRowContextMenu(title, static_cast<int>(menu))->attached<OpenSongMenu>() = {shared_from_this(),
                                                                                    songs};
}

void OMSongAccessoryOperation::handleCommand(ContextMenu &menu, int command) {
    BaseAccessoryOperation::handleCommand(menu, command);
    // Must come before the switch, since NoCommand is neither a row nor an index.
    if (command == ContextMenu::NoCommand)
        return;
    const auto songs = menu.attached<OpenSongMenu>().songs;
    switch (static_cast<Menu>(menu.tag())) {
    case Menu::Song:
        return processStandContextMenuCommand(static_cast<Command>(command), songs.first());
    case Menu::Qualities: {
        // The command was taken from the index in url_info, and the menu carries the same song, so
        // it fits here.
        const auto &file = songs.first().url_info.at(command);
        UserDownloads::start(file, songs.first(), originalForStat);
        // The quality picked here is also saved as the preferred download bitrate.
        return DownloadQuality::setDownloadBitrate(file.bitrate);
    }
    case Menu::Batch:
        return processDownloadBatch(command, songs);
    }
}

// Only the first song is used, as the song menu is opened with exactly one.
void OMSongAccessoryOperation::rightIconClicked(ContextMenu &menu, int) {
    popupDownloadList(menu.attached<OpenSongMenu>().songs.first());
}

void OMSongAccessoryOperation::processStandContextMenuCommand(Command command,
                                                              const OnlineMusicInfoModel &song) {
    switch (command) {
    case Command::WatchMV:
        return MVPlayerController::watchVideoOf(song);
    case Command::Download:
        if (const auto *file = oneTapFileOf(song))
            UserDownloads::start(*file, song, originalForStat);
        return;
    case Command::Share:
        return shareOnlineSong(song);
    case Command::DeleteFile: {
        auto copies = ListManager::sharedListManager().mediaItemsWithPersistentId(song.song_id);
        // Only copies that are local files may reach deleteFiles(); other items with the same id
        // are left out.
        copies.removeIf([](const MediaItemPtr &copy) { return !copy->isLocalFile(); });
        if (!copies.isEmpty())
            ListChanges::deleteFiles(copies);
        return;
    }
    case Command::ForgetRecognition:
        removeRecognizeResult(song);
        RaToast::showWithText(Bundle::text("删除历史识别记录歌曲：") + song.song_name);
        return;
    }
}

// Works out the files for the chosen quality, then reads the free space in the background and
// continues in ask with the result in whole megabytes, rounded down.
void OMSongAccessoryOperation::processDownloadBatch(int row, const QList<OnlineMusicInfoModel> &songs) const {
    const auto batch = UserDownloads::batchOf(
        songs, OnlineMusicUrlInfoModel::downloadQualityTypeForButtonIndex(row), originalForStat);
    // Asks when the batch exceeds 100 MB or the free space, whichever is smaller: 80 MB with 50
    // free asks, 80 with 500 free does not. The batch is captured by value because this runs after
    // the method has returned. The network question follows only once this one is passed.
    const auto ask = [batch](qint64 free) {
        // Sizes come in hundredths: their sum's rounding is no excess.
        askBeforeBatch(batch.megabytes - 0.001 > std::min(UnaskedMegabytes, static_cast<double>(free)),
                       Bundle::text("设备剩余空间%1 MB,下载这些预计将超过100MB,要继续吗？").arg(free),
                       [tasks = batch.tasks] { checkIfCellNetWork(tasks); });
    };
    // The disk for the downloads may be asleep.
    DispatchQueue::global().async([] { return DeviceDescription::freeDiskSpaceInBytes() / (1024 * 1024); },
                                  {Unowned, ask});
}
