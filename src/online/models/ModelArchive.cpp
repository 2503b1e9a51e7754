/*
 * Puts the online models into values that a KeyedArchive can hold, and takes them out again. A
 * plain model is copied into a Record, whose archiveFields and fromArchive lead to the fieldsOf
 * and restore overloads; restore builds on the parseFromData that also reads replies. An
 * OnlineListPtr goes in as it is, because the list classes are records themselves. Keys written by
 * fieldsOf and keys read by restore must therefore change together.
 */
#include "online/models/ModelArchive.h"

#include "library/records/OnlineMusicInfoModel.h"
#include "online/models/MVItemModel.h"
#include "online/models/OnlineHotwordsModel.h"
#include "online/models/SplashItemModel.h"
#include "platform/core/KeyedArchive.h"

namespace {

using File = OnlineMusicUrlInfoModel;

QVariantMap fieldsOf(const File &file) {
    return {{"duration", file.duration}, {"type_description", file.repliedLabel},
            {"bitrate", file.bitrate},   {"format", file.format},
            {"type", file.type},         {"url", file.url},
            {"size", file.size}};
}

// The three lists are stored as lists of records, one per entry. Those of mv_list are
// OnlineMusicUrlInfoModel records too, not MVItemModel ones, and restore asks for them as such.
QVariantMap fieldsOf(const OnlineMusicInfoModel &song) {
    return {{"song_id", song.song_id},
            {"song_name", song.song_name},
            {"pick_count", song.pick_count},
            {"singer_name", song.singer_name},
            {"publish", song.publish},
            {"album_name", song.album_name},
            {"singer_id", song.singer_id},
            {"url_info", ModelArchive::records(song.url_info)},
            {"mv_list", ModelArchive::records(song.mv_list)},
            {"audition_list", ModelArchive::records(song.audition_list)}};
}

// The generic restore has just parseFromData to go by, so a key renamed here alone, say "singer",
// would leave its field unfilled on reading.
QVariantMap fieldsOf(const MVItemModel &video) {
    return {{"id", video.item_id},      {"mv_name", video.mv_name}, {"singer", video.singer},
            {"pic_url", video.pic_url}, {"url_low", video.url_low}, {"url_high", video.url_high}};
}

QVariantMap fieldsOf(const OnlineHotwordsModel &hot) {
    return {{"word", hot.word}, {"pic", hot.pic}};
}

// The sound goes under "audio", as in a reply, but the picture keys lack the reply's "ios_"
// prefix, so restore has to read these three itself.
QVariantMap fieldsOf(const SplashItemModel &item) {
    return {{"date", item.date},
            {"large_pic_url", item.large_pic_url},
            {"middle_pic_url", item.middle_pic_url},
            {"small_pic_url", item.small_pic_url},
            {"audio", item.audio_url},
            {"label", item.label}};
}

// An archive's keys are those of the replies, but for what the two below add.
template <class Model>
void restore(Model &model, const ReplyEntry &fields) {
    model.parseFromData(fields);
}

// As a plain function this wins over the template for songs. The parse comes first, so that the
// archive's own values have the last word in the four fields below.
void restore(OnlineMusicInfoModel &song, const ReplyEntry &fields) {
    song.parseFromData(fields);
    song.publish = fields.text("publish");
    song.url_info = ModelArchive::models<File>(fields.value("url_info"));
    song.mv_list = ModelArchive::models<File>(fields.value("mv_list"));
    song.audition_list = ModelArchive::models<File>(fields.value("audition_list"));
}

// The parse looks for the "ios_" keys, which an archive doesn't have; the lines after it fill the
// pictures and must stay behind it.
void restore(SplashItemModel &item, const ReplyEntry &fields) {
    item.parseFromData(fields);
    item.large_pic_url = fields.webAddress("large_pic_url");
    item.middle_pic_url = fields.webAddress("middle_pic_url");
    item.small_pic_url = fields.webAddress("small_pic_url");
}

// Gives a plain model the two functions that an archive's record needs. The overloads of fieldsOf
// and restore must stand above it: a restore for one model that was declared further down would be
// passed over in silence for the generic one.
template <class Model>
struct Record {
    Model model;

    QVariantMap archiveFields() const { return fieldsOf(model); }
    static std::shared_ptr<Record> fromArchive(const QVariantMap &fields) {
        const auto record = std::make_shared<Record>();
        restore(record->model, ReplyEntry(fields));
        return record;
    }
};

// Registers the classes while the program's statics are set up. The chain stops at the first
// addRecord that returns false, and the classes after it would then be left out.
const bool Archived =
    KeyedArchive::addRecord<Record<OnlineMusicInfoModel>>(QStringLiteral("OnlineMusicInfoModel")) &&
    KeyedArchive::addRecord<Record<File>>(QStringLiteral("OnlineMusicUrlInfoModel")) &&
    KeyedArchive::addRecord<Record<MVItemModel>>(QStringLiteral("MVItemModel")) &&
    KeyedArchive::addRecord<Record<OnlineHotwordsModel>>(QStringLiteral("OnlineHotwordsModel")) &&
    KeyedArchive::addRecord<Record<SplashItemModel>>(QStringLiteral("SplashItemModel"));

// Whoever links this file gets the lists' entries of the archive's table with it.
[[gnu::used]] constexpr auto Lists = &OnlineListInfoModel::fromArchive;

} // namespace

// A list is shared with its other holders, so later changes to it show in the value. The other
// models are copied, and changes to the original don't reach the record.
template <class Model>
QVariant ModelArchive::record(const Model &model) {
    if constexpr (std::is_same_v<Model, OnlineListPtr>)
        return QVariant::fromValue(model);
    else
        return QVariant::fromValue(std::make_shared<Record<Model>>(Record<Model>{model}));
}

// A value of another class yields a null pointer here and so no model, which lets models() skip
// it: from a video and a song, models<MVItemModel> returns the video alone. A null OnlineListPtr
// is dropped in the same way.
template <class Model>
std::optional<Model> ModelArchive::model(const QVariant &record) {
    if constexpr (std::is_same_v<Model, OnlineListPtr>) {
        if (const auto list = record.value<OnlineListPtr>())
            return list;
    } else if (const auto held = record.value<std::shared_ptr<Record<Model>>>()) {
        return held->model;
    }
    return std::nullopt;
}

// The two templates are defined in this file, so callers can link just the six models named here.
// A further one needs a fieldsOf, a place in Archived, a line in both groups below and, where its
// keys differ from the reply's, a restore.
template QVariant ModelArchive::record(const OnlineMusicInfoModel &);
template QVariant ModelArchive::record(const File &);
template QVariant ModelArchive::record(const MVItemModel &);
template QVariant ModelArchive::record(const OnlineHotwordsModel &);
template QVariant ModelArchive::record(const SplashItemModel &);
template QVariant ModelArchive::record(const OnlineListPtr &);
// The argument is the same for all six, so the return type picks the model.
template std::optional<OnlineMusicInfoModel> ModelArchive::model(const QVariant &);
template std::optional<File> ModelArchive::model(const QVariant &);
template std::optional<MVItemModel> ModelArchive::model(const QVariant &);
template std::optional<OnlineHotwordsModel> ModelArchive::model(const QVariant &);
template std::optional<SplashItemModel> ModelArchive::model(const QVariant &);
template std::optional<OnlineListPtr> ModelArchive::model(const QVariant &);
