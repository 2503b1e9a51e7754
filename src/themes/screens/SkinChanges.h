#pragma once

#include "platform/core/Notice.h"
#include "themes/ThemeSettings.h"

namespace Notices {
// The user has deleted the downloaded skin with this folder name.
inline constexpr Notice<QString> kNotificationSkinDelete{u"kNotificationSkinDelete"};
} // namespace Notices

// As the user does them: the wait shows, and so does a failure.
void applySkin(const SkinChoice &skin); // nothing for the one in use
void deleteSkin(const QString &folderName);
