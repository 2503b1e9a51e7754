/*
 * Describes one download: its identity, file name, failure and archived form. The name is made
 * when it is first asked for, then kept and archived, so the file on disk stays the task's own
 * when other fields change. DownloadingMusicRequestInfo reuses all this, but has its own rules for
 * the name, for telling a page of text from a song, for the size limit and for whether a file is
 * whole.
 */
#include "downloads/RequestInfo.h"

#include "downloads/SongCopies.h"
#include "engine/http/AnswerOnTheWay.h"
#include "foundation/base/NilSafeCollections.h"
#include "foundation/files/AudioFileType.h"
#include "foundation/text/Text.h"
#include "library/records/OnlineMusicInfoModel.h"
#include "library/synchronization/SongFiles.h"
#include "platform/core/FileNames.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/Values.h"

#include <QRegularExpression>
#include <QUrl>

namespace {

// The value is there for its initialiser, which registers both kinds under the names that the
// archive uses.
const bool Archived = KeyedArchive::addRecord<RequestInfo>(QStringLiteral("RequestInfo")) &&
                      KeyedArchive::addRecord<DownloadingMusicRequestInfo, RequestInfo>(
                          QStringLiteral("DownloadingMusicRequestInfo"));

constexpr char FailureKey[] = "DownloadFailedReason";
constexpr char FailedPriorityKey[] = "DownloadPriority";
constexpr char UsualSongType[] = "mp3";

// ".mp3"; nothing for a text that is no plain extension.
QString endingOf(const QString &extension) {
    // The whole text must match: "mp3" gives ".mp3", while "tar.gz", "a/b" or nine letters give
    // nothing. So an extension can't bring a slash or a second dot into a name.
    static const QRegularExpression plain(QRegularExpression::anchoredPattern("[A-Za-z0-9]{1,8}"));
    return plain.match(extension).hasMatch() ? u'.' + extension : QString();
}

QString safeFileName(QString name, const QString &addition = {}) {
    name.removeIf([](QChar letter) { return letter == u'/' || letter.category() == QChar::Other_Control; });
    // The ending is split off first, so that an addition lands before it: "Song.mp3" with " (2)"
    // is put together from "Song" and " (2).mp3".
    const QString ending = endingOf(pathExtension(name));
    name = fileNameThatFits(fileNameForAnyDisk(name.chopped(ending.size())), addition + ending);
    // What is still no file name becomes null, and fileName() then makes a name from the other
    // fields.
    return isFileName(name) ? name : QString();
}

} // namespace

QString RequestInfo::requestInfoID() const {
    // "-1" stands for no id, so the address is added to tell such tasks apart. A task with id 42
    // is "42" whatever its address, and keeps its identity when it gets a new one.
    return storedId_ == u"-1" ? storedId_ + urlString : storedId_;
}

QString RequestInfo::server() const {
    return QUrl(urlString).authority();
}

int RequestInfo::songId() const {
    // Reads the stored id, not requestInfoID(), which may have an address attached.
    return static_cast<int>(Values::integer(storedId_));
}

QString RequestInfo::fileName() const {
    if (fileName_.isEmpty())
        fileName_ = safeFileName(makeFileName());
    return fileName_;
}

void RequestInfo::setFileName(const QString &name, int number) {
    // Number 0 adds nothing; 2 adds " (2)".
    fileName_ = safeFileName(name, number ? QStringLiteral(" (%1)").arg(number) : QString());
}

QString RequestInfo::makeFileName() const {
    // The hash gives the same name for the same address each time, and has no characters that a
    // file name can't hold.
    if (title.isEmpty())
        return stringWithMD5Encryption(urlString).toLower();
    // Title "Song", artist "Ann" and type "mp3" give "Song - Ann.mp3", with "42_" in front for id
    // 42. A null artist leaves the base empty, and nameWithId takes the name from the address.
    return nameWithId(artist.isNull() ? QString() : title + QStringLiteral(" - ") + artist, mimeType);
}

QString RequestInfo::nameWithId(const QString &base, const QString &extension) const {
    const QString name = base.isEmpty() ? QUrl(urlString).fileName() : base + endingOf(extension);
    // The id in front keeps two songs with the same title and artist from sharing a file.
    return storedId_.isEmpty() ? name : storedId_ + u'_' + name;
}

bool RequestInfo::isUnderWay() const {
    using enum DownloadState;
    return state == Waiting || state == Started || state == Receiving;
}

bool RequestInfo::isMissing() const {
    using enum DownloadState;
    // A task that was tried before and has no data coming counts too, not just one that has
    // Failed. Receiving doesn't count.
    return state == Failed || (tries > 0 && (state == Waiting || state == Started));
}

DownloadFailure RequestInfo::errorCodeForFail() const {
    // A missing entry reads as 0. setFailure removes the entry for Other, so Other has to stay the
    // value 0.
    return static_cast<DownloadFailure>(requestInfoDescription.value(FailureKey).toInt());
}

void RequestInfo::setFailure(DownloadFailure failure) {
    if (failure == DownloadFailure::Other) {
        requestInfoDescription.remove(FailureKey);
        requestInfoDescription.remove(FailedPriorityKey);
    } else {
        requestInfoDescription.insert(FailureKey, static_cast<int>(failure));
        // The archive has no field for the priority itself; after a failure it is kept here, in
        // the description.
        requestInfoDescription.insert(FailedPriorityKey, priority);
    }
}

bool RequestInfo::isErrorPage(const QByteArray &beginning) const {
    // The byte order mark is three bytes long and must go before the trimming, or a page that
    // begins with it wouldn't match. Lower case lets "<HTML" match as well.
    const QByteArray text = beginning.mid(beginning.startsWith("\xEF\xBB\xBF") ? 3 : 0).trimmed().toLower();
    return text.startsWith("<!doctype html") || text.startsWith("<html");
}

qint64 RequestInfo::mostBytes() const {
    // 64 << 20 is 67,108,864 bytes, or 64 MiB.
    return 64 << 20;
}

bool RequestInfo::isWhole(const QString &, const QString &) const {
    return true;
}

RequestInfoPtr RequestInfo::copy() const {
    return RequestInfoPtr(new RequestInfo(*this));
}

QString RequestInfo::description() const {
    const QVariantMap fields = archiveFields();
    QString lines;
    for (const auto &[key, value] : fields.asKeyValueRange())
        lines += key + u':' + value.toString() + u'\n';
    return lines;
}

// The keys must match those in restore, even where they differ from the field: "progressNumber" is
// downloadedFileSize. The tries, the priority and hasFreshAddress aren't saved, so a restored task
// begins with their defaults.
QVariantMap RequestInfo::archiveFields() const {
    const std::pair<const char *, QVariant> all[] = {
        {"requestState", static_cast<int>(state)},
        {"startDate", startDate},
        {"urlString", urlString},
        {"title", title},
        {"artist", artist},
        {"fileSize", fileSize},
        {"listedLength", static_cast<int>(listedLength.count())},
        {"progressNumber", downloadedFileSize},
        {"downProgress", downProgress},
        {"songID", storedId_},
        {"mimeType", mimeType},
        {"fileName", fileName()},
        {"downloadTaskFrom", downloadTaskFrom},
        {"RequestInfoDescription", requestInfoDescription},
        {"validator", validator},
    };
    QVariantMap fields;
    for (const auto &[key, value] : all)
        setObject(fields, key, value);
    return fields;
}

void RequestInfo::restore(const QVariantMap &fields) {
    state = static_cast<DownloadState>(fields.value("requestState").toInt());
    startDate = fields.value("startDate").toDateTime();
    urlString = Values::text(fields.value("urlString"));
    title = Values::text(fields.value("title"));
    artist = Values::text(fields.value("artist"));
    fileSize = Values::integer(fields.value("fileSize"));
    listedLength = std::chrono::seconds(fields.value("listedLength").toInt());
    downloadedFileSize = Values::integer(fields.value("progressNumber"));
    downProgress = Values::text(fields.value("downProgress"));
    storedId_ = Values::text(fields.value("songID"));
    mimeType = Values::text(fields.value("mimeType"));
    // The name is cleaned again on the way in. If nothing usable is left, fileName() makes a new
    // one from the restored fields.
    setFileName(Values::text(fields.value("fileName")));
    downloadTaskFrom = Values::text(fields.value("downloadTaskFrom"));
    requestInfoDescription = fields.value("RequestInfoDescription").toMap();
    validator = fields.value("validator").toByteArray();
}

RequestInfoPtr RequestInfo::fromArchive(const QVariantMap &fields) {
    const auto task = std::make_shared<RequestInfo>();
    task->restore(fields);
    return task;
}

DownloadingMusicRequestInfo::Pointer
DownloadingMusicRequestInfo::create(const OnlineMusicUrlInfoModel &urlInfo, const OnlineMusicInfoModel &song,
                                    const QString &origin) {
    return create(urlInfo, song.song_name, song.singer_name, song.song_id, origin);
}

DownloadingMusicRequestInfo::Pointer
DownloadingMusicRequestInfo::create(const OnlineMusicUrlInfoModel &urlInfo, const QString &title,
                                    const QString &artist, int songId, const QString &origin) {
    const auto task = std::make_shared<DownloadingMusicRequestInfo>();
    // The bare number is also what OfflineStorage looks tasks up by.
    task->setRequestInfoID(QString::number(songId));
    task->urlString = urlInfo.url;
    task->listedLength = urlInfo.length();
    task->title = title;
    task->artist = artist;
    // Without a format the name would have no ending of its own.
    task->mimeType = urlInfo.format.isEmpty() ? QString(UsualSongType) : urlInfo.format;
    task->downloadTaskFrom = origin;
    // Kept so that, when a new address is needed, the same quality can be picked from the answer.
    task->requestInfoDescription.insert(QualityKey, urlInfo.type);
    return task;
}

// The name always ends like a song's: the folder may be the user's own, where other files are opened or run.
QString DownloadingMusicRequestInfo::makeFileName() const {
    const QString base = connectString(title, artist);
    const QString name = nameWithId(base, mimeType);
    // With id 42, base "Song" and type "exe", the first name is "42_Song.exe", which is no music
    // file, so the result is "42_Song.mp3". A cue sheet is turned down as well, since it is text
    // about a recording and not sound.
    return isSupportedMusicFile(name) && !name.endsWith(u".cue", Qt::CaseInsensitive)
               ? name
               : nameWithId(base, {}) + u'.' + UsualSongType;
}

bool DownloadingMusicRequestInfo::isErrorPage(const QByteArray &beginning) const {
    return isTextInPlaceOfSong({beginning.data(), static_cast<std::size_t>(beginning.size())});
}

qint64 DownloadingMusicRequestInfo::mostBytes() const {
    // 2,147,483,647 bytes, one short of 2 GiB, where the base class stops at 64 MiB.
    return INT32_MAX;
}

bool DownloadingMusicRequestInfo::isWhole(const QString &file, const QString &place) const {
    return SongCopies::isWhole(file, *this, place);
}

RequestInfoPtr DownloadingMusicRequestInfo::copy() const {
    // Makes the song kind and not the base, so the copy keeps the song's rules for names, size and
    // wholeness.
    return std::make_shared<DownloadingMusicRequestInfo>(*this);
}

DownloadingMusicRequestInfo::Pointer DownloadingMusicRequestInfo::fromArchive(const QVariantMap &fields) {
    const auto task = std::make_shared<DownloadingMusicRequestInfo>();
    task->restore(fields);
    return task;
}
