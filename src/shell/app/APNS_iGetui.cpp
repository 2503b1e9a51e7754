/*
 * Takes pushed messages from two sides: the push client while it runs, and notifications that the
 * user has opened. Both end in doWithPostMessage(), which parses the text and then opens its
 * target at once or asks first. The device token and the client's id can arrive in either order,
 * so both are kept here as members.
 */
#include "shell/app/APNS_iGetui.h"

#include "foundation/application/RaUtil.h"
#include "foundation/statistics/collectors/PushStatCollector.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/Bundle.h"
#include "platform/desktop/LocalNotice.h"
#include "platform/net/WebAddress.h"
#include "platform/ui/window/Application.h"
#include "screen-framework/ControllerUtility.h"
#include "shell/app/RaResponser.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

#include <QStringDecoder>

namespace {

using PushPayload = QMap<QString, QString>;

// As the statistics count them.
enum PushShown { ShownNothing = 0, ShownPost = 1, ShownTheme = 2 };

QString pushTitle() {
    return Bundle::text("消息");
}

// A key that is present but empty counts as missing, so the alert has a text even for
// "alertTitle=".
QString valueOr(const PushPayload &payload, const char *key, const QString &otherwise) {
    const QString value = payload.value(QString::fromLatin1(key));
    return value.isEmpty() ? otherwise : value;
}

// There is no screen that a pushed theme opens.
void openPushed(const PushPayload &payload, const QString &title) {
    // A link must pass isWebAddress() before it is opened; a kind not named here opens nothing.
    if (payload["kind"] == u"post")
        RaResponser::openPost(payload["postId"]);
    else if (payload["kind"] == u"link" && isWebAddress(QUrl(payload["link"])))
        ControllerUtility::popWebviewController(nullptr, payload["link"], title);
}

} // namespace

void APNS_iGetui::enable() {
    // Called at each activation, so a client that already runs is left as it is.
    if (sdk_ || !remotePushEnabled())
        return;
    sdk_ = outsideClients().makePushClient({.appId = ServiceConfiguration::value("push.id"),
                                            .appKey = ServiceConfiguration::value("push.key"),
                                            .appSecret = ServiceConfiguration::value("push.secret"),
                                            .appVersion = RaUtil::GetAppVersion()},
                                           *this);
}

void APNS_iGetui::registerDeviceToken(const QByteArray &token) {
    // Kept even without a client, because didRegisterClient() hands it over once there is one.
    deviceToken_ = QString::fromLatin1(token.toHex());
    if (sdk_)
        sdk_->registerDeviceToken(deviceToken_);
}

void APNS_iGetui::didRegisterClient(const QString &clientId) {
    // The token may have come before the client was ready for it, so it is sent again now.
    if (sdk_ && !deviceToken_.isEmpty())
        sdk_->registerDeviceToken(deviceToken_);
    clientId_ = clientId;
    PushStatCollector::login(clientId);
}

void APNS_iGetui::didReceivePayload(const QString &payloadId, const QString &appId) {
    // A payload for another application id is dropped before its text is fetched.
    if (!sdk_ || appId != ServiceConfiguration::value("push.id"))
        return;
    // Stateless makes a sequence that is cut off at the end an error instead of holding it back
    // for more input. The decoding runs on assignment to the QString, so hasError() has to be
    // asked after that; a damaged payload is dropped whole.
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString payload = utf8(sdk_->payloadWithId(payloadId));
    if (!utf8.hasError())
        doWithPostMessage(payload, false);
}

void APNS_iGetui::didReceiveRemoteNotification(const QVariantMap &userInfo) {
    if (Application::isActive())
        return PushStatCollector::showWithType(ShownNothing, clientId_);
    PushStatCollector::receiveNotification(clientId_);
    LocalNotice::withdrawAll();
    doWithPostMessage(userInfo.value(QStringLiteral("payload")).toString(), true);
}

bool APNS_iGetui::doWithPostMessage(const QString &payload, bool fromAPNS) {
    const PushPayload message = RaUtil::dictionaryWithMessage(payload, u';', u'=');
    // A message without "v" is for every version.
    if (message.contains("v") && !RaUtil::versionIsEqualOrNewerTo(message["v"]))
        return false;
    const QString kind = message["kind"];
    // An opened notification counts as handled whatever its kind, so this branch returns true even
    // where openPushed() does nothing.
    if (fromAPNS) {
        if (kind == u"post") {
            PushStatCollector::showWithType(ShownPost, clientId_);
            PushStatCollector::openDetailPage();
        } else if (kind == u"theme") {
            PushStatCollector::showWithType(ShownTheme, clientId_);
        }
        openPushed(message, pushTitle());
        return true;
    }
    if (kind != u"post" && kind != u"link" && kind != u"theme")
        return false;
    const QString title = valueOr(message, "alertTitle", pushTitle());
    // The answer comes after this method has returned, so the lambda holds copies of the message
    // and title. Button 1 is the first entry of the list, here the one that opens the message; the
    // cancel button does nothing.
    showAlert(title, valueOr(message, "alertBody", Bundle::text("你有一条新消息")), Bundle::text("取消"),
              {Bundle::text("查看")}, {lifetime_, [message, title](int button) {
                                           if (button == 1)
                                               openPushed(message, title);
                                       }});
    return true;
}
