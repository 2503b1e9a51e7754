/*
 * Lists the recognised songs from an archive file on the inherited song screen. The file is the
 * one source: the list is read from it afresh, and a removal rewrites it and posts a notice, upon
 * which an open screen reads it again. Nothing is cached between the two.
 */
#include "recognition/RecognizeHistoryViewController.h"

#include "foundation/storage/StorageRoots.h"
#include "foundation/storage/UnsavedChange.h"
#include "online-screens/lists/OMSongAccessoryOperation.h"
#include "online/models/ModelArchive.h"
#include "platform/core/Bundle.h"
#include "platform/core/KeyedArchive.h"

namespace {

OnlineListPtr historyAsList() {
    const auto list = std::make_shared<OnlineListInfoModel>();
    list->type = -1; // none of the service's
    list->title = Bundle::text("Recognize History");
    return list;
}

QList<OnlineMusicInfoModel> recognizedSongs() {
    return ModelArchive::models<OnlineMusicInfoModel>(
        KeyedArchive::read(RecognizeHistoryViewController::historyPath()));
}

} // namespace

RecognizeHistoryViewController::RecognizeHistoryViewController() : OMSongsController(historyAsList()) {}

QString RecognizeHistoryViewController::historyPath() {
    return dataFolderPath() + "/recognizehistory";
}

void RecognizeHistoryViewController::removeRecognizeResultWithMusicInfo(const OnlineMusicInfoModel &song) {
    auto songs = recognizedSongs();
    // Takes out each entry equal to the song, and writes the file only if at least one went. If
    // the write fails the user is told, and the file is still what the screens read.
    if (songs.removeIf([&](const OnlineMusicInfoModel &heard) { return heard.isEqual(song); }) > 0 &&
        !KeyedArchive::write(historyPath(), ModelArchive::records(songs)))
        tellOfUnsavedChange();
    // Posted even when nothing was removed or saved, so that the lists again show what the file
    // holds.
    Notices::RecognizeHistoryChangedNotification.post();
}

void RecognizeHistoryViewController::viewDidLoad() {
    OMSongsController::viewDidLoad();
    // The function is static, so the menu's operation holds no pointer to this screen.
    ensuredAccessoryOperation().removeRecognizeResult = removeRecognizeResultWithMusicInfo;
    observations_.push_back(Notices::RecognizeHistoryChangedNotification.observe([this] { initSongList(); }));
}

void RecognizeHistoryViewController::initSongList() {
    showSongs(recognizedSongs());
}

QString RecognizeHistoryViewController::emptyTip() const {
    return Bundle::text("Recognize History Empty");
}
