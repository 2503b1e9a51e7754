/*
 * Searches for pictures and downloads them, and reports to the delegate. A search with a given
 * artist or title ends with its results; a search for the song's own goes on by itself to the
 * first picture, which is either on the disk already or downloaded. Starting anything first renews
 * request_, the lifetime to which the reports are bound, so that an older request falls silent.
 */
#include "pictures/PictureFetcher.h"

#include "foundation/statistics/collectors/LyricPicStatCollector.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Text.h"
#include "online/ServiceAddress.h"
#include "pictures/PictureCloudItemsParser.h"
#include "pictures/PictureUtil.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/DispatchQueue.h"
#include "platform/net/HttpFetch.h"
#include "platform/ui/drawing/ImageDecoding.h"

namespace {

constexpr std::chrono::seconds SearchTimeOut{20};
constexpr std::chrono::seconds DownloadTimeOut{15};
constexpr qint64 LargestReply = 256 * 1024;
constexpr qint64 LargestPicture = 16 * 1024 * 1024;

using Body = std::optional<QByteArray>;

QUrl searchUrl(const QString &title, const QString &artist, bool autoSearch) {
    return ServiceAddress::url(Service::PictureSearch, "/picsearch",
                               Query()
                                   .add("title", title)
                                   .add("artist", artist)
                                   .add("filename", QString())
                                   .add("x", 480)
                                   .add("y", 640)
                                   .add("maxcount", 5)
                                   .add("auto", autoSearch)
                                   .add("multi", 1)
                                   .addCommonParameters());
}

// Tries to decode before it makes the folder or the file, so a reply that is no picture leaves
// nothing behind. The small size is for this test; what gets written is the full data.
bool store(const Body &picture, const PictureInfoCacheItem &item) {
    return picture && !decodeImage(*picture, {64, 64}).isNull() &&
           ensureDirectoryExists(PictureUtil::artistDirectory(item.artist)) &&
           writeAtomically(PictureUtil::pictureFilePathWithArtist(item.artist, item.pictureName), *picture);
}

} // namespace

void PictureFetcher::searchPictureWithArtist(const QString &artist, const QString &title,
                                             const MediaItemPtr &song,
                                             const std::optional<PictureInfoOfSong> &record,
                                             bool autoSearch) {
    // Comes before the check for empty texts, so a search for nothing still silences the one
    // before it, and reports nothing itself.
    cancelRequest();
    // Travels with the result: searchAnswered tells by it whether an artist or title was given.
    const auto text = connectString(artist, title);
    if (text.isEmpty() && song->title().isEmpty() && song->artist().isEmpty())
        return;
    // Read when the search starts. The reply replaces the entries in it, while the last used
    // picture and the time of its choice stay as they were now.
    const auto base =
        record ? *record : PictureInfoOfSong::pictureInfoOfSongFromCacheFile(song->identifier());
    const auto answered = [=, this](const Body &reply) {
        LyricPicStatCollector::searchPictureSucceed(reply.has_value(), song->artist());
        // A search without a reply ends here even if it was for the song's own artist and title,
        // and it hands over no entries.
        if (!reply)
            return delegate_.pictureSearchFinished({.mediaItem = song, .searchDefaultText = text});
        auto found = base;
        found.pictureInfoCacheItems = PictureCloudItemsParser::parse(*reply);
        // Parsed entries start as Remote. They must be marked before searchAnswered, which looks
        // at the location to decide whether a download is needed.
        found.markLocalPicture();
        searchAnswered({song, true, found, text});
    };
    fetchSmallBody(text.isEmpty() ? searchUrl(song->title(), song->artist(), autoSearch)
                                  : searchUrl(title, artist, autoSearch),
                   SearchTimeOut, LargestReply, {request_, answered});
}

void PictureFetcher::searchAnswered(PictureSearching result) {
    auto &record = result.pictureInfoOfSong;
    if (!result.searchDefaultText.isEmpty() || record.pictureInfoCacheItems.isEmpty()) {
        record.sortByLocation();
        return delegate_.pictureSearchFinished(result);
    }
    // The list hasn't been sorted on this way, so this is the first picture of the reply, even if
    // a later one is on the disk.
    const auto first = record.pictureInfoCacheItems.first();
    if (record.containMultipleArtistInCacheItems())
        delegate_.pictureDownloadFinished({result.mediaItem, record});
    else if (first.locationType == PictureLocation::Local)
        delegate_.pictureDownloadFinished({result.mediaItem, record, true, first});
    else
        downloadPictureWithCacheItem(first, result.mediaItem, record);
}

void PictureFetcher::downloadPictureWithCacheItem(const PictureInfoCacheItem &item, const MediaItemPtr &song,
                                                  const PictureInfoOfSong &record) {
    cancelRequest();
    // Two lifetimes divide the work: the report hangs on request_, but the reply on lifetime_.
    // Cancelling therefore drops the report, while the data that arrives is still stored.
    const Deferred<bool> report(
        request_,
        [=, this](bool stored) {
            LyricPicStatCollector::downloadPictureSucceed(stored, song->artist(), item.pictureName.toInt());
            delegate_.pictureDownloadFinished({song, record, stored, item});
        });
    const auto answered = [=](const Body &picture) {
        // Decoding and writing stay off the main thread. A missing reply goes this way as well:
        // store returns false for it, so failure has a single path to the report.
        DispatchQueue::global().async([=] { return store(picture, item); }, report);
    };
    fetchSmallBody(item.url(), DownloadTimeOut, LargestPicture, {lifetime_, answered});
}
