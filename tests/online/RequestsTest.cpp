#include "HeardAnswers.h"
#include "OnlineFixture.h"
#include "foundation/network/RaNetWorkBenchmark.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "library/records/MediaItem.h"
#include "online/OnlineMusicCache.h"
#include "online/OnlineMusicManager.h"
#include "stand-in/Catalogue.h"
#include "stand-in/MusicPaths.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// The first call in a test also sends the request for the configuration, so whatever that request
// should meet has to be set before.
OnlineMusicManager &manager() {
    return OnlineMusicManager::getInstance();
}

// The type decides where the songs are asked for: 0 and 7 go to /orvan by id, 6 to the channel's
// songs. Type 2 searches by singer, and there the title goes into the address and the id doesn't.
OnlineListPtr list(int type, int id, const QString &title = {}) {
    const auto made = std::make_shared<OnlineListInfoModel>();
    made->type = type;
    made->list_id = id;
    made->title = title;
    return made;
}

// Filled by the parser, as from a reply, because an album's songs are asked for by the ids in
// song_ids: "1002,1003" ends up as song_id=1002,1003 in the download address.
OnlineListPtr album(const QString &songIds) {
    const auto made = std::make_shared<OnlineAlbumInfoModel>();
    made->parseFromData(QVariantMap{{"_id", 501}, {"song_ids", songIds}}, OnlineListType::Album);
    return made;
}

QString firstOf(int seed) {
    return stand_in::selection(seed, 1).first().title;
}

// What the same request does the second time. Asked: nothing at once, then one answer from the
// service. Cached: the answer at once and no request. CachedAndAsked: the answer at once and again
// after a new request, so two lines in all.
enum class Again { Asked, Cached, CachedAndAsked };

struct Case {
    // A plain function pointer, so the lambdas can't capture anything and have their arguments
    // written out.
    void (*ask)();
    QString address; // C stands for the common parameters
    // The line expected from HeardAnswers. For lists, the first entry is told as type-id and
    // title: "8 from 0-301" is eight lists, the first of type 0 with id 301.
    QString answer;
    // The one line expected when the request fails; a second line would fail the tests too.
    QString failure;
    Again again = Again::Asked;
};

// A new case must not ask for something that an earlier one has left in the cache, as the first
// request is expected to stay without an immediate answer. Page 2 of the plaza shows how the
// numbers come about: 60 songs at 50 a page leave 10, the first of them being the 51st of the
// selection. The search shows the encoding: the % of "%41" is sent as %25, so the text arrives as
// typed and not as "A".
QList<Case> cases() {
    // Lists, singers, MVs and songs share this path and differ in the id and the page.
    const QString lists = "/orvan?a=getneworvan&id=";
    // Names no list, so it serves the song requests of whatever type.
    const QString noSongs = "GetOnlineListSongsResult: failed";
    return {
        {[] { manager().requestPlaza(); }, "/new/plaza/newest/50?C",
         "GetPlaza: 50 from " + firstOf(7) + ", 2 pages", "GetPlazaFailed"},
        {[] { manager().requestPlazaWithVersion(7, 2); }, "/new/plaza/7/2/50?C",
         "GetPlaza 7: 10 from " + stand_in::selection(7, 51).last().title + ", 2 pages", "GetPlazaFailed 7"},
        {[] { manager().requestSubSongListById(200); }, lists + "200&C",
         "GetSubSongListById 200: 8 from 0-301 清晨的第一杯咖啡", "GetSubSongListByIdFailed 200",
         Again::Cached},
        {[] { manager().requestSubSongListById(281); }, lists + "281&C",
         "GetSubSongListById 281: 6 from 0-291 热歌榜", "GetSubSongListByIdFailed 281",
         Again::CachedAndAsked},
        {[] { manager().requestSingerListByType(62, 1); }, lists + "62&page=1&C",
         "GetSingerListByType 62: 3 from 2-102 苏晚汀, 1 pages", "GetSingerListByTypeFailed 62"},
        {[] { manager().requestFMRadioList(70); }, "/radiolist?image_type=240_200&C",
         "GetFMRadioList 70: 12 from 4-701 安静", "GetFMRadioListFailed 70"},
        {[] { manager().requestFMRadioSongs(701); }, "/vipradiosong?userid=0000001&num=50&tagid=701&C",
         "GetFMRadioSongs 701: 50 from " + firstOf(701), "GetFMRadioSongs 701: failed"},
        {[] { manager().requestFMChannelList(*list(4, 70)); }, "/channellist?image_type=240_200&C",
         "GetFMChannelList 70: 6 from 6-801 华语流行", "GetFMChannelList 70: failed", Again::Cached},
        {[] { manager().searchSongsWithParam({.searchString = "Hours & Tea", .sugg = "h=1+%41"}); },
         "/v2/songs/search?q=Hours%20%26%20Tea&page=1&size=50&C&sugg=h%3D1%2B%2541",
         "GetSearchResult 1: 1 from Small Hours & Tea, 1 pages", "GetSearchResultNotFound 1"},
        {[] { manager().searchAlbum("海", 1); }, "/albums/search?q=%E6%B5%B7&page=1&size=50&C",
         "GetSearchAlbumResult 1: 1 from 106-507 薄荷海岸, 1 pages", "GetSearchAlbumResult 1: failed"},
        {[] { manager().requestDownloadUrl(1001, true); }, "/v2/songs/download?song_id=1001&C",
         "GetUrlListBySongId 1001: 5 files of 南风渡口", "GetUrlListBySongId 1001: 0 files of no song",
         Again::Cached},
        {[] { manager().requestDownloadUrl(1002); }, "/v2/songs/download?song_id=1002&C",
         "GetUrlListBySongId 1002: 4 files of 晚班渡轮", "GetUrlListBySongId 1002: 0 files of no song"},
        {[] {
             manager().requestDownloadUrlBySongIds({1003, 1002, 9});
         },
         "/v2/songs/download?song_id=1003,1002,9&C", "GetUrlListBySongIds: 2 from 晚班渡轮",
         "GetUrlListBySongIds: none"},
        {[] { manager().requestSearchAssociativeWords("lanterns"); }, "/suggest.do?q=lanterns&C",
         "MMGetAssociativeWord: 1 from Paper Lanterns at Noon", "MMGetAssociativeWord: none"},
        {[] { manager().requestHotwords(); }, "/search_words?C", "GetHotwords: 18 from 陆闻舟",
         "GetHotwordsFailed", Again::CachedAndAsked},
        {[] { manager().requestIndexList(); }, "/indexchannel/list?C", "GetIndexList: 7 from 103-281 排行",
         "GetIndexList: failed"},
        {[] { manager().requestSplashWithVersion(1); }, "/screen/?version=1&C",
         "GetSplash: 1 from 好音乐，陪你每一天, version 3", "GetSplashFailed 1"},
        {[] { manager().requestMVListById(90, 1); }, lists + "90&page=1&C",
         "GetMVListByListId 90: 14 from 南风渡口, 1 pages", "GetMVListByListIdFailed 90", Again::Cached},
        {[] { manager().requestOnlineListSongs(list(0, 291), 1); }, lists + "291&page=1&C",
         "GetOnlineListSongsResult: 50 from 南风渡口, 2 pages", noSongs, Again::Cached},
        {[] { manager().requestOnlineListSongs(list(7, 291), 2); }, lists + "291&page=2&C",
         "GetOnlineListSongsResult: 20 from " + stand_in::songs()[50].title + ", 2 pages", noSongs},
        {[] { manager().requestOnlineListSongs(list(2, 101, "陆闻舟"), 1); },
         "/v2/songs/singersearch?q=%E9%99%86%E9%97%BB%E8%88%9F&page=1&size=50&C",
         "GetOnlineListSongsResult: 9 from 南风渡口, 1 pages", noSongs, Again::Cached},
        {[] { manager().requestOnlineListSongs(list(6, 801), 1); },
         "/vipchannelsong?userid=0000000&size=50&tagid=801&page=1&C",
         "GetOnlineListSongsResult: 30 from " + firstOf(801) + ", 1 pages", noSongs, Again::Cached},
        {[] { manager().requestOnlineListSongs(album("1002,1003"), 1); },
         "/v2/songs/download?song_id=1002,1003&C", "GetOnlineListSongsResult: 2 from 晚班渡轮", noSongs,
         Again::Cached},
    };
}

class Requests : public OnlineFixture {
protected:
    // Waits for at least count lines, then lets the loop settle so that a surplus line is in the
    // result as well and fails the comparison. With 0 it doesn't wait for a line, but still finds
    // one that shouldn't have come.
    QStringList answers(qsizetype count = 1) {
        EXPECT_TRUE(RunLoop::runUntil([&] { return heard.lines.size() >= count; }));
        RunLoop::settle();
        return heard.take();
    }
    // Until so many requests have been answered, silent ones too.
    static void finished(qint64 count) {
        // The count is a running total, so callers pass the number since the start of the test and
        // not the number of new requests.
        EXPECT_TRUE(RunLoop::runUntil([&] { return RaNetWorkBenchmark::shared().requestCount() >= count; }));
        EXPECT_TRUE(RunLoop::settle()); // it is read by then, too
    }
    // Gets the configuration out of the way, which brings no line to wait for. Tests that count
    // calls or look at the first one start with this; otherwise that request could fall between
    // their own.
    static void configured() {
        manager();
        finished(1);
    }

    // Made after the fixture's constructor has run, and destroyed before the service and the home.
    HeardAnswers heard;
};

TEST_F(Requests, OfEveryTypeAreSentAnsweredAndCached) {
    configured();
    const QString common = GeneralParameter::sharedParameter().generalParameter();
    // The configuration is asked for before anything else.
    EXPECT_EQ(service.calls().first().target, "/global?" + common);
    for (const Case &one : cases()) {
        SCOPED_TRACE(one.address.toStdString());
        one.ask();
        // The first answer never comes from within the call, which also shows that no earlier case
        // has filled the cache for this one.
        EXPECT_THAT(heard.lines, IsEmpty());
        EXPECT_THAT(answers(), ElementsAre(one.answer));
        // The common parameters are folded into C, the form used in the table.
        EXPECT_EQ(service.calls().last().target.replace(common, "C"), one.address);

        const auto sent = service.calls().size();
        one.ask();
        // Taken before the loop runs again, so a line here can only come from the cache.
        EXPECT_EQ(heard.take(), one.again == Again::Asked ? QStringList() : QStringList{one.answer});
        const int asked = one.again == Again::Cached ? 0 : 1;
        // For Cached this is answers(0) compared with an empty list: no late second answer. For
        // the others exactly one more line has to follow.
        EXPECT_EQ(answers(asked), QStringList(asked, one.answer));
        EXPECT_EQ(service.calls().size(), sent + asked);
    }
}

TEST_F(Requests, EndInOneFailureWhateverGoesWrong) {
    // Told before the empty answer, which alone would say that the service doesn't know the songs.
    int failuresOfMany = 0, failuresExpected = 0;
    // Counts a notice of its own, which the lines don't show. One case in the table asks for the
    // files of several songs at once, so the count grows by one with each trouble. The album's
    // request uses the same address but doesn't send this notice.
    const Observation watching = Notices::OMMessage_GetUrlListBySongIdsFailed.observe(
        [&](const OnlineRequest &) { ++failuresOfMany; });
    for (const Trouble trouble :
         {Trouble::Failing, Trouble::HangingUp, Trouble::Cut, Trouble::ErrorPage, Trouble::Refusing}) {
        service.setTrouble(trouble);
        // A copy, because the expected failure may be changed below.
        for (Case one : cases()) {
            SCOPED_TRACE(one.address.toStdString() + " in trouble " + std::to_string(int(trouble)));
            // A refusal is told in another way than a lost reply for these lists:
            // "GetSubSongListByIdFailed 200" becomes "GetSubSongListById 200: failed".
            if (trouble == Trouble::Refusing && one.failure.startsWith("GetSubSongListByIdFailed"))
                one.failure = one.failure.remove("Failed") + ": failed";
            one.ask();
            EXPECT_THAT(answers(), ElementsAre(one.failure));
        }
        EXPECT_EQ(failuresOfMany, ++failuresExpected);
    }
    // No failure may be kept, or a later request would be answered with it.
    EXPECT_EQ(OnlineMusicCache::sharedOnlineMusicCache().getMemoryCount(), 0);
}

// Tells a reply of the service from one that something on the way has given. A page, JSON without
// a code, an empty body and a bare status 511 are reported as 511. A refusal or a success with a
// code counts as the service's own word and gives 0, even when the HTTP status is 404.
TEST_F(Requests, TellWhenTheServiceItselfHasNotAnswered) {
    QList<int> statuses;
    const Observation watching =
        Notices::OMMessage_GetUrlListBySongId.observe([&](const UrlListAnswer &answer) {
            EXPECT_EQ(answer.isUnanswered, answer.statusOnTheWay != 0);
            statuses.append(answer.statusOnTheWay);
        });
    for (const stand_in::Answer &answer :
         {stand_in::bytes("<html>Log in</html>"), stand_in::bytes("{\"error\":\"log in\"}"),
          stand_in::bytes(""), stand_in::Answer{.status = 511}, stand_in::refusal(0), stand_in::refusal(404),
          stand_in::Answer{.status = 404, .body = "{\"code\":404}"},
          stand_in::success(QVariantList{QVariantMap{{"song_id", 0}}})}) {
        // Replaces the reply of the round before. Song 1002 is asked for without the second
        // argument, so the request goes out in each round.
        service.serve("/v2/songs/download", answer);
        manager().requestDownloadUrl(1002);
        answers();
    }
    EXPECT_THAT(statuses, ElementsAre(511, 511, 511, 511, 0, 0, 0, 0));
}

TEST_F(Requests, FailWithoutAServiceAndTouchNothing) {
    ServiceConfiguration::setValue("all.host", "");
    for (const Case &one : cases()) {
        one.ask();
        // Running what is pending is enough, as the failures don't wait for a network.
        RunLoop::runPending();
        EXPECT_THAT(heard.take(), ElementsAre(one.failure));
    }
    // Not even the request for the configuration has gone out.
    EXPECT_THAT(service.calls(), IsEmpty());
}

TEST_F(Requests, TimeOut) {
    ManualClock clock;
    configured();
    service.setTrouble(Trouble::Slow);
    manager().requestFMRadioSongs(701);
    // The configuration and this request make two calls. The clock may only move once the second
    // has arrived; earlier, the minute could pass before the request was under way.
    ASSERT_TRUE(RunLoop::runUntil([&] { return service.calls().size() == 2; }));
    RunLoop::settle();
    clock.advance(std::chrono::minutes(1));
    EXPECT_THAT(answers(), ElementsAre("GetFMRadioSongs 701: failed"));
}

// What the answer says doesn't matter here, only that there is exactly one, whatever the service
// sends.
TEST_F(Requests, GetOneAnswerFromAHostileService) {
    service.setTrouble(Trouble::Hostile);
    for (int round = 0; round < 4; ++round) {
        for (const Case &one : cases()) {
            // Memory and disk are both emptied, so each request has to reach the service. A kept
            // answer could otherwise stand in for the reply or add a second line to it.
            OnlineMusicCache::sharedOnlineMusicCache().clearMemory();
            // The key doesn't matter: the path is only used to find the folder of the cache.
            QDir(QFileInfo(OnlineMusicCache::cachePathForKey("any")).path()).removeRecursively();
            one.ask();
            EXPECT_THAT(answers(), SizeIs(1)) << one.address.toStdString();
        }
    }
}

TEST_F(Requests, WithNothingInTheReplyAreAnsweredToo) {
    // A string in the list is no entry. The lists then answer "none" and the song has 0 files, but
    // the hot words count as failed.
    for (const char *path : {"/orvan", "/v2/songs/download", "/search_words"})
        service.serve(path, stand_in::success(QVariantList{"no entry"}));
    service.serve("/v2/songs/search",
                  stand_in::json(QVariantMap{{"data", QVariantList()}})); // without a code
    manager().requestSubSongListById(5);
    manager().requestDownloadUrl(5);
    manager().requestHotwords();
    manager().searchSongsWithParam({"a"});
    manager().requestOnlineListSongs(album("1&admin=1"), 1);
    // Six requests bring five lines, as just one of the last two tells a failure.
    manager().requestOnlineListSongs(list(4, 1), 1); // no list of songs
    EXPECT_THAT(answers(5),
                testing::UnorderedElementsAre("GetSubSongListById 5: none",
                                              "GetUrlListBySongId 5: 0 files of no song", "GetHotwordsFailed",
                                              "GetSearchResult 1: none", "GetOnlineListSongsResult: failed"));
    // The call is that for song 5. The album's ids aren't sent, so the text after the & can't
    // become a parameter of its own.
    EXPECT_THAT(service.calls("/v2/songs/download"), SizeIs(1));
}

// Unlike a reply without entries, which is told as "none", entries that can't be named or opened
// make the whole reply a failure, for lists and for songs alike.
TEST_F(Requests, FailWhenTheEntriesHaveNeitherNamesNorIds) {
    service.serve("/orvan", stand_in::success(QVariantList{
                                QVariantMap{{"pic_url", "http://127.0.0.1/1.jpg"}, {"type", 0}},
                                QVariantMap{{"id", QVariant()}, {"title", ""}, {"type", 0}},
                            }));
    manager().requestSubSongListById(281);
    manager().requestOnlineListSongs(list(0, 301), 1);
    EXPECT_THAT(answers(2), testing::UnorderedElementsAre("GetSubSongListByIdFailed 281",
                                                          "GetOnlineListSongsResult: failed"));
    EXPECT_EQ(OnlineMusicCache::sharedOnlineMusicCache().getMemoryCount(), 0);
}

TEST_F(Requests, BringWhatTheScreensShow) {
    SearchAnswer found;
    AlbumsAnswer albums;
    ListsAnswer radio;
    // The lines only tell the first entry and the counts, so the answers themselves are copied
    // here for a closer look.
    const Observation watching[] = {
        Notices::OMMessage_GetSearchResult.observe([&](const SearchAnswer &answer) { found = answer; }),
        Notices::OMMessage_GetSearchAlbumResult.observe([&](const AlbumsAnswer &answer) { albums = answer; }),
        Notices::OMMessage_GetFMRadioList.observe([&](const ListsAnswer &answer) { radio = answer; })};
    manager().searchSongsWithParam({"陆闻舟"});
    manager().searchAlbum("陆闻舟", 1);
    manager().requestFMRadioList(70);
    // Called to wait for the three answers; the lines are dropped, and the list is empty for the
    // last check.
    answers(3);
    EXPECT_EQ(found.allcount, 9);
    // Ends the test here if there is no singer, before the first one is read.
    ASSERT_THAT(found.singer, SizeIs(1));
    EXPECT_EQ(found.singer[0]->picurlForOnlineListHeaderView(), service.url("/singerpic/0/14/101_208.jpg"));
    EXPECT_EQ(radio.data.last()->details, "风格");
    ASSERT_EQ(albums.allcount, 2);
    EXPECT_EQ(albums.data[1]->time, "2012-09-21");
    // An album from the search can be handed on as a list as it is.
    manager().requestOnlineListSongs(albums.data[1], 1);
    EXPECT_THAT(answers(), ElementsAre("GetOnlineListSongsResult: 4 from 梧桐叶落时"));
}

// The refusals differ. In the only-Wi-Fi mode the MV list gets a notice with its id, a song's
// files get an empty answer and then that notice, and the index just fails. Without a network the
// ordinary failures come at once, without the notice.
TEST_F(Requests, HeedTheOnlyWifiModeAndTheNetwork) {
    configured();
    networkIs(NetworkStatus::ReachableViaWWAN);
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    manager().requestMVListById(90, 1);
    EXPECT_THAT(answers(), ElementsAre("OnlyWIFIModeWithoutWIFI 90"));
    manager().requestDownloadUrl(1001);
    EXPECT_THAT(answers(),
                ElementsAre("GetUrlListBySongId 1001: 0 files of no song", "OnlyWIFIModeWithoutWIFI 1001"));
    manager().requestIndexList();
    EXPECT_THAT(heard.take(), ElementsAre("GetIndexList: failed"));

    networkIs(NetworkStatus::NotReachable);
    // The result tells the caller directly that nothing was sent, besides the failure that is
    // heard.
    EXPECT_FALSE(manager().requestSubSongListById(200));
    manager().requestDownloadUrl(1001);
    EXPECT_THAT(heard.take(),
                ElementsAre("GetSubSongListByIdFailed 200", "GetUrlListBySongId 1001: 0 files of no song"));
    // The one call is the configuration's, made while there was still Wi-Fi.
    EXPECT_THAT(service.calls(), SizeIs(1));
}

// Two ways for a request to end in silence: the five MV pages are cancelled by type, and the
// request for song 1001 gives way to the later one of the same kind for 1003. Song 1002 is of
// another type and is answered.
TEST_F(Requests, AreCancelledByType) {
    service.setTrouble(Trouble::Slow);
    manager().requestDownloadUrl(1002);
    // Its answer would begin with 南风渡口, which must not be heard.
    manager().requestDownloadUrlBySongIds({1001});
    for (int page = 1; page < 6; ++page) // some run, some wait
        manager().requestMVListById(90, page);
    manager().requestDownloadUrlBySongIds({1003});
    manager().cancelOneRequestByType(RequestType::MVList);
    // Lets the remaining requests finish; until here they were held up, so that the cancelling met
    // them unanswered.
    service.setTrouble(Trouble::None);
    EXPECT_THAT(answers(2), testing::UnorderedElementsAre("GetUrlListBySongId 1002: 4 files of 晚班渡轮",
                                                          "GetUrlListBySongIds: 1 from 把雨留在窗外"));
}

TEST_F(Requests, ForTheConfigurationDecideWhatIsAllowed) {
    // Goes up with each request and has to stay in step with the total that finished() waits for.
    qint64 count = 1;
    const auto configurationIs = [&](const stand_in::Answer &reply) {
        service.serve("/global", reply);
        manager().checkIP();
        finished(++count);
    };
    configured();
    EXPECT_TRUE(manager().isIPValid());
    EXPECT_TRUE(manager().canDownload());
    // The reply is a success, but with this entry in it downloads are no longer allowed.
    configurationIs(stand_in::enciphered(stand_in::success(QVariantList{1})));
    EXPECT_FALSE(manager().canDownload());
    configurationIs(stand_in::enciphered(stand_in::refusal(2)));
    // A refusal is also told to listeners, not just kept for isIPValid().
    EXPECT_THAT(heard.take(), ElementsAre("InvalidIP"));
    configurationIs(stand_in::success({})); // not enciphered
    configurationIs(stand_in::enciphered(stand_in::refusal(3)));
    EXPECT_FALSE(manager().isIPValid());
    // The first request and four replies make five, so asking isIPValid() has sent nothing so far.
    EXPECT_EQ(service.calls().size(), count);

    configurationIs({.status = 503});
    EXPECT_TRUE(manager().isIPValid()); // unknown, so it is asked again
    // The sixth request got the 503, and isIPValid() itself has sent the seventh.
    finished(++count);
}

TEST_F(Requests, SomeAnswersOutliveTheProgramButNotTheDay) {
    ManualClock clock;
    // Makes 0-301 a collected list while 0-302 is not, so the two can be compared after the
    // restart.
    onlineServices().hasCollectSongsCollection = [](int type, int id) { return type == 0 && id == 301; };
    const auto askAll = [] {
        manager().requestSubSongListById(281);
        manager().requestSubSongListById(200);
        manager().requestFMChannelList(*list(4, 70));
        manager().requestHotwords();
        manager().requestOnlineListSongs(list(0, 301), 1);
        manager().requestOnlineListSongs(list(0, 302), 1);
    };
    askAll();
    manager().requestPlaza();
    // Six requests from askAll() and the plaza.
    answers(7);
    const auto plaza = manager().cachedPlaza();
    ASSERT_TRUE(plaza);
    // From here on the service doesn't answer in time, so the lines taken right after askAll()
    // come from what was kept.
    service.setTrouble(Trouble::Slow);

    restart();
    askAll();
    // Two of the six are missing: the lists of 200, which were cached in memory only, and the
    // songs of 0-302, which isn't collected.
    EXPECT_THAT(heard.take(),
                ElementsAre("GetSubSongListById 281: 6 from 0-291 热歌榜",
                            "GetFMChannelList 70: 6 from 6-801 华语流行", "GetHotwords: 18 from 陆闻舟",
                            QString("GetOnlineListSongsResult: 12 from " + firstOf(301) + ", 1 pages")));
    const auto kept = manager().cachedPlaza().value();
    EXPECT_EQ(kept.data, plaza->data);
    // The numbers beside the songs have to survive the disk too.
    EXPECT_EQ(std::tuple(kept.allpage, kept.curr_page, kept.version, kept.ttl), std::tuple(2, 1, 7, 600));

    // Restarted before each change of date, so that the memory can't answer in place of the disk.
    restart();
    clock.setDate(RunLoop::date().addDays(-1)); // the clock was ahead
    askAll();
    // An answer from a day still to come is as stale as one from a past day. The hot words are
    // used whatever their date.
    EXPECT_THAT(heard.take(), ElementsAre("GetHotwords: 18 from 陆闻舟"));

    restart();
    clock.setDate(RunLoop::date().addDays(2));
    askAll();
    EXPECT_THAT(heard.take(), ElementsAre("GetHotwords: 18 from 陆闻舟"));
    EXPECT_FALSE(manager().cachedPlaza());
}

TEST_F(Requests, ACollectedListOpensOnAnyDayWithoutTheService) {
    ManualClock clock;
    const auto isCollected = [](int type, int id) { return type == 0 && id == 291; };
    // Waits for each page before asking for the next, so the lines come in the order of the pages.
    const auto songsOfBothPages = [this] {
        QStringList told;
        for (const int page : {1, 2}) {
            manager().requestOnlineListSongs(list(0, 291), page);
            told += answers();
        }
        return told;
    };
    // The list has 70 songs, 50 on the first page and 20 on the second.
    const auto areAll = ElementsAre(
        "GetOnlineListSongsResult: 50 from 南风渡口, 2 pages",
        QString("GetOnlineListSongsResult: 20 from " + stand_in::songs()[50].title + ", 2 pages"));
    onlineServices().hasCollectSongsCollection = isCollected;
    EXPECT_THAT(songsOfBothPages(), areAll);
    // Not collected: the list to compare with, which must fail later on.
    manager().requestOnlineListSongs(list(0, 301), 1);
    answers();

    restart();
    // Set again before the first request after the restart. The test above doesn't do so, and its
    // collected list isn't shown on another day.
    onlineServices().hasCollectSongsCollection = isCollected;
    clock.setDate(RunLoop::date().addDays(3));
    service.setTrouble(Trouble::Failing);
    EXPECT_THAT(songsOfBothPages(), areAll);
    manager().requestOnlineListSongs(list(0, 301), 1);
    EXPECT_THAT(answers(), ElementsAre("GetOnlineListSongsResult: failed"));

    service.setTrouble(Trouble::None);
    networkIs(NetworkStatus::ReachableViaWWAN);
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    // Nothing needs to be sent, so the only-Wi-Fi mode doesn't stand in the way.
    EXPECT_THAT(songsOfBothPages(), areAll);
    manager().removeSongListTypeFromDisk(*list(0, 291));
    // The key is made of the type, the id and the page: 0, 291 and 2. Removing a list takes its
    // later pages along, not just the first.
    EXPECT_FALSE(OnlineMusicCache::isCacheInDiskForKey("OnlineListSongs0291Page2"));
}

TEST_F(Requests, BringTheBeginningOfAListThatNobodyWouldLookThrough) {
    // A name without an id is enough for an entry, so the 3000 are valid and are cut to 1000 for
    // their number alone.
    service.serve("/orvan", stand_in::success(QVariantList(3000, QVariantMap{{"song_name", "New"}})));
    manager().requestOnlineListSongs(list(0, 301), 1);
    EXPECT_THAT(answers(), ElementsAre("GetOnlineListSongsResult: 1000 from New"));
}

TEST_F(Requests, ACollectedListIsShownAtOnceAndRefreshedQuietly) {
    const auto first = list(0, 301);
    manager().requestOnlineListSongs(first, 1);
    answers();
    finished(2);
    // The answer also fills in the list that was passed with the request.
    EXPECT_EQ(first->count, 12);
    manager().saveSongListTypeToDisk(*first);

    service.serve("/orvan", stand_in::success(QVariantList{QVariantMap{{"song_name", "New"}}}));
    const auto second = list(0, 301);
    manager().requestOnlineListSongs(second, 1);
    // Filled in before the call returns, from what was kept, though the service already has a
    // single song.
    EXPECT_EQ(second->count, 12);
    // Waits for the refresh. It brings no line, so only the number of requests shows that it is
    // over; asking again before that could still give the 12 songs.
    finished(3);
    EXPECT_THAT(heard.take(),
                ElementsAre(QString("GetOnlineListSongsResult: 12 from " + firstOf(301) + ", 1 pages")));
    manager().requestOnlineListSongs(second, 1);
    EXPECT_THAT(heard.take(), ElementsAre("GetOnlineListSongsResult: 1 from New"));

    OnlineMusicCache::sharedOnlineMusicCache().clearMemory();
    // Makes sure that there is something to remove, or the check after it would prove nothing.
    ASSERT_TRUE(OnlineMusicCache::isCacheInDiskForKey("OnlineListSongs0301Page1"));
    manager().removeSongListTypeFromDisk(*first);
    EXPECT_FALSE(OnlineMusicCache::isCacheInDiskForKey("OnlineListSongs0301Page1"));
}

TEST_F(Requests, ASongsRecordSparesTheRequestForItsFiles) {
    auto song = OnlineMusicInfoModel::withSongId(77);
    song.url_info.emplaceBack().url = "https://music.example/77.mp3";
    // Not used again by name: making the record is what lets the manager find the files of song
    // 77.
    const MediaItem record(song, true);
    manager().requestDownloadUrl(77, true);
    // Heard without running the loop, so the answer came from within the call. It has the file but
    // no song.
    EXPECT_THAT(heard.take(), ElementsAre("GetUrlListBySongId 77: 1 files of no song"));
    // value(0) gives an empty entry if there is none, so the check fails without reading past the
    // end.
    EXPECT_EQ(manager().getUrlsFromCacheBySongId(77).value(0).url, "https://music.example/77.mp3");
}

} // namespace
