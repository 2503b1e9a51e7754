/*
 * Checks how the online models read replies and archives, how the day's cache keeps answers and
 * how service addresses are put together. Much of the input is spoiled on purpose: wrong types,
 * numbers too large, paths in place of web addresses. The expected values show what each becomes.
 * Many tests are tables run through one loop. Those that touch files or the configuration work in
 * a temporary home, and the cache is tested under a clock moved by hand.
 */
#include "foundation/storage/ServiceConfiguration.h"
#include "library/records/MediaItem.h"
#include "online/OnlineMusicCache.h"
#include "online/ServiceAddress.h"
#include "online/models/MVItemModel.h"
#include "online/models/ModelArchive.h"
#include "online/models/OnlineMusicUrls.h"
#include "online/models/RaModel.h"
#include "online/models/SplashItemModel.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/ManualClock.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

namespace {

// value() throws on text that is no JSON, so a slip in a test's own text cannot pass as an empty
// map.
QVariantMap json(const char *text) {
    return ReplyEntry::fromJson(text).value().values();
}

struct Label : RaModel {
    QString text;
    int rank = 0;
    Fields fields() override { return {{"text", text}, {"rank", rank}}; }
};

// One field of each kind: text, web address, number and a model inside the model.
struct Person : RaModel {
    QString name;
    QString page;
    int age = 0;
    Label label;
    Fields fields() override {
        return {{"name", name}, Field::webAddress("page", page), {"age", age}, {"label", label}};
    }
};

TEST(RaModel, TakesOnlyItsFieldsEachAsItsType) {
    // The number 12 becomes text, 1e99 stops at INT_MAX, "3" becomes 3 and the file address is
    // dropped. The timestamp is filled although Person does not list it.
    auto person = RaModel::withDictionary<Person>(
        json(R"({"name": 12, "age": 1e99, "page": "file:///etc/passwd", "label": {"text": "a", "rank": "3"},
                 "timestamp": 5, "unknown": 1})"));
    EXPECT_EQ(std::tuple(person.name, person.age, person.page, person.label.rank, person.timestamp),
              std::tuple("12", INT_MAX, QString(), 3, 5));

    // A null leaves the name alone, a list in place of a number gives 0, and a text where a record
    // belongs leaves the label unchanged.
    person.updateWithDictionary(json(R"({"name": null, "age": [1], "label": "no record"})"));
    EXPECT_EQ(std::tuple(person.name, person.age, person.label.text), std::tuple("12", 0, "a"));
    // A nested record replaces the old one whole: its missing rank falls to 0 and does not stay at
    // 3.
    person.updateWithDictionary(json(R"({"label": {"text": "b"}})"));
    EXPECT_EQ(person.label.rank, 0);

    // With a list of names only these fields are touched. The name is listed but not in the data
    // and is cleared; the page is in the data but not listed and is ignored.
    person.updateWithDictionary(json(R"({"age": 30, "page": "http://a.example"})"),
                                QStringList{"age", "name"});
    EXPECT_EQ(std::tuple(person.name, person.age, person.page), std::tuple(QString(), 30, QString()));

    // An age of 30 does not make it differ from an empty Person, but a model of another type is
    // never equal.
    EXPECT_TRUE(person.isEqual(Person()));
    EXPECT_FALSE(person.isEqual(Label()));
    // Something that is no dictionary clears the model here, its timestamp included.
    person.updateWithDictionary("no dictionary", {}, true);
    EXPECT_EQ(std::tuple(person.age, person.label.text, person.timestamp), std::tuple(0, QString(), 0));
}

// A song whose files are named by their place in the list.
OnlineMusicInfoModel songWith(const QList<int> &typesOrBitrates) {
    OnlineMusicInfoModel song;
    for (const int number : typesOrBitrates) {
        OnlineMusicUrlInfoModel file;
        file.url = QString::number(song.url_info.size());
        // The number is both type and bitrate, so one list of files serves for the four ways of
        // choosing.
        file.type = file.bitrate = number;
        song.url_info.append(file);
    }
    song.audition_list = song.url_info;
    return song;
}

// The chosen text is the file's place in the list, and empty means none. Asked for quality 4, {1,
// 3} gives the 3 at place 1; of two equal files the later is taken. A bitrate of 192 gets the 128,
// but 500 gets the 999 and not the 320, and 64 gets nothing. Network 1 takes the first file of
// type 2, and network 0 the one of type 1.
TEST(OnlineSong, ChoosesAFile) {
    enum By { Quality, Audition, Bitrate, Network };
    const struct {
        By by;
        QList<int> files;
        int wanted;
        QString chosen;
    } cases[] = {
        {Quality, {1, 3}, 4, "1"},
        {Quality, {5, 4}, 1, "0"},
        {Quality, {3, 3, 5}, 3, "1"},
        {Quality, {0, 5}, 3, "0"},
        {Quality, {9}, 2, ""},
        {Quality, {1}, -1, ""},
        {Audition, {0, 1}, 0, ""},
        {Audition, {1, 2, 2}, 3, "2"},
        {Audition, {4}, 3, ""},
        {Bitrate, {128, 320, 999}, 192, "0"},
        {Bitrate, {128, 320, 999}, 320, "1"},
        {Bitrate, {128, 320, 999}, 500, "2"},
        {Bitrate, {128, 320, 999}, 64, ""},
        {Network, {2, 5, 1, 2}, 1, "0"},
        {Network, {2, 5, 1, 2}, 0, "2"},
        {Network, {2, 5, 1, 2}, 3, ""},
        {Network, {-1}, 1, ""},
    };
    // Two of the ways return a pointer that may be null; as an empty text it can be compared like
    // the others.
    const auto urlOf = [](const OnlineMusicUrlInfoModel *file) { return file ? file->url : QString(); };
    for (const auto &[by, files, wanted, chosen] : cases) {
        const auto song = songWith(files);
        EXPECT_EQ(by == Quality    ? song.getUrlByQualityType(wanted)
                  : by == Audition ? urlOf(song.getAuditionUrlInfoByQualityType(wanted))
                  : by == Bitrate  ? urlOf(song.getUrlInfoByBitrate(wanted))
                                   : song.getUrlByNetworkType(wanted),
                  chosen)
            << by << " " << wanted;
    }
}

OnlineMusicInfoModel parsedSong() {
    OnlineMusicInfoModel song;
    // Spoiled in several places: an id as text, a count beyond int, a 7 among the files, a path
    // where an address belongs and a text where a list does.
    song.parseFromData(
        json(R"({"song_id": "12", "song_name": "Thaw", "singer_name": "Mara", "pick_count": 1e30,
        "ll_list": [{"url": "https://a.example/3", "size": "99999999999999999999M"}, 7],
        "url_list": [{"url": "http://a.example/1", "size": "3.5M", "type": 3}, {"url": "/etc/passwd", "size": "2 MB"}],
        "mv_list": "none", "audition_list": [{"url": "http://a.example/4", "type": 1, "type_description": "low"}]})"));
    return song;
}

TEST(OnlineSong, IsReadFromAReplyAndFromItsRecord) {
    const TemporaryHome home;
    const auto song = parsedSong();
    EXPECT_EQ(std::tuple(song.song_id, song.pick_count, song.haveMV()), std::tuple(12, INT_MAX, false));
    QList<std::pair<QString, qint64>> files;
    for (const auto &file : song.url_info)
        files.append({file.url, file.sizeBytes()});
    // The files of url_list come before that of ll_list, whatever their order in the reply. 3.5M
    // is 3.5 * 1048576 = 3670016 bytes. The entry with the path stays, without address or size;
    // the 7 is gone, and the endless number stops at INT64_MAX.
    EXPECT_THAT(files, testing::ElementsAre(std::pair("http://a.example/1", 3670016), std::pair("", 0),
                                            std::pair("https://a.example/3", INT64_MAX)));

    const auto again = OnlineMusicInfoModel::onlineMusicInfoWithMediaItem(MediaItem(song, false)).value();
    EXPECT_TRUE(again.isEqual(song));
    // The files are compared separately, so the test does not depend on isEqual looking at them.
    EXPECT_EQ(again.url_info, song.url_info);
    EXPECT_FALSE(OnlineMusicInfoModel::onlineMusicInfoWithMediaItem(MediaItem()));
}

template <class Model>
Model throughAnArchive(const Model &model) {
    // Goes all the way to bytes and back, so what the archive format cannot hold would be lost
    // here. value() throws if the record is not read as this model.
    return ModelArchive::model<Model>(
               KeyedArchive::fromBytes(KeyedArchive::toBytes(ModelArchive::record(model))))
        .value();
}

TEST(OnlineModels, ComeBackFromAnArchive) {
    auto song = parsedSong();
    song.publish = "2014";
    EXPECT_EQ(throughAnArchive(song), song);
    // No two fields have the same value, so a swapped pair would be noticed.
    const MVItemModel video{1, "a", "b", "http://c", "http://d", "http://e"};
    EXPECT_EQ(throughAnArchive(video), video);
    const SplashItemModel splash{"today", "http://a", "http://b", "http://c", "http://d", "e"};
    EXPECT_EQ(throughAnArchive(splash), splash);

    const auto fields =
        json(R"({"id": 1, "title": "a", "details": "b", "pic_url": "http://c", "url": "http://d",
                                 "type": 7, "style": 5, "time": "e", "count": 3, "category": 4})");
    // Both kinds are handled through a pointer to the list model; comparing the archived fields
    // shows that nothing was lost on the way.
    for (const OnlineListPtr &list :
         {OnlineListInfoModel::fromArchive(fields), OnlineListPtr(OnlineAlbumInfoModel::fromArchive(fields))})
        EXPECT_EQ(throughAnArchive(list)->archiveFields(), fields);
    // A record of one model must not be taken for another.
    EXPECT_FALSE(ModelArchive::model<MVItemModel>(ModelArchive::record(song)));
}

TEST(OnlineModels, ListsOfUnknownTypesAreNotSupported) {
    OnlineListInfoModel list;
    // The supported types are 0, 9, 100 and 106; the others in the list are mostly their
    // neighbours.
    for (const int type : {-1, 0, 9, 10, 55, 99, 100, 106, 107}) {
        list.parseFromData(QVariantMap{{"type", type}}, 0);
        EXPECT_EQ(list.isTypeSupported(), QList({0, 9, 100, 106}).contains(type)) << type;
    }
}

TEST(OnlineModels, TheTablesOfAddressesMayBeFewerThanFive) {
    OnlineMusicUrls urls;
    urls.parseFromData(json(R"({"data": [{"search": {"a": 1}}, {"favorite": {"b": 2}}]})")["data"].toList());
    EXPECT_EQ(urls.favoriteUrls["b"], 2);
    EXPECT_TRUE(urls.fmUrls.isEmpty());
}

TEST(OnlineCache, ServesUntilMidnight) {
    const TemporaryHome home;
    // One minute before midnight, so a single step of the clock ends the day.
    ManualClock clock(QDateTime(QDate(2015, 2, 2), QTime(23, 59)));
    auto &cache = OnlineMusicCache::sharedOnlineMusicCache();
    const QVariantMap answer{{"a", 1}};
    cache.storeOnlineMusicDict(answer, "disk", true);
    // An empty answer must not replace the good one under the same key, which is still expected
    // below.
    cache.storeOnlineMusicDict({}, "disk", true);
    cache.storeOnlineMusicDict(answer, "memory");
    // With a last argument of false this entry is still served after midnight, unlike "disk".
    cache.storeOnlineMusicArray({1}, "words", true, false);
    // Empties the memory: "disk" can be read from its file again, while "memory" is gone. The
    // count stays 0 even after "disk" was read.
    Notices::DidReceiveMemoryWarning.post();
    EXPECT_EQ(cache.queryOnlineMusicForKey("disk"), answer);
    EXPECT_FALSE(cache.queryOnlineMusicForKey("memory").isValid());
    EXPECT_EQ(cache.getMemoryCount(), 0);
    QFile words(OnlineMusicCache::cachePathForKey("words"));
    // The file system stamps files with the real time, so the file is given that of the clock
    // moved by hand. Append opens it for writing without emptying it.
    ASSERT_TRUE(words.open(QIODevice::Append) &&
                words.setFileTime(RunLoop::date(), QFile::FileModificationTime));
    EXPECT_FALSE(cache.isCacheExpiredForKey("words"));
    // A key with nothing stored counts as expired.
    EXPECT_TRUE(cache.isCacheExpiredForKey("memory"));

    cache.storeOnlineMusicDict(answer, "memory");
    clock.advance(std::chrono::minutes(1));
    EXPECT_FALSE(cache.queryOnlineMusicForKey("disk").isValid());
    EXPECT_EQ(cache.getMemoryCount(), 0);
    // The outdated answer is no longer served, but its file is still there.
    EXPECT_TRUE(OnlineMusicCache::isCacheInDiskForKey("disk"));
    EXPECT_EQ(cache.queryOnlineMusicForKey("words"), QVariantList{1});
    EXPECT_TRUE(cache.isCacheExpiredForKey("words"));

    // A file cut short gives no answer instead of a broken one.
    words.resize(20);
    EXPECT_FALSE(cache.queryOnlineMusicForKey("words").isValid());
}

TEST(ServiceAddress, EveryLineOfTheConfigurationIsEmptyAndHeeded) {
    const TemporaryHome home;
    QFile shipped(Bundle::pathForResource("services", "conf"));
    ASSERT_TRUE(shipped.open(QIODevice::ReadOnly));
    QSet<QString> unread;
    for (const QString &line : QString(shipped.readAll()).split('\n', Qt::SkipEmptyParts)) {
        if (line.startsWith('#'))
            continue;
        // Each line is a name followed by a space and an equals sign, the two characters chopped
        // off below. A value after them would mean that an address was shipped.
        EXPECT_TRUE(line.endsWith(" =")) << line.toStdString();
        unread.insert(line.chopped(2));
        // The name itself becomes the host, so the host of a resulting address tells which line it
        // was read from.
        ServiceConfiguration::setValue(line.chopped(2), "https://" + line.chopped(2));
    }
    QList<Service> notOffered; // nothing in the program leads to them
    // Runs to the last enumerator, so one added after it would not be checked; the same goes for
    // the two loops below. The host all.host means that a service has no line of its own. remove()
    // fails on a name that is already gone, so two services cannot share a line.
    for (int service = 0; service <= int(Service::ClickLog); ++service)
        if (const QString host = ServiceAddress::url(Service(service), "/").host(); host == "all.host")
            notOffered.append(Service(service));
        else
            EXPECT_TRUE(unread.remove(host)) << service;
    EXPECT_EQ(notOffered,
              QList<Service>({Service::NetworkLogIn, Service::RecommendedApps, Service::ClickLog}));
    for (int page = 0; page <= int(ServicePage::WebSearch); ++page)
        EXPECT_TRUE(unread.remove(ServiceAddress::page(ServicePage(page)).host())) << page;
    for (int value = 0; value <= int(ServiceValue::MusicCircleMail); ++value)
        EXPECT_TRUE(unread.remove(QUrl(ServiceAddress::value(ServiceValue(value))).host())) << value;
    // Other floors read these themselves.
    EXPECT_EQ(unread,
              QSet<QString>({"all.host", "online.host", "online.key", "statistics.host", "web.home"}));
}

TEST(ServiceAddress, FallsBackOnTheCommonHostsAndKeepsSecretsOffPlainHttp) {
    const TemporaryHome home;
    EXPECT_FALSE(ServiceAddress::isSet(Service::Radio));
    ServiceConfiguration::setValue("all.host", "http://all.example/");
    ServiceConfiguration::setValue("online.host", "https://music.example/v1");
    // Lyrics falls back on all.host. The slash at the end of the host is not doubled, and the
    // escaped segment cannot climb to another path.
    EXPECT_EQ(ServiceAddress::url(Service::Lyrics, "/" + ServiceAddress::segment("a/../b?")).toEncoded(),
              "http://all.example/a%2F..%2Fb%3F");
    // Radio falls back on online.host and keeps its /v1; # and & are escaped, or they would end
    // the value.
    EXPECT_EQ(ServiceAddress::secureUrl(Service::Radio, "/a", Query().add("b", "#&")).toEncoded(),
              "https://music.example/v1/a?b=%23%26");
    // Account falls back on the plain http host, so there is no secure address and an empty one is
    // given.
    EXPECT_TRUE(ServiceAddress::secureUrl(Service::Account, "/a").isEmpty());
    for (const char *here : {"http://localhost", "http://127.0.0.1:80", "http://[::1]"})
        EXPECT_TRUE(ServiceAddress::mayCarrySecrets(QUrl(here))) << here;
    for (const char *away : {"http://127.0.0.1.example", "http://localhost@a.example", "ftp://localhost", ""})
        EXPECT_FALSE(ServiceAddress::mayCarrySecrets(QUrl(away))) << away;
}

TEST(ServiceAddress, TellsWhoseServiceItIs) {
    const TemporaryHome home;
    // A remote provider is its host in small letters, without scheme, port or path. The spellings
    // of this machine become localhost and keep their port, which tells its services apart. An
    // address without a scheme names nobody.
    const struct {
        const char *address;
        const char *provider;
    } cases[] = {
        {"https://music.example", "music.example"},
        {"https://Music.Example:8443/v1/", "music.example"},
        {"http://music.example", "music.example"},
        {"https://musik.example", "musik.example"},
        {"http://localhost:8642", "localhost:8642"},
        {"http://127.0.0.1:8642/", "localhost:8642"},
        {"http://[::1]:8643", "localhost:8643"},
        {"music.example", ""},
        {"", ""},
    };
    for (const auto &[address, provider] : cases) {
        ServiceConfiguration::setValue("all.host", address);
        EXPECT_EQ(ServiceAddress::provider(Service::Account), provider) << address;
    }
}

} // namespace
