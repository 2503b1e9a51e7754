/*
 * Builds a fixed catalogue of singers, albums, songs, lists and sound files, and turns its entries
 * into the maps that replies carry. A table of releases is expanded once into albums and songs;
 * singers, qualities and lists are tables of their own. Each is a local static made on first use,
 * so the references and pointers handed out stay valid while the program runs. Songs for the lists
 * are drawn from the finished catalogue by seed. Paths, file bytes and reply entries all look a
 * quality up by its type, which keeps them in agreement.
 */
#include "stand-in/Catalogue.h"

#include "stand-in/Call.h"
#include "stand-in/Pictures.h"
#include "support/TestAudio.h"

#include <QFile>
#include <QFileInfo>
#include <random>

namespace stand_in {
namespace {

// Ids run on across the albums without a gap: the table's 70 songs get 1001 to 1070.
constexpr int FirstSongId = 1001;
// Each is both the id of a list in lists() and the category of the singers in it, so the two must
// stay the same number. Western also decides an album's language.
constexpr int ChineseMen = 61, ChineseWomen = 62, ChineseBands = 63, Western = 64;

// singer is a position in singers(), not an id: 0 means the singer with id 101. songs holds the
// titles in track order, parted by bars, so no title may contain one.
struct Release {
    int singer;
    const char *title;
    const char *published;
    const char *songs;
};

// Album and song ids come from the position in this table, so a row put in the middle renumbers
// what follows and changes what selection() draws.
constexpr Release Releases[] = {
    {0, "南风渡口", "2014-10-18", "南风渡口|晚班渡轮|把雨留在窗外|旧站台的猫|写给十一月"},
    {1, "纸上星河", "2014-12-05", "纸上星河|橘色黄昏|不眠的灯塔|小满以后|风经过的邮局"},
    {8, "Paper Lanterns at Noon", "2014-06-20",
     "Paper Lanterns at Noon|Slow Train to Marrow Bay|Salt on the Windowsill|Second-hand Summer|Small Hours "
     "& Tea"},
    {2, "半山听雪", "2013-11-29", "半山听雪|青石巷口|一盏温茶|远行的纸船"},
    {5, "末班环线", "2014-08-08", "末班环线|屋顶信号|霓虹散步|凌晨四点的面馆|向北的候车室"},
    {9, "Northbound Weather", "2013-09-13",
     "Northbound Weather|Copper Coast Radio|The Lighthouse Keeps No Diary|Gravel and Honey|Half a Map"},
    {3, "薄荷海岸", "2015-01-09", "薄荷海岸|夏天的第三页|单车与晚风|浅蓝色的约定|汽水瓶里的云"},
    {10, "Glass Orchard", "2014-03-07", "Glass Orchard|Velvet Static|Midnight Laundromat|Polar Postcards"},
    {4, "慢慢天亮", "2014-04-25", "慢慢天亮|给远方的回信|木吉他与旧毛衣|沿河走回家"},
    {6, "群山的回声", "2013-05-17", "群山的回声|麦田尽头|篝火熄灭以前|骑马过云岭"},
    {11, "Quiet Engines", "2015-01-23",
     "Quiet Engines|Tin Roof Waltz|What the River Told the Mill (Live at the Old Granary)|Amber Avenue"},
    {7, "月亮便利店", "2014-11-11", "月亮便利店|周三的草莓|口袋里的晴天|晚安，小行星"},
    {0, "城南旧事簿", "2012-09-21", "梧桐叶落时|七楼的琴声|借一场大雪|灯下人"},
    {1, "听见潮汐", "2013-03-15", "听见潮汐|白色贝壳路|雨季备忘录|等风的鲸"},
    {8, "Wintering Songs", "2012-12-01", "Wool and Woodsmoke|Frost on Fifth Lane|A Kettle for Two|Thaw"},
    {9, "Harbour Sketches", "2015-01-30",
     "Rope and Rain|Gulls Over Tanner Street|Low Tide Letters|Last Ferry Home"},
};

struct Music {
    QList<Album> albums;
    QList<Song> songs;
};

// Runs the lambda at the first call and keeps its result. The lambda may use singers(), but
// nothing that leads back here, such as songs(): a static must not be asked for during its own
// initialisation.
const Music &music() {
    static const Music made = [] {
        Music all;
        for (const Release &release : Releases) {
            const Singer &singer = singers()[release.singer];
            Album album{501 + int(all.albums.size()),
                        release.title,
                        singer,
                        release.published,
                        singer.category == Western ? "英语" : "国语",
                        {}};
            for (const QString &title : QString(release.songs).split('|')) {
                // Counts the songs of all albums so far, and is read before the append, so that
                // the id put into songIds is the new song's.
                const int place = int(all.songs.size());
                album.songIds.append(FirstSongId + place);
                // The picks look scattered but are fixed: place 0 gives 120 + 960000 / 3 = 320120,
                // place 1 gives 120 + 960000 / 40 = 24120. Adding 3 keeps the divisor above zero,
                // and as 37 and 70 have no common factor, 70 songs get 70 different divisors. Song
                // 1001, at place 0, has both a lossless file and a video.
                all.songs.append({FirstSongId + place, title, singer, album.id, album.title,
                                  120 + 960'000 / (place * 37 % 70 + 3), place % 3 == 0, place % 5 == 0});
            }
            // Appended last because the list takes a copy, which would miss song ids added later.
            all.albums.append(album);
        }
        return all;
    }();
    return made;
}

// The sound depends on the type alone, so all songs share the same few files.
QString soundPath(int type) {
    return QString::fromStdString(testAudioPath(qualities()[type].sound));
}

// ID3v2.4 writes sizes with seven bits a byte.
QByteArray syncSafe(qsizetype size) {
    // Highest bits first: 257 becomes the bytes 0, 0, 2, 1, as 2 * 128 + 1 = 257. Four bytes of
    // seven bits hold sizes below 2^28.
    QByteArray four;
    for (const int shift : {21, 14, 7, 0})
        four += char(size >> shift & 0x7f);
    return four;
}

QByteArray withTags(QByteArray mp3, const Song &song) {
    // An old tag goes first, or the file would have two. Its size, in bytes 6 to 9, leaves out the
    // tag's own header of 10 bytes, hence the 10 added here.
    if (mp3.startsWith("ID3"))
        mp3.remove(0, 10 + (mp3[6] << 21 | mp3[7] << 14 | mp3[8] << 7 | mp3[9]));
    QByteArray frames;
    // A frame is its name, its size, two flag bytes and the content. The content starts with a 3,
    // which says UTF-8, and that byte is the + 1 in the size. Sizes count bytes, not characters:
    // "南风渡口" has 12, so its size field says 13. The zeros need the explicit length 3, or the
    // literal would end at the first.
    for (const auto &[name, text] :
         {std::pair{"TIT2", song.title}, {"TPE1", song.singer.name}, {"TALB", song.album}})
        frames += name + syncSafe(text.toUtf8().size() + 1) + QByteArray("\0\0\3", 3) + text.toUtf8();
    // The header is version 4, revision 0 and no flags, followed by the size of the frames alone.
    return QByteArray("ID3\4\0\0", 6) + syncSafe(frames.size()) + frames + mp3;
}

// Gives one entry for each type, in the order asked for. Types must be 0 to 5, as they index
// qualities().
QVariantList fileEntries(const Song &song, const QList<int> &types, const Call &call) {
    QVariantList entries;
    for (const int type : types) {
        const Quality &quality = qualities()[type];
        // Measured on the sound as it lies on disk, so the tags that songFile() puts into an MP3
        // aren't counted.
        const double megabytes = double(QFileInfo(soundPath(type)).size()) / (1024 * 1024);
        entries.append(QVariantMap{{"url", call.url(songPath(song, type))},
                                   {"type", type},
                                   {"type_description", QString("%1 kbps").arg(quality.bitrate)},
                                   {"bitrate", quality.bitrate},
                                   {"format", quality.format},
                                   {"duration", QString::asprintf("00:%02d", quality.seconds)},
                                   {"size", QString::asprintf("%.2fM", megabytes)}});
    }
    return entries;
}

// Returns a pointer into the list itself, or null for an unknown id, so the list has to outlive
// the result; a temporary must not be passed.
template <class Thing>
const Thing *withId(const QList<Thing> &things, int id) {
    const auto found = std::ranges::find(things, id, &Thing::id);
    return found == things.end() ? nullptr : &*found;
}

} // namespace

const QList<Singer> &singers() {
    // New singers belong at the end, because Releases refers to them by position.
    static const QList<Singer> all = {
        {101, "陆闻舟", ChineseMen},       {102, "苏晚汀", ChineseWomen},
        {103, "沈砚秋", ChineseMen},       {104, "夏知柠", ChineseWomen},
        {105, "程一禾", ChineseMen},       {106, "夜航电车", ChineseBands},
        {107, "野麦合唱团", ChineseBands}, {108, "唐小鹿", ChineseWomen},
        {109, "Mara Quillon", Western},    {110, "The Tidewater Foxes", Western},
        {111, "Neon Almanac", Western},    {112, "Jonas Wrenfield", Western}};
    return all;
}

const QList<Album> &albums() {
    return music().albums;
}

const QList<Song> &songs() {
    return music().songs;
}

const Song *songWithId(int id) {
    return withId(songs(), id);
}

const QList<Quality> &qualities() {
    // Each row has to stand at the position of its type, since qualities()[type] is how the rest
    // finds it.
    static const QList<Quality> all = {
        {0, 900, "flac", "flac-5.flac", 6},    {1, 64, "m4a", "m4a-he-64.m4a", 6},
        {2, 96, "mp3", "mp3-64-mono.mp3", 6},  {3, 128, "mp3", "mp3-128-joint.mp3", 6},
        {4, 192, "mp3", "mp3-vbr-crc.mp3", 6}, {5, 320, "mp3", "mp3-320-48000.mp3", 4}};
    return all;
}

QString songPath(const Song &song, int type) {
    return QString("/files/%1/%2.%3").arg(song.id).arg(type).arg(qualities()[type].format);
}

// Only the tags tell one song's MP3 from another's; FLAC and M4A files are the same bytes for
// every song.
QByteArray songFile(const Song &song, int type) {
    QFile file(soundPath(type));
    file.open(QIODevice::ReadOnly);
    return file.fileName().endsWith(".mp3") ? withTags(file.readAll(), song) : file.readAll();
}

// Lossless and video lists are left out altogether, not sent empty, when the song has none. The
// video's bitrate, duration and size are fixed words, not measured.
QVariantMap songEntry(const Song &song, const Call &call) {
    QVariantMap entry{{"song_id", song.id},
                      {"song_name", song.title},
                      {"singer_id", song.singer.id},
                      {"singer_name", song.singer.name},
                      {"album_name", song.album},
                      {"pick_count", song.picks},
                      {"url_list", fileEntries(song, {1, 3, 4, 5}, call)},
                      {"audition_list", fileEntries(song, {1, 2, 3, 4}, call)}};
    if (song.hasLossless)
        entry["ll_list"] = fileEntries(song, {0}, call);
    if (song.hasVideo)
        entry["mv_list"] =
            QVariantList{QVariantMap{{"url", call.url(QString("/videos/%1/low.mp4").arg(song.id))},
                                     {"type", 1},
                                     {"bitrate", 500},
                                     {"format", "mp4"},
                                     {"duration", "00:06"},
                                     {"size", "0.40M"}}};
    return entry;
}

QVariantList songEntries(const QList<Song> &list, const Call &call) {
    QVariantList entries;
    for (const Song &song : list)
        entries.append(songEntry(song, call));
    return entries;
}

const QList<List> &lists() {
    constexpr int OfSongs = 2, OfRows = 4, OfTiles = 5, OfVideos = 6, OfSingers = 7; // styles
    constexpr int SongList = 0, Radio = 4, Plaza = 5, SubList = 7, Category = 103;   // types
    // Every id in a row's list of ids must have a row here too, because the service looks it up
    // and uses the result unchecked. Singer lists stay empty here and are filled by category when
    // asked for. Songs are drawn with the list's own id as the seed, so each list keeps its songs
    // from run to run.
    static const QList<List> all = {
        {ChartsId, "排行", Category, OfTiles, {}, {291, 292, 293, 294, 295, 296}},
        {SongListsId, "精选歌单", Category, OfTiles, {}, {301, 302, 303, 304, 305, 306, 307, 308}},
        {210, "心情", Category, OfRows, {}, {302, 304, 305, 307}},
        {SingerListsId, "歌手", Category, OfRows, {}, {ChineseMen, ChineseWomen, ChineseBands, Western}},
        {70, "电台", Radio, OfTiles},
        {80, "音乐广场", Plaza, OfSongs},
        {VideosId, "MV", Category, OfVideos},
        {ChineseMen, "华语男歌手", SubList, OfSingers},
        {ChineseWomen, "华语女歌手", SubList, OfSingers},
        {ChineseBands, "华语组合", SubList, OfSingers},
        {Western, "欧美歌手", SubList, OfSingers},
        {AllSongsId, "热歌榜", SongList, OfSongs, "本周大家听得最多的歌", {}, songs()},
        {292, "新歌榜", SongList, OfSongs, "刚刚发行的好声音", {}, selection(292, 20)},
        {293, "飙升榜", SongList, OfSongs, "一天之内上升最快的歌", {}, selection(293, 20)},
        {294, "原创榜", SongList, OfSongs, "独立音乐人的新作品", {}, selection(294, 15)},
        {295, "民谣榜", SongList, OfSongs, "一把吉他，一段故事", {}, selection(295, 12)},
        {296, "电台点播榜", SongList, OfSongs, "听众点播最多的歌", {}, selection(296, 10)},
        {301, "清晨的第一杯咖啡", SongList, OfSongs, "用轻快的旋律叫醒新的一天。", {}, selection(301, 12)},
        {302, "雨天适合慢慢听", SongList, OfSongs, "窗外下着雨，哪里也不用去。", {}, selection(302, 14)},
        {303,
         "Songs for the Long Road",
         SongList,
         OfSongs,
         "Windows down, no hurry.",
         {},
         selection(303, 16)},
        {304, "深夜书桌", SongList, OfSongs, "台灯亮着，陪你写完最后一页。", {}, selection(304, 9)},
        {305, "周末去海边", SongList, OfSongs, "带上汽水和好心情。", {}, selection(305, 11)},
        {306, "跑步五公里", SongList, OfSongs, "跟着节拍，再坚持一首。", {}, selection(306, 10)},
        {307, "想家的时候", SongList, OfSongs, "总有一首歌通向故乡。", {}, selection(307, 8)},
        {308,
         "Sunday Kitchen",
         SongList,
         OfSongs,
         "Something to hum while the bread rises.",
         {},
         selection(308, 13)},
    };
    return all;
}

const List *listWithId(int id) {
    return withId(lists(), id);
}

// The count is of songs only, so a list that holds further lists reports 0.
QVariantMap listEntry(const List &list, const Call &call) {
    return {{"id", list.id},           {"title", list.title},
            {"details", list.details}, {"pic_url", call.url(coverPath(list.id))},
            {"type", list.type},       {"style", list.style},
            {"time", "2015-02-01"},    {"count", list.songs.size()}};
}

QList<Song> selection(int seed, int count) {
    // The standard fixes this generator's numbers but not those of its distributions, so the plain
    // remainder below gives the same songs on every platform.
    std::mt19937 chance(static_cast<unsigned>(seed));
    QList<Song> rest = songs();
    QList<Song> chosen;
    // Taking a song out of the rest means none is chosen twice. A count above the catalogue's size
    // ends with all songs, in mixed order, and the check for an empty rest also prevents a
    // remainder by zero.
    while (chosen.size() < count && !rest.isEmpty())
        chosen.append(rest.takeAt(static_cast<qsizetype>(chance() % rest.size())));
    return chosen;
}

} // namespace stand_in
