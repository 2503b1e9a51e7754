#include "foundation/network/RaUserRequest.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Values.h"
#include "platform/net/HttpRequest.h"

#include <QJsonDocument>
#include <QJsonObject>

namespace {

constexpr int HttpFailed = 5;
constexpr int AccountIsRefused = 30305;

QVariantMap failure(int code, const QString &message) {
    return {{QStringLiteral("code"), code}, {QStringLiteral("msg"), message}};
}

const QVariantMap NoNetwork = failure(6, QStringLiteral("目测你没开网啊"));
const QVariantMap OnlyWifi = failure(5, QStringLiteral("WIFI 受限"));
const QVariantMap NoJson = failure(4, QStringLiteral("接收到的数据无法解析为Dictionary"));

QVariantMap resultOf(const HttpRequest &request) {
    const auto json = QJsonDocument::fromJson(request.answer().body);
    const auto result = json.isObject() ? json.toVariant().toMap() : NoJson;
    if (Values::integer(result.value(QStringLiteral("code"))) == AccountIsRefused)
        Notices::NotificationRaUserAccountError.post(result);
    return result;
}

} // namespace

std::shared_ptr<RaUserRequest> RaUserRequest::create(const QUrl &url, const QVariantMap &body) {
    auto request = HttpRequest::create(url);
    request->method = "POST";
    request->timeOut = std::chrono::seconds(30);
    request->headers["Content-Type"] = "application/json; charset=utf-8";
    request->body = QJsonDocument::fromVariant(body).toJson(QJsonDocument::Compact);
    return std::shared_ptr<RaUserRequest>(new RaUserRequest(std::move(request)));
}

void RaUserRequest::startWithSuccessBlock(SuccessBlock block) {
    const auto refuse = [&](const QVariantMap &result) {
        if (RunLoop::isMain())
            return block(result);
        RunLoop::onMain({Unowned, [self = shared_from_this(), block, result] {
                             if (!self->cancelled_)
                                 block(result);
                         }});
    };
    if (!GeneralParameter::sharedParameter().hasActiveNetwork())
        return refuse(NoNetwork);
    if (RaNetworkSwitcher::shared().warnning()) {
        Notices::NotificationWillTriggerNoWIFIWarning.postOnMain();
        return refuse(OnlyWifi);
    }
    request_->finished = {Unowned, [block](HttpRequest &request) { block(resultOf(request)); }};
    request_->failed = {
        Unowned, [block](HttpRequest &request) {
            const auto &answer = request.answer();
            const bool refused = answer.error == HttpError::Refused;
            block(failure(refused ? static_cast<int>(answer.error) : HttpFailed, answer.errorText));
        }};
    if (!request_->start())
        refuse(NoNetwork);
}

void RaUserRequest::cancel() {
    cancelled_ = true;
    request_->cancel();
}
