#pragma once

#include "foundation/network/ReplyEntry.h"

#include <memory>

class OnlineListInfoModel;
using OnlineListPtr = std::shared_ptr<OnlineListInfoModel>;

// What a list is. The service may send other numbers too.
namespace OnlineListType {
enum : int {
    SongList = 0,
    Singer = 2,
    WebPage = 3,
    RadioTag = 4,
    Plaza = 5,
    RadioChannel = 6,
    SubList = 7,
    Search = 100,
    Favourites = 101,
    Category = 103,
    CategoryIndex = 105,
    Album = 106,
};
} // namespace OnlineListType

// Anything of the online service that can be opened: a song list, a singer, a radio channel, a category.
// Holders share one record, which an archive holds as an OnlineListPtr.
class OnlineListInfoModel {
public:
    OnlineListInfoModel() = default;
    OnlineListInfoModel(const OnlineListInfoModel &) = default; // of an album too: the list alone
    virtual ~OnlineListInfoModel() = default;

    int list_id = 0;
    QString title;
    QString pic_url;
    QString url;
    QString details;
    int type = OnlineListType::SongList;
    int style = 0; // how the service wants it shown
    QString time;
    int count = 0; // of its songs
    int category = 0;

    // Singers, radio tags, radio channels and categories each come in a form of their own.
    virtual void parseFromData(const ReplyEntry &data, int form);

    [[nodiscard]] QString identifier() const; // "type-id"
    [[nodiscard]] bool isEqual(const OnlineListInfoModel &other) const;
    [[nodiscard]] bool isTypeSupported() const;
    [[nodiscard]] virtual QString picurlForOnlineListHeaderView() const;

    [[nodiscard]] QVariantMap archiveFields() const;
    [[nodiscard]] static OnlineListPtr fromArchive(const QVariantMap &fields);

protected:
    OnlineListInfoModel &operator=(const OnlineListInfoModel &) = default;
};

// An album that the search found: a list that is given by its songs' ids.
class OnlineAlbumInfoModel : public OnlineListInfoModel {
public:
    QString singer_name;
    QString song_ids; // joined by ","
    QString lang;
    QString pic200;
    QString pic500;

    void parseFromData(const ReplyEntry &data, int type) override;
    [[nodiscard]] QString picurlForOnlineListHeaderView() const override { return pic200; }

    // An archive keeps only what any list has.
    [[nodiscard]] static std::shared_ptr<OnlineAlbumInfoModel> fromArchive(const QVariantMap &fields);
};
