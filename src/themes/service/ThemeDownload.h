#pragma once

#include "downloads/GeneralDownloader.h"
#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Notice.h"

// One download of a skin or a background picture.
struct ThemeDownloadInfo {
    enum class Kind { Skin = 0, Background = 1 };

    QString title; // the name of the skin's folder, or of the picture's file
    QString urlString;
    Kind themeType = Kind::Skin;
    double progress = 0; // up to 1
};

// On the main thread. Every download ends with one of "Complete" and "Fail".
namespace Notices {
inline constexpr Notice<ThemeDownloadInfo> SkinDownloadProgress{u"SkinDownloadProgress"};
inline constexpr Notice<ThemeDownloadInfo> SkinDownloadComplete{u"SkinDownloadComplete"};
inline constexpr Notice<ThemeDownloadInfo> SkinDownloadFail{u"SkinDownloadFail"};
inline constexpr Notice<ThemeDownloadInfo> BackgroundDownloadProgress{u"BackgroundDownloadProgress"};
inline constexpr Notice<ThemeDownloadInfo> BackgroundDownloadComplete{u"BackgroundDownloadComplete"};
inline constexpr Notice<ThemeDownloadInfo> BackgroundDownloadFail{u"BackgroundDownloadFail"};
} // namespace Notices

// Fetches skins and backgrounds from the service and installs them. What the user chose last is applied when
// it arrives. Main thread.
class ThemeDownload : public RaBaseSingleton<ThemeDownload>, private DownloadManagerDelegate {
public:
    using Kind = ThemeDownloadInfo::Kind;

    void setThemeWithDownload(const ThemeDownloadInfo &info);
    // Nothing unless it is being fetched or installed.
    [[nodiscard]] std::optional<double> progressOf(const QString &title, Kind kind) const;

    // The skin screens put in a way that shows the wait.
    std::function<void(const QString &name)> applySkin;

private:
    friend RaBaseSingleton;
    using Key = std::pair<QString, Kind>;

    ThemeDownload();

    GeneralDownloader &downloaderOf(Kind kind) { return kind == Kind::Skin ? skinDownload_ : backDownload_; }
    void startTransfer(const ThemeDownloadInfo &info);
    void updateProgress(const RequestInfoPtr &task) override;
    void downloadFinished(const RequestInfoPtr &task, const QString &path) override;
    void downloadFailed(const RequestInfoPtr &task, const QString &path) override;
    void unZipSkin(const QString &title, const QString &archive);
    void saveBackground(const QString &title);
    void end(const Key &key, bool isInstalled);

    std::map<Key, ThemeDownloadInfo> underWay_;
    const std::shared_ptr<DownloadManagerDelegate> self_{static_cast<DownloadManagerDelegate *>(this),
                                                         [](auto *) {}};
    GeneralDownloader skinDownload_;
    GeneralDownloader backDownload_;
    Lifetime lifetime_;
};
