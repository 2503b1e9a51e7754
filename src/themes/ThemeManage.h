#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Notice.h"
#include "themes/SkinColors.h"
#include "themes/ThemeDescription.h"

#include <mutex>

class MediaItemsUICache;
struct PlayerPanel;

// On the main thread, when the new skin or picture is current.
// A change of skin posts both, the background's first.
namespace Notices {
struct BackgroundChange {
    QString pictureFilePath;
};
inline constexpr Notice<BackgroundChange> kNotificationBackgroundChanged{u"kNotificationBackgroundChanged"};
inline constexpr Notice<> kNotificationSkinChanged{u"kNotificationSkinChanged"};
} // namespace Notices

// Owns the current skin and the current background picture. Any thread may use it.
class ThemeManage : public RaBaseSingleton<ThemeManage> {
public:
    // Hears whether what was asked for is current now. What is refused changes nothing.
    using Completion = Deferred<bool>;

    ~ThemeManage() override;

    [[nodiscard]] ThemePtr themeDescription() const; // never null
    [[nodiscard]] UIImage backgroundImage() const;
    [[nodiscard]] PlayerPanel parseMusiePanel() const;
    [[nodiscard]] MediaItemsUICache &mediaItemsCache() const { return *mediaItemsCache_; }

    // With its own background. The completion comes on the main thread, after the notifications.
    void replaceThemeWithThemeName(const QString &name, SkinType type, Completion completion = {});
    // The same; but when nothing changes, the completion comes at once.
    void replaceBackgroundWithName(const QString &name, BackgroundType type, Completion completion = {});

    // What the user chose while it was still downloading. Any choice that is applied meanwhile clears it.
    [[nodiscard]] QString selectSkinFolderName() const;
    void setSelectSkinFolderName(const QString &name);
    [[nodiscard]] QString selectBackgroundName() const;
    void setSelectBackgroundName(const QString &name);

    // At start-up, off the main thread: makes the folders and deletes downloaded skins that can't be used.
    static void checkTheme();

private:
    friend RaBaseSingleton;
    ThemeManage();

    void applySkin(const QString &name, SkinType type, int backgroundChoices);
    void loadBackground();

    const std::unique_ptr<MediaItemsUICache> mediaItemsCache_;
    const DispatchQueue skinQueue_ = DispatchQueue::serial(QStringLiteral("skins"));
    std::mutex changing_;     // held over a whole change, so that settings and pictures agree; before lock_
    mutable std::mutex lock_; // guards what follows
    ThemePtr themeDescription_;
    UIImage backgroundImage_;
    QString selectSkinFolderName_;
    QString selectBackgroundName_;
    int backgroundChoices_ = 0; // how many were made
};

// Short for ThemeManage::shared().themeDescription().
[[nodiscard]] ThemePtr currentTheme();
