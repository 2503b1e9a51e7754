/*
 * Checks that a JSON request ends by giving its block a code, whether the server answers sensibly,
 * answers nonsense or is not asked at all. The fixture runs a local server, sets the network
 * status and notes two kinds of notices by name. Answers are awaited by running the main loop,
 * which is also where blocks of requests started on other threads are called.
 */
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/network/RaUserRequest.h"
#include "platform/core/NotificationCenter.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpRules.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

using testing::ElementsAre;

class JsonRequest : public testing::Test {
protected:
    JsonRequest() { networkIs(NetworkStatus::ReachableViaWiFi); }
    ~JsonRequest() override {
        // The switcher is shared, so its mode is put back for the tests that follow.
        RaNetworkSwitcher::shared().setOnlyWifiMode(false);
        networkIs(NetworkStatus::ReachableViaWiFi);
        httpRules() = {};
    }

    static void networkIs(NetworkStatus status) {
        GeneralParameter::sharedParameter();
        Reachability::pretend(status);
    }
    std::shared_ptr<RaUserRequest> request() const {
        return RaUserRequest::create(QUrl(QString::fromStdString(server.url("/"))), {{"a", 1}});
    }
    int codeOf(const std::string &answer) {
        server.answer("/", {.body = answer});
        // 0 stands for "no answer yet", so this helper suits just those answers that end with
        // another code.
        int code = 0;
        request()->startWithSuccessBlock([&](const QVariantMap &result) { code = result["code"].toInt(); });
        EXPECT_TRUE(RunLoop::runUntil([&] { return code != 0; }));
        return code;
    }

    TemporaryHome home;
    LocalServer server;
    std::vector<QString> notices;
    // Declared after the notices it writes to, so that observing ends before they are destroyed.
    std::vector<Observation> watching = [this] {
        std::vector<Observation> all;
        for (const char *name : {"NotificationWillTriggerNoWIFIWarning", "NotificationRaUserAccountError"})
            all.push_back(NotificationCenter::defaultCenter().observe(
                name, [this](const Notification &notice) { notices.push_back(notice.name); }));
        return all;
    }();
};

TEST_F(JsonRequest, AlwaysEndsWithACode) {
    EXPECT_EQ(codeOf(R"({"code": 1})"), 1);
    EXPECT_EQ(server.requests()[0].body, R"({"a":1})");
    // Text that is no JSON, JSON that is no object and an object without a code all end as 4.
    EXPECT_EQ(codeOf("text"), 4);
    EXPECT_EQ(codeOf("[1]"), 4);
    EXPECT_EQ(codeOf(R"({"error": "log in"})"), 4); // a network's own
    EXPECT_EQ(codeOf(R"({"code": 401})"), 401);
    // A code sent as text is turned into its number.
    EXPECT_EQ(codeOf(R"({"code": "30305"})"), 30305);
    EXPECT_THAT(notices, ElementsAre("NotificationRaUserAccountError"));
    httpRules().refusal = [](const HttpRequest &) { return "no"; };
    // The refusal set above acts before the server is reached, so its empty answer plays no part
    // and the code is 1000.
    EXPECT_EQ(codeOf(""), 1000);
}

TEST_F(JsonRequest, AsksNothingOfANetworkThatItMayNotUse) {
    std::vector<int> codes;
    const auto note = [&](const QVariantMap &result) {
        EXPECT_TRUE(RunLoop::isMain());
        codes.push_back(result["code"].toInt());
    };
    networkIs(NetworkStatus::NotReachable);
    request()->startWithSuccessBlock(note);
    // On the main thread the block is called before the start returns, so no loop has to run
    // first. Without a network the code is 6; in WiFi-only mode on the mobile network it is 5.
    EXPECT_THAT(codes, ElementsAre(6));
    networkIs(NetworkStatus::ReachableViaWWAN);
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    request()->startWithSuccessBlock(note);
    EXPECT_THAT(codes, ElementsAre(6, 5));
    EXPECT_THAT(notices, ElementsAre("NotificationWillTriggerNoWIFIWarning"));

    // From another thread the main thread hears of it, unless it was cancelled meanwhile.
    const auto cancelled = request();
    std::thread([&] {
        request()->startWithSuccessBlock(note);
        cancelled->startWithSuccessBlock(note);
    }).join();
    // Both requests were started by the time the thread was joined, but the main loop has not run
    // yet, so cancelling still comes in time. One more 5 arrives, not two.
    cancelled->cancel();
    RunLoop::settle();
    EXPECT_THAT(codes, ElementsAre(6, 5, 5));
    EXPECT_TRUE(server.requests().empty());
}

} // namespace
