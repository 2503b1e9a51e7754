/*
 * Shows one of the service's skin lists as a grid and acts on taps. After viewDidLoad has
 * subscribed to the download and delete notices, the subclass's loadList decides when
 * showCachedList fills skins_. What a cell shows is worked out in contentAt from the disk, the
 * settings and the downloader, so the notices only have to refresh the cells.
 */
#include "themes/screens/ServiceSkinsController.h"

#include "foundation/settings/NewMarkers.h"
#include "online/ServiceAddress.h"
#include "themes/ThemeUtil.h"
#include "themes/screens/SkinChanges.h"
#include "themes/service/ThemeDownload.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

bool isSkinInstalled(const QString &name) {
    return QFileInfo(ThemeUtil::skinPathWithFolderName(name, SkinType::Downloaded)).isDir();
}

} // namespace

void ServiceSkinsController::viewDidLoad() {
    ThemeGridController::viewDidLoad();
    // Without a service the screen ends here: it observes nothing, and skins_ stays empty.
    if (!ServiceAddress::isSet(Service::Skins))
        return setContentLoadState(*contentView(), LoadState::NoService);
    const auto refresh = [this] { refreshCells(); };
    for (const auto &notice :
         {Notices::SkinDownloadProgress, Notices::SkinDownloadComplete, Notices::SkinDownloadFail})
        observations_.push_back(notice.observe(refresh));
    observations_.push_back(Notices::kNotificationSkinDelete.observe(refresh));
    loadList();
}

void ServiceSkinsController::showCachedList() {
    skins_ = ThemeLists::offers(list_);
    reloadItems();
}

ThemeCollectCell::Content ServiceSkinsController::contentAt(IndexPath path) const {
    const auto &skin = skins_.at(path.row);
    // The size is offered only while the skin isn't installed, so it goes away at the refresh
    // after a download.
    return {.name = skin.name,
            .previewFile = ThemeUtil::skinPreviewPathWithFolderName(skin.name, SkinType::Downloaded),
            .previewUrl = skin.preview,
            .offer = isSkinInstalled(skin.name) ? std::nullopt : std::optional(skin.size),
            .progress = ThemeDownload::shared().progressOf(skin.name, ThemeDownload::Kind::Skin),
            .isInUse = ThemeSettings::skin() == SkinChoice{skin.name, SkinType::Downloaded}};
}

void ServiceSkinsController::choose(IndexPath path) {
    const auto skin = skins_.at(path.row);
    if (isSkinInstalled(skin.name))
        return applySkin({skin.name, SkinType::Downloaded});
    // A download under way is left alone, so a second tap doesn't request it again.
    if (contentAt(path).progress)
        return;
    ThemeDownload::shared().setThemeWithDownload({skin.name, skin.download.toString(QUrl::FullyEncoded)});
    refreshCells();
}

void ThemeRecommendController::loadList() {
    showCachedList();
    // The check at start-up may end after the screen has opened.
    observations_.push_back(Notices::NewMarkers.observe([this](NewMarker marker) {
        // Other markers share this notice and don't concern the list.
        if (marker == NewMarker::Skins)
            showCachedList();
    }));
}

void ThemeRecommendController::viewDidAppear(bool animated) {
    ServiceSkinsController::viewDidAppear(animated);
    offerToGoOnline();
}

void ThemeRankController::loadList() {
    if (!ServiceAddress::mayBeAsked(Service::Skins))
        return;
    setContentLoadState(*contentView(), LoadState::Loading);
    // The screen may be closed before the answer comes, so the callback goes with a weak reference
    // to it.
    request_.check(ThemeList::PopularSkins, {weak(this), [this] {
                                                 setContentLoadState(*contentView(), LoadState::Loaded);
                                                 showCachedList();
                                             }});
}
