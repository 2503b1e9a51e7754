#pragma once

#include "effect-settings/cloud/TACacheManager.h"
#include "foundation/base/RaBaseSingleton.h"

namespace Notices {
// An effect has been applied, or stored as the default. It carries the matched effect's provider.
inline constexpr Notice<QString> TACurrentEffectDidChangeNotification{
    u"TACurrentEffectDidChangeNotification"};
} // namespace Notices

// Decides which effect plays with each song: the one bound to it, else the one that the service chose for it,
// else the user's default, which is the only one while cloud effects are off. What the user has changed by
// hand becomes the default before anything takes its place. Main thread.
class TAEffectManager : public RaBaseSingleton<TAEffectManager> {
public:
    static TAEffectManager &sharedInstance() { return shared(); }

    [[nodiscard]] bool cloudAudioEffect() const { return cloudAudioEffect_; }
    void setCloudAudioEffect(bool on); // applies nothing by itself

    // What the service answers meanwhile holds from the song's next time on.
    void applyEffectForMediaItemIfExistInCache(const MediaItem &song);
    void applyEffect(const TAEffectItem &item);
    void applyDefaultEffect();
    void archiveCurrentEffectAsDefaultEffect();
    void resetDefaultEffect();

    // The author and the id of the effect in force; empty while it is the user's default.
    [[nodiscard]] const QString &matchedEffectProvider() const { return matchedEffectProvider_; }
    [[nodiscard]] const QString &currentMatchedEffectId() const { return currentMatchedEffectId_; }

    // Both bind the effect to its song and apply it; false, and no more, when it can't be stored. The first
    // then shares it, unless the service has forbidden that, or tells the service of the binding.
    [[nodiscard]] bool bindEffect(const TAEffectItem &item, bool share);
    [[nodiscard]] bool saveEffectLocally(const TAEffectItem &item);
    [[nodiscard]] bool unboundSong(int localSongId) { return cacheManager_.unboundSong(localSongId); }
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
    void announce(const QString &provider, const QString &effectId);

    TAURLManager urlManager_;
    TACacheManager cacheManager_;
    bool cloudAudioEffect_;
    QString matchedEffectProvider_;
    QString currentMatchedEffectId_;
    TAEffectItem announced_; // the sound as it was then: any difference is the user's doing
    Observation playItemChanged_;
    Observation otherItemPlays_;
};
