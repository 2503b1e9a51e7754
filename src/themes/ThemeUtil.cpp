/*
 * Turns the names of skins and backgrounds into paths and loads the pictures behind them. Built-in
 * material lies in the bundle and downloaded material under the data folder. Names are joined to
 * folders by inside(), whose null result passes on through later joins. The current skin and
 * background are worked out from ThemeSettings at each call, and a stored choice that can't be
 * followed is replaced there, so these getters may write settings. A background of type OfSkin is
 * found through the current skin, so asking for it can change the stored skin too.
 */
#include "themes/ThemeUtil.h"

#include "foundation/device/DeviceDescription.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/storage/StorageRoots.h"
#include "look/Pictures.h"
#include "platform/core/Bundle.h"
#include "platform/core/FileNames.h"
#include "platform/core/PropertyList.h"
#include "themes/ThemeSettings.h"

#include <QDir>
#include <algorithm>

namespace {

constexpr auto DarkSkin = "Night";

// A null path has nothing inside.
QString inside(const QString &folder, const QString &name) {
    return folder.isEmpty() || !isFileName(name) ? QString() : folder + u'/' + name;
}

UIImage skinImage(const QString &name, const QString &folder, const QString &skinPath) {
    // A name may lead into subfolders, so its parts are checked one by one: "a/b" is tested as "a"
    // and then "b".
    if (folder.isEmpty() || !std::ranges::all_of(name.split(u'/'), isFileName))
        return {};
    const auto builtIn = ThemeUtil::permanentSkinsFolderPath();
    // The slash at the end matters: without it a neighbouring folder such as "Skin2" would pass
    // for one inside "Skin".
    if (!skinPath.startsWith(builtIn + u'/'))
        return ThemeUtil::imageLocalizationWithPathNoExtensionLikely(folder + u'/' + name);
    // The whole path is compared, so skinPath must be spelled as skinPathWithFolderName builds it;
    // with a slash added at the end the skin would count as light.
    const bool dark = skinPath == inside(builtIn, DarkSkin);
    return Pictures::named(name, dark ? Pictures::Ground::Dark : Pictures::Ground::Light);
}

} // namespace

void ThemeUtil::checkThemeFoldExist() {
    for (const auto &folder :
         {ThemeListPath(), customBackgroundPath(), photoBackgroundPath(), customSkinsFolderPath()})
        ensureDirectoryExists(folder);
}

QString ThemeUtil::ThemeListPath() {
    return inside(dataFolderPath(), "Theme");
}

QString ThemeUtil::cachSkinRecommendListPath() {
    return inside(ThemeListPath(), "SkinRecommendList");
}

QString ThemeUtil::cachSkinRankListPath() {
    return inside(ThemeListPath(), "SkinRankList");
}

QString ThemeUtil::cachBackgroundListPath() {
    return inside(ThemeListPath(), "BackgroundList");
}

QString ThemeUtil::permanentSkinsFolderPath() {
    return Bundle::pathForResource("Skin");
}

QString ThemeUtil::customSkinsFolderPath() {
    return inside(dataFolderPath(), "Skin");
}

QString ThemeUtil::skinPathWithFolderName(const QString &name, SkinType type) {
    return inside(type == SkinType::BuiltIn ? permanentSkinsFolderPath() : customSkinsFolderPath(), name);
}

QString ThemeUtil::skinPreviewPathWithFolderName(const QString &name, SkinType type) {
    return inside(skinPathWithFolderName(name, type), "preview.jpg");
}

QString ThemeUtil::currentSkinFolderPath() {
    const auto stored = ThemeSettings::skin();
    // A null path is no directory, so a refused name takes the same way out as a deleted skin.
    if (const auto path = skinPathWithFolderName(stored.name, stored.type); QFileInfo(path).isDir())
        return path;
    const auto builtIn = permanentSkinFoldersAndNames();
    if (builtIn.isEmpty())
        return {};
    // The map is sorted by folder name, so the choice doesn't depend on the order on disk: of
    // "Night" and "White" it is "Night". firstKey() needs a map that isn't empty, hence the check
    // before.
    ThemeSettings::setSkin({builtIn.firstKey(), SkinType::BuiltIn});
    return skinPathWithFolderName(builtIn.firstKey(), SkinType::BuiltIn);
}

QMap<QString, QString> ThemeUtil::permanentSkinFoldersAndNames() {
    return skinNamesAtPath(permanentSkinsFolderPath());
}

QMap<QString, QString> ThemeUtil::customSkinFoldersAndNames() {
    return skinNamesAtPath(customSkinsFolderPath());
}

QMap<QString, QString> ThemeUtil::skinNamesAtPath(const QString &folder) {
    QMap<QString, QString> names;
    // QDir takes an empty path for the working directory, whose folders would then be listed as
    // skins.
    if (!folder.isEmpty())
        for (const auto &entry : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::Hidden))
            names[entry] = skinNameAtFolderPath(inside(folder, entry));
    return names;
}

QString ThemeUtil::skinNameAtFolderPath(const QString &skinPath) {
    const auto name = PropertyList::readDictionary(inside(skinPath, "skin.plist")).value(Bundle::language());
    // The type is checked because toString() would also turn a number from the file into a name.
    // Without a usable text for the current language, the folder's name is shown.
    const bool named = name.typeId() == QMetaType::QString && !name.toString().isEmpty();
    return named ? name.toString() : QFileInfo(skinPath).fileName();
}

QString ThemeUtil::xmlPathForPlay(const QString &skinPath) {
    const auto &device = DeviceDescription::sharedDeviceDescription();
    const auto *variant = device.isPad() ? "skin-pad.xml" : device.isIPhone5Screen() ? "skin-h568.xml" : "";
    const auto path = inside(playBoundPath(skinPath), variant);
    // A skin needn't have a file for each device. The plain skin.xml is returned without a check,
    // so the caller must cope with a file that isn't there.
    return QFileInfo::exists(path) ? path : inside(playBoundPath(skinPath), "skin.xml");
}

QString ThemeUtil::xmlPathForList(const QString &skinPath) {
    return inside(listBoundPath(skinPath), "skin-list.xml");
}

QString ThemeUtil::listBoundPath(const QString &skinPath) {
    return inside(skinPath, "list");
}

QString ThemeUtil::playBoundPath(const QString &skinPath) {
    return inside(skinPath, "play");
}

UIImage ThemeUtil::imageForList(const QString &name, const QString &skinPath) {
    return skinImage(name, listBoundPath(skinPath), skinPath);
}

UIImage ThemeUtil::imageForPlay(const QString &name, const QString &skinPath) {
    return skinImage(name, playBoundPath(skinPath), skinPath);
}

UIImage ThemeUtil::imageLocalizationWithPathNoExtensionLikely(const QString &path) {
    const auto text = Pictures::named(QFileInfo(path).fileName()).text(); // it says what ours would
    // The name is tried as it stands before an extension is added, and .png comes before .jpg when
    // both exist.
    for (const auto *extension : {"", ".png", ".jpg"}) {
        const QString file = path + extension;
        // A file of double density goes by the plain name too.
        const auto dense = QString(file).insert(file.size() - QFileInfo(file).suffix().size() - 1, "@2x");
        // The dense file comes first, so it wins when both are there.
        for (const auto &candidate : {dense, file})
            if (auto image = UIImage::fromFile(candidate, text); !image.isNull())
                return image;
    }
    return {};
}

QString ThemeUtil::permanentBackgroundPath() {
    return Bundle::pathForResource("Background");
}

QString ThemeUtil::customBackgroundPath() {
    return inside(dataFolderPath(), "Background");
}

QString ThemeUtil::photoBackgroundPath() {
    return inside(customBackgroundPath(), "PhotoLibrary");
}

QString ThemeUtil::backgroundPathWithType(BackgroundType type) {
    switch (type) {
    case BackgroundType::OfSkin:
        return currentSkinFolderPath();
    case BackgroundType::Photo:
        return photoBackgroundPath();
    case BackgroundType::Downloaded:
        return customBackgroundPath();
    // Takes BuiltIn and also any stored number that the enum doesn't know.
    default:
        return permanentBackgroundPath();
    }
}

QString ThemeUtil::backgroundPathWithName(const QString &name, BackgroundType type) {
    // For OfSkin the given name is ignored, since a skin has one background under a fixed name.
    return inside(backgroundPathWithType(type),
                  type == BackgroundType::OfSkin ? ThemeSettings::backgroundOfSkin().name : name);
}

QString ThemeUtil::backgroundPreviewPathWithType(BackgroundType type) {
    const auto folder = backgroundPathWithType(type);
    // A skin keeps its preview beside the picture itself, so there is no Preview folder to enter.
    return type == BackgroundType::OfSkin ? folder : inside(folder, "Preview");
}

QString ThemeUtil::backgroundPreviewPathWithName(const QString &name, BackgroundType type) {
    if (type != BackgroundType::OfSkin)
        return inside(backgroundPreviewPathWithType(type), name);
    const auto preview = inside(currentSkinFolderPath(), "background_preview.jpg");
    // A skin without a preview shows its full background instead.
    return QFileInfo::exists(preview) ? preview : backgroundPathWithName(name, type);
}

QString ThemeUtil::currentBackgroundPath() {
    auto choice = ThemeSettings::background();
    const auto ofSkin = ThemeSettings::backgroundOfSkin();
    // A stored built-in background gives way to the skin's own. The one stored below is thus a
    // last resort that doesn't stick: the next call tries the skin again.
    if (choice.name.isEmpty() || choice.type == BackgroundType::BuiltIn ||
        (choice.type == ofSkin.type && choice != ofSkin))
        ThemeSettings::setBackground(choice = ofSkin);
    if (const auto path = backgroundPathWithName(choice.name, choice.type); QFileInfo::exists(path))
        return path;

    const auto folder = permanentBackgroundPath();
    // An empty folder path would list the working directory. value(0) gives a null string when
    // there are no files, and then nothing is stored.
    const auto builtIn = folder.isEmpty() ? QString() : QDir(folder).entryList(QDir::Files).value(0);
    if (!builtIn.isNull())
        ThemeSettings::setBackground({builtIn, BackgroundType::BuiltIn});
    return inside(folder, builtIn);
}

UIImage ThemeUtil::currentBackgroundImage() {
    const auto image = UIImage::fromFile(currentBackgroundPath());
    if (image.isNull())
        return UIImage::named("base_background_def.jpg");

    // Of a very tall picture only the middle is kept.
    const auto screen = QSizeF(deviceFacts().screenPixels) / deviceFacts().screenScale;
    const auto size = image.size();
    const double band = 2 * screen.height();
    // Multiplying crosswise compares the two shapes without dividing. A picture of exactly the
    // screen's shape stays whole, however large it is.
    if (size.width() * screen.height() == size.height() * screen.width() || size.height() <= band)
        return image;
    // On a screen of 320 by 480 the band is 960 high. A picture of 640 by 2000 at scale 2 is cut
    // from (2000 - 960) / 2 = 520, so in pixels 1280 by 1920 are copied from 1040 down.
    const QRectF middle(QPointF(0, (size.height() - band) / 2) * image.scale(),
                        QSizeF(size.width(), band) * image.scale());
    return UIImage(image.pixels().copy(middle.toRect()), image.scale());
}
