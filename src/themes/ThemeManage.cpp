/*
 * Keeps the current skin and background picture, and changes them while other threads read. A skin
 * change is checked on the caller's thread, then built and applied on a serial queue; a picture
 * change runs on the caller's thread. Both hold changing_ from the settings to the loaded picture
 * and take lock_ only briefly inside it, never the other way round. Notifications are handed to
 * the main thread before the completion that follows them.
 */
#include "themes/ThemeManage.h"

#include "foundation/device/DeviceDescription.h"
#include "library/MediaLibrary.h"
#include "platform/core/WholeFile.h"
#include "themes/MusicPlayerThemePanel.h"
#include "themes/ThemeSettings.h"
#include "themes/ThemeUtil.h"
#include "themes/ThemeValidation.h"
#include "themes/service/ThemeRequest.h"

#include <QDir>

namespace {

bool isUsable(const SkinChoice &skin) {
    return ThemeValidation::validate(ThemeUtil::skinPathWithFolderName(skin.name, skin.type));
}

// Of a link only the link goes.
bool deleteDownloadedSkin(const QString &name) {
    const auto path = ThemeUtil::skinPathWithFolderName(name, SkinType::Downloaded);
    const QFileInfo entry(path);
    // False means that nothing was deleted; checkTheme() relies on this.
    if (!entry.exists() || isLeftAlone(ThemeUtil::xmlPathForPlay(path)))
        return false;
    // isDir() follows links, so without the isSymLink() test the contents of a link's target would
    // be removed.
    return entry.isDir() && !entry.isSymLink() ? QDir(path).removeRecursively() : QFile::remove(path);
}

bool lacksLayoutForTallPhone(const QString &name) {
    const auto path = ThemeUtil::skinPathWithFolderName(name, SkinType::Downloaded);
    return DeviceDescription::sharedDeviceDescription().isIPhone5Screen() &&
           !QFileInfo::exists(ThemeUtil::playBoundPath(path) + "/skin-h568.xml");
}

SkinChoice skinToBeginWith() {
    const auto stored = ThemeSettings::skin();
    if (isUsable(stored))
        return stored;
    if (stored.type != SkinType::BuiltIn)
        deleteDownloadedSkin(stored.name);
    // The first usable built-in skin is also stored, so the next start finds it at once.
    for (const auto &name : ThemeUtil::permanentSkinFoldersAndNames().keys())
        if (const SkinChoice builtIn{name, SkinType::BuiltIn}; isUsable(builtIn)) {
            ThemeSettings::setSkin(builtIn);
            return builtIn;
        }
    // With no usable skin at all the name is empty and the settings stay as they are. The
    // constructor still builds a description from it, with default colours where nothing can be
    // read.
    return {{}, stored.type};
}

void completeOnMain(ThemeManage::Completion completion, bool applied) {
    RunLoop::onMain({Unowned, [completion = std::move(completion), applied] { completion(applied); }});
}

} // namespace

ThemeManage::ThemeManage() : mediaItemsCache_(std::make_unique<MediaItemsUICache>()) {
    const auto skin = skinToBeginWith();
    themeDescription_ = std::make_shared<ThemeDescription>(skin.name, skin.type);
    backgroundImage_ = ThemeUtil::currentBackgroundImage();
}

ThemeManage::~ThemeManage() {
    // Queued changes use this object. The wait has to be here in the body, because the mutexes and
    // the theme are declared after the queue and so are destroyed before it.
    skinQueue_.sync([] {});
}

ThemePtr ThemeManage::themeDescription() const {
    const std::lock_guard guard(lock_);
    // The caller gets its own shared pointer, so a theme in use outlives a change of skin.
    return themeDescription_;
}

UIImage ThemeManage::backgroundImage() const {
    const std::lock_guard guard(lock_);
    return backgroundImage_;
}

PlayerPanel ThemeManage::parseMusiePanel() const {
    return MusicPlayerThemePanel::parseMusicPlayerPanelWithFile(themeDescription()->themeRootPath());
}

void ThemeManage::replaceThemeWithThemeName(const QString &name, SkinType type, Completion completion) {
    if (!isUsable({name, type})) {
        completeOnMain(std::move(completion), false);
        return;
    }
    // Held until the task is queued, so that the number of background choices it carries belongs
    // to this moment.
    const std::lock_guard guard(lock_);
    selectSkinFolderName_.clear();
    selectBackgroundName_.clear();
    skinQueue_.async([=, this, backgroundChoices = backgroundChoices_] {
        applySkin(name, type, backgroundChoices);
        completeOnMain(completion, true);
    });
}

void ThemeManage::applySkin(const QString &name, SkinType type, int backgroundChoices) {
    // Built before any lock is taken, so readers don't wait while the file is read and parsed.
    auto description = std::make_shared<ThemeDescription>(name, type);
    const std::lock_guard changing(changing_);
    ThemeSettings::setSkin({name, type});
    {
        const std::lock_guard guard(lock_);
        themeDescription_ = std::move(description);
        // A picture that was chosen after this skin stays.
        if (backgroundChoices == backgroundChoices_)
            ThemeSettings::setBackground(ThemeSettings::backgroundOfSkin());
    }
    // loadBackground() takes lock_ itself, and a std::mutex can't be locked twice by one thread,
    // so the block above has to end first.
    loadBackground();
    RunLoop::onMain([] { Notices::kNotificationSkinChanged.post(); });
}

void ThemeManage::replaceBackgroundWithName(const QString &name, BackgroundType type, Completion completion) {
    const bool ofSkin = type == BackgroundType::OfSkin;
    const auto choice = ofSkin ? ThemeSettings::backgroundOfSkin() : BackgroundChoice{name, type};
    // An unreadable picture is refused before anything changes; the completion then runs on the
    // caller's thread.
    if (UIImage::fromFile(ThemeUtil::backgroundPathWithName(name, type)).isNull()) {
        completion(false);
        return;
    }
    std::unique_lock changing(changing_);
    const bool unchanged = !ofSkin && ThemeSettings::background() == choice;
    {
        const std::lock_guard guard(lock_);
        // Counted even when the picture stays the same. If a skin was queued at count 3 and the
        // user picks a picture, the count is 4, and applySkin() leaves that choice alone.
        ++backgroundChoices_;
        if (!unchanged)
            selectBackgroundName_.clear();
    }
    if (unchanged) {
        // Released first, so that a completion which asks for another change doesn't block on
        // changing_.
        changing.unlock();
        completion(true);
        return;
    }
    ThemeSettings::setBackground(choice);
    loadBackground();
    completeOnMain(std::move(completion), true);
}

// Call it with changing_ held, lock_ free and the settings already written. The picture is loaded
// outside lock_, which covers just the assignment.
void ThemeManage::loadBackground() {
    const auto image = ThemeUtil::currentBackgroundImage();
    const auto path = ThemeUtil::currentBackgroundPath();
    {
        const std::lock_guard guard(lock_);
        backgroundImage_ = image;
    }
    RunLoop::onMain({Unowned, [path] { Notices::kNotificationBackgroundChanged.post({path}); }});
}

QString ThemeManage::selectSkinFolderName() const {
    const std::lock_guard guard(lock_);
    return selectSkinFolderName_;
}

void ThemeManage::setSelectSkinFolderName(const QString &name) {
    const std::lock_guard guard(lock_);
    selectSkinFolderName_ = name;
}

QString ThemeManage::selectBackgroundName() const {
    const std::lock_guard guard(lock_);
    return selectBackgroundName_;
}

void ThemeManage::setSelectBackgroundName(const QString &name) {
    const std::lock_guard guard(lock_);
    selectBackgroundName_ = name;
}

void ThemeManage::checkTheme() {
    ThemeUtil::checkThemeFoldExist();
    // The flag is set only when a skin was really deleted, so the deletion has to stay the last
    // condition.
    for (const auto &name : ThemeUtil::customSkinFoldersAndNames().keys())
        if ((lacksLayoutForTallPhone(name) || !isUsable({name, SkinType::Downloaded})) &&
            deleteDownloadedSkin(name))
            ThemeSettings::setSkinUpdateDelete(true);
    ThemeRequest::checkUpdate();
}

ThemePtr currentTheme() {
    return ThemeManage::shared().themeDescription();
}
