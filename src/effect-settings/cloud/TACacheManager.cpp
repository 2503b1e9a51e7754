/*
 * Stores effects in archives under the caches folder and in the song database, and answers which
 * one belongs to a song. effectForMediaItem looks for a binding first and falls back on the
 * archive of the service's choice, which cacheEffectForSong fills from a notification. An archived
 * item with too few picks marks a song whose effect was taken off, and it blocks later answers.
 * The names of online songs lie in a separate property list, which bindEffect and unboundSong
 * update along with the bindings.
 */
#include "effect-settings/cloud/TACacheManager.h"

#include "account/Session.h"
#include "foundation/network/ReplyEntry.h"
#include "foundation/storage/UnsavedChange.h"
#include "library/lists/ListManager.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Home.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/PropertyList.h"
#include "platform/core/RunLoop.h"

#include <QDir>

namespace {

constexpr int FewestPicksToCache = 2;
constexpr char StoredTitleKey[] = "EffectsStoreSongTitleKey";
constexpr char StoredArtistKey[] = "EffectsStoreArtistNameKey";

QString defaultEffectPath() {
    return Home::caches() + "/defaultAudioEffect.keyedarchiver";
}

QString songEffectsFolder() {
    return Home::caches() + "/AudioEffectCache";
}

// The names of bound songs that the library needn't have, by their online id.
QString onlineSongInfoPath() {
    return Home::caches() + "/OnlineSongInfo.plist";
}

QString userRecordPath(qint64 userId) {
    return Home::caches() + u'/' + Session::nameOf(userId) + ".keyedarchiver";
}

// Whatever doesn't hold a Record of the requested type reads as absent, so callers need no
// separate case for an unusable archive.
template <class Record>
std::optional<Record> unarchivedRecord(const QString &path) {
    const auto record = KeyedArchive::read(path).value<std::shared_ptr<Record>>();
    return record ? std::optional(*record) : std::nullopt;
}

template <class Record>
bool archiveRecord(const QString &path, const Record &record) {
    return KeyedArchive::write(path, QVariant::fromValue(std::make_shared<Record>(record)));
}

// What the service chose for a song. One that nobody has picked says that the song shall go without.
std::optional<TAEffectItem> cachedEffect(const QString &songIdentifier) {
    return unarchivedRecord<TAEffectItem>(songEffectsFolder() + u'/' + songIdentifier);
}

bool cacheEffect(const QString &songIdentifier, const TAEffectItem &item) {
    return QDir().mkpath(songEffectsFolder()) &&
           archiveRecord(songEffectsFolder() + u'/' + songIdentifier, item);
}

bool isPicked(const TAEffectItem &item) {
    return item.pickCount >= FewestPicksToCache;
}

// Without an archive the answer stands in for it, so a first answer with 5 picks is written. If
// takeEffectOff left a count of 0, an answer with 50 picks is dropped. An answer with 1 pick
// leaves an archived effect as it is.
void cacheEffectForSong(const EffectForSong &answer) {
    const QString &song = answer.query.identifier;
    if (answer.item && isPicked(*answer.item) && isPicked(cachedEffect(song).value_or(*answer.item)))
        cacheEffect(song, *answer.item);
}

} // namespace

TACacheManager::TACacheManager() : defaultEffect_(unarchivedRecord<TAEffectItem>(defaultEffectPath())) {
    observations_.push_back(Notices::TADidReceiveEffectForNowPlayingSong.observe(&cacheEffectForSong));
    // The callback holds this, so the manager must stay at its address while it observes.
    observations_.push_back(Notices::TADidReceiveUserInfoNotification.observe(
        [this](const TAUserModel &user) { takeUserData(user); }));
}

void TACacheManager::archiveEffectAsDefault(const TAEffectItem &item) {
    defaultEffect_ = item;
    if (!archiveRecord(defaultEffectPath(), item))
        tellOfUnsavedChange();
}

std::optional<TAEffectItem> TACacheManager::effectForMediaItem(const MediaItem &song) {
    const auto identity = EffectSong::of(song);
    const QString bound = ListManager::sharedListManager().effectDataForSong(identity.localSongId);
    // Null means that there is no binding; an empty text that isn't null would count as one.
    if (bound.isNull()) {
        const auto cached = cachedEffect(song.identifier());
        return cached && isPicked(*cached) ? cached : std::nullopt;
    }
    TAEffectItem item = TAEffectItem::withEffectString(bound);
    // The stored text doesn't contain the song, so it is filled in from the one that was asked
    // for.
    item.song = identity;
    return item;
}

bool TACacheManager::takeEffectOff(const MediaItem &song) {
    // The empty item has a pick count of 0, the mark that cacheEffectForSong and
    // effectForMediaItem respect. It is written first: if that fails, the binding is left
    // untouched.
    return cacheEffect(song.identifier(), {}) && unboundSong(EffectSong::of(song).localSongId);
}

bool TACacheManager::bindEffect(const TAEffectItem &item) {
    const EffectSong &song = item.song;
    if (song.localSongId == 0) // it would hold for every song that the library doesn't have
        return false;
    if (song.localSongId < 0) {
        // The names go first, so that a failed write leaves no new binding without them. For
        // online id 123, localSongId is -123 and the key is "123".
        QVariantMap names = PropertyList::readDictionary(onlineSongInfoPath());
        names.insert(QString::number(song.persistentSongId),
                     QVariantMap{{StoredTitleKey, song.songName}, {StoredArtistKey, song.artistName}});
        if (!PropertyList::write(onlineSongInfoPath(), names))
            return false;
    }
    if (!ListManager::sharedListManager().bindSong(song.localSongId, item.effectString()))
        return false;
    Notices::TADidBindEffectInDatabaseNotification.post(item);
    return true;
}

bool TACacheManager::unboundSong(int localSongId) {
    // The reverse of the order in bindEffect: the names stay until the binding that needs them is
    // gone.
    if (!ListManager::sharedListManager().unbindSongEffect(localSongId))
        return false;
    if (localSongId < 0) {
        QVariantMap names = PropertyList::readDictionary(onlineSongInfoPath());
        // Turns -123 back into the key "123". Widening before the negation keeps the lowest int
        // from overflowing.
        if (names.remove(QString::number(-qint64{localSongId})) > 0)
            (void)PropertyList::write(onlineSongInfoPath(), names); // a name too many shows nowhere
    }
    return true;
}

QList<TAEffectItem> TACacheManager::allBoundSongInfo() {
    const QVariantMap onlineNames = PropertyList::readDictionary(onlineSongInfoPath());
    QList<TAEffectItem> items;
    QSet<int> listed;
    for (const ListManager::BoundEffect &row : ListManager::sharedListManager().allBindedData()) {
        // The first row of a song wins, so the order of allBindedData decides which effect is
        // listed.
        if (listed.contains(row.songId)) // the library has an online song in several files
            continue;
        listed.insert(row.songId);
        TAEffectItem item = TAEffectItem::withEffectString(row.effectData);
        // An online song is listed even if its names are missing from the property list, while a
        // library song without a title is passed over.
        if (row.songId < 0) {
            const int onlineId = ReplyEntry::integerOf(-qint64{row.songId});
            const ReplyEntry names = onlineNames.value(QString::number(onlineId)).toMap();
            item.song = {row.songId, onlineId, names.text(StoredTitleKey), names.text(StoredArtistKey)};
        } else if (row.title) {
            item.song = {row.songId, 0, *row.title, row.artist.value_or(QString())};
        } else {
            continue; // the song has left the library
        }
        items.append(item);
    }
    return items;
}

// The marks of takeEffectOff lie in this folder too and go with it; bindings and the default are
// stored elsewhere. A folder that doesn't exist counts as success.
bool TACacheManager::clearAudioEffectCache() {
    return QDir(songEffectsFolder()).removeRecursively();
}

const std::optional<TAUserModel> &TACacheManager::userData() {
    const qint64 userId = Session::userId();
    // The archive is read when the user changes, not at each call. Going from user 5 to 7 reads
    // the record of 7, and the next call for 7 returns what is in memory. An id of 0 has no
    // record.
    if (std::exchange(userIdOfData_, userId) != userId)
        userData_ = userId != 0 ? unarchivedRecord<TAUserModel>(userRecordPath(userId)) : std::nullopt;
    return userData_;
}

void TACacheManager::takeUserData(const TAUserModel &user) {
    // Set together with the record; otherwise the next userData could take this for a change of
    // user and replace the new record with the archived one.
    userIdOfData_ = Session::userId();
    userData_ = user;
    userData_->lastCheckedDate = RunLoop::date();
    // The task gets its own copies of the path and the record, because the members may change
    // before it runs. Its result is dropped, so a failed write leaves the record in memory alone.
    DispatchQueue::global().async(
        [path = userRecordPath(userIdOfData_), user] { archiveRecord(path, user); });
    Notices::TAShouldUpdateUserCloudEffectsInfoDisplayNotification.post();
}
