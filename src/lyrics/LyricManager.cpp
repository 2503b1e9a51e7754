/*
 * Takes a song from its file on the disk, or from a search and download, to a notice about its
 * lyric. Finding and parsing run on a background queue and answer through loading_, so replacing
 * that lifetime drops the answers meant for the former song. Downloads come back through the
 * delegate methods and join the same parsing path as local files. lyric_ keeps what was announced
 * last, for comparison when the music files change.
 */
#include "lyrics/LyricManager.h"

#include "library/synchronization/SongsSynchronizationManager.h"
#include "lyrics/LyricParser.h"
#include "lyrics/LyricServices.h"
#include "lyrics/LyricUtils.h"
#include "online/ServiceAddress.h"
#include "platform/core/DispatchQueue.h"

namespace {

void post(LyricNotify notice) {
    Notices::NotificationLyricNotify.post(std::move(notice));
}

} // namespace

LyricManager::LyricManager() {
    LyricUtils::ensureLyricPath();
}

void LyricManager::loadLyric(const MediaItemPtr &song) {
    loading_ = {}; // the former song's disk may answer later than this one's
    lyric_ = nullptr;
    if (!song || !LyricUtils::showLyricForIdentifier(song->identifier()))
        return post({song, LyricAction::Clear});
    // Bound to loading_ as it was renewed above, so that a change of files is no longer answered
    // for this song once another is loaded.
    const Deferred<> look(loading_, std::bind_front(&LyricManager::lookAgain, this, song));
    files_ = Notices::MusicFilesChanged.observe(look);
    findFile(song, [this, song](const QString &path) {
        if (!path.isEmpty())
            return parseLyricFile(path, song, LyricAction::Clear);
        // Clear goes out before the search, so that the former lyric doesn't stay up while the
        // service is asked.
        post({song, LyricAction::Clear});
        if (ServiceAddress::isSet(Service::Lyrics) && LyricUtils::autoDownloadLyric())
            searchLyric({}, {}, song);
    });
}

// Nobody waits for the disk with the song, which may be asleep.
void LyricManager::findFile(const MediaItemPtr &song, std::function<void(const QString &)> found) {
    // The background work gets its own copy of the record, so that it doesn't read one that the
    // main thread may change.
    const auto find = [copy = std::make_shared<const MediaItem>(*song)] {
        return LyricUtils::localLyricFilePath(*copy);
    };
    DispatchQueue::global().async(find, {loading_, std::move(found)});
}

// Posts only for a readable lyric whose path or lines differ from lyric_, which is looked at when
// the parsing is done, not when it starts. A file that is gone or unreadable leaves the present
// lyric in place.
void LyricManager::lookAgain(const MediaItemPtr &song) {
    const auto compare = [this, song](const LyricDataPtr &lyric) {
        if (lyric && !(lyric_ && lyric_->filePath() == lyric->filePath() && lyric_->hasLinesOf(*lyric)))
            show(song, lyric);
    };
    findFile(song, [this, song, compare](const QString &path) {
        if (!path.isEmpty())
            read(path, song, compare);
    });
}

void LyricManager::hideLyric(const MediaItemPtr &song) {
    fetcher_.cancelRequest(); // a download's end would undo this, and so would one that is being read
    loading_ = {};
    // From here on loadLyric stops at its first test for this song and posts Clear.
    LyricUtils::setLyricShow(false, song->identifier());
    post({song, LyricAction::Clear});
}

void LyricManager::showOwnLyric(const MediaItemPtr &song) {
    // A download that ended later would put its lyric in place of the user's own.
    fetcher_.cancelRequest();
    LyricUtils::chooseOwnLyric(song->identifier());
    loadLyric(song);
}

void LyricManager::searchLyric(const QString &title, const QString &artist, const MediaItemPtr &song) {
    fetcher_.searchLyric(title, artist, {}, song);
}

void LyricManager::searchLyricWithFileName(const QString &fileName, const MediaItemPtr &song) {
    fetcher_.searchLyric(song->title(), song->artist(), fileName, song);
}

void LyricManager::downloadLyric(int row, const QList<LyricCloudItem> &results, const MediaItemPtr &song) {
    fetcher_.downloadLyric(row, results, song);
}

// whenUnreadable decides what a failure does to the display: Clear empties it for a song being
// loaded, DownloadFailed leaves the lyric that is there.
void LyricManager::parseLyricFile(const QString &path, const MediaItemPtr &song, LyricAction whenUnreadable) {
    const auto announce = [this, song, whenUnreadable](const LyricDataPtr &lyric) {
        lyric ? show(song, lyric) : post({song, whenUnreadable});
    };
    read(path, song, announce);
}

void LyricManager::read(const QString &path, const MediaItemPtr &song,
                        std::function<void(const LyricDataPtr &)> done) {
    // Seconds become milliseconds, limited before the multiplication so that it can't overflow:
    // 240 gives 240,000, and anything above 350,000 gives 350,000,000.
    const int duration = std::min(song->duration(), LyricParser::LongestTime / 1000) * 1000;
    const auto parse = [path, duration] {
        const auto lyric = std::make_shared<LyricData>();
        return lyric->parse(path, duration) ? lyric : nullptr;
    };
    DispatchQueue::global().async(parse, {loading_, std::move(done)});
}

void LyricManager::show(const MediaItemPtr &song, const LyricDataPtr &lyric) {
    // lookAgain compares with this, so a lyric has to be kept here whenever it is announced.
    lyric_ = lyric;
    post({song, LyricAction::Ready, lyric});
}

void LyricManager::lyricSearchFinished(const MediaItemPtr &song,
                                       const std::optional<QList<LyricCloudItem>> &results) {
    RunLoop::onMain({lifetime_, lyricServices().checkClientUpdate});
    // No value is a failed search, an empty list one that succeeded without a match.
    if (!results)
        post({song, LyricAction::SearchFailed});
    else
        post({song,
              results->isEmpty() ? LyricAction::NothingFound : LyricAction::SearchResults,
              {},
              *results});
}

void LyricManager::lyricDownloadFinished(const MediaItemPtr &song, const QString &path) {
    if (!path.isEmpty())
        return parseLyricFile(path, song, LyricAction::DownloadFailed);
    post({song, LyricAction::DownloadFailed});
    // Who had hidden the lyric wants one again, and the last one may still be there.
    if (!LyricUtils::showLyricForIdentifier(song->identifier()))
        findFile(song, [this, song](const QString &last) {
            if (last.isEmpty())
                return;
            // Has to come before loadLyric, which would otherwise find the song still hidden and
            // post Clear.
            LyricUtils::setLyricShow(true, song->identifier());
            loadLyric(song);
        });
}
