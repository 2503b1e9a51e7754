/*
 * Drives list checks, downloads, unpacking and the storing of backgrounds against a
 * StandInService, and judges them by the files, settings and notices they leave. A download ends
 * in a notice that the fixture turns into a line such as "A done" in ends, and awaitEnds() waits
 * for these lines, sorts them and hands them over. List checks answer through a callback, for
 * which check() waits. The archive and photo tests call SkinArchive and BackgroundFiles directly
 * and need no such wait.
 */
#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/NewMarkers.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/net/Reachability.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"
#include "stand-in/Zip.h"
#include "support/TaggedSong.h"
#include "themes/SkinFixture.h"
#include "themes/ThemeManage.h"
#include "themes/ThemeSettings.h"
#include "themes/service/BackgroundFiles.h"
#include "themes/service/SkinArchive.h"
#include "themes/service/ThemeDownload.h"
#include "themes/service/ThemeRequest.h"

#include <QDirIterator>
#include <gmock/gmock.h>

using namespace testing;

namespace {

class SkinService : public SkinFixture {
protected:
    using Kind = ThemeDownload::Kind;

    SkinService() {
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        ThemeUtil::checkThemeFoldExist();
        // Takes the notices one by one as auto, and keeps each Observation in watching so that it
        // lasts as long as the fixture. The captured word points at a string literal, which
        // outlives them all.
        const auto log = [this](const auto &notice, const char *word) {
            watching.push_back(notice.observe(
                [this, word](const ThemeDownloadInfo &info) { ends.append(info.title + word); }));
        };
        log(Notices::SkinDownloadComplete, " done");
        log(Notices::SkinDownloadFail, " failed");
        log(Notices::BackgroundDownloadComplete, " done");
        log(Notices::BackgroundDownloadFail, " failed");
    }
    // Puts Wi-Fi back for whatever runs next, since a test may end on another pretended status.
    ~SkinService() override { Reachability::pretend(NetworkStatus::ReachableViaWiFi); }

    static void check(ThemeList list) {
        bool isDone = false;
        ThemeRequest request;
        request.check(list, {Unowned, [&] { isDone = true; }});
        // Waits here because the callback writes to a local variable and request lives on the
        // stack. A failed ASSERT leaves only this function, so the calling test goes on.
        ASSERT_TRUE(RunLoop::runUntil([&] { return isDone; }));
    }
    static QStringList namesIn(ThemeList list) {
        QStringList names;
        for (const auto &offer : ThemeLists::offers(list))
            names.append(offer.name);
        return names;
    }
    void download(const QString &title, const QString &path, Kind kind = Kind::Skin) const {
        ThemeDownload::shared().setThemeWithDownload({title, service.url(path), kind});
    }
    QStringList awaitEnds(int count) {
        // Settling after the expected count lets a surplus notice arrive too, which then spoils
        // the comparison. Sorting is needed because downloads that run side by side may end in
        // either order.
        EXPECT_TRUE(RunLoop::runUntil([&] { return ends.size() >= count; }) && RunLoop::settle());
        ends.sort();
        return std::exchange(ends, {});
    }
    static QStringList allBelow(const QString &folder) {
        QStringList paths;
        // Hidden and system entries are included so that leftovers with such names, or broken
        // links, are seen as well.
        for (QDirIterator entry(folder, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                                QDirIterator::Subdirectories);
             entry.hasNext();)
            paths.append(entry.next().mid(folder.size() + 1));
        paths.sort();
        return paths;
    }

    StandInService service;
    QStringList ends;
    // Declared after ends, so it is destroyed first and no callback can write to a list that is
    // gone.
    std::vector<Observation> watching;
};

TEST_F(SkinService, FetchesAListOnlyForANewStampAndMarksItsScreens) {
    // 0x13 sets bits 0, 1 and 4. The marks clear bits 0 and 4 and must leave bit 1 alone, hence
    // 0x2 below. Skins is marked twice because both the recommended and the popular list belong to
    // it.
    changeSetting("NewMarkers", 0x13);
    QList<NewMarker> marked;
    const auto marks = Notices::NewMarkers.observe([&](NewMarker marker) { marked.append(marker); });
    ThemeManage::checkTheme();
    ASSERT_TRUE(RunLoop::runUntil([&] { return marked.size() == 3; }));
    EXPECT_THAT(marked, ElementsAre(NewMarker::Skins, NewMarker::Skins, NewMarker::Backgrounds));
    EXPECT_EQ(sharedSettingsDictionary()->value("NewMarkers").toInt(), 0x2);
    EXPECT_EQ(namesIn(ThemeList::Backgrounds).value(0), "view60.jpg");

    // The stamp has not changed since checkTheme(), so the list must not be fetched a second time.
    // Once the cached file is removed, the same stamp no longer holds the fetch back.
    check(ThemeList::RecommendedSkins);
    EXPECT_EQ(service.calls("/skin/recommend_skin/list_").size(), 1);
    QFile::remove(ThemeUtil::cachSkinRecommendListPath());
    check(ThemeList::RecommendedSkins);
    EXPECT_EQ(namesIn(ThemeList::RecommendedSkins).size(), 4);
}

TEST_F(SkinService, KeepsTheOldListAndStampWhenACheckFails) {
    check(ThemeList::PopularSkins);
    // Runs another check and demands the three names and the stamp 1001 of the first one. As the
    // served stamp is 2 from here on, each of these checks has a reason to ask for the new list.
    const auto isAsBefore = [] {
        check(ThemeList::PopularSkins);
        return namesIn(ThemeList::PopularSkins).size() == 3 &&
               sharedSettingsDictionary()->value("kThemeSkinRankUpdateTag") == "1001";
    };
    service.serve("/skin/hot_skin/timestamp.json", stand_in::success("2"));
    // An empty list counts as a failure and must not replace the three names.
    service.serve("/skin/hot_skin/list_2.json", stand_in::success(QVariantList{}));
    EXPECT_TRUE(isAsBefore());
    // This list is acceptable, so a trouble that let it through would leave one name instead of
    // three.
    service.serve("/skin/hot_skin/list_2.json",
                  stand_in::success(QVariantList{QVariantMap{{"recommendName", "A"}}}));
    for (const auto trouble : {Trouble::Failing, Trouble::Cut, Trouble::ErrorPage, Trouble::Refusing}) {
        service.setTrouble(trouble, "/skin/hot_skin/list_");
        EXPECT_TRUE(isAsBefore()) << int(trouble);
    }
    service.setTrouble(Trouble::None, "/skin/hot_skin/list_");
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    EXPECT_TRUE(isAsBefore());
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);

    QFile::remove(ThemeUtil::cachSkinRankListPath());
    // A folder with something in it stands where the list is to be written, so storing fails after
    // a good answer. Were the stamp raised to 2 all the same, the next check would take the list
    // for current.
    QDir().mkpath(ThemeUtil::cachSkinRankListPath() + "/in the way");
    check(ThemeList::PopularSkins);
    EXPECT_EQ(sharedSettingsDictionary()->value("kThemeSkinRankUpdateTag"), "1001");
}

TEST_F(SkinService, OffersOnlyNamesThatStayInTheirFolder) {
    // Names with a path, a line break or nothing in them are dropped, as are a null and an entry
    // that is no object. The id of the good one holds & and =, which must be encoded or they would
    // add a parameter to the address.
    service.serve("/skin/hot_skin/list_1001.json", stand_in::bytes(R"({"code": true, "data": [
        {"recommendName": "../Settings"}, {"recommendName": ".."}, {"recommendName": "a\nb"}, {"recommendName": ""},
        {"recommendName": null}, 7, {"recommendName": "Good", "id": "1&x=2", "size": null, "more": [null]}]})"));
    check(ThemeList::PopularSkins);
    const auto offers = ThemeLists::offers(ThemeList::PopularSkins);
    ASSERT_EQ(offers.size(), 1);
    EXPECT_EQ(offers[0].download.toEncoded(), service.url("/skin/apiSkin/download?id=1%26x%3D2"));
    // A title can reach the download without passing through a list, so the name is refused here
    // as well.
    download("../Outside", "/skin/apiSkin/download?id=0");
    EXPECT_THAT(awaitEnds(1), ElementsAre("../Outside failed"));
}

TEST_F(SkinService, InstallsEverySkinAndAppliesTheOneChosenLast) {
    download("A", "/skin/apiSkin/download?id=0");
    download("B", "/skin/apiSkin/download?id=0");
    EXPECT_THAT(awaitEnds(2), ElementsAre("A done", "B done"));
    // B was asked for last and is applied whichever of the two arrives first.
    EXPECT_EQ(currentTheme()->themeName(), "B");
    EXPECT_THAT(QDir(ThemeUtil::customSkinsFolderPath()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
                ElementsAre("A", "B"));

    // A is installed already, so asking for it again ends as done even with the address /nowhere.
    download("A", "/nowhere");
    download("C", "/skin/apiSkin/download?id=1");
    // This choice is made while C is still on its way, so C is installed but not applied.
    ThemeManage::shared().replaceThemeWithThemeName("Night", SkinType::BuiltIn);
    EXPECT_THAT(awaitEnds(2), ElementsAre("A done", "C done"));
    EXPECT_EQ(currentTheme()->themeName(), "Night");
}

TEST_F(SkinService, LeavesNothingOfAFailedDownloadSaysSoAndTakesItAgain) {
    QStringList toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.append(text); };
    for (const auto trouble : {Trouble::Failing, Trouble::ErrorPage}) {
        service.setTrouble(trouble);
        download("A", "/skin/apiSkin/download?id=0");
        EXPECT_THAT(awaitEnds(1), ElementsAre("A failed"));
    }
    service.setTrouble(Trouble::None);
    // 65 << 20 is 68,157,440 bytes. The download must end as failed and leave no part of them in
    // the skins folder, just like the two before it.
    service.serve("/endless", stand_in::bytes(QByteArray(65 << 20, 'x')));
    download("A", "/endless");
    EXPECT_THAT(awaitEnds(1), ElementsAre("A failed"));
    EXPECT_THAT(allBelow(ThemeUtil::customSkinsFolderPath()), IsEmpty());
    EXPECT_THAT(toasts, ElementsAre("下载失败", "下载失败", "下载失败"));

    service.setTrouble(Trouble::Cut); // it goes on from there
    // After three failures under the same name, a new request for A must still be taken up.
    download("A", "/skin/apiSkin/download?id=0");
    EXPECT_THAT(awaitEnds(1), ElementsAre("A done"));
}

TEST_F(SkinService, ClearsAwayWhatAnEarlierRunWasInTheMiddleOf) {
    const auto skins = ThemeUtil::customSkinsFolderPath() + "/",
               pictures = ThemeUtil::customBackgroundPath() + "/";
    const auto unpacking = ThemeUtil::ThemeListPath() + "/temp_A";
    for (const auto &path :
         {skins + "A.ziptmp", skins + "B.zip", skins + "Ctmp/play/skin.xml", pictures + "D.jpg",
          pictures + "D.jpgtmp", pictures + "tmp", pictures + "Preview/tmp", unpacking + "/x"})
        writeFile(path, "x");
    // The first call in a run does the clearing, so the leftovers have to be in place before it.
    ThemeDownload::shared();
    // Files ending in .zip or tmp go, but Ctmp stays because it is a folder. Among the pictures, a
    // file called just "tmp" stays too, while D.jpgtmp goes. chopped(1) takes off the slash that
    // allBelow() counts itself.
    EXPECT_THAT(allBelow(skins.chopped(1)), ElementsAre("Ctmp", "Ctmp/play", "Ctmp/play/skin.xml"));
    EXPECT_THAT(QDir(pictures).entryList(QDir::Files), ElementsAre("D.jpg", "tmp"));
    EXPECT_FALSE(QFileInfo::exists(unpacking));
}

TEST_F(SkinService, InstallsNothingOfAHostileArchive) {
    using stand_in::zip;
    const stand_in::ZipEntry good{"skin/play/skin.xml", "<Theme Ver='4'/>"};
    const QByteArray zeros(9 << 20, 0);
    QList<stand_in::ZipEntry> many;
    for (int number = 0; number < 2001; ++number)
        many.append({"skin/" + QByteArray::number(number)});
    auto damaged = zip({good, {"skin/picture", QByteArray::fromHex("0123456789abcdef")}});
    // The name is 12 bytes long, so 14 bytes from its start lies in the entry's data. Flipping one
    // bit there leaves the archive well formed but breaks its checksum.
    damaged[damaged.indexOf("skin/picture") + 14] ^= 1;
    const std::pair<const char *, QByteArray> archives[] = {
        {"up", zip({good, {"skin/../../../escaped", "x"}})},
        {"up with backslashes", zip({good, {"..\\..\\escaped", "x"}})},
        {"absolute", zip({good, {home.path("escaped").toUtf8(), "x"}})},
        {"a null in a name", zip({good, {QByteArray("skin/a\0b", 8), "x"}})},
        {"a link", zip({good, {"skin/link", Home::path().toUtf8(), 0120777}})},
        {"a bomb", zip({good, {"skin/zeros", zeros}})},
        {"a bomb that lies", zip({good, {"skin/zeros", zeros, 0100644, 10}})},
        {"shorter than it says", zip({good, {"skin/short", "abc", 0100644, 10}})},
        {"too many entries", zip(many)},
        {"huge pictures", zip({good, {"skin/a.png", hugePicture()}, {"skin/b.png", hugePicture()}})},
        {"too deep", zip({good, {QByteArray("a/").repeated(200) + "b", "x"}})},
        {"damaged", damaged},
        {"cut", zip({good}).chopped(10)},
        {"no folder", zip({{"skin.xml", "x"}})},
        {"empty", zip({})},
    };
    RunLoop::settle();
    // The whole home is compared, not just the skins folder, so that a file which got out or a
    // forgotten temporary folder is noticed.
    const auto before = allBelow(Home::path());
    for (const auto &[what, bytes] : archives) {
        write(home.path("A.zip"), bytes);
        EXPECT_FALSE(SkinArchive::install(home.path("A.zip"), "A")) << what;
        EXPECT_EQ(allBelow(Home::path()), before) << what;
    }

    // What lies beside the skin folder is left out, and that folder takes the name A. The leading
    // ./ and the backslash are read as parts of a path, and name bytes that are not UTF-8 still
    // become 背景.png.
    write(home.path("A.zip"),
          zip({{"__extra/", {}, 040755}, {"readme", "x"}, {"./skin\\\xb1\xb3\xbe\xb0.png", "x"}, good}));
    EXPECT_TRUE(SkinArchive::install(home.path("A.zip"), "A"));
    EXPECT_THAT(allBelow(ThemeUtil::customSkinsFolderPath()),
                ElementsAre("A", "A/play", "A/play/skin.xml", "A/背景.png"));
}

TEST_F(SkinService, UnpacksTheRightBytesOrFailsWhicheverByteIsDamaged) {
    const auto contents = QByteArray("<Theme Ver='4'/>").repeated(3);
    const auto whole = stand_in::zip({{"skin/skin.xml", contents}});
    // Some bytes, such as those of a time or a name, can change without harm to the contents, so
    // unpacking may succeed. It must then give the right contents; the file's name is not
    // compared.
    for (qsizetype at = 0; at < whole.size(); ++at) {
        auto damaged = whole;
        damaged[at] ^= 0x41;
        write(home.path("A.zip"), damaged);
        const QTemporaryDir folder;
        if (!SkinArchive::unpack(home.path("A.zip"), folder.path()))
            continue;
        for (QDirIterator entry(folder.path(), QDir::Files, QDirIterator::Subdirectories); entry.hasNext();) {
            QFile file(entry.next());
            EXPECT_TRUE(file.open(QIODevice::ReadOnly) && file.readAll() == contents) << at;
        }
    }
}

TEST_F(SkinService, KeepsABackgroundOnlyWhenItIsAPicture) {
    // The transfer itself succeeds here, so only a look at the contents can tell that this is no
    // picture.
    service.serve("/noise", stand_in::bytes(QByteArray(20'000, 'x')));
    download("a.jpg", "/noise", Kind::Background);
    EXPECT_THAT(awaitEnds(1), ElementsAre("a.jpg failed"));
    EXPECT_EQ(ThemeSettings::background().type, BackgroundType::OfSkin);

    download("a.jpg", "/skin/picture/60_1152x1536.jpg", Kind::Background);
    EXPECT_THAT(awaitEnds(1), ElementsAre("a.jpg done"));
    EXPECT_EQ(ThemeSettings::background(), (BackgroundChoice{"a.jpg", BackgroundType::Downloaded}));
    EXPECT_EQ(QImage(ThemeUtil::backgroundPreviewPathWithName("a.jpg", BackgroundType::Downloaded)).size(),
              QSize(180, 290));
}

TEST_F(SkinService, KeepsOfAPhotoWhatWindowsCanShowAndNeverOverwritesOne) {
    QSet<QString> names;
    // Photos are scaled to cover 300 by 400 and lose the height beyond that. 800 by 600 shrinks by
    // 400 / 600 to 533 by 400 and keeps its extra width; 300 by 800 already has the width and is
    // cut to 400.
    for (const auto &[photo, stored] :
         {std::pair{QSize(600, 800), QSize(300, 400)}, {{800, 600}, {533, 400}}, {{300, 800}, {300, 400}}}) {
        const auto name = BackgroundFiles::storePhoto(stand_in::cover(1, photo), {300, 400});
        EXPECT_EQ(QImage(ThemeUtil::backgroundPathWithName(name, BackgroundType::Photo)).size(), stored);
        names.insert(name);
    }
    EXPECT_EQ(names.size(), 3);

    QDir(ThemeUtil::photoBackgroundPath()).removeRecursively();
    // A file stands where the folder should be, so nothing can be stored and the name comes back
    // null.
    write(ThemeUtil::photoBackgroundPath(), "in the way");
    EXPECT_TRUE(BackgroundFiles::storePhoto(stand_in::cover(1), {300, 400}).isNull());
}

} // namespace
