/*
 * Lists the backgrounds, applies or downloads the tapped one, deletes files, and turns a photo
 * from the album into a background. The list pictures_ is built from the service's offers and then
 * from the files on disk, and contentAt works out the state of a cell afresh from the disk, the
 * settings and the running downloads. Notices about downloads and about the background in use
 * therefore only need the visible cells refreshed, while added or removed files need listPictures.
 * A photo goes from pickPhoto through the preview to saveImg, which stores it off the calling
 * thread, applies it and then shows it in the grid.
 */
#include "themes/screens/ThemeBackgroundController.h"

#include "foundation/settings/NewMarkers.h"
#include "foundation/statistics/collectors/MyHomeStatCollector.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controllers/UIImagePicker.h"
#include "themes/ThemeManage.h"
#include "themes/ThemeUtil.h"
#include "themes/screens/ThemeBackHeadView.h"
#include "themes/screens/ThemeBackPreviewController.h"
#include "themes/service/BackgroundFiles.h"
#include "themes/service/ThemeDownload.h"
#include "themes/service/ThemeLists.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

// A free function without a controller, so that saveImg can still call it after the screen is
// gone.
void applyBackground(const BackgroundChoice &picture) {
    ThemeManage::shared().replaceBackgroundWithName(
        picture.name, picture.type,
        [](bool applied) {
            if (!applied)
                RaToast::showWithText(Bundle::text("Theme Background Refused"));
        });
}

} // namespace

bool ThemeBackgroundController::ThemeBackCollectInfo::isExist() const {
    // Looks for the full picture; a preview alone does not count.
    return QFileInfo::exists(ThemeUtil::backgroundPathWithName(file.name, file.type));
}

void ThemeBackgroundController::viewDidLoad() {
    ThemeGridController::viewDidLoad();
    listPictures();
    // A download changes the state of a picture that is already listed as an offer, so the list
    // itself can stay as it is.
    const auto refresh = [this] { refreshCells(); };
    for (const auto &notice : {Notices::BackgroundDownloadProgress, Notices::BackgroundDownloadComplete,
                               Notices::BackgroundDownloadFail})
        observations_.push_back(notice.observe(refresh));
    observations_.push_back(Notices::kNotificationBackgroundChanged.observe(refresh));
}

void ThemeBackgroundController::viewDidAppear(bool animated) {
    ThemeGridController::viewDidAppear(animated);
    markAsRead(NewMarker::Backgrounds);
    offerToGoOnline();
}

// The base class only refreshes cells, but the titles get their colour in supplementary, which
// takes a reload.
void ThemeBackgroundController::reloadViewWhenThemeChanged() {
    ThemeGridController::reloadViewWhenThemeChanged();
    reloadItems(); // for the colour of the titles
}

NavigationItemPtr ThemeBackgroundController::navigationBarDescription() {
    return editableNavigationDescription(Bundle::text("Theme Set Background"));
}

// Offers must come first: scanDir skips files already listed, so a downloaded offer keeps its
// addresses and appears once. Scanned first, the same picture would appear a second time as an
// offer.
void ThemeBackgroundController::listPictures() {
    pictures_.clear();
    for (const auto &offer : ThemeLists::offers(ThemeList::Backgrounds))
        pictures_.append({{offer.name, BackgroundType::Downloaded}, offer.preview, offer.download});
    scanDir(BackgroundType::Downloaded);
    scanDir(BackgroundType::Photo);
    reloadItems();
}

// Appends the type's files in order of name. The comparison takes in the type as well, so a photo
// and a downloaded picture are separate entries even under the same name. A folder that does not
// exist adds nothing.
void ThemeBackgroundController::scanDir(BackgroundType type) {
    const QDir folder(ThemeUtil::backgroundPathWithType(type));
    for (const auto &name : folder.entryList({"*.jpg", "*.png"}, QDir::Files, QDir::Name))
        if (const BackgroundChoice file{name, type};
            std::ranges::count(pictures_, file, &ThemeBackCollectInfo::file) == 0)
            pictures_.append({file});
}

// Photos has no cells; its header, the album button, is all it shows.
int ThemeBackgroundController::numberOfItems(UICollectionView &, int section) {
    return section == Pictures ? static_cast<int>(pictures_.size()) : section == OfSkin ? 1 : 0;
}

QSizeF ThemeBackgroundController::sizeForHeader(UICollectionView &grid, int section) {
    // Without pictures the header gets no size, so that no title stands above an empty group.
    if (section == Pictures && pictures_.isEmpty())
        return {};
    return {grid.bounds().width(),
            section == Photos ? ThemeBackHeadView::Height : ThemeBackTitleView::Height};
}

QMarginsF ThemeBackgroundController::insetForSection(UICollectionView &grid, int section) {
    return section == Photos ? QMarginsF() : ThemeGridController::insetForSection(grid, section);
}

ItemPtr ThemeBackgroundController::supplementary(UICollectionView &grid, ElementKind, IndexPath path) {
    if (path.section == Photos)
        return grid.dequeue<ThemeBackHeadView>(Deferred<>(weak(this), [this] { pickPhoto(); }));
    const auto title = grid.dequeue<ThemeBackTitleView>();
    title->show(Bundle::text(path.section == OfSkin ? "Theme Default Background" : "Theme Background"),
                colors().secondaryText);
    return title;
}

// The skin's own background has no addresses, so contentAt never finds an offer or progress for
// it.
ThemeBackgroundController::ThemeBackCollectInfo ThemeBackgroundController::itemAt(IndexPath path) const {
    return path.section == OfSkin ? ThemeBackCollectInfo{ThemeSettings::backgroundOfSkin()}
                                  : pictures_.at(path.row);
}

// An offer is a picture with a download address whose file is not on disk. It names its preview
// file even if that is missing, which makes the cell fall back to previewUrl. A picture on disk
// without a preview file shows the full picture instead: a stored photo with no preview has no
// address to load one from.
ThemeCollectCell::Content ThemeBackgroundController::contentAt(IndexPath path) const {
    const auto item = itemAt(path);
    const auto &file = item.file;
    const auto preview = ThemeUtil::backgroundPreviewPathWithName(file.name, file.type);
    const bool isOffered = !item.download.isEmpty() && !item.isExist();
    return {.previewFile = isOffered || QFileInfo::exists(preview)
                               ? preview
                               : ThemeUtil::backgroundPathWithName(file.name, file.type),
            .previewUrl = item.preview,
            .offer = isOffered ? std::optional(Bundle::text("Background Download")) : std::nullopt,
            .progress = item.download.isEmpty()
                            ? std::nullopt
                            : ThemeDownload::shared().progressOf(file.name, ThemeDownload::Kind::Background),
            .isInUse = file == ThemeSettings::background(),
            .isDeletable = path.section == Pictures && item.isCanBeDeleted()};
}

// A picture in use or on its way is left alone. One without an offer is applied at once; an offer
// starts its download.
void ThemeBackgroundController::choose(IndexPath path) {
    const auto item = itemAt(path);
    const auto content = contentAt(path);
    if (content.isInUse || content.progress)
        return;
    if (!content.offer)
        return applyBackground(item.file);
    ThemeDownload::shared().setThemeWithDownload(
        {item.file.name, item.download.toString(QUrl::FullyEncoded), ThemeDownload::Kind::Background});
    // Reads the progress for the visible cells now, without waiting for the first notice.
    refreshCells();
}

bool ThemeBackgroundController::hasDeletableItem() const {
    return std::ranges::any_of(pictures_, &ThemeBackCollectInfo::isCanBeDeleted);
}

// The item is copied into the answer's callback, because the list may be rebuilt while the
// question is open and the path may then point at another picture.
void ThemeBackgroundController::onDeleteClick(IndexPath path) {
    confirmDeletion(
        Bundle::text("Theme Delete Background"),
        [this, item = itemAt(path)] {
            // Checked again, as the picture may have come into use since the question was asked.
            // In that case the file stays and the cells are only refreshed below.
            if (item.isCanBeDeleted() && !BackgroundFiles::remove(item.file.name, item.file.type))
                RaToast::showWithText(Bundle::text("Theme Delete Failed"));
            // One of the service's stays, to be downloaded again.
            if (item.isExist() || !item.download.isEmpty())
                return refreshCells();
            // Looks up the row again, since the one that was tapped may be out of date.
            const auto gone = std::ranges::find(pictures_, item.file, &ThemeBackCollectInfo::file);
            dropCell(
                {Pictures, static_cast<int>(gone - pictures_.begin())}, [this] { listPictures(); });
        });
}

// No photo at all ends the matter silently, while a null image gets a message. Any other photo is
// copied into the callback, which runs saveImg once the preview is confirmed.
void ThemeBackgroundController::pickPhoto() {
    const auto picked = [this](const std::optional<UIImage> &photo) {
        if (photo && photo->isNull())
            RaToast::showWithText(Bundle::text("Theme Background Refused"));
        else if (photo)
            push(make<ThemeBackPreviewController>(
                *photo, Deferred<>(weak(this), [this, photo] { saveImg(*photo); })));
    };
    UIImagePicker::pick({weak(this), picked});
}

void ThemeBackgroundController::saveImg(const UIImage &photo) {
    MyHomeStatCollector::replaceBackgroundWithPhotoFromLibrary();
    RaToast::sharedInstance().showWaitAnim(Bundle::text("Applying"));
    // Tied to the screen, unlike the storing and applying: if the screen is gone, only this last
    // step falls away.
    const Deferred<> showPhoto{weak(this), [this] { showNewPhoto(); }};
    // The photo becomes the background even when the screen has been closed meanwhile.
    const auto stored = [showPhoto](const QString &name) {
        // Comes before the check of the name, so that the waiting animation also ends when storing
        // has failed, which a null name reports.
        RaToast::sharedInstance().hideWaitAnim();
        if (name.isNull()) {
            RaToast::showWithText(Bundle::text("Theme Photo Not Stored"));
            return;
        }
        applyBackground({name, BackgroundType::Photo});
        showPhoto();
    };
    // The display size is read here, when the lambda is made, and not on the background queue.
    DispatchQueue::global().async(
        [photo, display = Screen::displayPixels()] {
            return BackgroundFiles::storePhoto(photo.pixels(), display);
        },
        {Unowned, stored});
}

// Photos are listed after everything else and by name, so the last row is the photo whose name
// sorts last.
void ThemeBackgroundController::showNewPhoto() {
    listPictures();
    const IndexPath last{Pictures, static_cast<int>(pictures_.size()) - 1};
    collectionView()->scrollToItem(last, ScrollPosition::Bottom, false);
    // Lays out the reloaded and scrolled grid now; otherwise the cell might not exist yet and
    // cellAt would give null, leaving nothing to zoom.
    collectionView()->layoutIfNeeded();
    if (const auto cell = cellAt(last))
        cell->zoomIn();
}
