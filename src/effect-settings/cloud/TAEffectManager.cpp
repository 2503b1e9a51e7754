/*
 * Decides whether the default effect or that of the playing song is heard, and merges the user's
 * own changes into the default. A switch follows a fixed order: keepUsersChanges compares the
 * sound with the snapshot announced_, the new effect is put in force, and announce takes the next
 * snapshot and posts the notice. In another order, a song's values would pass for changes by the
 * user. Storage goes through cacheManager_ and requests through urlManager_. With the cloud switch
 * off, songs get the default and nothing is downloaded.
 */
#include "effect-settings/cloud/TAEffectManager.h"

#include "effect-settings/TAEqualizerPresetsManager.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Values.h"
#include "playback/player/AuMusicPlayer.h"

namespace {

const QString CloudEffectKey = QStringLiteral("CloudEffectOn");
constexpr qint64 CachedEffectSeconds = 24 * 60 * 60;

} // namespace

// announced_ is a snapshot of the restored sound, so the first keepUsersChanges finds no
// difference and leaves the default alone.
TAEffectManager::TAEffectManager()
    : cloudAudioEffect_(Values::boolean(sharedSettingsDictionary()->value(CloudEffectKey))),
      announced_(TAEffectItem::withCurrentPreset()) {
    // At a first start the sound from the settings becomes the default; the methods below count on
    // there being one.
    if (!cacheManager_.defaultEffect())
        cacheManager_.archiveEffectAsDefault(announced_);
    // The settings may still have the strengths of the song that played last.
    applyDefaultEffect();
    song_ = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    if (song_)
        applyEffectForMediaItemIfExistInCache(*song_);
    // A new song gets at once what is stored for it; the service is asked on the other notice.
    playItemChanged_ = Notices::PlayItemChanged.observe([this](const MediaItemPtr &song) {
        song_ = song;
        applyEffectOf(*song);
    });
    otherItemPlays_ = Notices::OtherItemPlays.observe([this](const MediaItemPtr &song) {
        if (song)
            askForEffectOf(*song);
    });
}

// This alone leaves the sound as it is; applyEffectOf reads the switch at the next choice.
void TAEffectManager::setCloudAudioEffect(bool on) {
    cloudAudioEffect_ = on;
    changeSetting(CloudEffectKey, on);
}

void TAEffectManager::applyEffectForMediaItemIfExistInCache(const MediaItem &song) {
    applyEffectOf(song);
    askForEffectOf(song);
}

void TAEffectManager::applyEffectOf(const MediaItem &song) {
    if (const auto item = cloudAudioEffect_ ? effectForMediaItem(song) : std::nullopt)
        applyEffect(*item);
    else
        applyDefaultEffect();
}

void TAEffectManager::askForEffectOf(const MediaItem &song) {
    if (!cloudAudioEffect_)
        return;
    // A binding has no date, and never grows old.
    const auto item = effectForMediaItem(song);
    // An effect received 25 hours ago is 90000 seconds old, past the 86400, and is asked for
    // again; at 23 hours, 82800 seconds, it is not. For the invalid date of a binding secsTo gives
    // 0.
    if (!item || item->modificationDate.secsTo(RunLoop::date()) >= CachedEffectSeconds)
        downloadEffectForMediaItem(song, 1, 1, TAURLManager::Purpose::NowPlaying);
}

void TAEffectManager::chooseEffectAnew() {
    if (song_)
        applyEffectForMediaItemIfExistInCache(*song_);
    else
        applyDefaultEffect();
}

void TAEffectManager::applyEffect(const TAEffectItem &item) {
    keepUsersChanges();
    playsSongsEffect_ = true;
    item.audioEffect.putInForce(item.style);
    announce(item.nickname, item.nickname.isEmpty() ? QString() : item.effectId());
}

void TAEffectManager::applyDefaultEffect() {
    keepUsersChanges();
    playsSongsEffect_ = false;
    // Read after keepUsersChanges, which may just have replaced the default.
    const TAEffectItem &own = *cacheManager_.defaultEffect();
    own.audioEffect.putInForce(own.style);
    announce({}, {});
}

// Merges what differs from the last snapshot instead of copying the whole sound, so the values of
// a song's effect that the user left alone stay out of the default.
void TAEffectManager::archiveCurrentEffectAsDefaultEffect() {
    keepUsersChanges();
    announce({}, {});
}

bool TAEffectManager::resetDefaultEffect() {
    // While a song's effect plays, the reset takes that effect off and doesn't reset the default.
    // If this can't be stored, the sound stays as it is.
    if (playsSongsEffect_) {
        if (song_ && !cacheManager_.takeEffectOff(*song_))
            return false;
        chooseEffectAnew();
        return true;
    }
    // The neutral sound must be in force first, because the two calls after it store what is in
    // force. The default is replaced as a whole, without a merge.
    TAEqualizerModel::defaultEqualizerModel().putInForce(0);
    TAEqualizerPresetsManager::sharedInstance().save();
    cacheManager_.archiveEffectAsDefault(TAEffectItem::withCurrentPreset());
    announce({}, {});
    return true;
}

void TAEffectManager::presetWasRemoved(MusicStyle style) {
    // The default is changed before the check below, since applyDefaultEffect may put it in force.
    // Its values other than style and levels stay.
    if (TAEffectItem own = *cacheManager_.defaultEffect(); own.style == style) {
        own.style = UnsavedCustomStyle;
        own.audioEffect.eq = flatLevels();
        cacheManager_.archiveEffectAsDefault(own);
    }
    if (TAEqualizerPresetsManager::sharedInstance().currentMusicStyle() == style)
        playsSongsEffect_ ? chooseEffectAnew() : applyDefaultEffect();
}

void TAEffectManager::keepUsersChanges() {
    const auto now = TAEffectItem::withCurrentPreset();
    if (now.style == announced_.style && now.audioEffect == announced_.audioEffect)
        return;
    TAEffectItem own = *cacheManager_.defaultEffect();
    own.audioEffect.takeChanges(announced_.audioEffect, now.audioEffect);
    const auto &bands = TAEqualizerPresetsManager::sharedInstance().bandsSetByHand();
    // If the user moves band 3 while a song's effect plays, the default takes that one level and
    // keeps its others; its style becomes the unsaved custom one, because the mix is no preset. If
    // the user picks a preset, the whole set is marked, and the default takes its levels and its
    // style.
    for (int band = 0; band < EqualizerBandCount; ++band)
        if (bands[band])
            own.audioEffect.eq[band] = now.audioEffect.eq[band];
    if (bands.any())
        own.style = bands.all() ? now.style : UnsavedCustomStyle;
    cacheManager_.archiveEffectAsDefault(own);
}

void TAEffectManager::announce(const QString &provider, const QString &effectId) {
    matchedEffectProvider_ = provider;
    currentMatchedEffectId_ = effectId;
    // Taken before the notice, so that an observer who switches effects in turn compares with the
    // new sound.
    announced_ = TAEffectItem::withCurrentPreset();
    Notices::TACurrentEffectDidChangeNotification.post(provider);
}

bool TAEffectManager::bindEffect(const TAEffectItem &item, bool share) {
    if (!saveEffectLocally(item))
        return false;
    // An unknown user, or one without a stored preference, counts as willing to share. If the user
    // has declined, nothing is sent and the result is still true, since it tells of the local
    // binding.
    if (!share)
        urlManager_.bindForEffectId(item.effectId());
    else if (const auto &user = userData(); !user || user->allowShareEffect.value_or(true))
        urlManager_.uploadEffect(item);
    return true;
}

bool TAEffectManager::saveEffectLocally(const TAEffectItem &item) {
    if (!cacheManager_.bindEffect(item))
        return false;
    songsEffectChanged(item.song.localSongId);
    return true;
}

bool TAEffectManager::unboundSong(int localSongId) {
    if (!cacheManager_.unboundSong(localSongId))
        return false;
    songsEffectChanged(localSongId);
    return true;
}

void TAEffectManager::songsEffectChanged(int localSongId) {
    // The ids are compared in the form of EffectSong, negative for online songs. After an
    // unbinding, the service's cached choice may take over.
    if (song_ && EffectSong::of(*song_).localSongId == localSongId)
        chooseEffectAnew();
}

void TAEffectManager::downloadEffectForMediaItem(const MediaItem &song, int page, int size,
                                                 TAURLManager::Purpose purpose) {
    if (cloudAudioEffect_)
        urlManager_.downloadEffectForSong(EffectsQuery::of(song, page), size, purpose);
}
