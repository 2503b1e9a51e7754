#pragma once

#include "platform/net/Reachability.h"

#include <QVariantMap>
#include <atomic>
#include <mutex>

// What every request to the service tells of this program and its device, and the present kind of network.
// Any thread may read it.
class GeneralParameter {
public:
    static GeneralParameter &sharedParameter();
    GeneralParameter();

    // For a URL ("app=...&v=..."), and for a request's body.
    QString generalParameter() const;
    QVariantMap dictionaryValue() const;

    // -1 none, 0 cellular, 2 Wi-Fi. Each change posts "NetChanged" with "OldNet" and "NewNet".
    int netServiceType() const { return netServiceType_; }
    bool isWiFi() const { return netServiceType_ == 2; }
    bool hasActiveNetwork() const { return netServiceType_ != -1; }

    const QString &orvanBuildNumber() const { return orvanBuildNumber_; }
    const QString &deviceId() const { return deviceId_; }
    const QString &channelNumber() const { return channelNumber_; }
    const QString &platformNumber() const { return platformNumber_; }
    const QString &splus() const { return splus_; }
    const QString &active() const { return active_; } // "0" in the first process after the installation
    const QString &idfa() const { return idfa_; }
    QString openUDID() const;
    QString uuid() const;

private:
    struct Identifiers {
        QString openUdid;
        QString uuid;
    };
    const Identifiers &identifiers() const;
    void networkIs(NetworkStatus status);

    const QString orvanBuildNumber_;
    const QString deviceId_;
    const QString channelNumber_;
    const QString platformNumber_;
    const QString splus_;
    const QString active_;
    const QString idfa_;
    mutable std::once_flag identifiersMade_;
    mutable Identifiers identifiers_;
    std::atomic<int> netServiceType_ = 0;
    Observation reachability_;
};
