/*
 * Builds the main settings list from the stored values whenever its rows are asked for, and writes
 * each switch back at once. Rows with several choices lead to a detail screen and show the current
 * choice as a summary. The list is rebuilt when the cache sizes have been measured and when the
 * music folder changes. Applying embedded pictures to the whole library runs under a progress
 * panel that a notice takes down again.
 */
#include "shell/settings/IndividualController.h"

#include "foundation/application/AppUtil.h"
#include "foundation/settings/NewMarkers.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "pictures/PictureManager.h"
#include "platform/core/Bundle.h"
#include "platform/desktop/LocalNotice.h"
#include "platform/ui/controls/UISwitch.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "player-screens/lock-screen/LockedScreenInfo.h"
#include "shell/settings/HeadsetTipController.h"
#include "shell/settings/IndividualDetailController.h"
#include "shell/settings/MusicFolder.h"
#include "themes/ThemeManage.h"
#include "themes/ThemeUtil.h"
#include "themes/screens/ThemeController.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

namespace {

// Gives names such as "ListenAndSave_On", so that both positions are counted separately.
void countPreference(const QString &name, const UISwitch &control) {
    usageAnalytics().count("preference", name + (control.on() ? "_On" : "_Off"), 1);
}

void listenAndSaveSwitchPressed(UISwitch &control) {
    RaSetting::currentSettings().setIsListenAndSave(control.on());
    countPreference("ListenAndSave", control);
}

void lyricLightSwitchPressed(UISwitch &control) {
    countPreference("LyricLightAlwaysOn", control);
    // Switching off takes effect on the light at once as well; switching on just stores the wish
    // here.
    if (!control.on())
        AppUtil::setLyricLightAlwaysOn(false);
    RaSetting::currentSettings().setIsLyricLightAlwaysOn(control.on());
}

void remberRecentPlayedSongSwitchPressed(UISwitch &control) {
    countPreference("RemeberPlayedProgress", control);
    RaSetting::currentSettings().setIsRemberRecentPlayedProgress(control.on());
}

} // namespace

void IndividualController::viewDidLoad() {
    SettingsListController::viewDidLoad();
    // Where the desktop offers no notices, a setting stored as on is turned off, so that the
    // switch does not claim lyrics that cannot appear.
    if (isOffNotifications())
        LockedScreenInfo::LyricInNotices.set(false);
    // The counting runs in the background. Until it has finished, the usage row says that it is
    // calculating and cannot be chosen.
    CacheUsage::measure({weak(this), [this] {
                             usageInitialized_ = true;
                             reloadRows();
                         }});
    applying_ = make<ProgressOverlay>({});
    applying_->setText(Bundle::text("Applying"));
    // The panel is taken down by the notice that the pictures are applied, not by the return of
    // the call that starts the work.
    applied_ = Notices::ApplyAllEmbededPictures.observe([this] { applying_->hide(); });
    // The folder's path is part of a row's text, so the rows must be read again.
    musicFolder_ = Notices::MusicFolderChanged.observe([this] { reloadRows(); });
}

void IndividualController::viewDidAppear(bool animated) {
    SettingsListController::viewDidAppear(animated);
    markAsRead(NewMarker::Settings);
}

bool IndividualController::isOffNotifications() const {
    return !LocalNotice::isAvailable();
}

// Each inner list is one group on the screen, in this order. The values are read from the settings
// on every call, so reloading is enough to show a change made elsewhere.
SettingsListController::Groups IndividualController::rows() {
    using enum DetailSettingType;
    const auto &settings = RaSetting::currentSettings();
    const auto skins = [] { return make<ThemeController>(); };
    const auto headsetTip = [] { return make<HeadsetTipController>(); };
    return {
        {screenRow("sidebarmenu skin", skins,
                   ThemeUtil::skinNameAtFolderPath(currentTheme()->themeRootPath())),
         {Bundle::text("Music folder"), MusicFolder::shownPath(), UITableViewCell::Disclosure,
          MusicFolder::show}},
        {detailRow(OnlineQuality), detailRow(AutoDownloadQuality),
         switchRow("Listen and Save", settings.isListenAndSave(), listenAndSaveSwitchPressed)},
        {detailRow(AutoDownloadLyric), detailRow(AutoDownloadPicture), detailRow(DownloadSong),
         detailRow(NetworkChangeHint),
         switchRow("Show Screen Lyric", LockedScreenInfo::LyricInNotices.isOn(),
                   std::bind_front(&IndividualController::changeShowScreenLyric, this)),
         settingRow("Show Change Audio Tip", LockedScreenInfo::NextSongInNotices),
         settingRow("Show Locked Screen Lyric", LockedScreenInfo::LyricOnLockScreen),
         screenRow("Show Headset Usage Tip", headsetTip)},
        {switchRow("Lyric Light Always On", settings.isLyricLightAlwaysOn(), lyricLightSwitchPressed),
         switchRow("Remeber Recent Played Progress", settings.isRemberRecentPlayedProgress(),
                   remberRecentPlayedSongSwitchPressed)},
        {{.title = Bundle::text("Display Embeded Pictures"),
          .chosen = [this] { askAboutEmbeddedPictures(); },
          .isCentered = true}},
        {usageRow()},
    };
}

// The summary comes from the same description of choices that the detail screen lists, so both
// agree on what is chosen.
SettingsRow IndividualController::detailRow(DetailSettingType page) {
    const auto detail = [page] { return make<IndividualDetailController>(page); };
    return screenRow(SettingChoices::titleKey(page), detail, SettingChoices::of(page).summary);
}

// Starts as an ordinary detail row and has its text replaced by the total size.
SettingsRow IndividualController::usageRow() {
    auto row = detailRow(DetailSettingType::Usage);
    row.detail =
        usageInitialized_ ? CacheUsage::megabytesText(CacheUsage::totalBytes()) : Bundle::text("Calculating");
    // Without an action the row cannot open the usage screen, which would otherwise list sizes
    // that have not been measured yet.
    if (!usageInitialized_)
        row.chosen = nullptr;
    return row;
}

// Needs its own handler because it can be refused. Switched on without notices, the control is set
// back to off and an alert explains why; the last line then reads the control again and stores
// false.
void IndividualController::changeShowScreenLyric(UISwitch &control) {
    if (control.on() && isOffNotifications()) {
        control.setOn(false);
        showAlert({}, Bundle::text("Noti Setting Tips"), Bundle::text("Ok"));
    }
    LockedScreenInfo::LyricInNotices.set(control.on());
}

void IndividualController::askAboutEmbeddedPictures() {
    const auto answered = [this](int button) {
        // Button 0 is cancel. Button 1 turns the pictures on for all songs, passing true, and
        // button 2 turns them off, passing false.
        if (button == 0)
            return;
        // Shown before the work starts: should the notice come while the call is still running,
        // there is already a panel for it to hide.
        applying_->show(*view());
        PictureManager::sharedPictureManager().applyEmbededPictureToAllMediaItems(button == 1);
        usageAnalytics().count("preference", button == 1 ? "EmbededPicture_YES" : "EmbededPicture_NO", 1);
    };
    showAlert(Bundle::text("DisplayEmbededPictureSheetTitle"), {}, Bundle::text("Cancel"),
              {Bundle::text("All Songs On"), Bundle::text("All Songs Off")}, {weak(this), answered});
}
