#pragma once

#include "effect-settings/cloud/TAURLManager.h"

namespace Notices {
inline constexpr Notice<TAEffectItem> TADidBindEffectInDatabaseNotification{
    u"TADidBindEffectInDatabaseNotification"};
// A new record of the user has arrived.
inline constexpr Notice<> TAShouldUpdateUserCloudEffectsInfoDisplayNotification{
    u"TAShouldUpdateUserCloudEffectsInfoDisplayNotification"};
} // namespace Notices

// All that is stored of effects: the user's default, those bound to songs, and what the service has answered
// of songs and of the user, which it takes from the client's notifications. Main thread.
class TACacheManager {
public:
    TACacheManager();

    [[nodiscard]] const std::optional<TAEffectItem> &defaultEffect() const { return defaultEffect_; }
    void archiveEffectAsDefault(const TAEffectItem &item); // unwritten, it holds until the program ends

    // The bound one, else the one that the service chose.
    [[nodiscard]] static std::optional<TAEffectItem> effectForMediaItem(const MediaItem &song);
    // Neither remains, and what the service chooses later doesn't count.
    [[nodiscard]] static bool takeEffectOff(const MediaItem &song);
    [[nodiscard]] static bool bindEffect(const TAEffectItem &item);
    [[nodiscard]] static bool unboundSong(int localSongId);
    [[nodiscard]] static QList<TAEffectItem> allBoundSongInfo(); // the latest first
    [[nodiscard]] static bool clearAudioEffectCache();

    // Of the user who is logged in.
    [[nodiscard]] const std::optional<TAUserModel> &userData();

private:
    void takeUserData(const TAUserModel &user);

    std::optional<TAEffectItem> defaultEffect_;
    std::optional<TAUserModel> userData_;
    qint64 userIdOfData_ = 0;
    std::vector<Observation> observations_;
};
