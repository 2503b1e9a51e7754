/*
 * Fills an online song from a reply, converts it from a player record and to a dictionary, and
 * picks one of its files by quality, bit rate or network. Replies add to the file lists, and the
 * choices then read them. Most choices by quality go through bestFile(), which differs for them
 * just in its bounds. The pointers handed out lead into the lists, so they hold until the list is
 * changed or destroyed.
 */
#include "library/records/OnlineMusicInfoModel.h"

#include "library/records/MediaItem.h"

#include <algorithm>

namespace {

using Files = QList<OnlineMusicUrlInfoModel>;

// The upper bound when no file at or below the wanted type exists.
constexpr int HighestType = 5;
constexpr int HighestLossyBitrate = 320;

// The last file of the highest type within these bounds.
const OnlineMusicUrlInfoModel *bestFile(const Files &files, int lowest, int highest) {
    const OnlineMusicUrlInfoModel *best = nullptr;
    // The comparison with >= lets a later file replace an earlier one of the same type. Bounds
    // that cross, such as 1 and 0, match nothing and give null.
    for (const auto &file : files)
        if (file.type >= lowest && file.type <= highest && (!best || file.type >= best->type))
            best = &file;
    return best;
}

void appendFiles(Files &files, const QList<ReplyEntry> &entries) {
    // Each entry is first added with its defaults and then filled in place, so parsing a second
    // reply lengthens the list.
    for (const auto &entry : entries)
        files.emplaceBack().parseFromData(entry);
}

QVariantList dictionariesOf(const Files &files) {
    QVariantList dictionaries;
    for (const auto &file : files)
        dictionaries.append(file.toDictionary().toVariantMap());
    return dictionaries;
}

} // namespace

OnlineMusicInfoModel OnlineMusicInfoModel::withSongId(int id) {
    OnlineMusicInfoModel song;
    song.song_id = id;
    return song;
}

std::optional<OnlineMusicInfoModel>
OnlineMusicInfoModel::onlineMusicInfoWithMediaItem(const MediaItem &item) {
    if (!item.isMusicFromNetwork())
        return std::nullopt;
    // The pick count, album and singer id are not taken over and keep their defaults.
    auto song = withSongId(item.onlineSongId());
    song.song_name = item.title();
    song.singer_name = item.artist();
    song.mv_list = item.MVURLLists();
    song.url_info = item.downloadingURLLists();
    song.audition_list = item.auditionURLLists();
    return song;
}

void OnlineMusicInfoModel::parseFromData(const ReplyEntry &data) {
    // An empty reply leaves the song as it was; any other overwrites the plain fields.
    if (data.values().isEmpty())
        return;
    song_id = data.integer("song_id");
    song_name = data.name("song_name");
    pick_count = data.integer("pick_count");
    singer_name = data.name("singer_name");
    album_name = data.name("album_name");
    singer_id = data.integer("singer_id");
    appendFiles(url_info, data.entries("url_list"));
    // These go behind url_list in the same list, so at equal type they win in bestFile(), and the
    // search by bit rate meets them first.
    appendFiles(url_info, data.entries("ll_list"));
    appendFiles(mv_list, data.entries("mv_list"));
    appendFiles(audition_list, data.entries("audition_list"));
}

QVariantMap OnlineMusicInfoModel::toDictionary() const {
    return {{"timestamp", 0},
            {"song_id", song_id},
            {"song_name", song_name},
            {"pick_count", pick_count},
            {"singer_name", singer_name},
            {"singer_id", singer_id},
            {"url_list", dictionariesOf(url_info)},
            {"mv_list", dictionariesOf(mv_list)},
            {"audition_list", dictionariesOf(audition_list)}};
}

const OnlineMusicUrlInfoModel *OnlineMusicInfoModel::getUrlInfoByQualityType(int type) const {
    if (type < 0)
        return nullptr;
    // With types 1, 3 and 5 on offer, wanted 4 gives 3. Wanted 0 finds nothing at or below it, so
    // the second search gives 5.
    const auto *nearest = bestFile(url_info, 0, type);
    return nearest ? nearest : bestFile(url_info, 0, HighestType);
}

QString OnlineMusicInfoModel::getUrlByQualityType(int type) const {
    const auto *file = getUrlInfoByQualityType(type);
    return file ? file->url : QString();
}

const OnlineMusicUrlInfoModel *OnlineMusicInfoModel::getUrlInfoByBitrate(int bitrate) const {
    // The search runs from the back, so the last match wins even if an earlier file has a higher
    // rate.
    const auto found = std::find_if(url_info.rbegin(), url_info.rend(), [&](const auto &file) {
        return file.bitrate <= bitrate || bitrate > HighestLossyBitrate;
    });
    return found == url_info.rend() ? nullptr : &*found;
}

QString OnlineMusicInfoModel::getUrlByNetworkType(int network) const {
    // Other network values give an empty address. The second search below looks for a type that
    // was just found in the same list, so it has a match to dereference.
    const auto *best = network == 0 || network == 1 ? bestFile(url_info, 0, network + 1) : nullptr;
    // Here the first of its quality wins.
    return best ? std::ranges::find(url_info, best->type, &OnlineMusicUrlInfoModel::type)->url : QString();
}

int OnlineMusicInfoModel::getMaxBitrate() const {
    // Stays 0 when there are no downloads.
    int highest = 0;
    for (const auto &info : url_info)
        highest = std::max(highest, info.bitrate);
    return highest;
}

const OnlineMusicUrlInfoModel *OnlineMusicInfoModel::getUrlInfoFromArray(const Files &files, int type) {
    // The lower bound of 1 keeps files of type 0 out, and there is no way upwards: with types 4
    // and 5 on offer, wanted 3 gives null.
    return bestFile(files, 1, type);
}
