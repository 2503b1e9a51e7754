#pragma once

#include "library-screens/LetteredListController.h"
#include "platform/core/DispatchQueue.h"

enum class PermanentList;
class UIImageView;

// The artists or the albums of the library, each with a picture and the number of its songs.
class PicturedListsController : public LetteredListController {
public:
    void viewDidLoad() override;
    CellPtr cellForRow(UITableView &table, IndexPath path) override;
    void didSelect(UITableView &, IndexPath path) override;

protected:
    PicturedListsController(PermanentList lists, const char *countKey) : lists_(lists), countKey_(countKey) {}
    virtual void showPicture(UIImageView &view, const ListTypeNormal &list) = 0;

    Reader reader() const override;
    void show(const ListDataPtr &data) override;
    bool isChangedBy(const LibraryChange &change) const override;

private:
    PermanentList lists_;
    const char *countKey_;
    Observation thumbnails_;
};

class NArtistsController : public PicturedListsController {
public:
    NArtistsController();

protected:
    void showPicture(UIImageView &view, const ListTypeNormal &artist) override;
};

// An album's cover is read in the background, out of the first of its songs that has one.
class NAlbumsController : public PicturedListsController {
public:
    NAlbumsController();

protected:
    void showPicture(UIImageView &view, const ListTypeNormal &album) override;
    void show(const ListDataPtr &data) override;

private:
    DispatchQueue covers_ = DispatchQueue::serial("album covers");
    QHash<int, bool> hasCover_; // of the albums looked at since the list was read: their files may change
};
