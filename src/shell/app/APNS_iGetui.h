#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Deferred.h"
#include "shell/app/OutsideClients.h"

// Pushed messages. A payload such as "v=1.2;kind=post;postId=88" opens a post or a web page: at once when the
// user has opened its notification, after a question when the running client delivers it. Main thread.
class APNS_iGetui : public RaBaseSingleton<APNS_iGetui>, private PushClient::Delegate {
public:
    // The client runs while the application is active, if there is one.
    [[nodiscard]] static bool remotePushEnabled() { return outsideClients().makePushClient != nullptr; }
    void enable();
    void disable() { sdk_.reset(); }
    void registerDeviceToken(const QByteArray &token);
    const QString &clientId() const { return clientId_; }

    // While the application is active it is only counted.
    void didReceiveRemoteNotification(const QVariantMap &userInfo);
    // False when it is meant for a newer version, or the client's is of no known kind.
    bool doWithPostMessage(const QString &payload, bool fromAPNS);

private:
    void didRegisterClient(const QString &clientId) override;
    void didReceivePayload(const QString &payloadId, const QString &appId) override;

    QString clientId_;
    QString deviceToken_;
    Lifetime lifetime_;
    std::unique_ptr<PushClient> sdk_;
};
