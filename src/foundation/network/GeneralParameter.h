#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Notice.h"
#include "platform/net/Reachability.h"

#include <QVariantMap>
#include <atomic>
#include <mutex>

enum class NetworkType { None = -1, Cellular = 0, WiFi = 2 };

struct NetChange {
    NetworkType oldNet;
    NetworkType newNet;
};

namespace Notices {
inline constexpr Notice<NetChange> NetChanged{u"NetChanged"};
} // namespace Notices

// What every request to the service tells of this program and its device, and the present kind of network.
// Any thread may read it.
class GeneralParameter : public RaBaseSingleton<GeneralParameter> {
public:
    // The first request tells of the present network, if it is another than cellular.
    static GeneralParameter &sharedParameter();
    GeneralParameter();

    // For a URL ("app=...&v=..."), and for a request's body.
    QString generalParameter() const;
    QVariantMap dictionaryValue() const;

    NetworkType netServiceType() const { return netServiceType_; }
    bool isWiFi() const { return netServiceType_ == NetworkType::WiFi; }
    bool isCellular() const { return netServiceType_ == NetworkType::Cellular; }
    bool hasActiveNetwork() const { return netServiceType_ != NetworkType::None; }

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

    const QString orvanBuildNumber_;
    const QString deviceId_;
    const QString channelNumber_;
    const QString platformNumber_;
    const QString splus_;
    const QString active_;
    const QString idfa_;
    mutable std::once_flag identifiersMade_;
    mutable Identifiers identifiers_;
    std::atomic<NetworkType> netServiceType_ = NetworkType::Cellular;
    std::atomic<bool> isNetworkTold_ = false;
    Observation reachability_;
};
