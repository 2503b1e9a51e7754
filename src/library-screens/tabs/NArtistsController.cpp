/*
 * Fills the tables of artists and of albums, with one shared path for both. The reader fetches a
 * permanent list from the list manager, show() passes its data on and displays the count, and
 * cellForRow() dresses a cell and hands its image view to showPicture(), where the two kinds
 * differ. An artist's picture is looked up at once. An album's comes from the cover cache if it is
 * there, while a background read checks the files and updates the cache, the notes in hasCover_
 * and the row.
 */
#include "library-screens/tabs/NArtistsController.h"

#include "library-screens/ListKinds.h"
#include "library/lists/ListManager.h"
#include "pictures/ImageProcessing.h"
#include "pictures/PictureManager.h"
#include "pictures/PictureNotices.h"
#include "themes/ThemeManage.h"
#include "ui-kit/cells/ListCellLook.h"
#include "ui-kit/cells/TableCell.h"

namespace {

// Tries the album's representative song first and loads the album's songs only when that gives
// nothing. A null image means that no cover was found.
UIImage readAlbumCover(const ListTypeNormal &album) {
    auto pixels = MediaItem::artworkWithPersistentId(album.representativeItemPersistentID.value_or(0));
    if (const auto data =
            pixels.isNull() ? ListManager::sharedListManager().listDataOfMediaList(album) : nullptr) {
        const auto songs = data->mediaCollection();
        if (const auto song = std::ranges::find_if(songs, &MediaItem::embededPicExist); song != songs.end())
            pixels = (*song)->artwork();
    }
    return pixels.isNull() ? UIImage() : scaleImageToSize(UIImage(pixels, 2), {57, 57});
}

// Ends when the row shows another album, so that a quick scroll leaves no work behind.
struct AlbumCoverRequest {
    Lifetime wanted;
};

} // namespace

void PicturedListsController::viewDidLoad() {
    LetteredListController::viewDidLoad();
    tableView()->setRowHeight(65);
    // A reload runs showPicture() again for the rows on screen, which picks up the new thumbnails.
    thumbnails_ = Notices::ThumbnailUpdated.observe([this] { tableView()->reloadData(); });
}

LibraryListController::Reader PicturedListsController::reader() const {
    // Copies the list type instead of holding the controller, so the reader uses nothing of the
    // screen. It gives null when the list doesn't exist.
    return [type = lists_] {
        const auto lists = ListManager::sharedListManager().permanentListByPermanentListType(type);
        return lists ? ListManager::sharedListManager().listDataOfMediaList(*lists) : nullptr;
    };
}

bool PicturedListsController::isChangedBy(const LibraryChange &change) const {
    return change.mayBeChange & KListMayBeChangeSongs;
}

void PicturedListsController::show(const ListDataPtr &data) {
    LetteredListController::show(data);
    showCount(countKey_, entryCount());
}

CellPtr PicturedListsController::cellForRow(UITableView &table, IndexPath path) {
    const auto &list = *entryAt(path).list;
    const auto cell = table.dequeue<TableCell>(UITableViewCell::Subtitle);
    dressListCell(*cell, ListKinds::titleOf(list), list.description());
    showPicture(cell->imageView(), list);
    return cell;
}

void PicturedListsController::didSelect(UITableView &, IndexPath path) {
    openSongsOf(entryAt(path).list);
}

NArtistsController::NArtistsController()
    : PicturedListsController(PermanentList::AllArtist, "Number Of Artist") {}

void NArtistsController::showPicture(UIImageView &view, const ListTypeNormal &artist) {
    auto &thumbnails = PictureManager::sharedPictureManager().thumbnails();
    const auto picture = thumbnails.thumbnailForArtist(artist.listName);
    // The general default thumbnail gives way to the theme's own picture for artists.
    view.setImage(picture == thumbnails.defaultThumbnail()
                      ? currentTheme()->songListItemPanel().defaultArtist()
                      : picture);
}

NAlbumsController::NAlbumsController()
    : PicturedListsController(PermanentList::AllAlbum, "Number Of Album") {}

void NAlbumsController::show(const ListDataPtr &data) {
    // Emptied before the new data is shown, so that its rows look at the files again. The cached
    // covers stay and fill the rows meanwhile.
    hasCover_.clear();
    PicturedListsController::show(data);
}

void NAlbumsController::showPicture(UIImageView &view, const ListTypeNormal &album) {
    const auto key = "album " + QString::number(album.listid);
    auto &cache = PictureManager::sharedPictureManager().imageCaches().covers;
    const auto known = cache.find(key);
    view.setImage(known.isNull() ? currentTheme()->songListItemPanel().defaultAlbum() : known);
    // A new lifetime replaces the one of the row's former album, which makes requests for that
    // album expire. This has to come before the return below, or a late cover could land on a row
    // that needs no read itself.
    const Owner wanted = view.attached<AlbumCoverRequest>().wanted = {};
    // Skips the read only when the earlier result agrees with the cache. An album noted as having
    // a cover that is no longer cached gives true against false, and is read again.
    if (hasCover_.contains(album.listid) && hasCover_[album.listid] == !known.isNull())
        return;

    // Nothing at all stands for a request that was given up before its turn, and a null image for
    // an album without a cover.
    const auto read = [album, wanted] {
        return wanted.expired() ? std::nullopt : std::optional(readAlbumCover(album));
    };
    const auto deliver = [this, &view, &cache, wanted, key,
                          id = album.listid](const std::optional<UIImage> &cover) {
        if (!cover)
            return;
        cache.insert(key, *cover);
        // The cover is cached even for a row that has moved on. The view is held by reference, so
        // it may be touched only after this check.
        if (wanted.expired())
            return;
        hasCover_[id] = !cover->isNull();
        view.setImage(cover->isNull() ? currentTheme()->songListItemPanel().defaultAlbum() : *cover);
    };
    covers_.async(read, {weak(this), deliver});
}
