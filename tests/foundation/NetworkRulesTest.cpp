/*
 * Sends requests to a local server to see that the rules installed for HTTP refuse them on the
 * mobile network in WiFi-only mode, while exempt ones pass. A refusal carries its own error and
 * posts a warning, and the benchmark counts the requests that were answered.
 */
#include "foundation/network/NetworkRules.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetWorkBenchmark.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/net/HttpRules.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

namespace {

TEST(NetworkRules, HoldForEveryRequestThatIsNotExempt) {
    const TemporaryHome home;
    LocalServer server;
    server.answer("/lyric", {.body = "12345"});
    const QUrl url(QString::fromStdString(server.url("/lyric")));
    int warnings = 0;
    const auto watching = Notices::NotificationWillTriggerNoWIFIWarning.observe([&] { ++warnings; });
    applyNetworkRules();
    // The benchmark is shared, so counts from earlier tests are dropped first.
    RaNetWorkBenchmark::shared().reset();
    GeneralParameter::sharedParameter();
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);

    const auto refused = HttpRequest::create(url);
    EXPECT_FALSE(refused->startSynchronous());
    EXPECT_EQ(refused->answer().error, HttpError::Refused);
    EXPECT_EQ(refused->answer().errorText, "Only wifi wihout wifi");
    EXPECT_EQ(warnings, 1);

    const auto exempt = HttpRequest::create(url);
    exempt->shouldIgnoreWIFIWarning = true;
    EXPECT_TRUE(exempt->startSynchronous());
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    EXPECT_TRUE(HttpRequest::create(url)->startSynchronous());
    EXPECT_EQ(warnings, 1);
    EXPECT_EQ(RaNetWorkBenchmark::shared().requestCount(), 2);
    // Two answers of 5 bytes make 10; the total is kept in units of 1024 bytes. The refused
    // request adds nothing.
    EXPECT_EQ(RaNetWorkBenchmark::shared().totalSize() * 1024, 10);

    // The rules are global and would otherwise go on refusing requests in other tests.
    httpRules() = {};
    RaNetworkSwitcher::releasesharedInstance();
}

} // namespace
