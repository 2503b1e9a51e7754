/*
 * Checks song records and the holders of songs by themselves, with no library behind them: how a
 * record is named, compared and located, which online address it chooses, how it stores addresses
 * and scales pictures, and how a list falls into sections. The tests share no fixture; they build
 * their records by hand and read them back.
 */
#include "foundation/settings/RaSetting.h"
#include "foundation/text/Text.h"
#include "library/MediaLibrary.h"
#include "library/lists/ListData.h"
#include "library/records/ConcreteMediaItem.h"
#include "platform/core/Home.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

TEST(SongRecord, IsNamedByWhatItSays) {
    MediaItem song;
    // The identifier is the MD5 of title and duration written one after the other: an empty song
    // gives "0", and abc with duration 1 gives "abc1".
    EXPECT_EQ(song.identifier(), stringWithMD5Encryption("0"));
    song.setTitle("abc");
    EXPECT_EQ(song.identifier(), stringWithMD5Encryption("abc0"));
    song.setDuration(1);
    EXPECT_EQ(song.identifier(), stringWithMD5Encryption("abc1"));
}

TEST(SongRecord, EqualsTheSameSong) {
    const auto record = [](int songId, std::optional<qint64> persistentId) {
        MediaItem song;
        song.setSongId(songId);
        song.setPersistentID(persistentId);
        return song.copy();
    };
    // Both ids have to agree, and a missing persistent id equals only another missing one.
    EXPECT_TRUE(record(1, {})->isEqual(*record(1, {})));
    EXPECT_TRUE(record(1, 5)->isEqual(*record(1, 5)));
    EXPECT_FALSE(record(1, 5)->isEqual(*record(1, {})));
    EXPECT_FALSE(record(1, {})->isEqual(*record(1, 5)));
    EXPECT_FALSE(record(1, 5)->isEqual(*record(2, 5)));

    ConcreteMediaItem first, second;
    for (ConcreteMediaItem *track : {&first, &second}) {
        // Neither record is given an id here, so the place and the track decide.
        track->setLocationType(LocationType::HomeRelative);
        track->setFilePath("/Documents/a.ape");
    }
    EXPECT_TRUE(first.isEqual(second));
    second.setTrack(2); // of a cue sheet
    EXPECT_FALSE(first.isEqual(second));
    EXPECT_TRUE(MediaItem().isEqual(ConcreteMediaItem()));
    // The comparison isn't symmetric. It goes by the record it is called on, and a concrete one
    // doesn't equal a plain one even when both are empty.
    EXPECT_FALSE(ConcreteMediaItem().isEqual(MediaItem()));
}

TEST(SongRecord, ChoosesTheNearestQuality) {
    const auto offering = [](std::initializer_list<std::pair<int, int>> typesAndRates) {
        QList<OnlineMusicUrlInfoModel> infos;
        for (const auto &[type, bitrate] : typesAndRates) {
            OnlineMusicUrlInfoModel &info = infos.emplaceBack();
            info.type = type;
            info.bitrate = bitrate;
        }
        MediaItem song;
        song.setDownloadingURLLists(infos);
        return song.copy();
    };
    struct Case {
        std::initializer_list<std::pair<int, int>> offered;
        int wanted;
        int chosen; // -1: none
    };
    // The wanted type comes first, then one below it (3 gives 1, not 5), then one above (2 gives
    // 5). Of 3 and 4, both above 2, the 4 is taken. Type 9 isn't chosen for 2, and a wanted -1
    // gets nothing.
    for (const auto &[offered, wanted, chosen] :
         {Case{{{1, 0}, {3, 0}, {5, 0}}, 3, 3}, Case{{{1, 0}, {5, 0}}, 3, 1}, Case{{{5, 0}}, 2, 5},
          Case{{{3, 0}, {4, 0}}, 2, 4}, Case{{{9, 0}}, 2, -1}, Case{{{1, 0}}, -1, -1}, Case{{}, 2, -1}}) {
        const auto info = offering(offered)->getDownloadUrlInfoByQualityType(wanted);
        EXPECT_EQ(info ? info->type : -1, chosen) << wanted;
    }
    // The highest rate not above the wanted one is taken, 128 for 192. But 999 is chosen for 500
    // although 128 lies below it, and 64 gets none, since 128 is already too much.
    for (const auto &[offered, wanted, chosen] :
         {Case{{{0, 128}, {0, 320}}, 192, 128}, Case{{{0, 128}, {0, 320}}, 999, 320},
          Case{{{0, 128}, {0, 999}}, 500, 999}, Case{{{0, 128}}, 64, -1}}) {
        const auto info = offering(offered)->getUrlInfoByBitrate(wanted);
        EXPECT_EQ(info ? info->bitrate : -1, chosen) << wanted;
    }
}

TEST(SongRecord, KnowsWhereItsSongIs) {
    const QTemporaryDir home;
    Home::setPath(home.path());
    // The signs %, # and ? have a meaning in a URL, so this path comes back whole only if it is
    // encoded on the way in and decoded on the way out.
    const auto path = QStringLiteral("/Documents/100% #1 ü?.mp3");
    MediaItem song;
    song.setUrl(QUrl::fromLocalFile(path));
    EXPECT_EQ(song.contentOfURL(), path);
    song.setLocationType(LocationType::AbsolutePath);
    EXPECT_EQ(song.absoluteUrl().toLocalFile(), path);
    song.setLocationType(LocationType::HomeRelative);
    EXPECT_EQ(song.absoluteUrl().toLocalFile(), Home::path() + path);

    OnlineMusicUrlInfoModel info;
    info.url = "http://music.example/1?a=%20b";
    info.type = RaSetting::getAuditionType();
    MediaItem online;
    online.setLocationType(LocationType::Online);
    online.setPersistentID(1);
    online.setAuditionURLLists({info});
    EXPECT_EQ(online.absoluteUrl(), QUrl(info.url));
}

TEST(SongRecord, KeepsItsAddressesAsText) {
    OnlineMusicUrlInfoModel info;
    info.url = "http://x/\"'\\";
    info.bitrate = 320;
    const auto text = OnlineMusicUrlInfoModel::JSONStringWithUrlInfos({info, info});
    const auto read = OnlineMusicUrlInfoModel::urlInfosWithJSONString(text);
    ASSERT_EQ(read.size(), 2);
    EXPECT_EQ(read[1].url, info.url);
    EXPECT_EQ(read[1].bitrate, 320);
    // Text that is empty, cut off, null, or an object instead of an array gives an empty list.
    for (const char *damaged : {"", "{", "{\"url\":1}", "null"})
        EXPECT_TRUE(OnlineMusicUrlInfoModel::urlInfosWithJSONString(QString::fromLatin1(damaged)).isEmpty());
}

TEST(SongRecord, MakesLargePicturesSmaller) {
    const auto sizeOf = [](QSize size) {
        QImage image(size, QImage::Format_RGB32);
        image.fill(Qt::red);
        QByteArray bytes;
        QBuffer buffer(&bytes);
        image.save(&buffer, "PNG");
        return MediaItem::generateImage(bytes).size();
    };
    // The longer side is brought to 1024 and the other follows: 1500 * 1024 / 2000 = 768. A side
    // of just 1024 stays as it is.
    EXPECT_EQ(sizeOf({2000, 1500}), QSize(1024, 768));
    EXPECT_EQ(sizeOf({1024, 1024}), QSize(1024, 1024));
    EXPECT_TRUE(MediaItem::generateImage("no picture").isNull());
}

TEST(ListContents, StandInSections) {
    const auto titled = [](const char *title) {
        const auto song = std::make_shared<MediaItem>();
        song->setTitle(QString::fromUtf8(title));
        return ListEntry{song, nullptr};
    };
    ListData data;
    for (const char *title : {"b", "Émile", "A", "a", "9", ""})
        data.addObject(titled(title), QString::fromUtf8(title));
    const auto titles = [](const QList<MediaItemPtr> &songs) {
        QStringList texts;
        for (const auto &song : songs)
            texts.append(song->title());
        return texts.join(u',');
    };
    EXPECT_EQ(titles(data.mediaCollection()), "A,a,b,Émile,9,");
    EXPECT_EQ(titles(data.descMediaCollection()), ",9,Émile,b,a,A");
    // Section 26 takes what doesn't begin with A to Z: Émile, 9 and the empty title, in the order
    // they were added.
    EXPECT_EQ(data.mediasByGroupIndex(26)->size(), 3u);
    EXPECT_FALSE(data.mediasByGroupIndex(27) || data.objectByGroup(0, 2) || data.objectByGroup(-1, 0));
    // The first two places don't exist and are passed over. The third takes A away, which leaves
    // five of six.
    for (const auto &[section, row] : {std::pair(27, 0), std::pair(0, 2), std::pair(0, 0)})
        data.removeObjectByGroup(section, row);
    EXPECT_EQ(data.detailItemCount(), 5);
}

TEST(FavoritesCache, TellsWhenItsSongsAreReplaced) {
    MediaItemsUICache cache;
    // No list can have the size -1, so a notice with an empty list could be told from no notice.
    qsizetype told = -1;
    const auto observation = cache.observeKey("localFavoriteItems", [&](const KeyChange &change) {
        told = change.newValue.value<QList<MediaItemPtr>>().size();
    });
    cache.setLocalFavoriteItems({std::make_shared<MediaItem>()});
    EXPECT_EQ(told, 1);
    EXPECT_EQ(cache.localFavoriteItems().size(), 1);
}

} // namespace
