#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "foundation/settings/TypedSettings.h"
#include "foundation/storage/SettingsDictionary.h"
#include "library/records/MediaItem.h"
#include "lyrics/MtvLyricFormattedData.h"
#include "platform/core/Timer.h"
#include "platform/ui/drawing/UIImage.h"

struct LyricNotify;

// The sung line outside the window: in the picture on the desktop's lock screen, in its media panel (the
// control centre), and in its notices while the window is minimised. It follows the screen's state by itself.
class LockedScreenInfo : public RaBaseSingleton<LockedScreenInfo> {
public:
    static LockedScreenInfo &sharedInstance() { return shared(); }

    // What of it the user wants.
    static constexpr SwitchSetting LyricOnLockScreen{LockScreenLyricKey}; // and in the media panel
    static constexpr SwitchSetting LyricInNotices{"SettingShowScreenLyricWhenAppInBackground"};
    static constexpr SwitchSetting NextSongInNotices{"SettingShowChangeAudioTipWhenAppInBackground"};

    // For each new song, from the application.
    void setLockedScreenImage(const UIImage &image); // null: the last one stays
    void loadLyric(const MediaItemPtr &song);
    void replaceLyric(const LyricDataPtr &lyric); // of the current song; null: none

    // From the player. Each starts only where the settings and the screen allow it.
    void startShowLockedScreenLyric();
    void stopShowLockedScreenLyric();
    void startShowControlCenterLyric();
    void stopShowControlCenterLyric();
    void whenAppInBackgroundShowPlayingMusic(const QString &text);

    // From the application, when the window goes and comes back.
    void startShowBackgroundStateLyicOnHomeScreen();
    void stopShowBackgroundStateLyicOnHomeScreen();

private:
    friend RaBaseSingleton;
    LockedScreenInfo();

    void didLoadLyric(const LyricNotify &notice);
    void screenStateChanged();
    QStringList currentLines() const; // the sung one and the next
    QString getCurrentLyric() const { return currentLines().value(0); }
    QString controlCenterLine() const;
    void showLockedScreenImageWithLyric();
    UIImage blendImageWithLyric(const QStringList &lines) const;
    void showBackgroundLyric();

    MtvLyricFormattedData formattedLyric_;
    MediaItemPtr lyricSong_;
    UIImage backgroundImage_;
    std::optional<QStringList> blendedLines_; // in the picture that the desktop has
    QString displayedLyric_;                  // in its notice
    Timer lockedScreenTimer_;
    Timer controlCenterTimer_;
    Timer backgroundTimer_;
    Timer playingSongTipTimer_;
    std::vector<Observation> observations_;
};
