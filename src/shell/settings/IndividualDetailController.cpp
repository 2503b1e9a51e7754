/*
 * Shows the page behind one settings row, in one of two forms. For most settings it lists the
 * options with a check mark at the current one, and choosing stores it and reloads. For usage it
 * lists the cache sizes as last measured, and choosing a cache asks before cleaning it. The page
 * type given at construction decides the title, the cell style, the notes and the rows.
 */
#include "shell/settings/IndividualDetailController.h"

#include "platform/core/Bundle.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaActivityIndicator.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

QString cacheSizeText(qint64 bytes) {
    // The limit of 102.4 K is a tenth of a megabyte, below which the other form has too few digits
    // to be useful. 51200 bytes give 50.0 K, while 204800 bytes are 200 K and become "0.2M".
    const double kilobytes = static_cast<double>(bytes) / 1024;
    return kilobytes < 102.4 ? Bundle::text("共%1K").arg(kilobytes, 0, 'f', 1)
                             : CacheUsage::megabytesText(bytes);
}

} // namespace

// Sizes stand at the right of their titles, while the explanation of an option goes on a second
// line below it.
IndividualDetailController::IndividualDetailController(DetailSettingType page)
    : SettingsListController(SettingChoices::titleKey(page), 55,
                             page == DetailSettingType::Usage ? UITableViewCell::Value1
                                                              : UITableViewCell::Subtitle),
      detailSettingType_(page) {}

void IndividualDetailController::viewDidLoad() {
    SettingsListController::viewDidLoad();
    if (detailSettingType_ == DetailSettingType::OnlineQuality) {
        tableView()->setHeaderView(note("Online music quality in cellar", 14));
        tableView()->setFooterView(note("Always play hight quality in Wi-Fi", 10));
    } else if (detailSettingType_ == DetailSettingType::NetworkChangeHint) {
        tableView()->setHeaderView(note("Net Change to Wi-Fi from Cellar", 14));
    }
}

// The ground ends exactly where the label does: with a top of 14 it is 32 high. The top is thus
// the gap above the text.
ViewPtr IndividualDetailController::note(const char *textKey, double top) {
    const auto ground = make<UIView>({0, 0, 320, top + 18});
    ground->add<UILabel>({15, top, 290, 18}, systemFont(13), colors().secondaryText, Alignment::Left,
                         Bundle::text(textKey));
    return ground;
}

SettingsListController::Groups IndividualDetailController::rows() {
    if (detailSettingType_ == DetailSettingType::Usage)
        return {usageRows()};
    const auto choices = SettingChoices::of(detailSettingType_);
    QList<SettingsRow> options;
    // The position in the list is also what identifies an option: it is compared with the checked
    // one and handed back on choosing. A checked value outside the list leaves every row without a
    // mark.
    for (int row = 0; row < choices.options.size(); ++row)
        options.append({choices.options[row].title, choices.options[row].detail,
                        row == choices.checked ? UITableViewCell::Checkmark : UITableViewCell::NoAccessory,
                        [this, row, choose = choices.choose] {
                            // Stored first, then reloaded: the rows ask for the choices again, and
                            // that is what moves the check mark.
                            choose(row);
                            reloadRows();
                        }});
    return {options};
}

QList<SettingsRow> IndividualDetailController::usageRows() {
    using enum CacheUsage::Cache;
    const auto row = [this](const char *titleKey, CacheUsage::Cache cache) {
        return SettingsRow{Bundle::text(titleKey), cacheSizeText(CacheUsage::bytesOf(cache)),
                           UITableViewCell::Disclosure, [this, cache] { askToClean(cache); }};
    };
    // The total has no action and no arrow; only the single caches can be cleaned.
    return {{Bundle::text("Total Usage"), cacheSizeText(CacheUsage::totalBytes())},
            row("Lyric Usage", Lyrics),
            row("Picture Usage", Pictures),
            row("Audition & Read", Audition),
            row("Auto Download Songs", AutoDownloads)};
}

void IndividualDetailController::askToClean(CacheUsage::Cache cache) {
    // Only the reload depends on this screen. The indicator is dismissed, and a failure reported,
    // even if the user has left meanwhile.
    const auto cleaned = [reload = Deferred<>(weak(this), [this] { reloadRows(); })](bool isRemoved) {
        RaActivityIndicator::dismiss();
        if (!isRemoved)
            RaToast::showWithText(Bundle::text("清除失败"));
        // The cleaning has measured again before it answers, so the rows now show the new sizes.
        // After a refusal they are reloaded too.
        reload();
    };
    const auto clean = [cache, cleaned] {
        // Put up only after the user has confirmed, and before the cleaning starts, since its end
        // is what dismisses the indicator.
        RaActivityIndicator::showWithText(Bundle::text("Removing..."));
        CacheUsage::clean(cache, {Unowned, cleaned});
    };
    askToConfirm(Bundle::text("Clean"), {}, {weak(this), clean});
}
