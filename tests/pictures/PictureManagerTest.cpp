#include "pictures/PictureManager.h"
#include "foundation/storage/SettingsDictionary.h"
#include "library/LibraryServices.h"
#include "library/SynchronizedLibrary.h"
#include "library/lists/ListManager.h"
#include "pictures/ImageProcessing.h"
#include "pictures/JoinPictures.h"
#include "pictures/PictureServices.h"
#include "pictures/PictureUtil.h"
#include "platform/core/KeyedArchive.h"
#include "platform/net/Reachability.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"
#include "support/SongWithCover.h"
#include "support/TemporaryHome.h"

#include <QDirIterator>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

QByteArray jpeg(const QColor &color, QSizeF size = {400, 300}) {
    return stand_in::encoded(imageWithColor(color, size).pixels());
}

class LocalPictures : public testing::Test {
protected:
    // Pins the network state, so that the machine's own connection has no say in a test.
    LocalPictures() { Reachability::pretend(NetworkStatus::ReachableViaWiFi); }

    static PictureManager &manager() { return PictureManager::sharedPictureManager(); }
    // Gives back the very object it was given, so a test can change the song it has stored.
    static MediaItemPtr stored(const MediaItemPtr &song) {
        EXPECT_GT(ListManager::sharedListManager().addNewMediaItem(song), 0);
        return song;
    }
    PictureInfoOfSong record() const {
        return PictureInfoOfSong::pictureInfoOfSongFromCacheFile(song->identifier());
    }

    // What has been posted since the last call, once there is so much: file names, markers, "" and "failed".
    QStringList posted(int count) {
        // At least this many must come. Settling afterwards lets surplus notices arrive too, so
        // that an exact comparison fails on one too many. The list is left empty for the next
        // call.
        EXPECT_TRUE(RunLoop::runUntil([&] { return names.size() >= count; }));
        RunLoop::settle();
        return std::exchange(names, {});
    }
    QStringList load(const MediaItemPtr &wanted, int count = 1) {
        manager().loadPictureWithMediaItem(wanted);
        return posted(count);
    }

    // The order of these members counts. The home must stand before the library is opened in it,
    // and the library before a song is stored. The list of names comes before the observers that
    // write to it, and so outlives them.
    const TemporaryHome home;
    const bool hasLibrary = ListManager::sharedListManager().ensureDBExecutable();
    const MediaItemPtr song = stored(songWithCover({"Thaw", "Mara Quillon"}));
    const QString folder = PictureUtil::artistDirectory("Mara Quillon");
    QStringList names;
    PictureSearching searched;
    const Observation loading = Notices::PictureLoadingFinished.observe([this](const PictureLoading &result) {
        // Takes what follows the last slash. A marker has no slash and stays whole, and an empty
        // path gives "", which means that no picture was found.
        names += result.downloadSucceeded == false ? "failed" : result.pictureFilePath.section(u'/', -1);
    });
    const Observation searching =
        Notices::PictureSearchingFinished.observe([this](const PictureSearching &result) {
            searched = result;
            names += result.searchDownloaded ? "searched" : "search failed";
        });
};

TEST_F(LocalPictures, AnArtistsPictureIsTakenKeptAndGivenUpWhenItsFileGoes) {
    EXPECT_THAT(load(song), ElementsAre(""));
    writeFile(folder + "b.jpeg", jpeg(Qt::red));
    writeFile(folder + "c.JPG", jpeg(Qt::red));
    EXPECT_THAT(load(song), ElementsAre("b.jpeg"));
    // This name sorts before b.jpeg but comes after b.jpeg has been taken, so it must not displace
    // it.
    writeFile(folder + "a.jpg", jpeg(Qt::blue));
    TemporaryHome::restart();
    // Repeated because a random pick between the two files would pass all eight rounds only once
    // in 256 times.
    for (int again = 0; again < 8; ++again)
        EXPECT_THAT(load(song), ElementsAre("b.jpeg"));
    EXPECT_EQ(manager().loadLocalImage(song).size(), QSizeF(400, 300));

    song->setEmbededPicExist(true);
    const auto full = PictureInfoOfSong::fullPictureInfoOfSong(*song);
    QStringList rows;
    for (const auto &item : full.pictureInfoCacheItems)
        rows += item.pictureName;
    // The two markers lead the list and the files follow by name, which puts the kept "b" at index
    // 3.
    EXPECT_THAT(rows, ElementsAre("NoPicture", "EmbededPicture", "a", "b"));
    EXPECT_EQ(full.selectedIndex(), 3);

    // With the flag left on, the song's own cover would step in for the lost file instead of
    // a.jpg.
    song->setEmbededPicExist(false);
    QFile::remove(folder + "b.jpeg");
    EXPECT_THAT(load(song), ElementsAre("a.jpg"));
}

TEST_F(LocalPictures, WhatNobodyHasChosenGivesWayToTheSongsOwnCover) {
    writeFile(folder + "a.jpg", jpeg(Qt::red));
    // The file is only taken for want of anything better: it yields as soon as there is a cover,
    // and returns when the cover goes.
    for (const bool hasCover : {false, true, false}) { // its file is tagged anew each time
        song->setEmbededPicExist(hasCover);
        EXPECT_THAT(load(song), ElementsAre(hasCover ? "EmbededPicture" : "a.jpg"));
    }
    // The same file as before, but now the user has picked it, so the cover no longer wins.
    manager().changePictureWithCacheItem({"a", "Mara Quillon", PictureLocation::Local}, song);
    // Takes away the notice of the change itself, which would otherwise count for the next load.
    posted(1);
    song->setEmbededPicExist(true);
    EXPECT_THAT(load(song), ElementsAre("a.jpg"));
    const auto file = PictureUtil::pictureCacheFilePath(song->identifier());
    auto fields = KeyedArchive::read(file).toMap();
    fields.remove("ChosenAt"); // an older version has stored it, and didn't tell who had chosen
    ASSERT_TRUE(KeyedArchive::write(file, fields));
    // A record that doesn't tell when the choice was made counts as the user's own choice, so the
    // cover still doesn't replace it.
    EXPECT_THAT(load(song), ElementsAre("a.jpg"));
}

TEST_F(LocalPictures, ASongsOwnCoverShowsUntilAllAreSwitchedOff) {
    const auto covered = stored(songWithCover({"Covered", "Anna"}, jpeg(Qt::green, {1600, 1600})));
    EXPECT_THAT(load(covered), ElementsAre("EmbededPicture"));
    std::vector<UIImage> images;
    for (int again = 0; again < 2; ++again) {
        manager().loadImage(PictureMarker::Embedded, covered, {200, 100},
                            {Unowned, [&](const UIImage &image) { images.push_back(image); }});
        // The first request is finished before the second begins, so the two are not merged.
        RunLoop::settle();
    }
    // A square picture has to cover a box of 200 by 100, so the longer side decides and the height
    // becomes 200 as well.
    EXPECT_EQ(images.at(0).size(), QSizeF(200, 200));
    EXPECT_EQ(images.at(0), images.at(1));

    manager().changePictureWithCacheItem({PictureMarker::None, {}, PictureLocation::None}, song);
    const auto applied = Notices::ApplyAllEmbededPictures.observe([this] { names += "applied"; });
    manager().applyEmbededPictureToAllMediaItems(false);
    EXPECT_THAT(posted(2), ElementsAre("NoPicture", "applied"));
    EXPECT_THAT(load(covered), ElementsAre(""));
    // This choice is overruled by switching all covers on. The other song has made the same choice
    // but has no cover to show, so it keeps "NoPicture".
    manager().changePictureWithCacheItem({PictureMarker::None, {}, PictureLocation::None}, covered);
    manager().applyEmbededPictureToAllMediaItems(true);
    posted(2);
    EXPECT_THAT(load(covered), ElementsAre("EmbededPicture"));
    EXPECT_THAT(load(song), ElementsAre("NoPicture"));
}

TEST_F(LocalPictures, ThumbnailsFollowThePicture) {
    // Taken as it stands, the slash would split the artist's name into two folders.
    song->setArtist("Up/Down");
    PictureUtil::clearCaches();
    writeFile(PictureUtil::pictureFilePathWithArtist("Up/Down", "a"), jpeg(Qt::red));
    int updates = 0;
    const auto updated = Notices::ThumbnailUpdated.observe([&] {
        ++updates;
        // Whoever hears the notice may ask at once: the artist's thumbnail is there already. It
        // stays even on the second notice, when the song has given up its picture.
        EXPECT_FALSE(manager().thumbnails().thumbnailForArtist("Up/Down").isNull());
    });
    load(song);
    TemporaryHome::restart();
    auto &thumbnails = manager().thumbnails();
    EXPECT_EQ(thumbnails.thumbnailForMediaItem(song->identifier()).size(), QSizeF(60, 60));
    EXPECT_EQ(thumbnails.thumbnailForArtist("Up/Down").size(), QSizeF(100, 100));

    // A default of its own makes the later comparison tell more than that both images are null.
    thumbnails.setDefaultThumbnail(createUIImageFromUIColor(Qt::gray));
    manager().changePictureWithCacheItem({PictureMarker::None, {}, PictureLocation::None}, song);
    posted(1);
    // One came from loading the picture and one from giving it up.
    EXPECT_EQ(updates, 2);
    EXPECT_EQ(thumbnails.thumbnailForMediaItem(song->identifier()), thumbnails.defaultThumbnail());
    EXPECT_GT(PictureUtil::totalCacheSize(), 0U);
    PictureUtil::clearCaches();
    EXPECT_EQ(PictureUtil::totalCacheSize(), 0U);
}

TEST_F(LocalPictures, AnAlbumsThumbnailIsTheDevicesArtworkOrTheDefault) {
    struct Device : DeviceMediaLibrary {
        QImage artwork(qint64 id) const override {
            // The number needs more than 32 bits: cut down to an int it would become 0 and find
            // nothing. The artwork is twenty times as wide as high, so filling a square means
            // cutting its sides.
            return id == 1LL << 40 ? imageWithColor(Qt::red, {600, 30}).pixels() : QImage();
        }
    };
    libraryServices().deviceMediaLibrary = std::make_shared<Device>();
    auto &thumbnails = manager().thumbnails();
    thumbnails.setDefaultThumbnail(createUIImageFromUIColor(Qt::gray));
    const auto album = thumbnails.thumbnailForAlbum(1LL << 40);
    EXPECT_EQ(album.size(), QSizeF(100, 100));
    // The last corner is red, so the picture fills the square and leaves no empty strip below.
    EXPECT_EQ(colorAtPixel(album, {99, 99}), QColor(Qt::red));
    EXPECT_EQ(thumbnails.thumbnailForAlbum(7), thumbnails.defaultThumbnail());
}

TEST_F(LocalPictures, RowIconsAreLoadedOnceAndHeartsWithEachSkin) {
    auto &caches = manager().imageCaches();
    QColor skin = Qt::red;
    // Refers to the variable and not to its present colour, so that a later change of skin is seen
    // by the next load.
    pictureServices().inLoveImage = [&] { return imageWithColor(skin, {9, 11}); };
    caches.loadLocalCellImages();
    // The local images don't include the heart, which comes with all the images or with the
    // skin's.
    EXPECT_TRUE(caches.cellInloveImage.isNull());
    const auto add = caches.cellAddToListImage;
    caches.loadAllCellImages();
    skin = Qt::blue;
    caches.loadLocalCellThemeImages();
    // Loading the skin's images leaves the other icons as they were.
    EXPECT_EQ(caches.cellAddToListImage, add);
    EXPECT_EQ(caches.cellDownloadFailedImage.size(), QSizeF(12, 12));
    // Four times the 9 by 11 of the skin's image.
    EXPECT_EQ(caches.cellInloveImage.size(), QSizeF(36, 44));
    EXPECT_EQ(colorAtPixel(caches.cellInloveImage, {5, 5}), skin);
}

// Anna has one picture on the disk, which her songs find by themselves.
class ChosenPictures : public SynchronizedLibrary {
protected:
    ChosenPictures() {
        joinPictures();
        writeFile(PictureUtil::pictureFilePathWithArtist("Anna", "found"), jpeg(Qt::red));
    }

    // All of a song's names are its title.
    void write(const QString &name, const QString &title) const {
        // The sound depends on the file's name alone. Writing a file again under another title
        // therefore changes its tags but not its sound.
        writeSong(at(name), {title, "Anna", "First", "sound of " + name});
    }
    MediaItemPtr songAt(const QString &name) const {
        return manager.mediaItemsWithFilePath("/Documents/" + name);
    }
    QString shownBy(const QString &name) const {
        QString shown;
        // Observes during this call only, and keeps the last path if several are posted.
        const auto loading = Notices::PictureLoadingFinished.observe(
            [&](const PictureLoading &result) { shown = result.pictureFilePath.section(u'/', -1); });
        EXPECT_TRUE(PictureManager::shared().loadLocalPicture(songAt(name)));
        RunLoop::settle();
        return shown;
    }
    void choose(const QString &name, const QString &picture) {
        // Choices are compared by their time, so no two of them may fall on the same moment.
        clock.advance(std::chrono::seconds(1));
        PictureManager::shared().changePictureWithCacheItem(
            picture.isEmpty() ? PictureInfoCacheItem{PictureMarker::None, {}, PictureLocation::None}
                              : PictureInfoCacheItem{picture, "Anna", PictureLocation::Local},
            songAt(name));
        RunLoop::settle();
    }
    void retitle(const QString &name, const QString &title) {
        write(name, title);
        // Returns only when the library has read the new title, so that what follows is done under
        // the new name.
        EXPECT_TRUE(comesTrue([&] { return songAt(name)->title() == title; }));
    }
};

TEST_F(ChosenPictures, FollowTheirSongThroughAllItsNames) {
    write("1.mp3", "Sogn");
    start();
    // Both names get a record with the picture that was found by itself. These old records must
    // not win over a choice made later under the other name.
    for (const QString title : {"Song", "Sogn"}) { // each has a record then
        EXPECT_EQ(shownBy("1.mp3"), "found.jpg");
        retitle("1.mp3", title);
    }
    choose("1.mp3", {});
    retitle("1.mp3", "Song");
    EXPECT_EQ(shownBy("1.mp3"), "NoPicture");
    // The record under "Sogn" still holds the earlier choice of no picture, and this later one has
    // to prevail over it.
    choose("1.mp3", "found");
    retitle("1.mp3", "Sogn");
    EXPECT_EQ(shownBy("1.mp3"), "found.jpg");
}

TEST_F(ChosenPictures, AreLentToABetterCopyThatWasHeardBefore) {
    write("1.mp3", "Song");
    write("2.mp3", "Song (Remastered)");
    start();
    // Gives the better copy a record of its own, in which nobody has chosen anything.
    EXPECT_EQ(shownBy("2.mp3"), "found.jpg");
    choose("1.mp3", {});
    // The file is moved away rather than deleted, so that the very same song can come back.
    const QString away = home.path() + "/1.mp3";
    ASSERT_TRUE(QFile::rename(at("1.mp3"), away));
    EXPECT_TRUE(becomes({"2.mp3"}));
    EXPECT_EQ(shownBy("2.mp3"), "NoPicture");
    ASSERT_TRUE(QFile::rename(away, at("1.mp3")));
    EXPECT_TRUE(becomes({"1.mp3", "2.mp3"}));
    // The choice was only lent: with the first song back, the copy shows its own picture again.
    EXPECT_EQ(shownBy("2.mp3"), "found.jpg");
    EXPECT_EQ(shownBy("1.mp3"), "NoPicture");
}

TEST_F(ChosenPictures, AreNeverReplacedByALentOne) {
    writeFile(PictureUtil::pictureFilePathWithArtist("Anna", "mine"), jpeg(Qt::blue));
    write("1.mp3", "Song");
    write("2.mp3", "Song (Remastered)");
    start();
    choose("2.mp3", "mine");
    const QString record = PictureUtil::pictureCacheFilePath(songAt("2.mp3")->identifier());
    // The second round takes the time out of the stored choice, which must hold just as well
    // without it.
    for (const bool isFromBefore : {false, true}) {
        if (isFromBefore) { // an older version has stored it
            auto fields = KeyedArchive::read(record).toMap();
            fields.remove("ChosenAt");
            ASSERT_TRUE(KeyedArchive::write(record, fields));
        }
        // Made after the choice for the other copy, so a mere comparison of times would let this
        // one win.
        choose("1.mp3", {});
        const QString away = home.path() + "/1.mp3";
        // Has to be read while the file is in its place, since the song is looked up by its path.
        const QString missing = songAt("1.mp3")->identifier();
        ASSERT_TRUE(QFile::rename(at("1.mp3"), away));
        // Waits until the copy really stands for the missing song. Before that its own picture
        // would show anyway and the check would prove nothing.
        EXPECT_TRUE(comesTrue([&] { return manager.standsFor(songAt("2.mp3")->songId(), missing); }));
        EXPECT_EQ(shownBy("2.mp3"), "mine.jpg") << isFromBefore;
        ASSERT_TRUE(QFile::rename(away, at("1.mp3")));
        EXPECT_TRUE(becomes({"1.mp3", "2.mp3"}));
        EXPECT_EQ(shownBy("2.mp3"), "mine.jpg") << isFromBefore;
    }
}

class OnlinePictures : public LocalPictures {
protected:
    // Sets the reply to a search: one artist with one picture. The texts go into the XML
    // unescaped, so they must hold no quotes or markup. All three are filled in at once, so a
    // percent sign in one is not taken for a place to fill.
    void offer(const QString &server, const QString &artist, const QString &id) {
        service.serve("/picsearch",
                      stand_in::bytes(QString("<ra_song_list ip='%1'><ra_songinfo artist='%2'>"
                                              "<pic id='%3' uid3='/../x'/></ra_songinfo></ra_song_list>")
                                          .arg(server, artist, id)
                                          .toUtf8()));
    }

    StandInService service;
};

TEST_F(OnlinePictures, TheFirstOneFoundIsTakenAndOtherSongsOfTheArtistShareIt) {
    changeSetting("AutoDownloadPicture", "Off");
    EXPECT_THAT(load(song), ElementsAre(""));
    changeSetting("AutoDownloadPicture", "On");
    // Two requests are made before the first is answered. Each posts "" at once, but the picture
    // is fetched and reported only once.
    manager().loadPictureWithMediaItem(song);
    EXPECT_THAT(load(song, 3), ElementsAre("", "", "1090.jpg"));
    EXPECT_EQ(record().pictureInfoCacheItems.size(), 3);
    EXPECT_TRUE(PictureInfoOfSong::usedPictureUrlOfMediaItem(*song).path().endsWith("_1090.jpg"));

    const auto sibling = stored(songWithCover({"Small Hours", "Mara Quillon"}));
    // No "" comes first, as the file that was fetched for the other song is already in the
    // artist's folder.
    EXPECT_THAT(load(sibling), ElementsAre("1090.jpg"));
    const auto full = PictureInfoOfSong::fullPictureInfoOfSong(*sibling);
    EXPECT_EQ(full.pictureInfoCacheItems.at(3).description(), "Mara Quillon[1092](网络)");
    manager().changePictureWithCacheItem(full.pictureInfoCacheItems[3], sibling, full);
    EXPECT_THAT(posted(1), ElementsAre("1092.jpg"));
    // The choice for one song leaves the others of the same artist alone.
    EXPECT_THAT(load(song), ElementsAre("1090.jpg"));
    EXPECT_TRUE(PictureManager::getArtistPictureUrl(1000).path().endsWith("/singerpic/3/142/1000_208.jpg"));
}

TEST_F(OnlinePictures, BetweenSeveralArtistsTheUserChooses) {
    song->setArtist("on"); // Mara Quillon, Neon Almanac, Jonas Wrenfield
    manager().loadPictureWithMediaItem(song);
    // The answer must be in the record before the next load, which then finds several artists,
    // takes none of their pictures and doesn't search again.
    ASSERT_TRUE(RunLoop::runUntil([&] { return !record().pictureInfoCacheItems.isEmpty(); }));
    EXPECT_THAT(load(song), ElementsAre("", ""));
    EXPECT_EQ(service.calls("/picsearch").size(), 1);

    manager().changePictureWithCacheItem(record().pictureInfoCacheItems.last(), song);
    EXPECT_THAT(posted(1), ElementsAre("1122.jpg"));
    // Choosing keeps the whole list that was found, so the user can choose again.
    EXPECT_EQ(record().pictureInfoCacheItems.size(), 3);

    manager().searchPictureWithArtist("Neon", {}, song);
    EXPECT_THAT(posted(1), ElementsAre("searched"));
    EXPECT_EQ(searched.searchDefaultText, "Neon");
    EXPECT_EQ(searched.pictureInfoOfSong.pictureInfoCacheItems.value(0).artist, "Neon Almanac");
    service.setTrouble(Trouble::Failing);
    manager().searchPictureWithArtist("Neon", {}, song);
    EXPECT_THAT(posted(1), ElementsAre("search failed"));
}

TEST_F(OnlinePictures, AnErrorPageNeverBecomesAPicture) {
    for (const auto trouble : {Trouble::ErrorPage, Trouble::Failing, Trouble::Cut}) {
        // Only the pictures themselves are troubled. The search still works, so each round gets as
        // far as the download.
        service.setTrouble(trouble, "/artistpic/");
        EXPECT_THAT(load(song, 2), ElementsAre("", "failed"));
        // An empty folder shows that no part of a broken download stays. It also makes the next
        // round begin with "" again.
        EXPECT_THAT(PictureUtil::enumeratePictureArtistDirectory("Mara Quillon"), ElementsAre());
    }
}

TEST_F(OnlinePictures, ALateDownloadKeepsItsFileAndLeavesTheUsersChoice) {
    service.setTrouble(Trouble::Slow, "/artistpic/");
    load(song);
    // The download has to be under way before the user chooses, or it wouldn't be late.
    ASSERT_TRUE(RunLoop::runUntil([&] { return !service.calls("/artistpic/").isEmpty(); }));
    manager().changePictureWithCacheItem({PictureMarker::None, {}, PictureLocation::None}, song);
    service.setTrouble(Trouble::None, "/artistpic/");
    ASSERT_TRUE(RunLoop::runUntil([&] { return QFile::exists(folder + "1090.jpg"); }));
    // The file has arrived by now, yet only the user's choice is reported.
    EXPECT_THAT(posted(1), ElementsAre("NoPicture"));
    EXPECT_EQ(record().lastUsedPictureName, "NoPicture");
}

TEST_F(OnlinePictures, NoReplyDecidesAPath) {
    service.serve("/hostile/", stand_in::bytes(jpeg(Qt::red)));
    // Each pair is an artist and a picture number as the service might send them. They climb out
    // of the folder, name an absolute path or are too long: 200 of these characters take 600 bytes
    // in UTF-8, where file systems commonly allow 255 for a name.
    for (const auto &[artist, id] : {std::pair<QString, QString>{"..", "../../evil"},
                                     {"../..", ".."},
                                     {"", "/tmp/evil"},
                                     {QString(200, u'长'), QString(300, u'a')}}) {
        // Removes the last round's picture, so that the search below finds this round's.
        PictureUtil::clearCaches();
        offer(service.url("/hostile"), artist, id);
        EXPECT_NE(load(song, 2).last(), "failed");
        QDirIterator files(home.path(""), {"*.jpg"}, QDir::Files | QDir::Hidden,
                           QDirIterator::Subdirectories);
        // The file must lie exactly two levels down, in an artist's folder within the folder of
        // pictures, whatever the reply said. Hidden files are searched as well, since a name may
        // begin with a dot.
        EXPECT_EQ(QFileInfo(QFileInfo(files.next()).path()).path() + u'/',
                  PictureUtil::pictureFileDirectory());
    }
    PictureUtil::clearCaches();
    // An address that leads to the local disk must not be followed, so the download has to fail.
    offer("file://" + home.path(""), "a", "1");
    EXPECT_THAT(load(song, 2), ElementsAre("", "failed"));
}

} // namespace
