/*
 * Builds effect items from the service's replies, the song database's text, archives and the sound
 * in force, and turns them into the forms in which they are stored or sent. effectItemOf reads the
 * keys that the first three sources share, and its callers add the song or the date where the
 * source provides for it. The stored forms write effectId under "_id", and reading takes it back
 * as storedId, so a computed id stays fixed once the item has been stored and read.
 */
#include "effect-settings/cloud/TAEffectItem.h"

#include "account/RaUser.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAURLManager.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/network/ReplyEntry.h"
#include "foundation/text/Text.h"
#include "platform/core/Bundle.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/Values.h"
#include "playback/device/PeripheralsOfDevice.h"
#include "playback/player/AuMusicPlayer.h"

#include <QJsonDocument>

namespace {

// Registers the type while the constant is initialized, so that no caller has to do it.
const bool EffectItemIsArchived = KeyedArchive::addRecord<TAEffectItem>("TAEffectItem");

QString compactJson(const QVariantMap &object) {
    return QString::fromUtf8(QJsonDocument::fromVariant(object).toJson(QJsonDocument::Compact));
}

// An archive leaves a null text out.
QString neverNull(const QString &text) {
    return text.isNull() ? QStringLiteral("") : text;
}

// What replies, the database and archives have in common.
TAEffectItem effectItemOf(const ReplyEntry &entry) {
    // Numbers are brought into range here: a style of -3 becomes 0, an output of 7 becomes 1, and
    // a pick count of -1 becomes 0. The song and modificationDate are left for the callers.
    return {.storedId = entry.text("_id"),
            .audioEffect = TAEqualizerModel::withDictionary(entry.entry("audio_effect")),
            .style = static_cast<MusicStyle>(std::max(0, entry.integer("style"))),
            .device = entry.text("device"),
            .output = entry.integer("output") != 0 ? 1 : 0,
            .userId = Values::integer(entry.value("user_id")),
            .nickname = entry.text("nick_name"),
            .pic = entry.webAddress("pic"),
            .expPoints = entry.entry("exp").values(),
            .pickCount = std::max(0, entry.integer("pick_count")),
            .peopleWhoPick = entry.value("pick_lru").toList(),
            .timestamp = Values::integer(entry.value("timestamp"))};
}

} // namespace

// The sign keeps online ids and library rows apart in one number. Online id 321 gives -321 and
// 321, whatever the row; row 45 without an online id gives 45 and 0; row -8 without one gives 0
// and 0, which can't be bound.
EffectSong EffectSong::of(const MediaItem &song) {
    const int onlineId = std::max(0, song.onlineSongId());
    // A song outside the library may have a negative row, which would read as an online id.
    return {onlineId > 0 ? -onlineId : std::max(0, song.songId()), onlineId, song.title(), song.artist()};
}

TAEffectItem TAEffectItem::withDictionary(const ReplyEntry &entry) {
    TAEffectItem item = effectItemOf(entry);
    // The age of a cached effect counts from this moment, and TAEffectManager compares it with its
    // limit of one day.
    item.modificationDate = RunLoop::date();
    return item;
}

TAEffectItem TAEffectItem::withEffectString(const QString &text) {
    const auto entry = ReplyEntry::fromJson(text.toUtf8());
    // Text that can't be parsed gives a default item. The date stays invalid, by which
    // askForEffectOf treats a binding as fresh.
    return entry ? effectItemOf(*entry) : TAEffectItem();
}

// TAEffectManager uses this as a snapshot, to find out later what the user has changed since.
TAEffectItem TAEffectItem::withCurrentPreset() {
    return {.audioEffect = TAEqualizerModel::inForce(),
            .style = TAEqualizerPresetsManager::sharedInstance().currentMusicStyle(),
            .modificationDate = RunLoop::date()};
}

TAEffectItem TAEffectItem::effectItemFromNowPlayingSongWithCurrentPreset() {
    TAEffectItem item = withCurrentPreset();
    // With nothing playing, localSongId stays 0, so bindEffect will refuse the item.
    if (const auto playing = AuMusicPlayer::sharedMusicPlayer().currentMediaItem())
        item.song = EffectSong::of(*playing);
    item.device = deviceFacts().isPad ? QStringLiteral("iPad") : QStringLiteral("iPhone");
    item.output = PeripheralsOfDevice::hasHeadset() ? 0 : 1;
    // Without a token userId keeps its 0, and a text from the bundle stands in for the name.
    if (TAURLManager::currentUserToken().isEmpty()) {
        item.nickname = Bundle::text("Me");
    } else {
        item.userId = RaUser::currentActiveUser().ruid();
        item.nickname = RaUser::currentActiveUser().nick_name.display();
    }
    return item;
}

QString TAEffectItem::effectId() const {
    if (!storedId.isEmpty())
        return storedId;
    // The same names and values give the same digest, and a change to either gives another. The
    // wording is part of the input: altering it would give new ids to effects that have no stored
    // one.
    return stringWithMD5Encryption("SongName:" + song.songName + " SingerName:" + song.artistName +
                                   audioEffect.description())
        .toLower();
}

bool TAEffectItem::isMine() const {
    // An id of -1 counts as the user's own, whoever is active.
    return userId == -1 || userId == RaUser::currentActiveUser().ruid();
}

QString TAEffectItem::effectString() const {
    // The song, device, output, picks and date are left out, and effectForMediaItem adds the song
    // again. The keys must match those that effectItemOf reads.
    return compactJson({{"style", qlonglong{style}},
                        {"_id", effectId()},
                        {"audio_effect", audioEffect.equalizerDetailsDictionary()},
                        {"nick_name", neverNull(nickname)},
                        {"user_id", userId}});
}

QMap<QString, QString> TAEffectItem::dictionaryForEffrectUploading() const {
    QMap<QString, QString> form{{"_id", effectId()},
                                {"style", QString::number(std::max(style, UnsavedCustomStyle))},
                                {"song_id", QString::number(song.persistentSongId)},
                                {"song_name", song.songName},
                                {"singer_name", song.artistName},
                                {"output", QString::number(output)},
                                {"audio_effect", compactJson(audioEffect.equalizerDetailsDictionary())}};
    // An item from withCurrentPreset has no device, and then the field is left out of the form.
    if (!device.isNull())
        form.insert("device", device);
    return form;
}

QVariantMap TAEffectItem::archiveFields() const {
    // The equalizer values are stored as a nested record, not as the dictionary that replies use.
    // modificationDate is included so that the age of a cached effect carries on after a restart.
    return {{"_id", effectId()},
            {"audio_effect", QVariant::fromValue(std::make_shared<TAEqualizerModel>(audioEffect))},
            {"style", qlonglong{style}},
            {"device", device},
            {"output", output},
            {"exp", expPoints},
            {"pick_count", pickCount},
            {"nick_name", neverNull(nickname)},
            {"pic", pic},
            {"timestamp", timestamp},
            {"user_id", userId},
            {"song_name", neverNull(song.songName)},
            {"singer_name", neverNull(song.artistName)},
            {"localSongId", song.localSongId},
            {"song_id", song.persistentSongId},
            {"modificationDate", modificationDate}};
}

std::shared_ptr<TAEffectItem> TAEffectItem::fromArchive(const QVariantMap &fields) {
    const ReplyEntry entry(fields);
    // Without these values there is no item, and unarchivedRecord then reports no effect.
    const auto values = entry.value("audio_effect").value<std::shared_ptr<TAEqualizerModel>>();
    if (!values)
        return nullptr;
    auto item = std::make_shared<TAEffectItem>(effectItemOf(entry));
    // effectItemOf reads this key as a dictionary, so what it made of the nested record is
    // replaced.
    item->audioEffect = *values;
    item->song = {entry.integer("localSongId"), entry.integer("song_id"), entry.name("song_name"),
                  entry.name("singer_name")};
    item->modificationDate = entry.value("modificationDate").toDateTime();
    return item;
}
