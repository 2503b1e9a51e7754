/*
 * Fills list records from the service's replies and from archives, and tells them apart by type
 * and id. The form given to parseFromData picks the keys to read; albums have a parse of their
 * own. Both fromArchive functions go through restored(), which reads what archiveFields wrote with
 * the generic parse, so those two must agree on their keys.
 */
#include "online/models/OnlineListInfoModel.h"

#include "online/ServiceAddress.h"
#include "platform/core/KeyedArchive.h"

namespace {

const bool Archived = KeyedArchive::addRecord<OnlineListInfoModel>(QStringLiteral("OnlineListInfoModel")) &&
                      KeyedArchive::addRecord<OnlineAlbumInfoModel, OnlineListInfoModel>(
                          QStringLiteral("OnlineAlbumInfoModel"));

// The archive's keys are those of the generic form and of a category together.
template <class List>
std::shared_ptr<List> restored(const ReplyEntry &fields) {
    const auto list = std::make_shared<List>();
    // The qualified call avoids the album's override, which looks for "_id" and "name", keys that
    // an archive doesn't have. SongList merely selects the generic form: the type comes from the
    // fields, so an album's 106 returns as 106.
    list->OnlineListInfoModel::parseFromData(fields, OnlineListType::SongList);
    // The generic form doesn't read the category, so it is fetched apart.
    list->category = fields.integer("category");
    return list;
}

} // namespace

// Fields that a form doesn't have keep their old values, so parse into a fresh record. Singers and
// radio entries take their type from the form, the others from the reply.
void OnlineListInfoModel::parseFromData(const ReplyEntry &data, int form) {
    switch (form) {
    case OnlineListType::Singer:
        list_id = data.integer("singer_id");
        title = data.name("singer_name");
        pic_url = data.webAddress("pic_url");
        type = form;
        return;
    case OnlineListType::RadioTag:
    case OnlineListType::RadioChannel: {
        // The two radio forms differ in three keys: a tag has tag_id, tag_name and tag_type_name
        // where a channel has songlist_id, songlist_name and details.
        const bool isTag = form == OnlineListType::RadioTag;
        list_id = data.integer(isTag ? "tag_id" : "songlist_id");
        title = data.name(isTag ? "tag_name" : "songlist_name");
        details = data.text(isTag ? "tag_type_name" : "details");
        pic_url = data.webAddress("pic_url_240_200");
        count = data.integer("quantity");
        type = form;
        return;
    }
    case OnlineListType::Category:
        category = data.integer("category");
        // A category leaves the switch for the common keys below, without the four fields of the
        // default form.
        break;
    default:
        details = data.text("details");
        time = data.text("time");
        count = data.integer("count");
        url = data.webAddress("url");
    }
    list_id = data.integer("id");
    title = data.name("title");
    pic_url = data.webAddress("pic_url");
    type = data.integer("type");
    style = data.integer("style");
}

// Built from the same two numbers that isEqual compares: type 2 with id 15 gives "2-15". The type
// is needed because lists of different types may share an id.
QString OnlineListInfoModel::identifier() const {
    return QStringLiteral("%1-%2").arg(type).arg(list_id);
}

bool OnlineListInfoModel::isEqual(const OnlineListInfoModel &other) const {
    return list_id == other.list_id && type == other.type;
}

// Accepts 0 to 9 and 100 to 106, including numbers without a name in OnlineListType such as 8 or
// 102. Negative types, 10 to 99 and those above 106 are refused.
bool OnlineListInfoModel::isTypeSupported() const {
    constexpr int LastOfTheService = 9;
    return (type >= 0 && type <= LastOfTheService) ||
           (type >= OnlineListType::Search && type <= OnlineListType::Album);
}

// A singer's picture is derived from the id, and pic_url isn't looked at.
QString OnlineListInfoModel::picurlForOnlineListHeaderView() const {
    return type == OnlineListType::Singer ? ServiceAddress::singerPicture(list_id).toString() : pic_url;
}

// Not virtual, so an album is written with these ten fields as well.
QVariantMap OnlineListInfoModel::archiveFields() const {
    return {{"id", list_id},  {"title", title},      {"details", details}, {"pic_url", pic_url},
            {"url", url},     {"type", type},        {"style", style},     {"time", time},
            {"count", count}, {"category", category}};
}

OnlineListPtr OnlineListInfoModel::fromArchive(const QVariantMap &fields) {
    return restored<OnlineListInfoModel>(fields);
}

// The type comes from the caller, since it isn't read from the reply. The pictures go to pic200
// and pic500, not to pic_url, which is why the album overrides the header's picture.
void OnlineAlbumInfoModel::parseFromData(const ReplyEntry &data, int listType) {
    list_id = data.integer("_id");
    title = data.name("name");
    singer_name = data.name("singer_name");
    time = data.text("publish_time");
    type = listType;
    details = data.text("desc");
    song_ids = data.text("song_ids");
    lang = data.text("lang");
    pic200 = data.webAddress("pic200");
    pic500 = data.webAddress("pic500");
}

std::shared_ptr<OnlineAlbumInfoModel> OnlineAlbumInfoModel::fromArchive(const QVariantMap &fields) {
    return restored<OnlineAlbumInfoModel>(fields);
}
