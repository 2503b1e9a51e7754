/*
 * Carries out the user's wish to apply or delete a skin and shows the outcome in toasts.
 */
#include "themes/screens/SkinChanges.h"

#include "platform/core/Bundle.h"
#include "themes/ThemeManage.h"
#include "themes/ThemeUtil.h"
#include "ui-kit/alerts/RaToast.h"

void applySkin(const SkinChoice &skin) {
    if (skin == ThemeSettings::skin())
        return;
    RaToast::sharedInstance().showWaitAnim(Bundle::text("Theme Loading"));
    ThemeManage::shared().replaceThemeWithThemeName(skin.name, skin.type, [](bool applied) {
        // The wait ends whether or not the skin was applied, and before a refusal is shown.
        RaToast::sharedInstance().hideWaitAnim();
        if (!applied)
            RaToast::showWithText(Bundle::text("Theme Skin Refused"));
    });
}

void deleteSkin(const QString &folderName) {
    const auto path = ThemeUtil::skinPathWithFolderName(folderName, SkinType::Downloaded);
    // QDir takes a null path for the working directory, so without this check a refused name would
    // have that folder deleted.
    if (path.isNull())
        return;
    // Of a link only the link goes.
    if (QFileInfo(path).isSymLink() ? QFile::remove(path) : QDir(path).removeRecursively())
        Notices::kNotificationSkinDelete.post(folderName);
    else
        RaToast::showWithText(Bundle::text("Theme Delete Failed"));
}
