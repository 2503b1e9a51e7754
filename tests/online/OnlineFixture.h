#pragma once

#include "foundation/network/GeneralParameter.h"
#include "foundation/network/NetworkRules.h"
#include "online/JoinOnline.h"
#include "online/OnlineServices.h"
#include "platform/core/ManualClock.h"
#include "stand-in/StandInService.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

// The online client beside the stand-in, on Wi-Fi, in a home of its own.
class OnlineFixture : public testing::Test {
protected:
    OnlineFixture() { begin(); }
    // The pretended status is static and would outlast this test.
    ~OnlineFixture() override { Reachability::pretend(NetworkStatus::ReachableViaWiFi); }

    void restart() {
        TemporaryHome::restart();
        service.use();
        begin();
    }
    static void networkIs(NetworkStatus status) {
        GeneralParameter::sharedParameter();
        Reachability::pretend(status);
        RunLoop::settle();
    }

    // Declared before the service, so it is made first and destroyed last.
    const TemporaryHome home;
    StandInService service;

private:
    static void begin() {
        applyNetworkRules();
        joinOnline();
        networkIs(NetworkStatus::ReachableViaWiFi);
    }
};
