#pragma once

#include "foundation/device/DeviceDescription.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "shell/app/OutsideClients.h"

// For builds that go to testers: starts the beta-testing service's client, if there is one.
namespace RaBetaTest {

inline void enableTest(bool withholdsDevice) {
    if (const auto &start = outsideClients().startBetaTest)
        start(ServiceConfiguration::value(QStringLiteral("beta.token")),
              withholdsDevice ? QString() : DeviceDescription::UUID());
}

} // namespace RaBetaTest
