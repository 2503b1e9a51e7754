/*
 * Describes a setting to its page as a snapshot: the options in row order, the row that holds now,
 * a summary for the row leading there, and a function that stores a new choice. Since choose()
 * receives just a row number, its mapping must agree with the order of the options. It stores the
 * value but doesn't alter the snapshot, so a caller who wants the new state has to ask of() again.
 */
#include "shell/settings/SettingChoices.h"

#include "downloads/DownloadQuality.h"
#include "foundation/settings/RaSetting.h"
#include "lyrics/LyricUtils.h"
#include "pictures/PictureUtil.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"

namespace {

SettingChoices onlineQualityChoices() {
    SettingChoices choices;
    for (int row = 0; row < 3; ++row)
        choices.options.append(
            {RaSetting::auditionQualityTitleOfRow(row), RaSetting::auditionQualitydetailTitleOfRow(row)});
    // The stored quality and its row are different numbers; RaSetting translates here, and back
    // again in choose().
    choices.checked = RaSetting::currentSettings().rowOfAuditionQuality();
    // value() gives an empty option for a row outside the list, so an unknown quality leaves the
    // summary empty.
    choices.summary = choices.options.value(choices.checked).title;
    choices.choose = [](int row) {
        RaSetting::currentSettings().setAuditionQualityInCell(RaSetting::auditionQualityOfRow(row));
    };
    return choices;
}

SettingChoices autoDownloadQualityChoices() {
    SettingChoices choices;
    // The text keys count from 1 while rows count from 0: row 0 shows "AutoDown Quality 1", row 4
    // the fifth.
    for (int number = 1; number <= 5; ++number)
        choices.options.append({Bundle::text(QString("AutoDown Quality %1").arg(number)),
                                Bundle::text(QString("AutoDown Quality Deatail %1").arg(number))});
    choices.checked = DownloadQuality::autoDownRow();
    choices.summary = choices.options.value(choices.checked).title;
    choices.choose = DownloadQuality::setAutoDownRow;
    return choices;
}

// Serves pictures and lyrics alike, which differ only in the setting passed in.
SettingChoices autoDownloadChoices(const DownloadModeSetting &setting) {
    // Must keep the order of the options below, as it turns a mode into a row and a row into a
    // mode.
    static constexpr std::array Modes = {DownloadMode::On, DownloadMode::WiFi, DownloadMode::Off};
    SettingChoices choices;
    choices.options = {
        {Bundle::text("Download On")}, {Bundle::text("Download WiFi")}, {Bundle::text("Download Off")}};
    const auto mode = setting.mode();
    // The position in Modes is the row: WiFi is found at 1. Without a mode the first row is
    // checked.
    choices.checked =
        static_cast<int>(std::ranges::find(Modes, mode.value_or(DownloadMode::On)) - Modes.begin());
    // Without a mode the summary stays empty, although a row is checked.
    choices.summary = mode ? choices.options[choices.checked].title : QString();
    // Copies the setting, because the reference may be gone when a row is chosen. A row beyond the
    // table makes at() throw.
    choices.choose = [setting](int row) { setting.set(Modes.at(static_cast<std::size_t>(row))); };
    return choices;
}

SettingChoices downloadSongChoices() {
    const auto mode = RaSetting::currentSettings().downLoadSong();
    SettingChoices choices;
    choices.options = {{Bundle::text("Download On")}, {Bundle::text("Download WiFi")}};
    // Off has no row of its own here: the first one is checked, and the summary alone says that
    // downloads are off.
    choices.checked = mode == DownloadMode::WiFi ? 1 : 0;
    choices.summary =
        mode == DownloadMode::Off ? Bundle::text("Download Off") : choices.options[choices.checked].title;
    choices.choose = [](int row) {
        RaSetting::currentSettings().setDownLoadSong(row == 0 ? DownloadMode::On : DownloadMode::WiFi);
    };
    return choices;
}

SettingChoices networkHintChoices() {
    SettingChoices choices;
    choices.options = {{Bundle::text("Net Change Hint On"), Bundle::text("Net Change Hint On Detail")},
                       {Bundle::text("Net Change Hint Off"), Bundle::text("Net Change Hint Off Detail")}};
    // "On" comes first, so true becomes row 0 and false row 1; choose() turns this round with row
    // == 0.
    choices.checked = AuMusicPlayer::NetChangeHint.isOn() ? 0 : 1;
    choices.summary = choices.options[choices.checked].title;
    choices.choose = [](int row) { AuMusicPlayer::NetChangeHint.set(row == 0); };
    return choices;
}

} // namespace

SettingChoices SettingChoices::of(DetailSettingType page) {
    using enum DetailSettingType;
    switch (page) {
    case OnlineQuality:
        return onlineQualityChoices();
    case AutoDownloadQuality:
        return autoDownloadQualityChoices();
    case AutoDownloadPicture:
        return autoDownloadChoices(PictureUtil::AutoDownload);
    case AutoDownloadLyric:
        return autoDownloadChoices(LyricUtils::AutoDownload);
    case DownloadSong:
        return downloadSongChoices();
    case NetworkChangeHint:
        return networkHintChoices();
    // Named instead of covered by a default, so that compilers can warn when a new page is missing
    // from the switch. The empty result has no options, checks -1 and holds no choose function,
    // which must not be called then.
    case Usage:
        break;
    }
    return {};
}

// Gives the key, not the text; the caller has to look it up.
const char *SettingChoices::titleKey(DetailSettingType page) {
    using enum DetailSettingType;
    switch (page) {
    case OnlineQuality:
        return "Online Music Quality";
    case AutoDownloadQuality:
        return "AutoDown Quality";
    case AutoDownloadPicture:
        return "Auto Download Picture";
    case AutoDownloadLyric:
        return "Auto Download Lyric";
    case DownloadSong:
        return "Download Song";
    case NetworkChangeHint:
        return "Network Change Hint";
    case Usage:
        return "Usage";
    }
    // Reached only by a number that is none of the pages.
    return "";
}
