/*
 * Carries out what the user asks of the lyric and picture panels: opens a panel over the player's
 * view, and passes choices and searches on to the managers. Each panel goes through open(), which
 * closes the one before. The song is fixed when a panel opens, so later choices apply to it even
 * if another one plays by then. A shift of the lyric is applied at each tap, but finished only
 * when the adjust panel closes or the application ends.
 */
#include "lyrics/screens/LyricCommands.h"

#include "foundation/text/Text.h"
#include "lyrics/LyricManager.h"
#include "lyrics/LyricUtils.h"
#include "lyrics/screens/LyricAdjustPrompt.h"
#include "lyrics/screens/LyricSearchPanel.h"
#include "lyrics/screens/PictureSearchPanel.h"
#include "online/ServiceAddress.h"
#include "pictures/PictureManager.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/window/Application.h"
#include "playback/player/AuMusicPlayer.h"

namespace {

constexpr int OffsetStep = 500; // milliseconds

AuMusicPlayer &player() {
    return AuMusicPlayer::sharedMusicPlayer();
}

bool canSearch(Service service, LyricCommandsHost &host) {
    const bool can = ServiceAddress::isSet(service);
    if (!can)
        host.setTipsInfoText(Bundle::text("no service set up"));
    return can;
}

} // namespace

LyricCommands::LyricCommands(LyricCommandsHost &owner)
    : host_(owner), end_(Notices::WillTerminate.observe([this] { lyricAdjustEnded(); })) {}

// One at a time: results may come while another panel is open.
template <class Panel, class... Arguments>
std::shared_ptr<Panel> LyricCommands::open(Arguments &&...arguments) {
    // Closing an adjust panel runs lyricAdjustEnded() right here, so its shift is finished before
    // the new panel exists.
    if (const auto old = panel_.lock())
        old->close();
    auto &view = host_.musicPlayerView();
    const auto panel = view.add<Panel>(view.bounds(), std::forward<Arguments>(arguments)...);
    panel_ = panel;
    return panel;
}

void LyricCommands::changeLyricRequested() {
    const auto song = player().currentMediaItem();
    if (!song)
        return;
    const auto cache = LyricUtils::itemsfromCloudCache(song->identifier()).value_or(LyricUtils::CloudCache());
    findFile(*song, cache.items, [=, this](const QString &file) {
        const auto lyric = host_.lyricData();
        const bool showsFile = lyric && !file.isEmpty() && lyric->filePath() == file;
        const auto results = static_cast<int>(cache.items.size());
        // Row 0 is "no lyric", then come the results, then the own file. With 3 results, index 1
        // selects row 2, a shown file row 4, and NoLyric, -1, row 0.
        const int selected = showsFile ? results + 1 : results == 0 ? 0 : cache.index + 1;
        popupLyricChangePanel(song, cache.items, file, selected);
    });
}

void LyricCommands::lyricSearchResultCome(const QList<LyricCloudItem> &results) {
    if (const auto song = player().currentMediaItem())
        findFile(
            *song, results,
            [=, this](const QString &file) { popupLyricChangePanel(song, results, file, -1); });
}

// Nobody waits for the disk with the song, which may be asleep.
void LyricCommands::findFile(const MediaItem &song, const QList<LyricCloudItem> &results,
                             std::function<void(const QString &)> found) {
    // The song is copied because the search runs on another queue and may outlast the caller's
    // reference. With results only own files are looked for.
    const auto find = [copy = std::make_shared<const MediaItem>(song), results] {
        // Without results a download is all that is known of one.
        return results.isEmpty() ? LyricUtils::localLyricFilePath(*copy)
                                 : LyricUtils::ownLyricFiles(*copy).value(0);
    };
    // Renewed before each search, so that the answer is bound to this search and not to an earlier
    // one.
    finding_ = {};
    DispatchQueue::global().async(find, {finding_, std::move(found)});
}

void LyricCommands::popupLyricChangePanel(const MediaItemPtr &song, const QList<LyricCloudItem> &results,
                                          const QString &file, int selected) {
    // Song and results are captured by value, since the panel calls this long after the method has
    // returned. Rows are shifted by one against the results: row 1 is result 0.
    const auto choose = [=](SearchPanel &panel, int row) {
        auto &manager = LyricManager::sharedLyricManager();
        panel.close();
        if (row == 0)
            manager.hideLyric(song);
        else if (row > results.size())
            manager.showOwnLyric(song);
        else
            manager.downloadLyric(row - 1, results, song);
    };
    const auto search = [=, this](const QString &text) {
        if (!text.isEmpty() && canSearch(Service::Lyrics, host_))
            LyricManager::sharedLyricManager().searchLyricWithFileName(text, song);
    };
    const auto panel =
        open<LyricSearchPanel>(results, file, selected, connectString(song->title(), song->artist()));
    panel->rowSelected = {lifetime_, choose};
    panel->doSearch = {lifetime_, search};
}

void LyricCommands::changePictureRequested() {
    if (const auto song = player().currentMediaItem())
        popupPictureChangePanel(PictureInfoOfSong::fullPictureInfoOfSong(*song), song->artist());
}

void LyricCommands::popupPictureChangePanel(const PictureInfoOfSong &record, const QString &defaultText) {
    const auto song = player().currentMediaItem();
    if (!song)
        return;
    // Pictures that are at hand can be tried one after another.
    const auto choose = [=](SearchPanel &panel, int row) {
        // Here rows match the items directly; there is no row for "none" as with the lyrics.
        const auto &item = record.pictureInfoCacheItems[row];
        if (item.locationType == PictureLocation::Remote)
            panel.close();
        PictureManager::sharedPictureManager().changePictureWithCacheItem(item, song, record);
    };
    const auto search = [=, this](const QString &text) {
        if (!text.isEmpty() && canSearch(Service::PictureSearch, host_))
            PictureManager::sharedPictureManager().searchPictureWithArtist(text, {}, song);
    };
    const auto panel = open<PictureSearchPanel>(record, defaultText);
    panel->rowSelected = {lifetime_, choose};
    panel->doSearch = {lifetime_, search};
}

void LyricCommands::lyricAdjustRequested() {
    if (!host_.lyricData())
        return;
    // open() may finish the shift of a former adjust panel, so steps_ starts from 0 only
    // afterwards.
    const auto panel = open<LyricAdjustPanel>();
    panel->stepped = {lifetime_, [this](LyricAdjustPanel::Step step) { lyricAdjust(step); }};
    panel->lyricAdjustEnded = {lifetime_, [this] { lyricAdjustEnded(); }};
    steps_ = 0;
}

// steps_ is only the number shown: up, up, down gives 1, 2, 1, while the lyric gets +500, +500,
// -500. Cancel sets it to 0 and passes 0 on.
void LyricCommands::lyricAdjust(LyricAdjustPanel::Step step) {
    const int direction = static_cast<int>(step);
    steps_ = direction == 0 ? 0 : steps_ + direction;
    startLyricAdjustPromptAnimation();
    // The lyric is remembered for lyricAdjustEnded(), because the host may already show another
    // one when a change of song closes the panel.
    adjusted_ = host_.lyricData();
    if (!adjusted_)
        return;
    adjusted_->changeTimeOffset(direction * OffsetStep);
    if (player().playbackStatus() != PlaybackStatus::Playing) // else the next frame shows it
        host_.redrawLyrics(static_cast<int>(player().currentTime() * 1000));
}

void LyricCommands::startLyricAdjustPromptAnimation() {
    auto &view = host_.musicPlayerView();
    const double y = Screen::pixels() == QSize(640, 1136) ? 94 : 50;
    // Zero is written separately, as "%+d" would show it as "+0".
    view.add<LyricAdjustPrompt>({0, y, view.bounds().width(), 320})
        ->setPrompt(steps_ == 0 ? QStringLiteral("0") : QString::asprintf("%+d", steps_));
}

// Reached both from the closing panel and from the end of the application. Emptying adjusted_
// makes a second call do nothing, as does a panel closed without a step.
void LyricCommands::lyricAdjustEnded() {
    if (const auto lyric = std::exchange(adjusted_, {}); lyric && !lyric->finishChangeTimeOffset())
        host_.setTipsInfoText(Bundle::text("Save Lyric Failed"));
}

void LyricCommands::changeLyricSettingRequested() {
    open<LyricSettingPanel>(host_.curViewName())->changed = {
        lifetime_, [this](const LyricSettings &settings) { host_.applyLyricSettings(settings); }};
}
