/*
 * Checks how requests are built, delivered, cached and read back. An echoing handler returns what
 * reached the service, so a test can compare the sent request piece by piece. Answers come in
 * through one notice and gather in the fixture; answer() waits for one and takes it away, which is
 * why a test has to collect each answer before it sends the next request. The last test needs no
 * service and gives fixed texts to the readers.
 */
#include "OnlineFixture.h"
#include "foundation/network/ReplyEntry.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "online/kernel/ParseDataFromWeb.h"
#include "online/kernel/RaApiCache.h"
#include "online/kernel/RaApiService.h"
#include "online/kernel/RequestWebData.h"

using namespace ParseDataFromWeb;
using namespace RequestWebData;
using testing::ElementsAre;
using Form = RaApiKernel::ConstructType;
using Output = RaApiKernel::OutputType;

namespace {

// The requests carry this notice's name, and the fixture observes it: that is how an answer finds
// its way back.
constexpr Notice<RaApiAnswer> Answered{u"Answered"};

class Kernel : public OnlineFixture {
protected:
    Kernel() {
        // The four strings are the method, the target, the form's a and the JSON body's a; what
        // was not sent comes back empty.
        service.serve(
            "/echo/",
            [](stand_in::Call &call) {
                return stand_in::success(
                    QStringList{call.method, call.target, call.form["a"], call.json()["a"].toString()});
            });
    }

    RaApiAnswer answer() {
        EXPECT_TRUE(RunLoop::runUntil([&] { return !answers.isEmpty(); }));
        EXPECT_EQ(answers.size(), 1);
        // value(0) and not first(): after a timeout the list is empty, and the test then goes on
        // with a default answer instead of reading past the end.
        return std::exchange(answers, {}).value(0);
    }
    std::shared_ptr<RaApi> echo(Form form, Output output = Output::Notification) const {
        const auto api = std::make_shared<RaApi>();
        api->kernel.url = service.url(form == Form::PathPattern ? "/echo/:a/c" : "/echo/");
        // The & and the / would split a query or a path, so they show whether the value was
        // escaped.
        api->kernel.input = {{"a", "x&y/z"}};
        api->kernel.constructType = form;
        api->kernel.outputType = output;
        api->kernel.notification = Answered.name();
        return api;
    }

    QList<RaApiAnswer> answers;
    // Declared after answers, so the list exists before the first callback and outlives the
    // observation.
    const Observation watching = Answered.observe([this](const RaApiAnswer &one) { answers.append(one); });
};

TEST_F(Kernel, BuildsEachFormOfRequest) {
    // In a query and in a path x&y/z has to travel as x%26y%2Fz. In the two bodies it arrives as
    // it was, either in the form or in the JSON, and not in both.
    const std::pair<Form, QStringList> cases[] = {{Form::Query, {"GET", "/echo/?a=x%26y%2Fz", "", ""}},
                                                  {Form::PathPattern, {"GET", "/echo/x%26y%2Fz/c", "", ""}},
                                                  {Form::JsonBody, {"POST", "/echo/", "", "x&y/z"}},
                                                  {Form::FormBody, {"POST", "/echo/", "x&y/z", ""}}};
    for (const auto &[form, sent] : cases) {
        const auto uid = RaApiService::shared().requestApiAsynchronous(echo(form));
        EXPECT_EQ(answer().object.toMap()["data"].toStringList(), sent);
        // The answer has been delivered, so there is nothing left to cancel under this id.
        EXPECT_FALSE(RaApiService::shared().cancelAPI(uid));
    }
}

TEST_F(Kernel, DeliversAsItIsTold) {
    auto &calls = RaApiService::shared();
    EXPECT_EQ(calls.requestApiAsynchronous(echo(Form::Query, Output(5))), RaCollector::None);
    // Cancelled before the run loop could deliver it. Were it answered all the same, the check for
    // exactly one answer below would fail.
    EXPECT_TRUE(calls.cancelAPI(calls.requestApiAsynchronous(echo(Form::Query))));

    const auto byBlock = echo(Form::Query, Output::Block);
    byBlock->apiBlockOutputHandler = {Unowned, [this](const QVariant &, const RaApiKernel &kernel) {
                                          answers.append({"block", kernel});
                                      }};
    calls.requestApiAsynchronous(byBlock);
    EXPECT_EQ(answer().object, "block");

    networkIs(NetworkStatus::NotReachable);
    const auto processed = echo(Form::Query);
    processed->apiResponseHandler = [](const QVariant &reply, const RaApiKernel &) {
        return reply.toMap()["code"];
    };
    // Without a network the answer is there as soon as the call returns, so no run loop is needed.
    // What the handler returns takes the place of the reply: here its code alone.
    calls.requestApiAsynchronous(processed);
    EXPECT_EQ(answers.value(0).object, 6);
}

TEST_F(Kernel, KeepsASnapshotOfEachCallAndUser) {
    // Two calls that differ only in their token, like the same request made by two users.
    const auto callOf = [&](const char *token) {
        const auto api = echo(Form::FormBody);
        api->kernel.input["access_token"] = token;
        api->setApiCacheType(RaApiKernel::SnapshotCache);
        return api;
    };
    {
        const auto api = callOf("anna");
        // Both users share one cache object; the entries in it are what is kept apart.
        EXPECT_EQ(api->apiCache(), callOf("ben")->apiCache());
        api->apiCache()->requestCacheWithApiKernel(api->kernel);
        ASSERT_TRUE(RunLoop::runUntil([&] { return RaApiService::hasCache(*api); }));
        // The token must not show in the description, wherever that may be printed.
        EXPECT_FALSE(api->kernel.description().contains("anna"));
    }
    // After the restart the snapshot has to come from storage. Anna's is found, and Ben, who never
    // asked, does not get hers.
    restart();
    EXPECT_EQ(RaApiService::requestCache(*callOf("anna")).toMap()["code"], 1);
    EXPECT_FALSE(RaApiService::hasCache(*callOf("ben")));

    const auto other = callOf("ben");
    // Written straight under the hash of Ben's call, which shows that lookups use the same hash
    // and that a list is kept as well as a map.
    RaApiCacheSerialize::saveResource(QVariantList{1, 2}, RaApiSnapshotCache::hashFromKernel(other->kernel));
    EXPECT_EQ(RaApiService::requestCache(*other), QVariantList({1, 2}));
}

TEST_F(Kernel, FetchesTheRecommendations) {
    requestRecommendPosterWithMessageName(Answered);
    const auto posters = dataForPoster(answer().object).value();
    EXPECT_EQ(posters[0].descriptionString, service.url("/pages/albums/501"));
    EXPECT_EQ(posters[1].descriptionString, "502");

    requestRecommendFirstPublicWithMessageName(Answered);
    const auto first = dataForNewSongs(answer().object).value().first();
    EXPECT_EQ(std::tuple(first.title, first.messageID, first.isFirstPublic),
              std::tuple("陆闻舟 - 南风渡口", "501", true));

    requestRecommendMoreNewSongsWithMessageName(Answered, 2);
    const auto more = dataForMoreNewSongs(answer().object).value();
    // Only the page was passed; the size of 30 is filled in by the request.
    EXPECT_EQ(service.calls().last().target, "/recomm/new_songs_more?page=2&size=30");
    EXPECT_EQ(std::tuple(more.singleSongs.size(), more.albums.size(), more.pages), std::tuple(4, 1, 2));

    service.setTrouble(Trouble::ErrorPage);
    requestRecommendMoreNewSongsWithMessageName(Answered);
    EXPECT_FALSE(dataForMoreNewSongs(answer().object));
}

TEST_F(Kernel, FavoursMessagesAndKeepsTheTokenToItself) {
    struct Post : RaModel {
        QString tweet;
        Fields fields() override { return {{"tweet", tweet}}; }
    } post;
    // Nobody is logged in yet: the request goes out with an empty form, and no post can be read
    // from its answer.
    requestMusicCirclePost("501", Answered);
    EXPECT_FALSE(dataForOnePost(answer().object, post));
    EXPECT_TRUE(service.calls().last().form.isEmpty());

    onlineServices().accessToken = [] { return "circle-token"; };
    // An empty id must send nothing. An answer to it would get in the way of the one collected for
    // the next request.
    requestFavoriteOneMessage({}, Answered);
    requestMusicCirclePost("501", Answered);
    EXPECT_TRUE(dataForOnePost(answer().object, post));
    EXPECT_EQ(post.tweet, "南风渡口");
    for (const char *id : {"501", "502"}) {
        requestFavoriteOneMessage(id, Answered);
        const RaApiAnswer favoured = answer();
        EXPECT_THAT(idsForInputParameters(favoured), ElementsAre(id));
        // Observers get the kernel along with the answer, so the token must not be among its
        // input.
        EXPECT_THAT(favoured.kernel.input.keys(), ElementsAre("msg_ids"));
    }
    requestCancelOneFavoriteMessage("501", Answered);
    // Collected only to clear the way, or the next answer() would find this one.
    answer();
    requestAllFavoriteMessages(Answered);
    EXPECT_THAT(answer().object.toMap()["data"].toStringList(), ElementsAre("502"));

    // With a token, neither a plain http host nor an empty one may be used. The refusal is there
    // at once, hence the count without a run loop.
    for (const char *host : {"http://circle.example", ""}) {
        ServiceConfiguration::setValue("all.host", host);
        requestAllFavoriteMessages(Answered);
        ASSERT_EQ(answers.size(), 1) << host;
        EXPECT_FALSE(resultForDataFromWeb(answer().object));
    }
}

TEST(Recommendations, AreReadStrictlyAndGroupedByWeek) {
    const auto reply = [](const char *text) { return ReplyEntry::fromJson(text).value().values(); };
    EXPECT_FALSE(dataForPoster(reply(R"({"code": "1"})")));
    // The 7 is no record and is skipped, so index 0 is the first real one. The second has a file
    // address and no message, which leaves its description empty.
    const auto posters =
        dataForPoster(reply(R"({"code": 1, "data": [7, {"type": "3", "url": "http://a", "msg_id": 5},
                                                                     {"type": 3, "url": "file:///a"}]})"))
            .value();
    EXPECT_EQ(posters[0].descriptionString, "5");
    EXPECT_EQ(posters[1].descriptionString, "");

    // Songs are grouped by year and week together, in the order in which the groups first appear:
    // c joins a although b stands between them, and d stays apart because its week 3 is that of
    // 2013.
    const auto more = dataForMoreNewSongs(reply(R"({"code": 1, "singles": 3, "data": [
        {"year": 2014, "week": 3, "title": "a"}, {"year": 2014, "week": 4, "title": "b"},
        {"year": 2014, "week": 3, "title": "c"}, {"year": 2013, "week": 3, "title": "d"}]})"));
    QStringList weeks;
    for (const auto &week : more.value().albums) {
        weeks.append(QString("%1-%2 ").arg(week.year).arg(week.week));
        for (const auto &song : week.singSongs)
            weeks.last() += song.title;
    }
    EXPECT_THAT(weeks, ElementsAre("2014-3 ac", "2014-4 b", "2013-3 d"));
    // The reply tells no number of pages, and that is kept apart from a number of 0.
    EXPECT_FALSE(more->pages);

    // If no record can be used, the readers give no value at all instead of an empty list.
    const auto nameless = reply(R"({"code": 1, "data": [{}, {"pic": "http://a", "year": 2014, "week": 3}]})");
    EXPECT_FALSE(dataForPoster(reply(R"({"code": 1, "data": [{}, {"type": 3}]})")));
    EXPECT_FALSE(dataForNewSongs(nameless));
    EXPECT_FALSE(dataForMoreNewSongs(nameless));
}

} // namespace
