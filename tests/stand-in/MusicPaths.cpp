// The music service: its configuration, lists, radio, search and the songs' files.
#include "stand-in/MusicPaths.h"
#include "stand-in/Catalogue.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"

namespace stand_in {
namespace {

// The page size that paged() cuts by and that pageOf() expects requests to name.
constexpr int PageSize = 50;
constexpr int PlazaVersion = 7;
constexpr int SplashVersion = 3;
constexpr QSize RadioPicture(240, 200);
// Used by enciphered() and passed on in hex as "online.key", so that both sides have the same key.
const QByteArray ConfigurationKey = "stand-in";

// Cuts one page out of all entries; pages count from 1. The totals are given twice, at the top
// level and within "extra", and replace values of the same name from the caller.
Answer paged(const QVariantList &entries, int page, QVariantMap extra = {}, QVariantMap more = {}) {
    // Rounds up: 70 entries make (70 + 49) / 50 = 2 pages, the second with 20. No entries make 0
    // pages.
    const auto pages = (entries.size() + PageSize - 1) / PageSize;
    extra.insert({{"all_page", pages}, {"curr_page", page}, {"all_count", entries.size()}});
    more.insert({{"extra", extra}, {"count", entries.size()}, {"all_page", pages}});
    // A page below 1 gives no entries but the same totals; so does one past the end.
    return success(page > 0 ? entries.mid((page - 1) * qsizetype(PageSize), PageSize) : QVariantList(), more);
}

int pageOf(Call &call) {
    call.expect("size", QString::number(PageSize));
    return call.integer("page");
}

// Every word must occur in one of the names, though not all in the same: "mara train" finds "Slow
// Train to Marrow Bay" by Mara Quillon. The names are joined by line breaks so that a word can't
// match across the border of two. An empty word matches everything, so an empty search finds all.
bool matches(const QString &words, const QStringList &names) {
    return std::ranges::all_of(
        words.split(' '),
        [&](const QString &word) { return names.join('\n').contains(word, Qt::CaseInsensitive); });
}

template <class Wanted>
QList<Song> songsWhere(Wanted wanted) {
    // Works on a copy, which leaves the catalogue whole and its order unchanged.
    QList<Song> found = songs();
    found.removeIf(std::not_fn(wanted));
    return found;
}

template <class Wanted>
QVariantList singersWhere(const Call &call, Wanted wanted) {
    QVariantList entries;
    for (const Singer &singer : singers())
        if (wanted(singer))
            entries.append(QVariantMap{{"singer_id", singer.id},
                                       {"singer_name", singer.name},
                                       {"pic_url", call.url(portraitPath(singer.id))}});
    return entries;
}

Answer plaza(Call &call) {
    // The first three pieces are the empty one, "new" and "plaza". What remains is "newest/50", or
    // version, page and size as in "7/2/50".
    const QStringList parts = call.path.split('/').mid(3);
    const bool newest = parts == QStringList{"newest", "50"};
    if (!newest && (parts.size() != 3 || parts[2] != "50"))
        call.complain("neither the newest nor a version's page");
    // value() gives an empty text for a missing part, which counts as version 0 and is refused.
    if (!newest && parts.value(0).toInt() != PlazaVersion)
        return refusal(0, "no such version");
    // The fixed seed makes each call draw the same 60 songs, so page 2 goes on with the last 10
    // where page 1 ended. The version in "extra" is what a client needs to ask for that page.
    return paged(songEntries(selection(PlazaVersion, 60), call), newest ? 1 : parts.value(1).toInt(),
                 {{"version", PlazaVersion}}, {{"ttl", 600}});
}

Answer index(Call &call) {
    QVariantList entries;
    // Song lists and singer lists are left out here, since they are reached through the lists that
    // name them.
    for (const List &list : lists())
        if (list.type != 0 && list.type != 7)
            entries.append(listEntry(list, call));
    return success(entries);
}

Answer listContents(Call &call) {
    call.expect("a", "getneworvan");
    const List *list = listWithId(call.integer("id"));
    if (!list)
        return refusal(0, "no such list");
    QVariantList entries;
    for (const int id : list->lists)
        entries.append(listEntry(*listWithId(id), call));
    // A list of lists is answered whole, without pages, and its page parameter isn't read.
    if (!entries.isEmpty())
        return success(entries);

    if (list->id == VideosId)
        for (const Song &song : songsWhere([](const Song &one) { return one.hasVideo; }))
            entries.append(QVariantMap{{"id", song.id},
                                       {"mv_name", song.title},
                                       {"singer", song.singer.name},
                                       {"pic_url", call.url(coverPath(song.id, {480, 270}))},
                                       {"url_low", call.url(QString("/videos/%1/low.mp4").arg(song.id))},
                                       {"url_high", call.url(QString("/videos/%1/high.mp4").arg(song.id))}});
    // A singer's category is the id of a list, so this adds entries only for the four singer
    // lists. For any one list, at most one of videos, singers and songs has entries; the radio and
    // the plaza have none here and give an empty page.
    entries += singersWhere(call, [&](const Singer &singer) { return singer.category == list->id; });
    return paged(entries + songEntries(list->songs, call), call.integer("page"));
}

Answer splash(Call &call) {
    const QVariantMap item{{"date", "20150101-20991231"},
                           {"ios_small_pic_url", call.url(coverPath(2, {320, 480}))},
                           {"ios_middle_pic_url", call.url(coverPath(2, {640, 960}))},
                           {"ios_large_pic_url", call.url(coverPath(2, {640, 1136}))},
                           {"audio", call.url(songPath(songs().first(), 3))},
                           {"label", "好音乐，陪你每一天"}};
    // Only a client with an older version gets the picture. The current version is told in either
    // case, so that the client can send it next time.
    return success(call.integer("version") < SplashVersion ? QVariantList{item} : QVariantList(),
                   {{"extra", QVariantMap{{"version", SplashVersion}}}});
}

Answer radioList(Call &call) {
    call.expect("image_type", "240_200");
    // Counts on through all groups, so no two tags share an id, even in different groups.
    // radioSongs() takes the id as its seed.
    int id = FirstRadioTagId;
    QVariantList groups;
    for (const QString names :
         {"心情|安静|快乐|想念|治愈", "场景|清晨|通勤|咖啡馆|睡前", "风格|民谣|摇滚|电子|爵士"}) {
        QVariantList tags;
        // The first piece names the group and is skipped here; the four after it are its tags.
        for (const QString &name : names.split('|').mid(1)) {
            tags.append(QVariantMap{{"tag_id", id},
                                    {"tag_name", name},
                                    {"pic_url_240_200", call.url(coverPath(id, RadioPicture))},
                                    {"quantity", PageSize}});
            ++id;
        }
        groups.append(QVariantMap{{"tag_type_name", names.section('|', 0, 0)}, {"data", tags}});
    }
    return success(groups);
}

Answer channelList(Call &call) {
    call.expect("image_type", "240_200");
    int id = FirstChannelId;
    QVariantList channels;
    for (const QString name : {"华语流行", "欧美精选", "校园民谣", "轻音乐", "怀旧金曲", "独立之声"}) {
        channels.append(QVariantMap{{"songlist_id", id},
                                    {"songlist_name", name},
                                    {"details", QString(name + "，全天不停播")},
                                    {"pic_url_240_200", call.url(coverPath(id, RadioPicture))},
                                    {"quantity", 30}});
        ++id;
    }
    return success(channels);
}

Answer radioSongs(Call &call) {
    call.expect("userid", "0000001");
    // The tag is the seed, so asking again for a tag gives the same songs. The answer has no
    // pages, and num decides its length, up to the whole catalogue.
    return success(songEntries(selection(call.integer("tagid"), call.integer("num")), call));
}

Answer channelSongs(Call &call) {
    // Channels are asked for with a different fixed user id than radio tags are.
    call.expect("userid", "0000000");
    // The 30 songs fit on the first page, so a second one is empty.
    return paged(songEntries(selection(call.integer("tagid"), 30), call), pageOf(call));
}

Answer songSearch(Call &call) {
    const QString words = call.text("q");
    const auto found = songsWhere([&](const Song &song) {
        return matches(words, {song.title, song.singer.name, song.album});
    });
    // Matched against the singer's name alone, so words that are spread over name and title find
    // the song but no singer. The singers come with every page of the songs.
    const auto named =
        singersWhere(call, [&](const Singer &singer) { return matches(words, {singer.name}); });
    return paged(songEntries(found, call), pageOf(call), {}, {{"singer_info", named}});
}

Answer singerSongs(Call &call) {
    const QString name = call.text("q");
    // The whole name has to be equal, case included, unlike in songSearch().
    return paged(songEntries(songsWhere([&](const Song &song) { return song.singer.name == name; }), call),
                 pageOf(call));
}

Answer albumSearch(Call &call) {
    const QString words = call.text("q");
    QVariantList entries;
    for (const Album &album : albums()) {
        QStringList ids;
        for (const int id : album.songIds)
            ids.append(QString::number(id));
        // The two names go into one arg() call, so a percent sign in one can't be taken for the
        // place of the next. The number then fills the third place.
        if (matches(words, {album.title, album.singer.name}))
            entries.append(QVariantMap{{"_id", album.id},
                                       {"name", album.title},
                                       {"singer_name", album.singer.name},
                                       {"publish_time", album.published},
                                       {"desc", QString("%1的专辑《%2》，共收录%3首歌曲。")
                                                    .arg(album.singer.name, album.title)
                                                    .arg(ids.size())},
                                       {"song_ids", ids.join(',')},
                                       {"lang", album.language},
                                       {"pic200", call.url(coverPath(album.id, {200, 200}))},
                                       {"pic500", call.url(coverPath(album.id, {500, 500}))}});
    }
    return paged(entries, pageOf(call));
}

Answer suggestions(Call &call) {
    const QString words = call.text("q");
    QStringList names;
    for (const Song &song : songs())
        names << song.singer.name << song.title;
    // A singer comes up with each of their songs; without this, the repeats would use up the ten
    // places below.
    names.removeDuplicates();
    // An empty text matches every name, so it gives the first ten.
    return success(names.filter(words, Qt::CaseInsensitive).mid(0, 10));
}

Answer songsById(Call &call) {
    QList<Song> found;
    for (const QString &id : call.text("song_id").split(',')) {
        bool isNumber = false;
        // Keeps the order asked for, repeats included, and skips numbers without a song:
        // "1003,1001,5" gives two entries. Text that isn't a number becomes 0, finds no song and
        // is complained about below.
        if (const Song *song = songWithId(id.toInt(&isNumber)))
            found.append(*song);
        if (!isNumber)
            call.complain("no song id: " + id);
    }
    return success(songEntries(found, call));
}

Answer hotWords(Call &call) {
    QVariantList words;
    for (const Singer &singer : singers())
        words.append(QVariantMap{{"word", singer.name}, {"pic", call.url(portraitPath(singer.id))}});
    // The first six albums follow the singers, with covers instead of portraits.
    for (const Album &album : albums().mid(0, 6))
        words.append(QVariantMap{{"word", album.title}, {"pic", call.url(coverPath(album.id))}});
    return success(words);
}

Answer file(Call &call) {
    // The id only finds the song. The whole path is then compared with those that songPath()
    // makes, so a wrong ending such as "/files/1001/3.flac" isn't found.
    if (const Song *song = songWithId(call.path.section('/', 2, 2).toInt()))
        for (const Quality &quality : qualities())
            if (call.path == songPath(*song, quality.type))
                return bytes(songFile(*song, quality.type));
    return notFound();
}

Answer global(Call &call) {
    QVariantList tables;
    // Each service is a map of its own with a single key, and its address leads back to this
    // service.
    for (const QString name : {"search", "favorite", "raus", "ayyc", "fm"})
        tables.append(QVariantMap{{name, QVariantMap{{"url", call.url('/' + name)}}}});
    return enciphered(success(tables, {{"extra", QVariantMap{{"force", true}}}}));
}

const bool AreMusicPathsAdded = StandInService::addPaths([](StandInService &service) {
    const std::pair<const char *, Answer (*)(Call &)> paths[] = {
        {"/global", global},
        {"/new/plaza/", plaza},
        {"/indexchannel/list", index},
        {"/orvan", listContents},
        {"/screen/", splash},
        {"/radiolist", radioList},
        {"/channellist", channelList},
        {"/vipradiosong", radioSongs},
        {"/vipchannelsong", channelSongs},
        {"/v2/songs/search", songSearch},
        {"/v2/songs/singersearch", singerSongs},
        {"/albums/search", albumSearch},
        {"/suggest.do", suggestions},
        {"/search_words", hotWords},
    };
    // Method and common parameters are checked here, ahead of the handler, so the handlers in the
    // table needn't do it. The pointer is copied into the lambda, which outlives the table.
    for (const auto &[path, handler] : paths)
        service.serve(path, [handler = handler](Call &call) {
            call.expectMethod("GET");
            call.expectCommonParameters();
            return handler(call);
        });
    service.serve("/v2/songs/download", songsById); // the favourites ask it too, in their own way
    service.serve("/files/", file);
    // Wants both "param" and "data" in the JSON body; what they hold isn't looked at.
    service.serve("/orvan_ios_pad/index.html", [](Call &call) {
        if (!call.json().contains("param") || !call.json().contains("data"))
            call.complain("no statistics");
        return success({});
    });
    service.configure("online.key", ConfigurationKey.toHex());
});

} // namespace

// RC4, written here once more, so that a fault of the program's doesn't cancel out.
Answer enciphered(const Answer &plain) {
    std::array<unsigned char, 256> box;
    std::iota(box.begin(), box.end(), 0);
    // The key is repeated over all 256 places, so it must not be empty. Its characters have to be
    // plain ASCII, because a negative char could make the index negative.
    for (int i = 0, j = 0; i < 256; ++i)
        std::swap(box[i], box[j = (j + box[i] + ConfigurationKey[i % ConfigurationKey.size()]) % 256]);
    QByteArray text = QByteArray::fromStdString(plain.body);
    int i = 0, j = 0;
    // The box changes with every byte, so a text can only be worked through from its start. As the
    // bytes are combined by exclusive or, the same steps with the same key decipher it.
    for (char &byte : text) {
        i = (i + 1) % 256;
        j = (j + box[i]) % 256;
        std::swap(box[i], box[j]);
        byte = char(byte ^ box[(box[i] + box[j]) % 256]);
    }
    // Sent as hex digits, so the body is twice as long as the plain one. Only the body of the
    // plain answer is used.
    return bytes(text.toHex(), "text/plain");
}

} // namespace stand_in
