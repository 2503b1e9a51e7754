/*
 * Takes a request for a skin or a background through its transfer and installation, and applies
 * the result if it is still the selected one. underWay_ holds one entry for a title and kind from
 * the accepted request until end() takes it out, so it also covers the unpacking or decoding after
 * the transfer. The downloaders report through the delegate methods, which find the entry again by
 * the key stored in the task. Work on the files goes to a background queue, and its result comes
 * back through a callback bound to lifetime_.
 */
#include "themes/service/ThemeDownload.h"

#include "foundation/FoundationServices.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/Bundle.h"
#include "platform/net/Reachability.h"
#include "themes/ThemeManage.h"
#include "themes/ThemeUtil.h"
#include "themes/service/BackgroundFiles.h"
#include "themes/service/SkinArchive.h"
#include "themes/service/ThemeLists.h"

#include <QDir>

namespace {

// Given to each of the two downloaders, so three skins and three backgrounds may be fetched side
// by side.
constexpr int MostThemeDownloadsAtOnce = 3;
constexpr char ThemeTypeKey[] = "ThemeType";

// The kind belongs to the key, so a skin and a background of the same title don't get in each
// other's way.
std::pair<QString, ThemeDownload::Kind> keyOfTask(const RequestInfo &task) {
    return {task.title, ThemeDownload::Kind{task.requestInfoDescription.value(ThemeTypeKey).toInt()}};
}

// What an earlier run was in the middle of when it ended.
void removeUnfinished() {
    // SkinArchive::install deletes an archive once it has tried to unpack it, so one that still
    // lies here was never dealt with.
    QDir skins(ThemeUtil::customSkinsFolderPath());
    for (const QString &archive : skins.entryList({"*.zip", "*.ziptmp"}, QDir::Files))
        skins.remove(archive);
    // The folders in which SkinArchive::install unpacks. It removes them itself when it returns.
    const QDir unpacking(ThemeUtil::ThemeListPath());
    for (const QString &folder : unpacking.entryList({"temp_*"}, QDir::Dirs))
        QDir(unpacking.filePath(folder)).removeRecursively();
    QDir pictures(ThemeUtil::customBackgroundPath());
    for (const QString &name : pictures.entryList({"*tmp"}, QDir::Files))
        if (!QFileInfo::exists(ThemeUtil::backgroundPreviewPathWithName(name, BackgroundType::Downloaded)))
            pictures.remove(name); // a whole one of that name has its preview
}

void announceEnd(const ThemeDownloadInfo &info, bool isInstalled) {
    if (info.themeType == ThemeDownload::Kind::Skin)
        (isInstalled ? Notices::SkinDownloadComplete : Notices::SkinDownloadFail).post(info);
    else
        (isInstalled ? Notices::BackgroundDownloadComplete : Notices::BackgroundDownloadFail).post(info);
}

} // namespace

// self_ is declared ahead of the downloaders, so it exists when their constructors take it. It
// points to this object without owning it.
ThemeDownload::ThemeDownload()
    : applySkin([](const QString &name) {
          ThemeManage::shared().replaceThemeWithThemeName(name, SkinType::Downloaded);
      }),
      skinDownload_(ThemeUtil::customSkinsFolderPath(), self_),
      backDownload_(ThemeUtil::customBackgroundPath(), self_) {
    skinDownload_.setMaxDownloadTask(MostThemeDownloadsAtOnce);
    backDownload_.setMaxDownloadTask(MostThemeDownloadsAtOnce);
    // Must come before the first transfer, since "*.zip" would match the archive of a running one
    // as well.
    removeUnfinished();
}

void ThemeDownload::setThemeWithDownload(const ThemeDownloadInfo &info) {
    if (info.title.isEmpty())
        return;
    if (!ThemeLists::isUsableName(info.title))
        return announceEnd(info, false);
    if (RaNetworkSwitcher::shared().warnning())
        return announceEnd(info, false); // the screens offer to go online
    if (!Reachability::reaches(QUrl(info.urlString))) {
        foundationServices().showToast(Bundle::text("Network not available"));
        return announceEnd(info, false);
    }
    const bool isSkin = info.themeType == Kind::Skin;
    const QFileInfo place(isSkin ? ThemeUtil::skinPathWithFolderName(info.title, SkinType::Downloaded)
                                 : ThemeUtil::backgroundPathWithName(info.title, BackgroundType::Downloaded));
    const Key key{info.title, info.themeType};
    // The key is looked up first because a background lies at its final place before
    // acceptDownloaded has decoded it. While it is under way, its file doesn't yet count as
    // installed.
    if (!underWay_.contains(key) && (isSkin ? place.isDir() : place.exists()))
        return announceEnd(info, true);

    // Set for a repeated request too. When A, B and again A are chosen while both are being
    // fetched, A is the one applied and B is only installed.
    if (isSkin)
        ThemeManage::shared().setSelectSkinFolderName(info.title);
    else
        ThemeManage::shared().setSelectBackgroundName(info.title);
    // An entry that is already there stays as it is, with its progress, and no second transfer
    // starts.
    if (!underWay_.try_emplace(key, info).second)
        return;
    // Only a skin can get here, with a plain file where its folder should be. That file is taken
    // for the archive. A background that exists has returned above.
    if (place.exists())
        unZipSkin(info.title, place.filePath());
    else
        startTransfer(info);
}

std::optional<double> ThemeDownload::progressOf(const QString &title, Kind kind) const {
    const auto found = underWay_.find({title, kind});
    return found == underWay_.end() ? std::nullopt : std::optional(found->second.progress);
}

void ThemeDownload::startTransfer(const ThemeDownloadInfo &info) {
    const auto task = std::make_shared<RequestInfo>();
    task->title = info.title;
    task->urlString = info.urlString;
    // Not by its address, which two entries of a list may share.
    task->setRequestInfoID(info.title);
    task->setFileName(info.themeType == Kind::Skin ? info.title + ".zip" : info.title);
    task->requestInfoDescription[ThemeTypeKey] = static_cast<int>(info.themeType);
    auto &downloader = downloaderOf(info.themeType);
    // The entry was made before this call, so end() finds it and a refused request is announced
    // like any other failure.
    if (info.urlString.isEmpty() || !downloader.addRequest(task))
        return end(keyOfTask(*task), false);
    downloader.start();
}

void ThemeDownload::updateProgress(const RequestInfoPtr &task) {
    const auto found = underWay_.find(keyOfTask(*task));
    if (found == underWay_.end() || task->state != DownloadState::Receiving)
        return;
    // Without a size there is no share to tell, and the division would be by 0. With one, 250 of
    // 1000 bytes give 0.25.
    if (task->fileSize == 0)
        return;
    auto &info = found->second;
    info.progress = static_cast<double>(task->downloadedFileSize) / static_cast<double>(task->fileSize);
    (info.themeType == Kind::Skin ? Notices::SkinDownloadProgress : Notices::BackgroundDownloadProgress)
        .post(info);
}

void ThemeDownload::downloadFinished(const RequestInfoPtr &task, const QString &path) {
    const auto key = keyOfTask(*task);
    if (key.second == Kind::Skin)
        unZipSkin(key.first, path);
    else
        saveBackground(key.first);
}

void ThemeDownload::downloadFailed(const RequestInfoPtr &task, const QString &) {
    const auto key = keyOfTask(*task);
    downloaderOf(key.second).stopRequest(*task); // with its partial file
    end(key, false);
}

void ThemeDownload::unZipSkin(const QString &title, const QString &archive) {
    // The selection is read only now, after the unpacking, so a choice made in the meantime
    // counts. Listeners hear of the end before the skin is applied.
    const auto unpacked = [this, title](bool isInstalled) {
        end({title, Kind::Skin}, isInstalled);
        if (isInstalled && ThemeManage::shared().selectSkinFolderName() == title)
            applySkin(title);
    };
    DispatchQueue::global().async([archive, title] { return SkinArchive::install(archive, title); },
                                  {lifetime_, unpacked});
}

void ThemeDownload::saveBackground(const QString &title) {
    const auto saved = [this, title](bool isPicture) {
        const Key key{title, Kind::Background};
        // A picture that is no longer the selected one stays installed, but isn't applied.
        if (!isPicture || ThemeManage::shared().selectBackgroundName() != title)
            return end(key, isPicture);
        // Here the end is announced after the change. It counts as a success whatever the callback
        // is told, because the picture has been accepted by then.
        ThemeManage::shared().replaceBackgroundWithName(title, BackgroundType::Downloaded,
                                                        {lifetime_, [this, key](bool) { end(key, true); }});
    };
    DispatchQueue::global().async([title] { return BackgroundFiles::acceptDownloaded(title); },
                                  {lifetime_, saved});
}

void ThemeDownload::end(const Key &key, bool isInstalled) {
    // Taken out before anyone is told, so a listener that asks for the same title again starts
    // afresh. A second end for the same key finds nothing and stays silent.
    const auto ended = underWay_.extract(key);
    if (!ended)
        return;
    announceEnd(ended.mapped(), isInstalled);
    if (!isInstalled)
        foundationServices().showToast(Bundle::text("DownStateError"));
}
