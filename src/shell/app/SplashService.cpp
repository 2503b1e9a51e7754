/*
 * Keeps a folder with the service's list and the files that the list names, and answers from it
 * which splash is due. The functions of SplashCache hold nothing in memory and read the list from
 * the disk at each call. requestSplash sends the stored version; the answer arrives as a notice in
 * didGetSplashData, which replaces the folder if the version differs and then fetches what is
 * missing. A download stays in splashDownloaders_ until its file has been checked on a background
 * queue.
 */
#include "shell/app/SplashService.h"

#include "foundation/device/DeviceDescription.h"
#include "foundation/storage/StorageRoots.h"
#include "library/tags/SongTags.h"
#include "online/OnlineMusicManager.h"
#include "online/OnlineNotices.h"
#include "online/models/ModelArchive.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/FileNames.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/WebAddress.h"
#include "platform/ui/drawing/ImageDecoding.h"

#include <QDir>
#include <QFileInfo>

namespace {

// Lies in the same folder as the downloads, so splashFileOf refuses an address that ends in this
// name.
const QString SplashListName = QStringLiteral("splashinfo");

QString splashListPath() {
    return SplashCache::folder() + u'/' + SplashListName;
}

// What is no map becomes an empty one, which means no items and version 0.
QVariantMap storedSplashList() {
    return KeyedArchive::read(splashListPath()).toMap();
}

// Null when the address would name the list, or no file of the folder.
QString splashFileOf(const QString &address) {
    const QUrl url(address);
    // Only the last part of the address counts: a/1.jpg and b/1.jpg are one file here.
    const QString name = url.fileName();
    if (!isWebAddress(url) || !isFileName(name) || name == SplashListName)
        return {};
    return SplashCache::folder() + u'/' + name;
}

bool isSplashPicture(const QString &path) {
    return !decodeImageFile(path, {64, 64}).isNull();
}

// A file without a sample rate, such as a web page, is no sound.
bool isSplashAudio(const QString &path) {
    return library::SongTags::read(path).sound.sampleRate > 0;
}

// Tries each range between semicolons and hands its first and last second to the test. A single
// day is both ends: "20150214" runs from 00:00:00 to 23:59:59 of that day. A range with an
// unreadable day or more than two parts is skipped, so an empty date passes nothing.
template <class Test>
bool anySplashRange(const SplashItemModel &item, Test passes) {
    const auto day = [](const QString &digits) { return QDate::fromString(digits.trimmed(), u"yyyyMMdd"); };
    return std::ranges::any_of(item.date.split(u';'), [&](const QString &range) {
        const QStringList days = range.split(u'-');
        const QDate first = day(days.first()), last = day(days.last());
        return days.size() <= 2 && first.isValid() && last.isValid() &&
               passes(first.startOfDay(), QDateTime(last, QTime(23, 59, 59)), RunLoop::date());
    });
}

} // namespace

QString SplashCache::folder() {
    return dataFolderPath() + QStringLiteral("/splash");
}

QList<SplashItemModel> SplashCache::items() {
    return ModelArchive::models<SplashItemModel>(storedSplashList().value(QStringLiteral("data")));
}

QString SplashCache::existingFileOf(const QString &address) {
    const QString path = splashFileOf(address);
    return !path.isNull() && QFileInfo(path).isFile() ? path : QString();
}

// A range written backwards holds on both sides of its gap: "20150203-20150201" leaves out only
// the 2nd of February.
bool SplashCache::isCurrent(const SplashItemModel &item) {
    return anySplashRange(
        item,
        [](const QDateTime &start, const QDateTime &end, const QDateTime &now) {
            return start > end ? now > start || now < end : start < now && now < end;
        });
}

// The start doesn't matter, so files for days to come are fetched in advance.
bool SplashCache::isStillAhead(const SplashItemModel &item) {
    return anySplashRange(
        item, [](const QDateTime &, const QDateTime &end, const QDateTime &now) { return now < end; });
}

// The result also names the file on the disk, so the download and the display must both ask here.
QString SplashCache::getScreenSuitablePicUrl(const SplashItemModel &item) {
    const auto &device = DeviceDescription::sharedDeviceDescription();
    return device.isIPhone5Screen()  ? item.large_pic_url
           : device.isRetainScreen() ? item.middle_pic_url
                                     : item.small_pic_url;
}

// An item whose picture has not arrived yet is passed over for the next current one.
std::optional<SplashItemModel> SplashCache::currentSplashItem() {
    for (const SplashItemModel &item : items())
        if (isCurrent(item) && !existingFileOf(getScreenSuitablePicUrl(item)).isNull())
            return item;
    return {};
}

SplashService::SplashService()
    : answer_(Notices::OMMessage_GetSplash.observe(
          [this](const SplashAnswer &answer) { didGetSplashData(answer); })) {}

SplashService::~SplashService() {
    cancelDownloads();
}

void SplashService::requestSplash() {
    OnlineMusicManager::getInstance().requestSplashWithVersion(
        storedSplashList().value(QStringLiteral("version")).toInt());
}

// An answer of the version that is here already brings no items: the cache stays, and is completed.
void SplashService::didGetSplashData(const SplashAnswer &answer) {
    const QVariant version = storedSplashList().value(QStringLiteral("version"));
    // The check for validity tells "no list yet" from a stored version 0, since toInt gives 0 for
    // both.
    if (!version.isValid() || version.toInt() != answer.version) {
        // An entry left over from the old list would keep downloadIfMissing from asking for a file
        // of the same name in the new one.
        cancelDownloads();
        QDir(SplashCache::folder()).removeRecursively();
        ensureDirectoryExists(SplashCache::folder());
        (void)KeyedArchive::write(splashListPath(), QVariantMap{{"data", ModelArchive::records(answer.data)},
                                                                {"version", answer.version}});
    }
    // Read back from the disk, so an unchanged version also gets its missing files. An item
    // without a picture for this screen gets no sound either, as it could not be shown.
    for (const SplashItemModel &item : SplashCache::items()) {
        const QString picture = SplashCache::getScreenSuitablePicUrl(item);
        if (!SplashCache::isStillAhead(item) || picture.isEmpty())
            continue;
        downloadIfMissing(picture, isSplashPicture);
        downloadIfMissing(item.audio_url, isSplashAudio);
    }
}

// Starts one file at most. The || asks for an item's sound only when its picture needs nothing,
// and a file already on its way ends the search as well.
void SplashService::getOneSplashItemToDownload() {
    for (const SplashItemModel &item : SplashCache::items())
        if (SplashCache::isCurrent(item) &&
            (downloadIfMissing(SplashCache::getScreenSuitablePicUrl(item), isSplashPicture) ||
             downloadIfMissing(item.audio_url, isSplashAudio)))
            return;
}

// The log-in page of a hotel's network answers any address, so only what proves good stays; the rest is asked
// for again at the next start.
bool SplashService::downloadIfMissing(const QString &address, bool (*isGood)(const QString &path)) {
    const QString path = splashFileOf(address);
    // False means that there is nothing to fetch: the address gives no usable name, or the file is
    // here. True means that the file is still lacking.
    if (path.isNull() || QFileInfo(path).isFile())
        return false;
    // The entry lasts until the check is over, so a call between answer and check starts no second
    // request.
    if (splashDownloaders_.contains(path))
        return true;
    const auto request = HttpRequest::create(QUrl(address));
    const auto ended = [this, path] { splashDownloaders_.remove(path); };
    request->finished = {
        lifetime_,
        [this, ended, path, isGood](HttpRequest &answered) {
            const auto &answer = answered.answer();
            // Writing and decoding happen off the main thread, so the block takes its own copies
            // of status and body. The file has to be written before isGood can read it, and one
            // that fails is removed, as existingFileOf would take it for a good one.
            const auto keep = [path, isGood, isFile = answer.status == 200, bytes = answer.body] {
                return isFile && writeAtomically(path, bytes) && (isGood(path) || QFile::remove(path));
            };
            // The entry goes whether the file was kept or not, so that a bad one can be asked for
            // again.
            DispatchQueue::global().async(keep, {lifetime_, [ended](bool) { ended(); }});
        }};
    request->failed = {lifetime_, [ended](HttpRequest &) { ended(); }};
    if (request->start(HttpQueue::pictures()))
        splashDownloaders_.insert(path, request);
    return true;
}

void SplashService::cancelDownloads() {
    // The map is emptied first, so a request that reports its end while being cancelled can't
    // change what the loop walks over.
    for (const auto &request : std::exchange(splashDownloaders_, {}))
        request->cancel();
}
