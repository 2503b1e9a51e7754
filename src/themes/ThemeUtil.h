#pragma once

#include "platform/ui/drawing/UIImage.h"
#include "themes/ThemeTypes.h"

#include <QMap>

// Where skins and backgrounds lie, and the one place that builds their paths. Names may come from outside:
// one that would lead out of its folder gives a null path and no picture.
namespace ThemeUtil {

void checkThemeFoldExist(); // makes the folders that are missing

// The service's lists, as they were last fetched.
QString ThemeListPath();
QString cachSkinRecommendListPath();
QString cachSkinRankListPath();
QString cachBackgroundListPath();

QString permanentSkinsFolderPath();
QString customSkinsFolderPath();
QString skinPathWithFolderName(const QString &name, SkinType type);
QString skinPreviewPathWithFolderName(const QString &name, SkinType type);
// When the stored skin is gone, the first built-in one is stored in its place.
QString currentSkinFolderPath();

// From the name of each skin's folder to the name that is shown.
QMap<QString, QString> permanentSkinFoldersAndNames();
QMap<QString, QString> customSkinFoldersAndNames();
QMap<QString, QString> skinNamesAtPath(const QString &folder);
QString skinNameAtFolderPath(const QString &skinPath);

QString xmlPathForPlay(const QString &skinPath); // the one for this device
QString xmlPathForList(const QString &skinPath);
QString listBoundPath(const QString &skinPath);
QString playBoundPath(const QString &skinPath);

// Names go with or without their extension. The built-in skins have no files for these: theirs are drawn.
UIImage imageForList(const QString &name, const QString &skinPath);
UIImage imageForPlay(const QString &name, const QString &skinPath);
UIImage imageLocalizationWithPathNoExtensionLikely(const QString &path);

QString permanentBackgroundPath();
QString customBackgroundPath();
QString photoBackgroundPath();
QString backgroundPathWithType(BackgroundType type);
QString backgroundPathWithName(const QString &name, BackgroundType type);
QString backgroundPreviewPathWithType(BackgroundType type);
QString backgroundPreviewPathWithName(const QString &name, BackgroundType type);
// Both correct a stored choice that can't be followed.
QString currentBackgroundPath();
UIImage currentBackgroundImage();

} // namespace ThemeUtil
