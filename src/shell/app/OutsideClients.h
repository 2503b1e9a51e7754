#pragma once

#include "platform/core/Observation.h"
#include "platform/core/Singleton.h"

#include <QString>
#include <functional>
#include <memory>

// A push service's client. It runs while it lives.
class PushClient {
public:
    struct Account {
        QString appId;
        QString appKey;
        QString appSecret;
        QString appVersion;
    };
    class Delegate {
    public:
        virtual ~Delegate() = default;
        virtual void didRegisterClient(const QString &clientId) = 0;
        virtual void didReceivePayload(const QString &payloadId, const QString &appId) = 0;
    };

    virtual ~PushClient() = default;
    virtual void registerDeviceToken(const QString &token) = 0;
    virtual QByteArray payloadWithId(const QString &payloadId) = 0;
};

// The clients of outside services, and a sensor. None comes with the program, so each is empty unless it is
// set before the start. They are called, and call back, on the main thread.
struct OutsideClients {
    struct AnalyticsSetUp {
        QString key;
        QString channel;
        int reportPolicy = 1;
        bool reportsCrashes = true;
        bool logsToConsole = false;
    };
    std::function<void(const AnalyticsSetUp &)> startAnalytics;
    std::function<void()> refreshAnalyticsConfiguration;

    std::function<std::unique_ptr<PushClient>(const PushClient::Account &, PushClient::Delegate &)>
        makePushClient;

    // The device's id is null when it is withheld.
    std::function<void(const QString &token, const QString &deviceId)> startBetaTest;

    // Tells the acceleration along the device's width, in g, at that interval.
    std::function<Observation(double seconds, std::function<void(double x)>)> watchAccelerometer;
};

[[nodiscard]] inline OutsideClients &outsideClients() {
    return Singleton<OutsideClients>::get();
}
