#include "shell/settings/SettingChoices.h"

#include "foundation/settings/RaSetting.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"

namespace {

SettingChoices onlineQualityChoices() {
    SettingChoices choices;
    for (int row = 0; row < 3; ++row)
        choices.options.append(
            {RaSetting::auditionQualityTitleOfRow(row), RaSetting::auditionQualitydetailTitleOfRow(row)});
    choices.checked = RaSetting::currentSettings().rowOfAuditionQuality();
    choices.summary = choices.options.value(choices.checked).title;
    choices.choose = [](int row) {
        RaSetting::currentSettings().setAuditionQualityInCell(RaSetting::auditionQualityOfRow(row));
    };
    return choices;
}

SettingChoices autoDownloadQualityChoices() {
    static constexpr char Key[] = "AutoDownQuality";
    SettingChoices choices;
    for (int number = 1; number <= 5; ++number)
        choices.options.append({Bundle::text(QString("AutoDown Quality %1").arg(number)),
                                Bundle::text(QString("AutoDown Quality Deatail %1").arg(number))});
    choices.checked = static_cast<int>(Values::integer(settingOrDefault(Key, 2)));
    choices.summary = choices.options.value(choices.checked).title;
    choices.choose = [](int row) { changeSetting(Key, row); };
    return choices;
}

SettingChoices autoDownloadChoices(const char *key) {
    const QStringList values{"On", "WiFi", "Off"};
    SettingChoices choices;
    for (const auto &value : values)
        choices.options.append({Bundle::text("Download " + value)});
    const auto stored = static_cast<int>(values.indexOf(settingOrDefault(key, "On").toString()));
    choices.checked = std::max(stored, 0);
    choices.summary = choices.options.value(stored).title;
    choices.choose = [key, values](int row) { changeSetting(key, values.at(row)); };
    return choices;
}

SettingChoices downloadSongChoices() {
    const auto mode = RaSetting::currentSettings().downLoadSong();
    SettingChoices choices;
    choices.options = {{Bundle::text("Download On")}, {Bundle::text("Download WiFi")}};
    choices.checked = mode == DownloadMode::WiFi ? 1 : 0;
    choices.summary =
        mode == DownloadMode::Off ? Bundle::text("Download Off") : choices.options[choices.checked].title;
    choices.choose = [](int row) {
        RaSetting::currentSettings().setDownLoadSong(row == 0 ? DownloadMode::On : DownloadMode::WiFi);
    };
    return choices;
}

SettingChoices networkHintChoices() {
    static constexpr char Key[] = "NetChangeHint";
    SettingChoices choices;
    choices.options = {{Bundle::text("Net Change Hint On"), Bundle::text("Net Change Hint On Detail")},
                       {Bundle::text("Net Change Hint Off"), Bundle::text("Net Change Hint Off Detail")}};
    choices.checked = settingOrDefault(Key, "On") == "Off" ? 1 : 0;
    choices.summary = choices.options[choices.checked].title;
    choices.choose = [](int row) { changeSetting(Key, row == 0 ? "On" : "Off"); };
    return choices;
}

} // namespace

SettingChoices SettingChoices::of(DetailSettingType page) {
    switch (page) {
    case DetailSettingType::OnlineQuality:
        return onlineQualityChoices();
    case DetailSettingType::AutoDownloadQuality:
        return autoDownloadQualityChoices();
    case DetailSettingType::AutoDownloadPicture:
        return autoDownloadChoices("AutoDownloadPicture");
    case DetailSettingType::AutoDownloadLyric:
        return autoDownloadChoices("AutoDownloadLyric");
    case DetailSettingType::DownloadSong:
        return downloadSongChoices();
    case DetailSettingType::NetworkChangeHint:
        return networkHintChoices();
    default:
        return {};
    }
}

const char *SettingChoices::titleKey(DetailSettingType page) {
    constexpr std::array Keys = {"Online Music Quality",
                                 "AutoDown Quality",
                                 "Auto Download Picture",
                                 "Auto Download Lyric",
                                 "Download Song",
                                 "Network Change Hint",
                                 "Usage"};
    return Keys.at(static_cast<std::size_t>(page));
}
