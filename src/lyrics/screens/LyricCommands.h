#pragma once

#include "library/records/MediaItem.h"
#include "lyrics/LyricCloudItem.h"
#include "lyrics/LyricData.h"
#include "lyrics/screens/LyricAdjustPanel.h"
#include "lyrics/screens/LyricSettingPanel.h"

struct PictureInfoOfSong;

// What the commands need of the now-playing screen.
class LyricCommandsHost {
public:
    virtual UIView &musicPlayerView() = 0; // panels and prompts are laid over it
    virtual PlayerPage curViewName() const = 0;
    virtual LyricDataPtr lyricData() const = 0; // the one that is shown; null without one
    virtual void redrawLyrics(int time) = 0;    // all lyric views, forced, at so many milliseconds
    virtual void applyLyricSettings(const LyricSettings &settings) = 0;
    virtual void setTipsInfoText(const QString &text) = 0;

protected:
    ~LyricCommandsHost() = default;
};

// The lyric and picture commands of the now-playing screen, which keeps this as a member: each opens a panel
// and carries out what the user does there, for the player's current song. The new lyric or picture then
// reaches the screen as any other does, by its notice.
class LyricCommands {
public:
    explicit LyricCommands(LyricCommandsHost &owner);

    // The floating menu's buttons
    void changeLyricRequested();
    void lyricAdjustRequested();
    void changePictureRequested();
    void changeLyricSettingRequested();

    // For the screen to hand on what a search has found
    void lyricSearchResultCome(const QList<LyricCloudItem> &results);
    void popupPictureChangePanel(const PictureInfoOfSong &record, const QString &defaultText);

private:
    // The one to choose beside them; may be null.
    void findFile(const MediaItem &song, const QList<LyricCloudItem> &results,
                  std::function<void(const QString &)> found);
    void popupLyricChangePanel(const MediaItemPtr &song, const QList<LyricCloudItem> &results,
                               const QString &file, int selected);
    void lyricAdjust(LyricAdjustPanel::Step step);
    void startLyricAdjustPromptAnimation();
    void lyricAdjustEnded();
    template <class Panel, class... Arguments>
    std::shared_ptr<Panel> open(Arguments &&...arguments);

    LyricCommandsHost &host_;
    std::weak_ptr<BottomPanel> panel_;
    int steps_ = 0;         // since the adjust panel was opened
    LyricDataPtr adjusted_; // by the time it is saved the screen may show the next song's
    Lifetime lifetime_;
    Lifetime finding_; // of the files for the last request
    Observation end_;  // of the program, which may come before the adjust panel's
};
