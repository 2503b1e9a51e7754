/*
 * Lists the skins found on the device and lets the user apply or delete them, with a bar at the
 * bottom that opens the backgrounds. scanSkins rebuilds skins_ and reloads the grid, at the start
 * and after a download; after a deletion the cell shrinks away first. The bar is built once, and
 * showBackgroundBar fills it again when the theme, the background or the markers for new things
 * change.
 */
#include "themes/screens/ThemeMineController.h"

#include "foundation/settings/NewMarkers.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "themes/ThemeManage.h"
#include "themes/ThemeUtil.h"
#include "themes/screens/SkinChanges.h"
#include "themes/screens/ThemeBackgroundController.h"
#include "themes/service/ThemeDownload.h"
#include "themes/service/ThemeLists.h"

namespace {

constexpr double BackgroundBarHeight = 50;

// Used both for the delete mark and again just before deleting, so that the two follow one rule.
bool canSkinBeDeleted(const SkinChoice &skin) {
    return skin.type != SkinType::BuiltIn && skin != ThemeSettings::skin();
}

} // namespace

void ThemeMineController::viewDidLoad() {
    ThemeGridController::viewDidLoad();
    // Has to come before the observers below, which use the bar's views.
    addBackgroundBar();
    scanSkins();
    observations_.push_back(Notices::SkinDownloadComplete.observe([this] { scanSkins(); }));
    observations_.push_back(Notices::kNotificationSkinDelete.observe([this](const QString &folderName) {
        // The notice brings only a folder name, so the row is looked up in the list as it was
        // before the deletion; scanSkins replaces that list after the animation.
        const auto gone =
            std::ranges::find(skins_, SkinChoice{folderName, SkinType::Downloaded}, &ThemeSkinInfo::folder);
        dropCell(
            {0, static_cast<int>(gone - skins_.begin())}, [this] { scanSkins(); });
    }));
    const auto showBar = [this] { showBackgroundBar(); };
    observations_.push_back(Notices::kNotificationBackgroundChanged.observe(showBar));
    observations_.push_back(Notices::NewMarkers.observe(showBar));
    observations_.push_back(Notices::ReadNewMarker.observe(showBar));
}

// Built-in skins go first. Within each group the order is that of the folder names, the keys of
// the map, and not of the names shown.
void ThemeMineController::scanSkins() {
    skins_.clear();
    const auto add = [this](const QMap<QString, QString> &names, SkinType type) {
        for (auto skin = names.begin(); skin != names.end(); ++skin)
            skins_.append({{skin.key(), type}, skin.value()});
    };
    add(ThemeUtil::permanentSkinFoldersAndNames(), SkinType::BuiltIn);
    add(ThemeUtil::customSkinFoldersAndNames(), SkinType::Downloaded);
    reloadItems();
}

ThemeCollectCell::Content ThemeMineController::contentAt(IndexPath path) const {
    const auto &skin = skins_.at(path.row);
    return {.name = skin.skinName,
            .previewFile = ThemeUtil::skinPreviewPathWithFolderName(skin.folder.name, skin.folder.type),
            .isInUse = skin.folder == ThemeSettings::skin(),
            .isDeletable = canSkinBeDeleted(skin.folder)};
}

void ThemeMineController::choose(IndexPath path) {
    applySkin(skins_.at(path.row).folder);
}

bool ThemeMineController::hasDeletableItem() const {
    return std::ranges::any_of(skins_, canSkinBeDeleted, &ThemeSkinInfo::folder);
}

// The folder is copied, since skins_ may be rebuilt before the answer comes, and it is checked
// again in case the skin has been put to use meanwhile. The grid is not touched here: the cell
// goes when kNotificationSkinDelete arrives.
void ThemeMineController::onDeleteClick(IndexPath path) {
    const auto &skin = skins_.at(path.row);
    confirmDeletion(Bundle::text("Theme Delete Skin") + skin.skinName, [folder = skin.folder] {
        if (canSkinBeDeleted(folder))
            deleteSkin(folder.name);
    });
}

void ThemeMineController::addBackgroundBar() {
    // A provisional width to place the children by; setNeedSetContentInset sets the real one.
    constexpr double Width = 320;
    backgroundBar_ = contentView()->add<UIButton>({0, 0, Width, BackgroundBarHeight});
    backgroundBar_->addTarget(weak(this), [this](UIControl &) { push(make<ThemeBackgroundController>()); });
    backgroundTitle_ = backgroundBar_->add<UILabel>({12, 10, 150, 30}, systemFont(16), colors().text,
                                                    Alignment::Left, Bundle::text("Theme Set Background"));
    // The frames count from the bar's right edge, so -64 becomes 320 - 64 = 256. The flexible left
    // margin keeps that distance to the right edge when the bar gets wider.
    const auto addAtRight = [this](const QRectF &frame, const UIImage &image) {
        const auto picture = backgroundBar_->add<UIImageView>(frame.translated(Width, 0), image);
        picture->setAutoresizing(Flexible::LeftMargin);
        return picture;
    };
    backgroundThumbnail_ = addAtRight({-64, 8, 34, 34}, {});
    backgroundThumbnail_->setContentMode(ContentMode::Fill);
    backgroundThumbnail_->setClipsToBounds(true);
    backgroundThumbnail_->setCornerRadius(4);
    backgroundThumbnail_->setBorder(0.5, QColor(128, 128, 128, 90));
    backgroundNewsPoint_ = addAtRight({-35, 5, 8, 8}, UIImage::named("theme_newsPoint.png"));
    addAtRight({-27, 9, 23, 32}, UIImage::named("theme_arrow.png"));
    showBackgroundBar();
    // Earlier calls returned without a bar to place, so it is asked for again now that there is
    // one.
    setNeedSetContentInset();
}

// Takes the colours from the theme's play bar panel and falls back on the general ones where the
// theme gives no valid colour.
void ThemeMineController::showBackgroundBar() {
    const auto theme = currentTheme();
    const auto &panel = theme->playBarPanel();
    const auto ground = panel.backgroundColor().normalColor;
    const auto text = panel.titleTextColor().normalColor;
    backgroundBar_->setBackgroundImage(panel.backgroundImage());
    backgroundBar_->setBackground(ground.isValid() ? ground : colors().raisedGround);
    backgroundTitle_->setTextColor(text.isValid() ? text : colors().text);
    backgroundThumbnail_->setImage(ThemeManage::shared().backgroundImage());
    // The point shows only while the marker is unread and the service has backgrounds to offer.
    backgroundNewsPoint_->setHidden(isMarkerRead(NewMarker::Backgrounds) ||
                                    ThemeLists::offers(ThemeList::Backgrounds).isEmpty());
}

void ThemeMineController::reloadViewWhenThemeChanged() {
    ThemeGridController::reloadViewWhenThemeChanged();
    showBackgroundBar();
}

// Can run before viewDidLoad has made the bar, hence the check. Afterwards the bar takes the
// lowest 50 of the free area, and the grid is kept clear of the same height on top of the usual
// insets, so that its last row can scroll out from behind the bar.
void ThemeMineController::setNeedSetContentInset() {
    ThemeGridController::setNeedSetContentInset();
    if (!backgroundBar_)
        return;
    const auto free = freeArea();
    backgroundBar_->setFrame(
        {free.left(), free.bottom() - BackgroundBarHeight, free.width(), BackgroundBarHeight});
    keepClear(*collectionView(), barInsets() + QMarginsF(0, 0, 0, BackgroundBarHeight));
}
