#pragma once

#include "effect-settings/cloud/TACacheManager.h"
#include "foundation/base/RaBaseSingleton.h"
#include "library/records/MediaItem.h"

namespace Notices {
// An effect has been applied, or stored as the default. It carries the matched effect's provider.
inline constexpr Notice<QString> TACurrentEffectDidChangeNotification{
    u"TACurrentEffectDidChangeNotification"};
} // namespace Notices

// Decides which effect plays with each song: the one bound to it, else the one that the service chose for it,
// else the user's default, which is the only one while cloud effects are off. Of a song's own effect nothing
// gets into the default but the values that the user changes by hand. Main thread.
class TAEffectManager : public RaBaseSingleton<TAEffectManager> {
public:
    static TAEffectManager &sharedInstance() { return shared(); }

    [[nodiscard]] bool cloudAudioEffect() const { return cloudAudioEffect_; }
    void setCloudAudioEffect(bool on); // applies nothing by itself

    // What the service answers meanwhile holds from the song's next time on.
    void applyEffectForMediaItemIfExistInCache(const MediaItem &song);
    void chooseEffectAnew(); // for the playing song, after a change of what decides
    void applyEffect(const TAEffectItem &item);
    void applyDefaultEffect();
    void archiveCurrentEffectAsDefaultEffect(); // once the user has changed it
    // A song's own effect is taken off the song, and the default takes its place. Else the default becomes
    // neutral. False when that can't be stored.
    [[nodiscard]] bool resetDefaultEffect();
    // An own preset has been deleted: a default that was made with it is flat now. Songs keep their effects.
    void presetWasRemoved(MusicStyle style);

    // What sounds is the song's own effect, perhaps with changes by hand.
    [[nodiscard]] bool playsSongsEffect() const { return playsSongsEffect_; }
    // The author and the id of the effect in force; empty for the user's default, and after a change by hand.
    [[nodiscard]] const QString &matchedEffectProvider() const { return matchedEffectProvider_; }
    [[nodiscard]] const QString &currentMatchedEffectId() const { return currentMatchedEffectId_; }

    // Both bind the effect to its song, which plays with it while cloud effects are on; false, and no more,
    // when it can't be stored. The first then shares it, unless the service has forbidden that, or tells the
    // service of the binding.
    [[nodiscard]] bool bindEffect(const TAEffectItem &item, bool share);
    [[nodiscard]] bool saveEffectLocally(const TAEffectItem &item);
    [[nodiscard]] bool unboundSong(int localSongId);
    [[nodiscard]] QList<TAEffectItem> allBoundSongInfo() const { return cacheManager_.allBoundSongInfo(); }
    [[nodiscard]] std::optional<TAEffectItem> effectForMediaItem(const MediaItem &song) const {
        return cacheManager_.effectForMediaItem(song);
    }
    [[nodiscard]] bool clearAudioEffectCache() { return cacheManager_.clearAudioEffectCache(); }

    // The answers come as the notifications of TAURLManager.
    static constexpr int PageSize = 20;
    void downloadEffectForMediaItem(const MediaItem &song, int page, int size = PageSize,
                                    TAURLManager::Purpose purpose = TAURLManager::Purpose::List);
    void thumbUpForEffectId(const QString &effectId) { urlManager_.thumbUpForEffectId(effectId); }
    void fetchUserCloudEffectsInfo() { urlManager_.fetchUserCloudEffectsInfo(); }
    [[nodiscard]] const std::optional<TAUserModel> &userData() { return cacheManager_.userData(); }

private:
    friend RaBaseSingleton;
    TAEffectManager();

    void applyEffectOf(const MediaItem &song);
    void askForEffectOf(const MediaItem &song); // unless what is known of it is new enough
    void keepUsersChanges();
    void songsEffectChanged(int localSongId);
    void announce(const QString &provider, const QString &effectId);

    TAURLManager urlManager_;
    TACacheManager cacheManager_;
    MediaItemPtr song_; // the playing one
    bool cloudAudioEffect_;
    bool playsSongsEffect_ = false;
    QString matchedEffectProvider_;
    QString currentMatchedEffectId_;
    TAEffectItem announced_; // the sound as it was then: any difference is the user's doing
    Observation playItemChanged_;
    Observation otherItemPlays_;
};
